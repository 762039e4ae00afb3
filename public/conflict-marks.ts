import { lineAfter } from './found-lines.js';
import { lineChangesBetween } from './line-changes.js';

type Lines = readonly string[];

/** A merge that stopped in a text: Git's marks stand before its own side, and from there to the end. */
export interface Conflict {
  readonly start: number;
  readonly middle: number;
  readonly end: number;
}

/** The conflicts that Git left in a text, one after the other. */
export function conflictsIn(lines: Lines): readonly Conflict[] {
  const conflicts: Conflict[] = [];
  let start = -1;
  let middle = -1;
  for (const [index, line] of lines.entries()) {
    if (line.startsWith('<<<<<<< ')) [start, middle] = [index, -1];
    else if (start >= 0 && middle < 0 && /^(?:\|{7} .*|={7})$/.test(line)) middle = index;
    else if (middle >= 0 && line.startsWith('>>>>>>> ')) {
      conflicts.push({ start, middle, end: index + 1 });
      [start, middle] = [-1, -1];
    }
  }
  return conflicts;
}

/** A text as Git's own side has it. */
export function withoutConflicts(lines: Lines, conflicts: readonly Conflict[]): Lines {
  const parts: Lines[] = [];
  let done = 0;
  for (const { start, middle, end } of conflicts) {
    parts.push(lines.slice(done, start), lines.slice(start + 1, middle));
    done = end;
  }
  return [...parts, lines.slice(done)].flat();
}

/** Puts conflicts back around what the lines of their own side have become. */
export function withConflicts(joined: Lines, lines: Lines, conflicts: readonly Conflict[]): Lines {
  if (conflicts.length === 0) return joined;
  const changes = lineChangesBetween(withoutConflicts(lines, conflicts), joined);
  const parts: Lines[] = [];
  let done = 0;
  let taken = 0;
  for (const { start, middle, end } of conflicts) {
    const first = start - taken;
    const count = middle - start - 1;
    taken += end - start - count;
    const opening = Math.max(done, lineAfter(changes, first).start);
    const closing = count === 0 ? opening : lineAfter(changes, first + count - 1).end;
    const to = Math.max(opening, closing);
    parts.push(joined.slice(done, opening), lines.slice(start, start + 1));
    parts.push(joined.slice(opening, to), lines.slice(middle, end));
    done = to;
  }
  return [...parts, joined.slice(done)].flat();
}
