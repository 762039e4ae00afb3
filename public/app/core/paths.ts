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
  return pathBasename(path).replace(/\.mdx?$/i, '');
}

export function isMarkdownPath(path: string): boolean {
  return /\.mdx?$/i.test(path);
}
