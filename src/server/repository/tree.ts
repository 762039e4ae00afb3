import { compareTreeNodes } from '../../../public/sidebar-navigation.js';
import type { FileTreeNode, TreeFile } from '../../types/file-tree.js';
import { attachDocumentTitles } from './document-titles.js';
import { listRepositoryFiles, type RepositoryFileRecord } from './file-listing.js';
import { isMarkdownPath } from './file-types.js';

interface FolderBuilder {
  readonly files: Map<string, TreeFile>;
  readonly folders: Map<string, FolderBuilder>;
}

const emptyFolder = (): FolderBuilder => ({ files: new Map(), folders: new Map() });

function fileNode(name: string, record: RepositoryFileRecord): TreeFile {
  const { path, kind, title, placeholder } = record;
  return {
    type: 'file',
    name,
    path,
    kind,
    ...(title ? { title } : {}),
    ...(placeholder ? { placeholder } : {}),
  };
}

function finishFolder({ files, folders }: FolderBuilder): FileTreeNode[] {
  const directories = [...folders].map(([name, folder]): FileTreeNode => {
    const children = finishFolder(folder);
    const [only] = children;
    const placeholderOnly = children.length === 1 && only?.type === 'file' && only.placeholder;
    return { type: 'directory', name, children, ...(placeholderOnly ? { placeholderOnly } : {}) };
  });
  return [...files.values(), ...directories].sort(compareTreeNodes);
}

export function treeFromFiles(records: readonly RepositoryFileRecord[]): FileTreeNode[] {
  const root = emptyFolder();
  for (const record of records) {
    const segments = record.path.split('/').filter(Boolean);
    const name = segments.pop();
    if (name === undefined) continue;
    let folder = root;
    for (const segment of segments) {
      const next = folder.folders.get(segment) ?? emptyFolder();
      folder.folders.set(segment, next);
      folder = next;
    }
    folder.files.set(name, fileNode(name, record));
  }
  return finishFolder(root);
}

/** The tree of the sidebar, with the titles of documents. */
export async function buildFileTree(repoRoot: string): Promise<FileTreeNode[]> {
  return treeFromFiles(await attachDocumentTitles(repoRoot, await listRepositoryFiles(repoRoot)));
}

/** The documents alone, without titles. */
export async function buildMarkdownTree(repoRoot: string): Promise<FileTreeNode[]> {
  const records = await listRepositoryFiles(repoRoot);
  return treeFromFiles(records.filter((record) => isMarkdownPath(record.path)));
}
