import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, readFile, rm, rmdir, stat, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { isProcessAlive } from '../../process-alive.js';
import { visibleStatus } from '../../repository/entry-types.js';
import { whenFree } from '../../when-free.js';
import type { MovedEntry } from './file-moves.js';

/** What has to be known to finish or take back a move whose process was killed. */
interface MoveJournal {
  readonly branch: string;
  readonly from: string;
  readonly to: string;
  /** Keeps the user's changes while the files are in between; empty when there are none. */
  readonly recoveryRef: string;
  readonly entries: readonly MovedEntry[];
}

/** Where a move keeps what it needs. */
export interface MoveFolder {
  /** In Git's own folder; its name tells the process. */
  readonly path: string;
  /** For the files, on the worktree's own disk, since they are renamed into place. */
  readonly files: string;
}

/** No move takes that long: another program has got the number of the process by now. */
const LONGEST_MOVE_MS = 10 * 60_000;

const underWay = new Set<string>();

const journalFile = (folder: Pick<MoveFolder, 'path'>) => path.join(folder.path, 'journal.json');

function besideWorktree(repoRoot: string, name: string): string {
  return path.join(repoRoot, '.corvane-moves', name);
}

export async function createMoveFolder(repoRoot: string, gitFolder: string): Promise<MoveFolder> {
  const parent = path.join(gitFolder, 'corvane-moves');
  await mkdir(parent, { recursive: true });
  const folder = await mkdtemp(path.join(parent, `move-${process.pid}-`));
  underWay.add(folder);
  const isSameDisk = (await stat(repoRoot)).dev === (await stat(gitFolder)).dev;
  const files = isSameDisk ? folder : besideWorktree(repoRoot, path.basename(folder));
  await mkdir(path.join(files, 'incoming'), { recursive: true });
  if (!isSameDisk) await writeFile(path.join(files, '.gitignore'), '*\n');
  return { path: folder, files };
}

export async function removeMoveFolder(repoRoot: string, folder: string): Promise<void> {
  const beside = besideWorktree(repoRoot, path.basename(folder));
  if (existsSync(beside)) {
    await whenFree(() => rm(beside, { recursive: true }));
    // Another move may have a folder there.
    await rmdir(path.dirname(beside)).catch(() => undefined);
  }
  await whenFree(() => rm(folder, { recursive: true, force: true }));
  underWay.delete(folder);
}

/** Leaves the folder for the next attempt to put its files back. */
export function abandonMoveFolder(folder: MoveFolder): void {
  underWay.delete(folder.path);
}

export async function writeJournal(folder: MoveFolder, journal: MoveJournal): Promise<void> {
  await writeFile(journalFile(folder), JSON.stringify(journal));
}

/** The folder of a move that another process began. */
export function openMoveFolder(repoRoot: string, folder: string): MoveFolder {
  const beside = besideWorktree(repoRoot, path.basename(folder));
  return { path: folder, files: existsSync(beside) ? beside : folder };
}

/** Null when the process ended before it had moved anything. */
export async function readJournal(folder: Pick<MoveFolder, 'path'>): Promise<MoveJournal | null> {
  try {
    const journal: MoveJournal = JSON.parse(await readFile(journalFile(folder), 'utf8'));
    return journal;
  } catch {
    return null;
  }
}

function isAbandoned(folder: string): boolean {
  const owner = Number(/^move-(\d+)-/.exec(path.basename(folder))?.[1]);
  if (owner === process.pid) return !underWay.has(folder);
  const begun = visibleStatus(folder)?.mtimeMs ?? Date.now();
  return !isProcessAlive(owner) || Date.now() - begun > LONGEST_MOVE_MS;
}

/** The folders of the moves that somebody works on, and of those that nobody works on any more. */
export async function findMoves(
  gitFolder: string,
): Promise<{ readonly underWay: readonly string[]; readonly abandoned: readonly string[] }> {
  const parent = path.join(gitFolder, 'corvane-moves');
  const names = await readdir(parent).catch(() => []);
  const folders = names
    .filter((name) => name.startsWith('move-'))
    .map((name) => path.join(parent, name));
  const abandoned = folders.filter(isAbandoned);
  return { abandoned, underWay: folders.filter((folder) => !abandoned.includes(folder)) };
}
