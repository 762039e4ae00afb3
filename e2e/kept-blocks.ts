import { splitFrontMatter } from '../src/content/markdown/front-matter.js';
import { publishedLines } from '../src/content/markdown/published-lines.js';

/** A text, and the stretch of it that the next step is for. */
export interface Edited {
  readonly text: string;
  readonly from: number;
  readonly to: number;
}

interface Line {
  readonly number: number;
  /** What it is published as, from the outside in. */
  readonly blocks: readonly string[];
  /** Whether the innermost of them begins here. */
  readonly isStart: boolean;
  readonly words: string;
}

const MARKERS = /^[\s>]*(?:(?:[-*+]|\d+[.)])(?:\s+|$))*(?:\[[ x]\]\s+)?/i;

/** Who writes sees an item as soon as its marker is there, and readers when it has a word. */
const EMPTY_ITEM = /^[\s>]*(?:[-*+]|\d+[.)])[ \t]+(?:\[ \][ \t]*)?$/gm;

/** What may still become an item, a rule or a fence. */
const BEGUN_MARKER = /^[\s>]*[-*+#`~=_<>|[\]!\d.)]+$/;

/** What decides how all lines below are read. */
const FENCE = /^[\s>]*(?:`{3}|~{3}|---|<\/?[A-Z]|<!--|.*-->)/;

/** What is joined with no other words. */
const OWN_LINE = /^(?:table|hr|fence|front_matter|mdx_lite_component|html_block)/;
const IMAGE = /^(?:!\[|<img)/;

const linesOf = (text: string): readonly string[] => text.split('\n');

function publishedWords(text: string): readonly Line[] {
  const { blocks, starts } = publishedLines(text.replace(EMPTY_ITEM, '$&a'));
  return linesOf(text)
    .map((line, number) => ({
      number,
      blocks: blocks[number]?.split(' ') ?? [],
      isStart: starts[number] ?? false,
      words: line.replace(MARKERS, '').trim(),
    }))
    .filter(({ words }) => words !== '');
}

/** The lines that a key may change: it may join words with those beside, and a paragraph is one. */
function linesFor({ text, from, to }: Edited, key: string, words: readonly Line[]) {
  const isJoining = /Backspace|Delete/.test(key);
  // What is written beside the first fence of the frontmatter comes to stand behind the last one.
  const frontMatter = linesOf(splitFrontMatter(text)[0]).length - 1;
  if (
    frontMatter > 0 &&
    (to === 0 || (from === 3 && to === 3)) &&
    !isJoining &&
    key !== 'Control+x'
  ) {
    return { first: frontMatter, last: frontMatter - 1 };
  }

  const before = linesOf(text.slice(0, from));
  let first = before.length - 1;
  let last = linesOf(text.slice(0, to)).length - 1;
  const goesOn = (number: number) => words.some((line) => line.number === number && !line.isStart);
  if (isJoining) {
    const above = words.findLast(({ number }) => number < first);
    const below = words.find(({ number }) => number > last);
    const isFirstWord = /^(?:#+\s*)?$/.test(before.at(-1)?.replace(MARKERS, '') ?? '');
    const isLastWord = /^[\s*_`~]*$/.test(linesOf(text.slice(to))[0] ?? '');
    const mayJoin = (line: Line | undefined, lower: number): line is Line =>
      line !== undefined &&
      (goesOn(lower) || (!OWN_LINE.test(line.blocks.join()) && !IMAGE.test(line.words)));
    if (isFirstWord && mayJoin(above, first)) first = above.number;
    if (isLastWord && mayJoin(below, last + 1)) last = below.number;
  }
  const isText = (number: number) =>
    words.some((line) => line.number === number && /paragraph|heading/.test(line.blocks.join()));
  while (goesOn(first) && isText(first)) first -= 1;
  while (goesOn(last + 1) && isText(last + 1)) last += 1;
  return { first, last };
}

/** The first of some lines, counted from where the edit was, that is not published as before. */
function firstChanged(before: readonly Line[], after: readonly Line[], isDecided: boolean) {
  // What belongs to the same list may move with its item.
  let isBeside = true;
  for (const [index, line] of before.entries()) {
    isBeside &&= line.blocks.includes('list_item');
    const [was, is] = [line, after[index]].map((each) => {
      const blocks = each?.blocks.filter((name) => !isBeside || !/list/.test(name)).join(' ');
      return `${isDecided ? blocks : ''}: ${each?.words}`;
    });
    if (was !== is) return `line ${line.number + 1}, ${was} became ${is}`;
  }
  return null;
}

/** Whether all words are published as before, wherever they were moved. */
function lostInMove(before: readonly Line[], after: readonly Line[]): string | null {
  const [was = [], is = []] = [before, after].map((lines) =>
    lines.map(({ blocks, words }) => `${blocks.at(-1)}: ${words}`).toSorted(),
  );
  const lost = was.find((line, index) => line !== is[index]);
  return lost ? `moved ${lost}` : null;
}

/** Whether somebody is at a marker, a fence or a tag: until that is whole, all around may look different. */
function isAtMarks({ text, from }: Edited, lines: readonly Line[]): boolean {
  const before = linesOf(text.slice(0, from));
  const [number, column] = [before.length - 1, before.at(-1)?.length ?? 0];
  const marker = MARKERS.exec(linesOf(text)[number] ?? '')?.[0] ?? '';
  const line = lines.find((each) => each.number === number);
  return column < marker.length || line?.blocks.at(-1) === 'mdx_lite_component';
}

/** What a key has done to words that it was not meant for; null when they are published as before. */
export function harmDone(edited: Edited, key: string, text: string): string | null {
  const [before, after] = [publishedWords(edited.text), publishedWords(text)];
  if (/Tab|Alt/.test(key)) return lostInMove(before, after);

  const { first, last } = linesFor(edited, key, before);
  const [lines, linesAfter] = [linesOf(edited.text), linesOf(text)];
  const written = [
    ...lines.slice(first, last + 1),
    ...linesAfter.slice(first, last + 1 + linesAfter.length - lines.length),
  ];
  const [fences, fencesAfter] = [lines, linesAfter].map((all) =>
    all.filter((line) => FENCE.test(line)).join('\n'),
  );
  const isDecided =
    fences === fencesAfter &&
    !isAtMarks(edited, before) &&
    !written.some((line) => BEGUN_MARKER.test(line));

  const above = before.filter(({ number }) => number < first).toReversed();
  const below = before.filter(({ number }) => number > last);
  return (
    firstChanged(above, after.slice(0, above.length).toReversed(), isDecided) ??
    firstChanged(below, after.slice(after.length - below.length), isDecided)
  );
}
