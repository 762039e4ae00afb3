import { stat } from 'node:fs/promises';
import path from 'node:path';
import { runGitCommand } from '../git/git-command.js';
import { fileRecord, isFolderView, type RepositoryFileRecord } from './file-record.js';
import { worktreeGitFolder } from './head-files.js';

type FileRecords = readonly RepositoryFileRecord[];

const SUBMODULE_MODE = '160000';

async function listFiles(repoRoot: string, ...args: string[]): Promise<string[]> {
  const { stdout } = await runGitCommand(repoRoot, ['ls-files', ...args, '-z']);
  return stdout.split('\0').filter(Boolean);
}

/** Files that Git would add, as their names tell; a repository among them ends in "/". */
export async function untrackedFiles(repoRoot: string): Promise<FileRecords> {
  const paths = await listFiles(repoRoot, '--others', '--exclude-standard');
  return paths.filter((file) => !isFolderView(file)).map((filePath) => fileRecord(filePath));
}

async function readIndex(repoRoot: string): Promise<FileRecords> {
  const files = new Map<string, RepositoryFileRecord>();
  for (const entry of await listFiles(repoRoot, '--stage')) {
    const filePath = entry.slice(entry.indexOf('\t') + 1);
    const isSubmodule = entry.startsWith(SUBMODULE_MODE);
    files.set(filePath, fileRecord(filePath, isSubmodule ? 'submodule' : null));
  }
  return [...files.values()];
}

interface TrackedFiles {
  /** Tells one state of Git's index from another. */
  readonly signature: string;
  readonly files: FileRecords;
}

/** The page polls the tree, so the index is read only when Git has written it. */
const trackedByRepository = new Map<string, TrackedFiles>();

async function indexSignature(repoRoot: string): Promise<string> {
  try {
    const index = await stat(path.join(worktreeGitFolder(repoRoot), 'index'));
    return [index.ino, index.size, index.mtimeMs, index.ctimeMs].join(':');
  } catch {
    return '';
  }
}

/** Files in Git's index, as their names tell; they may have gone or be something else by now. */
export async function trackedFiles(repoRoot: string): Promise<FileRecords> {
  const signature = await indexSignature(repoRoot);
  const known = trackedByRepository.get(repoRoot);
  if (known && signature !== '' && known.signature === signature) return known.files;
  const files = await readIndex(repoRoot);
  trackedByRepository.set(repoRoot, { signature, files });
  return files;
}
