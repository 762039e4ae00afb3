import {
  copyFileSync,
  linkSync,
  lstatSync,
  mkdirSync,
  readlinkSync,
  renameSync,
  rmdirSync,
  symlinkSync,
  unlinkSync,
} from 'node:fs';
import path from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { entryStatus } from '../../repository/entry-types.js';
import { isFolderView } from '../../repository/file-record.js';
import { isExistingEntry, isMissingEntry } from '../../repository/paths.js';
import { whenFree } from '../../when-free.js';
import { ChangedMeanwhileError } from './changed-meanwhile.js';
import { type IncomingEntry, NoPlaceError } from './incoming-files.js';

/** Tells a file and its present content; null where nothing stands. */
type FileMark = string | null;

export interface MovedEntry extends IncomingEntry {
  /** The file that is to be replaced or removed, as it was before anybody compared it. */
  readonly seen: FileMark;
  /** The new file, which keeps its mark when it is moved into place. */
  readonly incoming: FileMark;
}

/** Entries on their way into a worktree, in the order in which they are moved. */
export interface FileMoves {
  readonly repoRoot: string;
  /** Holds the new files under "incoming" and keeps the old ones, by number, under "earlier". */
  readonly folder: string;
  readonly entries: readonly MovedEntry[];
}

function markOf(absolutePath: string): FileMark {
  try {
    const { ino, size, mtimeNs, mode } = lstatSync(absolutePath, { bigint: true });
    return [ino, size, mtimeNs, mode].join(' ');
  } catch (error) {
    if (isMissingEntry(error)) return null;
    throw error;
  }
}

export function planFileMoves(
  repoRoot: string,
  folder: string,
  entries: readonly IncomingEntry[],
): FileMoves {
  // What goes comes first: a new file may take the place of an old folder.
  const ordered = [
    ...entries.filter(({ after }) => after === 'none'),
    ...entries.filter(({ after }) => after !== 'none'),
  ];
  const marked = ordered.map((entry) => ({
    ...entry,
    seen: markOf(path.join(repoRoot, entry.path)),
    incoming: entry.after === 'file' ? markOf(path.join(folder, 'incoming', entry.path)) : null,
  }));
  return { repoRoot, folder, entries: marked };
}

/** Paths of one entry: in the worktree, of its new file, and of its old one. */
function placesOf({ repoRoot, folder }: FileMoves, entry: MovedEntry, index: number) {
  return {
    target: path.join(repoRoot, entry.path),
    incoming: path.join(folder, 'incoming', entry.path),
    earlier: path.join(folder, 'earlier', String(index)),
  };
}

function removeEmptyFolders(repoRoot: string, file: string): void {
  try {
    for (let folder = path.dirname(file); folder !== '.'; folder = path.dirname(folder)) {
      rmdirSync(path.join(repoRoot, folder));
    }
  } catch {
    // It holds something else.
  }
}

/** A link on the way would lead the new file out of the repository. */
function makeFolder(repoRoot: string, file: string): void {
  const folder = path.dirname(file);
  if (folder === '.') return;
  const found = entryStatus(path.join(repoRoot, folder));
  if (found && !found.isDirectory()) throw new NoPlaceError('ignoredName', folder);
  makeFolder(repoRoot, folder);
  if (!found) mkdirSync(path.join(repoRoot, folder));
}

function placeNewFile(incoming: string, target: string, file: string): void {
  if (isFolderView(file)) return renameSync(incoming, target);
  if (entryStatus(target)) throw new NoPlaceError('ignoredName', file);
  // A second name for a link is, on some systems, one for the file that it leads to.
  if (lstatSync(incoming).isSymbolicLink()) return renameSync(incoming, target);
  try {
    linkSync(incoming, target);
  } catch (error) {
    if (isExistingEntry(error)) throw new NoPlaceError('ignoredName', file);
    // Some file systems give a file only one name.
    renameSync(incoming, target);
  }
}

/** Keeps the old file itself, not a copy, so that what is still being written to it is not lost. */
function keepEarlier(target: string, earlier: string): void {
  if (lstatSync(target).isSymbolicLink()) return symlinkSync(readlinkSync(target), earlier);
  try {
    linkSync(target, earlier);
  } catch {
    copyFileSync(target, earlier);
  }
}

function moveEntry(moves: FileMoves, entry: MovedEntry, index: number): void {
  const { repoRoot } = moves;
  const { path: file, before, after, seen } = entry;
  const { target, incoming, earlier } = placesOf(moves, entry, index);
  if (before === 'submodule') {
    // One that is checked out stays, as Git leaves it.
    removeEmptyFolders(repoRoot, path.join(file, 'any'));
  } else if (before === 'file') {
    if (markOf(target) !== seen) throw new ChangedMeanwhileError('file', file);
    if (after === 'file') {
      keepEarlier(target, earlier);
      return renameSync(incoming, target);
    }
    if (seen !== null) renameSync(target, earlier);
    removeEmptyFolders(repoRoot, file);
  }
  if (after === 'none') return;
  makeFolder(repoRoot, file);
  if (after === 'file') placeNewFile(incoming, target, file);
  else mkdirSync(target, { recursive: true });
}

/** Whether an old file was still written to after it had been replaced. */
function isWrittenLate(earlier: string, seen: FileMark): boolean {
  const mark = markOf(earlier);
  const isSameFile = mark?.split(' ', 1).join() === seen?.split(' ', 1).join();
  return isSameFile && mark !== seen;
}

/** The old files that somebody wrote to when others had taken their places. */
export function filesWrittenLate(moves: FileMoves) {
  return moves.entries.flatMap((entry, index) => {
    const { target, earlier } = placesOf(moves, entry, index);
    const isLate = entry.before === 'file' && isWrittenLate(earlier, entry.seen);
    return isLate ? [{ path: entry.path, target, earlier }] : [];
  });
}

/** Moves everything into place. When it rejects, `takeBack` has to follow. */
export async function moveFiles(moves: FileMoves): Promise<void> {
  mkdirSync(path.join(moves.folder, 'earlier'), { recursive: true });
  for (const [index, entry] of moves.entries.entries()) {
    // Other requests have their turn, but nothing comes between a look and its move.
    if (index % 100 === 99) await setImmediate();
    await whenFree(() => moveEntry(moves, entry, index));
  }
}

/** Rejects when somebody wrote to one of the files, old or new, since it was moved. */
export function assertUndisturbed(moves: FileMoves): void {
  // Where letter case does not count, the old name of a renamed file finds the new one.
  const newFiles = new Set(moves.entries.map((entry) => entry.incoming));
  for (const [index, entry] of moves.entries.entries()) {
    const { target } = placesOf(moves, entry, index);
    const isSavedAgain =
      entry.after === 'file'
        ? markOf(target) !== entry.incoming
        : entryStatus(target)?.isDirectory() === false && !newFiles.has(markOf(target));
    if (isSavedAgain) throw new ChangedMeanwhileError('file', entry.path);
  }
  const [late] = filesWrittenLate(moves);
  if (late) throw new ChangedMeanwhileError('file', late.path);
}

function takeEntryBack(moves: FileMoves, entry: MovedEntry, index: number): void {
  const { repoRoot } = moves;
  const { target, earlier } = placesOf(moves, entry, index);
  const current = markOf(target);
  if (entry.after === 'file' && entry.before !== 'file' && current === entry.incoming) {
    unlinkSync(target);
    removeEmptyFolders(repoRoot, entry.path);
  }
  if (entry.after === 'submodule') removeEmptyFolders(repoRoot, path.join(entry.path, 'any'));
  if (entry.before === 'submodule') mkdirSync(target, { recursive: true });
  if (entry.before !== 'file' || markOf(earlier) === null) return;
  // Anything else was saved since, and is newer than both.
  if (current !== null && current !== entry.incoming) return;
  makeFolder(repoRoot, entry.path);
  renameSync(earlier, target);
}

/** Puts the old files back, in whatever state the move was left; what was saved since stays. */
export async function takeBack(moves: FileMoves): Promise<void> {
  const failures: unknown[] = [];
  for (const [index, entry] of [...moves.entries.entries()].reverse()) {
    try {
      await whenFree(() => takeEntryBack(moves, entry, index));
    } catch (error) {
      failures.push(error);
    }
  }
  if (failures.length > 0) throw new AggregateError(failures, 'Some files could not be put back.');
}
