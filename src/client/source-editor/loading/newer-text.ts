import { hunksBetween } from '../../../../public/hunks.js';
import { lineChangesBetween } from '../../../../public/line-changes.js';
import { minimalDocumentChange, type TextReplacement } from '../text-changes.js';

/** Who changes more than this at once has written something else. */
const MAX_LENGTH = 20_000;

/** How a text became another one, word by word. */
export function wordChanges(current: string, newer: string): readonly TextReplacement[] {
  if (current.length + newer.length > MAX_LENGTH) return [minimalDocumentChange(current, newer)];
  const [before = [], after = []] = [current, newer].map((text) => text.match(/\s+|\S+/g) ?? []);
  const changes: TextReplacement[] = [];
  let offset = 0;
  let word = 0;
  for (const { beforeStart, beforeEnd, afterStart, afterEnd } of hunksBetween(before, after)) {
    for (; word < beforeStart; word += 1) offset += (before[word] ?? '').length;
    const { from, to, insert } = minimalDocumentChange(
      before.slice(beforeStart, beforeEnd).join(''),
      after.slice(afterStart, afterEnd).join(''),
    );
    changes.push({ from: offset + from, to: offset + to, insert });
  }
  return changes;
}

/**
 * What others changed in a text, place by place: a cursor between two of their changes stays where it
 * is, where one change for both would carry it off.
 */
export function changesToNewerText(current: string, newer: string): readonly TextReplacement[] {
  const before = current.split('\n');
  const after = newer.split('\n');
  const changes: TextReplacement[] = [];
  let offset = 0;
  let line = 0;
  for (const { beforeStart, beforeEnd, afterStart, afterEnd } of lineChangesBetween(
    before,
    after,
  )) {
    for (; line < beforeStart; line += 1) offset += (before[line] ?? '').length + 1;
    // Lines go with the break behind them, the last ones with the break before them, if there is one.
    const isAtEnd = beforeEnd === before.length;
    const [above, below] = [isAtEnd && beforeStart > 0 ? '\n' : '', isAtEnd ? '' : '\n'];
    const join = (lines: readonly string[]) =>
      lines.length > 0 ? above + lines.join('\n') + below : '';
    const start = offset - above.length;
    const [old, now] = [before.slice(beforeStart, beforeEnd), after.slice(afterStart, afterEnd)];
    for (const { from, to, insert } of wordChanges(join(old), join(now))) {
      changes.push({ from: start + from, to: start + to, insert });
    }
  }
  return changes;
}
