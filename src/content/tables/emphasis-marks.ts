import { topLevelPositions } from './top-level-positions.js';

/** A whole run of one mark character, such as the "**" that opens a bold text. */
interface MarkRun {
  readonly from: number;
  readonly length: number;
  readonly opens: boolean;
  readonly closes: boolean;
}

function markRuns(text: string, character: string): MarkRun[] {
  const runs: { from: number; length: number }[] = [];
  for (const position of topLevelPositions(text, character)) {
    const last = runs.at(-1);
    if (last && last.from + last.length === position) last.length += 1;
    else runs.push({ from: position, length: 1 });
  }
  // An underscore inside a word, as in "snake_case", marks nothing.
  const isInWord = (neighbour: string): boolean =>
    character === '_' && /[\p{L}\p{N}]/u.test(neighbour);
  return runs.map(({ from, length }) => {
    const before = text.charAt(from - 1);
    const after = text.charAt(from + length);
    return {
      from,
      length,
      opens: after.trim() !== '' && !isInWord(before),
      closes: before.trim() !== '' && !isInWord(after),
    };
  });
}

/** Runs of equal length that hold a text between them, and the closing runs without a partner. */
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
  return { pairs, unpaired };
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

/** The text without its own pairs of a mark: they would end the one that is put around it. */
export function withoutMark(text: string, mark: string): string {
  const dropped = new Set<number>();
  for (const { opening, closing } of pairRuns(markRuns(text, mark.charAt(0))).pairs) {
    // Three marks are bold and italic at once.
    if (opening.length !== mark.length && opening.length !== 3) continue;
    for (let index = 0; index < mark.length; index += 1) {
      dropped.add(opening.from + index).add(closing.from + index);
    }
  }
  return text.replace(/[*_~]/g, (character, offset: number) =>
    dropped.has(offset) ? '' : character,
  );
}
