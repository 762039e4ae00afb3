import { afterEach, expect, test } from 'vitest';
import { findTextRanges } from './document-search.js';

const root = document.createElement('div');
document.body.append(root);
afterEach(() => root.replaceChildren());

/** The nodes that a match covers, with its offsets in the first and the last one. */
function places(query: string): readonly string[] {
  return findTextRanges(root, query).map(({ range }) => {
    const { startContainer, startOffset, endContainer, endOffset } = range;
    return `${startContainer.nodeValue} ${startOffset} to ${endContainer.nodeValue} ${endOffset}`;
  });
}

test('a match runs on through markup and from block to block', () => {
  root.innerHTML = '<p>A big<b>ger</b> word</p><p>Bigger</p>';
  expect(places('BIGGER')).toEqual(['A big 2 to ger 3', 'Bigger 0 to Bigger 6']);
  expect(places('wordbig')).toEqual([' word 1 to Bigger 3']);
  expect(places('')).toEqual([]);
  root.innerHTML = '<p>one\ntwo\u00a0<b>three</b>\n<i>four</i></p>\n<p>five</p>';
  expect(places('one two three four')).toHaveLength(1);
  expect(places('four five')).toEqual([]);
});

test('what a reader does not see is not found', () => {
  root.innerHTML = `
    <div class="source-line-gutter"><button>word</button></div>
    <p hidden><b>word</b></p><i aria-hidden="true">word</i><style>word</style><p>wo<script>x</script>rd</p>`;
  expect(places('word')).toEqual(['wo 0 to rd 2']);
  root.hidden = true;
  expect(places('word')).toEqual([]);
  root.hidden = false;
});
