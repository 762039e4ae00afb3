import { MARKDOWN_ENDING } from '../../file-address.js';
import { fileTypeForPath } from '../../file-types.js';
import { t } from './start-values.js';

const segmentsOf = (path: string) => path.split('/').filter(Boolean);

export function parentDirectoryPath(path: string): string {
  return segmentsOf(path).slice(0, -1).join('/');
}

/** The last name of a path; the root has a name for people. */
export function pathBasename(path: string): string {
  return segmentsOf(path).at(-1) ?? t('repository.home');
}

export function documentNameWithoutExtension(path: string): string {
  return pathBasename(path).replace(MARKDOWN_ENDING, '');
}

/** The length of a file's name without its ending; a name that begins with its only dot has none. */
export function stemLength(name: string): number {
  const dot = name.lastIndexOf('.');
  return dot > 0 ? dot : name.length;
}

/**
 * A document keeps its ending under a new name that says no other type. Names that no file can have
 * are left to the server.
 */
export function renamedDocument(path: string, name: string): string {
  const [ending = ''] = MARKDOWN_ENDING.exec(path) ?? [];
  const wanted = name.trim();
  const saysType = wanted.includes('.') && fileTypeForPath(wanted) !== null;
  return saysType || /^$|\.$/.test(wanted) ? wanted : wanted + ending;
}
