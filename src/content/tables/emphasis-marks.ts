import { topLevelPositions } from './top-level-positions.js';

/** A whole run of one mark character, such as the "**" that opens a bold text. */
interface MarkRun {
  readonly from: number;
  readonly to: number;
  readonly opens: boolean;
  readonly closes: boolean;
}

function markRuns(text: string, character: string): MarkRun[] {
  const spans: { from: number; to: number }[] = [];
  for (const position of topLevelPositions(text, character)) {
    const last = spans.at(-1);
    if (last?.to === position) last.to += 1;
    else spans.push({ from: position, to: position + 1 });
  }
  return spans.map(({ from, to }) => {
    const before = text.charAt(from - 1);
    const after = text.charAt(to);
    // An underscore inside a word, as in "snake_case", marks nothing.
    const insideWord = (neighbour: string): boolean =>
      character === '_' && /[\p{L}\p{N}]/u.test(neighbour);
    return {
      from,
      to,
      opens: after.trim() !== '' && !insideWord(before),
      closes: before.trim() !== '' && !insideWord(after),
    };
  });
}

/** Whether a mark holds the text as a whole, which it does not in `**Yes** or **No**`. */
export function isWrappedIn(text: string, mark: string): boolean {
  if (!text.startsWith(mark) || !text.endsWith(mark)) return false;
  const inner = text.slice(mark.length, -mark.length);
  if (text.length <= 2 * mark.length || inner !== inner.trim()) return false;

  const runs = markRuns(text, mark.charAt(0));
  const first = runs.shift();
  const last = runs.pop();
  if (first?.from !== 0 || last?.to !== text.length) return false;
  const closing = [mark.length, first.to];
  return !runs.some((run) => run.closes && closing.includes(run.to - run.from));
}

/** The text without its own pairs of a mark: they would end the one that is put around it. */
export function withoutMark(text: string, mark: string): string {
  let plain = '';
  let copied = 0;
  let opening: MarkRun | null = null;
  for (const run of markRuns(text, mark.charAt(0))) {
    if (run.to - run.from !== mark.length) continue;
    if (opening && run.closes) {
      plain += text.slice(copied, opening.from) + text.slice(opening.to, run.from);
      copied = run.to;
      opening = null;
    } else if (run.opens) {
      opening = run;
    }
  }
  return plain + text.slice(copied);
}
