import { compareTreeNodes } from '../../../public/sidebar-navigation.js';
import type { FileTreeNode, TreeFile } from '../../types/file-tree.js';
import { attachDocumentTitles } from './document-titles.js';
import { listRepositoryFiles } from './file-listing.js';
import type { RepositoryFileRecord } from './file-record.js';

interface FolderBuilder {
  readonly files: Map<string, TreeFile>;
  readonly folders: Map<string, FolderBuilder>;
}

const emptyFolder = (): FolderBuilder => ({ files: new Map(), folders: new Map() });

function fileNode(
  name: string,
  { path, kind, title, placeholder }: RepositoryFileRecord,
): TreeFile {
  const node: TreeFile = { type: 'file', name, path, kind };
  if (placeholder) return { ...node, placeholder };
  return title ? { ...node, title } : node;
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
  const folders = new Map<string, FolderBuilder>();
  const folderAt = (path: string): FolderBuilder => {
    let folder = folders.get(path) ?? root;
    if (folder !== root) return folder;
    for (const segment of path.split('/').filter(Boolean)) {
      const next = folder.folders.get(segment) ?? emptyFolder();
      folder.folders.set(segment, next);
      folder = next;
    }
    folders.set(path, folder);
    return folder;
  };
  for (const record of records) {
    const nameStart = record.path.lastIndexOf('/') + 1;
    const name = record.path.slice(nameStart);
    folderAt(record.path.slice(0, nameStart)).files.set(name, fileNode(name, record));
  }
  return finishFolder(root);
}

/** The tree of the sidebar, with the titles of documents. */
export async function buildFileTree(repoRoot: string): Promise<FileTreeNode[]> {
  return treeFromFiles(await attachDocumentTitles(repoRoot, await listRepositoryFiles(repoRoot)));
}
