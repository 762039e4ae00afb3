import { MARKDOWN_ENDING } from '../../file-address.js';
import { t } from './start-values.js';

const segmentsOf = (path: string) => path.replaceAll('\\', '/').split('/').filter(Boolean);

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

/** A document stays one under a new name that says nothing else. */
export function renamedDocument(path: string, name: string): string {
  const [ending = ''] = MARKDOWN_ENDING.exec(path) ?? [];
  return name.trim() === '' || name.includes('.') ? name : name.trim() + ending;
}
