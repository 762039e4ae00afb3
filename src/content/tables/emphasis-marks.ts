import { topLevelPositions } from './top-level-positions.js';

/** A whole run of one mark character, such as the "**" that opens a bold text. */
interface MarkRun {
  readonly from: number;
  readonly length: number;
  readonly opens: boolean;
  readonly closes: boolean;
}

/** Where a link leads, and tags: no character marks anything there. */
const TARGET = /\]\([^)]*\)|\]\[[^\]]*\]|<[^<>]*>/g;

function markRuns(text: string, character: string): MarkRun[] {
  const words = text.replace(TARGET, (target) => ' '.repeat(target.length));
  const runs: { from: number; length: number }[] = [];
  for (const position of topLevelPositions(text, character)) {
    if (words[position] !== character) continue;
    const last = runs.at(-1);
    if (last && last.from + last.length === position) last.length += 1;
    else runs.push({ from: position, length: 1 });
  }
  // An underscore inside a word, as in "snake_case", marks nothing.
  const isInWord = (neighbour: string): boolean =>
    character === '_' && /[\p{L}\p{N}]/u.test(neighbour);
  /** Before a sign, as in "Foo*, Bar*", a mark only belongs to it where no word stands behind. */
  const faces = (inner: string, outer: string): boolean =>
    inner.trim() !== '' && (!/[\p{P}\p{S}]/u.test(inner) || !/[^\s\p{P}\p{S}]/u.test(outer));
  return runs.map(({ from, length }) => {
    const before = text.charAt(from - 1);
    const after = text.charAt(from + length);
    return {
      from,
      length,
      opens: faces(after, before) && !isInWord(before),
      closes: faces(before, after) && !isInWord(after),
    };
  });
}

/** Runs of equal length that hold a text between them, and those without a partner. */
function pairRuns(runs: readonly MarkRun[]) {
  const pairs: { readonly opening: MarkRun; readonly closing: MarkRun }[] = [];
  const unpaired: MarkRun[] = [];
  const open = new Map<number, MarkRun>();
  for (const run of runs) {
    const opening = run.closes ? open.get(run.length) : undefined;
    if (opening) {
      pairs.push({ opening, closing: run });
      open.delete(run.length);
    } else {
      if (run.closes) unpaired.push(run);
      if (run.opens) open.set(run.length, run);
    }
  }
  return { pairs, unpaired: [...unpaired, ...open.values()] };
}

/** Whether a mark holds the text as a whole, which it does not in `**Yes** or **No**`. */
export function isWrappedIn(text: string, mark: string): boolean {
  if (!text.startsWith(mark) || !text.endsWith(mark)) return false;
  const inner = text.slice(mark.length, -mark.length);
  if (text.length <= 2 * mark.length || inner !== inner.trim()) return false;

  const runs = markRuns(text, mark.charAt(0));
  const first = runs.shift();
  const last = runs.pop();
  if (first?.from !== 0 || !last || last.from + last.length !== text.length) return false;
  return !pairRuns(runs).unpaired.some(
    ({ length }) => length === mark.length || length === first.length,
  );
}

function withChangedMarks(
  text: string,
  changeOf: (position: number) => string | undefined,
): string {
  return text.replace(/[*_~]/g, (character, position: number) => changeOf(position) ?? character);
}

/** The text without its own pairs of a mark. */
export function withoutMark(text: string, mark: string): string {
  const dropped = new Set<number>();
  for (const { opening, closing } of pairRuns(markRuns(text, mark.charAt(0))).pairs) {
    // Three marks are bold and italic at once.
    if (opening.length !== mark.length && opening.length !== 3) continue;
    for (let index = 0; index < mark.length; index += 1) {
      dropped.add(opening.from + index).add(closing.from + index);
    }
  }
  return withChangedMarks(text, (position) => (dropped.has(position) ? '' : undefined));
}

/** The text with its lone marks escaped: the one in "Name *" would join those around the text. */
export function withEscapedMarks(text: string, mark: string): string {
  const runs = markRuns(text, mark.charAt(0));
  const paired = new Set(
    pairRuns(runs).pairs.flatMap(({ opening, closing }) => [opening, closing]),
  );
  const escaped = new Set<number>();
  for (const run of runs) {
    const isAtEnd = run.from === 0 || run.from + run.length === text.length;
    if (paired.has(run) || !(run.opens || run.closes || isAtEnd)) continue;
    for (let index = 0; index < run.length; index += 1) escaped.add(run.from + index);
  }
  return withChangedMarks(text, (position) =>
    escaped.has(position) ? `\\${text[position]}` : undefined,
  );
}
