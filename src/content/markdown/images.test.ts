import { expect, test } from 'vitest';
import { renderMarkdown } from './renderer.js';

const render = (source: string) => renderMarkdown(source, { currentFile: 'docs/a.md' });

test('an image tag on a line of its own is a figure, also right below a text', () => {
  const html = render(
    'text\n<img src="a.png" width="10" height="5000" data-align="CENTER" data-caption="R&amp;D  2">',
  );
  expect(html).toContain('<p>text</p>');
  expect(html).toContain(
    '<figure class="tessen-image-frame is-align-center" data-image-align="center"><img class="tessen-image" data-tessen-image="true" data-image-align="center" data-image-caption="R&amp;D 2" src="/raw?file=docs%2Fa.png" alt="" width="80" height="2000"><figcaption class="tessen-image-caption">R&amp;D 2</figcaption></figure>',
  );
});

test('several image tags between paragraph tags are a gallery', () => {
  const html = render('<p><img src="a.png"> <img src="b.png"></p>');
  expect(html).toContain('<div class="tessen-image-gallery"><span class="tessen-image-frame');
  expect(html.match(/<img /g)).toHaveLength(2);
  expect(render('<p><img src="a.png"> text</p>')).toContain(
    '&lt;p&gt;<span class="tessen-image-frame',
  );
});

test.each([
  ['![x *y*](b.png "t")', 'src="/raw?file=docs%2Fb.png" alt="x y" title="t" class="tessen-image"'],
  ['a <img src=_assets/a.png> b', 'src="/raw?file=docs%2F_assets"'],
  ["<img SRC='a' src='b&amp;lt;'>", 'src="/raw?file=docs%2Fb%26lt%3B"'],
  ['<img alt="x">', '&lt;img alt=&quot;x&quot;&gt;'],
  ['<imgs src="a">', '&lt;imgs src='],
])('%s is written with %s', (source, markup) => {
  expect(render(source)).toContain(markup);
});

test('sizes and captions are kept within bounds', () => {
  const html = render(`<img src="a" width="0050" height="1" data-caption="${'x'.repeat(300)}">`);
  expect(html).toContain('width="80"');
  expect(html).not.toContain('height=');
  expect(html).toContain(`>${'x'.repeat(240)}<`);
});
