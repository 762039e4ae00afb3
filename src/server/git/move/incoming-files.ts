import path from 'node:path';
import { textProperty } from '../../external-command.js';
import { entryStatus } from '../../repository/entry-types.js';
import type { Conflict } from '../conflict.js';
import type { GitCommandRunner } from '../git-command.js';

type EntryKind = 'none' | 'file' | 'submodule';

/** A path that holds something else in the new commit. */
export interface IncomingEntry {
  readonly path: string;
  readonly before: EntryKind;
  readonly after: EntryKind;
}

function entryKind(mode: string): EntryKind {
  if (mode === '000000') return 'none';
  return mode === '160000' ? 'submodule' : 'file';
}

/** Reads what Git prints for "--raw", "--no-renames" and "-z". */
function incomingEntries(output: string): IncomingEntry[] {
  const fields = output.split('\0').values();
  const entries: IncomingEntry[] = [];
  for (const field of fields) {
    const file = fields.next().value;
    if (file === undefined) break;
    const [before = '', after = ''] = field.slice(1).split(' ');
    entries.push({ path: file, before: entryKind(before), after: entryKind(after) });
  }
  return entries;
}

/** Older systems wrote names in other encodings than UTF-8. Nobody can open such a file here. */
export function unreadableFiles(
  { entries }: Pick<IncomingFiles, 'entries'>,
  when: 'before' | 'after',
): readonly string[] {
  const files = entries.filter((entry) => entry[when] === 'file').map((entry) => entry.path);
  return files.filter((file) => file.includes('\uFFFD'));
}

/** What somebody published has no place here. */
export class NoPlaceError extends Error {
  override readonly name = 'NoPlaceError';
  readonly conflict: Conflict;

  constructor(kind: 'unreadableName' | 'ignoredName' | 'sameName', files: string) {
    super(
      kind === 'unreadableName'
        ? `This computer cannot read the name ${files}.`
        : `${files} would be overwritten.`,
    );
    this.conflict = { kind, files };
  }
}

/** The file that this system's Git refuses for its name: Windows holds none with a "?" or a ":". */
function refusedName(error: unknown): string | undefined {
  return /^error: invalid path '(.+)'$/m.exec(textProperty(error, 'stderr'))?.[1];
}

export interface IncomingFiles {
  /** Without what the user keeps off this disk. */
  readonly entries: readonly IncomingEntry[];
  /** Paths outside the part of the repository that is checked out. */
  readonly notCheckedOut: readonly string[];
}

/**
 * Has Git write the files in which two commits differ into an empty folder, as it would write them
 * into the worktree: with line endings, filters and links. When it fails, nothing has happened yet.
 */
export async function writeIncomingFiles({
  repoRoot,
  gitFolder,
  from,
  to,
  target,
  indexPath,
  run,
}: {
  readonly repoRoot: string;
  readonly gitFolder: string;
  readonly from: string;
  readonly to: string;
  readonly target: string;
  readonly indexPath: string;
  readonly run: GitCommandRunner;
}): Promise<IncomingFiles> {
  const environment = {
    GIT_DIR: gitFolder,
    GIT_WORK_TREE: target,
    GIT_INDEX_FILE: indexPath,
  };
  const git = async (...args: string[]) => (await run(repoRoot, args, { environment })).stdout;
  await git('read-tree', from);
  const difference = ['diff-tree', '-r', '--raw', '--no-renames', '--no-abbrev', '-z', from, to];
  const entries = incomingEntries(await git(...difference));
  const [unreadable] = unreadableFiles({ entries }, 'after');
  const failure = (error: unknown) => {
    const name = unreadable ?? refusedName(error);
    return name === undefined ? error : new NoPlaceError('unreadableName', name);
  };

  const settings = ['-c', 'core.longPaths=true'];
  const checkout = [...settings, 'read-tree', '--no-recurse-submodules', '-m', '-u', from, to];
  await git(...checkout).catch((error: unknown) => {
    throw failure(error);
  });
  const isWritten = ({ path: file, after }: IncomingEntry) =>
    after !== 'file' || entryStatus(path.join(target, file)) !== null;
  if (entries.every(isWritten)) return { entries, notCheckedOut: [] };

  // Outside the part that is checked out, somebody may have files all the same.
  const present = entries
    .filter((entry) => !isWritten(entry) && entryStatus(path.join(repoRoot, entry.path)) !== null)
    .map((entry) => `${entry.path}\0`);
  const write = ['checkout-index', '--ignore-skip-worktree-bits', '-z', '--stdin'];
  await run(repoRoot, write, { environment, input: present.join('') }).catch((error: unknown) => {
    throw failure(error);
  });

  const listed = (await git('ls-files', '-t', '-z')).split('\0');
  const skipped = new Set(
    listed.filter((line) => line.startsWith('S ')).map((line) => line.slice(2)),
  );
  const missing = entries.filter((entry) => !isWritten(entry));
  const lost = missing.find((entry) => !skipped.has(entry.path));
  if (lost) throw failure(new Error(`Git could not write ${lost.path}`));
  return {
    entries: entries.filter(isWritten),
    notCheckedOut: missing.map((entry) => entry.path),
  };
}
