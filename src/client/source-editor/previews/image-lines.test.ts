import { describe, expect, test } from 'vitest';
import type { ImageLineAction } from '../../../types/source-editor.js';
import {
  imageLineAttributes,
  imageLineForAction,
  normalizeImageCaption,
  normalizeImageWidth,
} from './image-lines.js';

test.each([
  [
    '  <IMG src="a&amp;b.png" ALT=\'x\' width=50% hidden> ',
    { src: 'a&b.png', alt: 'x', width: '50%' },
  ],
  [String.raw`![a \[b\]](<my pic.png> "title")`, { src: 'my pic.png', alt: 'a [b]' }],
  ['![](Foo_(bar).png)', { src: 'Foo_(bar).png', alt: '' }],
  ['![](a&amp;b.png)', { src: 'a&b.png', alt: '' }],
  ['<img alt="no source">', null],
  ['<image src="a.png">', null],
  ['<img src="a.png"> text', null],
  ['![a](b.png) text', null],
  ['![a](b.png', null],
])('reads %s', (line, attributes) => {
  expect(imageLineAttributes(line)).toEqual(attributes);
});

describe('an action of the image toolbar', () => {
  test('writes a whole tag, inside its list item, and can be repeated', () => {
    const once = imageLineForAction('  ![a "b"](x&y.png "title")', 'align-center');
    expect(once).toBe(
      '  <img src="x&amp;y.png" alt="a &quot;b&quot;" width="760" data-align="center">',
    );
    expect(imageLineForAction(once, 'align-center')).toBe(once);
  });

  test('keeps the height and drops what images do not have', () => {
    expect(
      imageLineForAction('<img src="a" class="b" height="9999">', 'caption', {
        caption: ' <c>\n d ',
      }),
    ).toBe(
      '<img src="a" alt="" width="760" height="2000" data-align="left" data-caption="&lt;c&gt; d">',
    );
  });

  test.each<[ImageLineAction, readonly (readonly [number, number])[]]>([
    [
      'shrink',
      [
        [760, 640],
        [700, 640],
        [1500, 1200],
        [100, 320],
      ],
    ],
    [
      'grow',
      [
        [760, 960],
        [700, 760],
        [1200, 1200],
        [1500, 1200],
        [100, 320],
      ],
    ],
  ])('%s takes the width to the next step', (action, steps) => {
    for (const [width, next] of steps) {
      expect(imageLineForAction(`<img src="a" width="${width}">`, action)).toContain(
        `width="${next}"`,
      );
    }
  });

  test('leaves other lines alone', () => {
    expect(imageLineForAction('See ![a](b.png)', 'grow')).toBe('');
  });
});

test('takes sizes and captions as people write them', () => {
  expect(['', ' 1e2 ', '99.5', '0', '-5', '0x99', 'wide', 3000].map(normalizeImageWidth)).toEqual([
    0, 100, 100, 80, 80, 0, 0, 2000,
  ]);
  expect(normalizeImageCaption(' a'.repeat(200))).toHaveLength(240);
});
