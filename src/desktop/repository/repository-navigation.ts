// Where the commands lead that go through the open repositories. No root is an empty text.
import { textField } from '../../../public/json-value.js';

export function repositoryAtIndex(roots: unknown, index: number): string {
  return Array.isArray(roots) ? textField(roots[index]) : '';
}

/** Goes up for a negative direction, else down, around both ends. */
export function adjacentRepository(
  roots: readonly string[],
  activeRoot: string,
  direction: number,
): string {
  const position = roots.indexOf(activeRoot);
  const next = direction < 0 ? Math.max(position, 0) - 1 : (position + 1) % roots.length;
  return roots.at(next) ?? '';
}

/** What is shown when a repository is closed: the one after it, or the last that is left. */
export function repositoryAfterClose(roots: readonly string[], closingRoot: string): string {
  const position = roots.indexOf(closingRoot);
  if (position < 0) return '';
  const left = roots.filter((root) => root !== closingRoot);
  return left[position] ?? left.at(-1) ?? '';
}
