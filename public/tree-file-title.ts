import type { TreeFile } from '../src/types/file-tree.js';
import { MARKDOWN_ENDING } from './file-address.js';

interface TitledFile {
  readonly kind: string;
  readonly name?: string;
  readonly path?: string;
}

interface TitleOptions {
  readonly showDocumentTitles?: boolean;
}

interface TreeFileLine {
  readonly kind: 'filename' | 'title';
  readonly text: string;
}

interface TreeFilePresentation {
  readonly filename: string;
  /** Empty when the row shows no title. */
  readonly title: string;
  readonly lines: readonly TreeFileLine[];
}

export function treeFilenameContainsHan(filename: string): boolean {
  return /\p{Script=Han}/u.test(filename);
}

/** A name in Chinese already says what the document is about. */
export function treeFileCanShowDocumentTitle({ kind, name, path = '' }: TitledFile): boolean {
  if (kind !== 'markdown') return false;
  return !treeFilenameContainsHan(name || (path.split(/[\\/]/).at(-1) ?? ''));
}

export function displayedTreeFileTitle(
  file: Pick<TreeFile, 'kind' | 'name' | 'title'>,
  { showDocumentTitles = true }: TitleOptions = {},
): string {
  if (!showDocumentTitles || !treeFileCanShowDocumentTitle(file)) return '';
  const title = file.title?.trim() ?? '';
  // Most titles have nothing to do with the name, and a search asks for thousands.
  const isName =
    file.name.startsWith(title) &&
    [file.name, file.name.replace(MARKDOWN_ENDING, '')].includes(title);
  return isName ? '' : title;
}

/** The lines of a file's row in the tree. */
export function treeFilePresentation(
  file: Pick<TreeFile, 'kind' | 'name' | 'title'>,
  options?: TitleOptions,
): TreeFilePresentation {
  const title = displayedTreeFileTitle(file, options);
  const lines: TreeFileLine[] = [{ kind: 'filename', text: file.name }];
  if (title !== '') lines.push({ kind: 'title', text: title });
  return { filename: file.name, title, lines };
}
