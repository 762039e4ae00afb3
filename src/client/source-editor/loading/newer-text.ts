import { hunksBetween } from '../../../../public/document-changes.js';
import { minimalDocumentChange, type TextReplacement } from '../text-changes.js';

/**
 * What others changed in a text, place by place: a cursor between two of their changes stays in its
 * line, where one change for both would carry it off.
 */
export function changesToNewerText(current: string, newer: string): readonly TextReplacement[] {
  const before = current.split('\n');
  const after = newer.split('\n');
  const changes: TextReplacement[] = [];
  let offset = 0;
  let line = 0;
  for (const { beforeStart, beforeEnd, afterStart, afterEnd } of hunksBetween(before, after)) {
    for (; line < beforeStart; line += 1) offset += (before[line] ?? '').length + 1;
    const isAtEnd = beforeEnd === before.length;
    // Lines go with the break behind them, the last ones with the break before them.
    const join = (lines: readonly string[]) =>
      lines.map((text) => (isAtEnd && beforeStart > 0 ? `\n${text}` : `${text}\n`)).join('');
    const old = join(before.slice(beforeStart, beforeEnd));
    const { from, to, insert } = minimalDocumentChange(
      old,
      join(after.slice(afterStart, afterEnd)),
    );
    const start = isAtEnd && beforeStart > 0 ? offset - 1 : offset;
    changes.push({ from: start + from, to: start + to, insert });
  }
  return changes;
}
