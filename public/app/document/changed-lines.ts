import type { SourceLineRange } from '../../../src/types/source-lines.js';
import type { DocumentChangeModel } from '../../document-changes.js';

export type ChangeKind = 'added' | 'modified';
type LineChanges = ReadonlyMap<number, ChangeKind>;

/** What became of each changed line. One before which lines were deleted counts as modified. */
export function lineChanges({ changedLines, currentLines }: DocumentChangeModel): LineChanges {
  return new Map(
    changedLines.map((line) => [
      line,
      currentLines[line - 1]?.kind === 'added' ? 'added' : 'modified',
    ]),
  );
}

export function changedLinesWithin(
  changes: LineChanges,
  { start, end }: SourceLineRange,
): readonly number[] {
  const lines: number[] = [];
  for (let line = start; line <= end; line += 1) if (changes.has(line)) lines.push(line);
  return lines;
}

/** Lines that stand under one number were added only when all the changed ones were. */
export function documentChangeKindForRange(
  changes: LineChanges,
  lines: readonly number[],
): ChangeKind {
  return lines.every((line) => changes.get(line) === 'added') ? 'added' : 'modified';
}

export function markElement(element: HTMLElement, kind: ChangeKind): void {
  element.classList.toggle('is-added', kind === 'added');
  element.classList.toggle('is-modified', kind === 'modified');
  element.dataset['documentChangeKind'] = kind;
}

/** Marks line numbers; blocks further down get theirs when the reader comes near. */
export function markChangedButtons(
  changes: LineChanges,
  buttons: readonly (SourceLineRange & { readonly element: HTMLElement })[],
): void {
  for (const button of buttons) {
    const lines = changedLinesWithin(changes, button);
    if (lines.length === 0) continue;
    button.element.classList.add('is-document-change');
    markElement(button.element, documentChangeKindForRange(changes, lines));
  }
}
