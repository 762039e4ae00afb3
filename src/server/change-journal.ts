import { randomUUID } from 'node:crypto';
import { closeSync, fsync, mkdirSync, openSync, statSync, writeFileSync } from 'node:fs';
import { open, readdir, readFile, rename, rm, unlink } from 'node:fs/promises';
import path from 'node:path';
import { promisify } from 'node:util';
import { textProperty } from './external-command.js';
import { type FileChange, moveExclusively, overwriteFile } from './file-changes.js';
import { isProcessAlive } from './process-alive.js';
import { readAll } from './read-all.js';
import { entryStatus, isSameEntry } from './repository/entry-types.js';
import { worktreeGitFolder } from './repository/head-files.js';
import { ifAvailable, isExistingEntry } from './repository/paths.js';
import { whenFree } from './when-free.js';

/** Longer than any change takes; a process with the same number is another one by then. */
const LONGEST_CHANGE_MS = 30_000;

const flushToDisk = promisify(fsync);

/** Files that change together: one may move, and then others get a new text. */
export interface ChangePlan {
  readonly move?: { readonly from: string; readonly to: string };
  /** A file that moves stands here under its new path. */
  readonly changes: readonly FileChange[];
}

/** A plan as it is written down: paths are relative to the repository, whose folder may move. */
interface JournalEntry {
  readonly move: ChangePlan['move'] | null;
  readonly changes: readonly (FileChange & { readonly mtimeMs: number })[];
}

/** The first line of a journal. The contents follow as they are: every save waits for them. */
interface JournalHead {
  readonly move: ChangePlan['move'] | null;
  readonly changes: readonly {
    readonly file: string;
    readonly mtimeMs: number;
    readonly earlierLength: number;
    readonly contentLength: number;
  }[];
}

/** Git neither shows nor publishes what lies in its own folder. */
function journalFolder(repoRoot: string): string {
  return path.join(worktreeGitFolder(repoRoot), 'corvane-changes');
}

/**
 * Carries out a plan that is written down first: when the process or the machine stops in the
 * middle, `finishInterruptedChanges` does the rest, so that no text stays half written.
 */
export async function withJournal<Result>(
  repoRoot: string,
  plan: ChangePlan,
  change: () => Promise<Result>,
): Promise<Result> {
  const journal = await writeJournal(repoRoot, plan);
  try {
    const result = await change();
    await readAll(plan.changes, ({ file }) => flush(file));
    return result;
  } finally {
    if (journal !== null) await remove(journal);
  }
}

/**
 * Answers null where nobody may write in Git's folder; people can still save there. On a full disk
 * it fails before any file is touched: some file systems could not even bring the old text back.
 * Every save waits for it, so only the disk itself is waited for in the background.
 */
async function writeJournal(repoRoot: string, plan: ChangePlan): Promise<string | null> {
  const { move } = plan;
  const relative = (file: string) => path.relative(repoRoot, file);
  const changes = plan.changes.map(({ file, earlier, content }) => ({
    file: relative(file),
    earlier,
    content,
    mtimeMs: statSync(file === move?.to ? move.from : file).mtimeMs,
  }));
  const entry: JournalEntry = {
    move: move ? { from: relative(move.from), to: relative(move.to) } : null,
    changes,
  };
  const folder = journalFolder(repoRoot);
  const journal = path.join(folder, `${process.pid}-${randomUUID()}.json`);
  try {
    makeFolder(folder);
    const descriptor = openSync(journal, 'wx');
    try {
      writeFileSync(descriptor, journalBytes(entry));
      await flushToDisk(descriptor);
    } finally {
      closeSync(descriptor);
    }
    return journal;
  } catch (error) {
    await remove(journal);
    // A rename may change more text than one journal can hold.
    if (isForbiddenPlace(error) || error instanceof RangeError) return null;
    throw error;
  }
}

function makeFolder(folder: string): void {
  try {
    mkdirSync(folder);
  } catch (error) {
    if (!isExistingEntry(error)) throw error;
  }
}

function isForbiddenPlace(error: unknown): boolean {
  return ['ENOENT', 'EACCES', 'EPERM', 'EROFS'].includes(textProperty(error, 'code'));
}

/** One that stayed would be carried out by the next start, and could take a correction back. */
async function remove(journal: string): Promise<void> {
  await whenFree(() => rm(journal, { force: true })).catch(() => undefined);
}

async function flush(file: string): Promise<void> {
  const handle = await open(file, 'r+');
  try {
    await handle.datasync();
  } finally {
    await handle.close();
  }
}

/**
 * Does the rest of what an earlier process left half done. To be run before anybody reads or writes
 * in the repository. A text that somebody wrote since then stays.
 */
export async function finishInterruptedChanges(repoRoot: string): Promise<void> {
  const folder = journalFolder(repoRoot);
  for (const name of await ifAvailable(readdir(folder), [])) {
    const journal = path.join(folder, name);
    const begun = entryStatus(journal)?.mtimeMs;
    // Another server has finished its change meanwhile.
    if (begun === undefined) continue;
    const pid = Number.parseInt(name, 10);
    const isRunning = pid !== process.pid && isProcessAlive(pid);
    if (isRunning && Date.now() - begun < LONGEST_CHANGE_MS) continue;
    const entry = parseEntry(await ifAvailable(readFile(journal), Buffer.alloc(0)));
    if (entry) await finishChanges(repoRoot, entry, begun);
    await remove(journal);
  }
}

function journalBytes({ move, changes }: JournalEntry): Buffer {
  const head: JournalHead = {
    move,
    changes: changes.map(({ file, mtimeMs, earlier, content }) => ({
      file,
      mtimeMs,
      earlierLength: earlier.length,
      contentLength: content.length,
    })),
  };
  const contents = changes.flatMap(({ earlier, content }) => [earlier, content]);
  return Buffer.concat([Buffer.from(`${JSON.stringify(head)}\n`), ...contents]);
}

function parseHead(text: string): JournalHead | null {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/** A journal that breaks off was interrupted itself, before any file was touched. */
function parseEntry(bytes: Buffer): JournalEntry | null {
  let position = bytes.indexOf('\n') + 1;
  const head = parseHead(bytes.toString('utf8', 0, position));
  if (!head) return null;
  const { move, changes } = head;
  const next = (length: number) => bytes.subarray(position, (position += length));
  const entry = {
    move,
    changes: changes.map(({ file, mtimeMs, earlierLength, contentLength }) => ({
      file,
      mtimeMs,
      earlier: next(earlierLength),
      content: next(contentLength),
    })),
  };
  return position > bytes.length ? null : entry;
}

async function finishChanges(
  repoRoot: string,
  { move, changes }: JournalEntry,
  begun: number,
): Promise<void> {
  if (move) {
    const isMoved = await finishMove(path.join(repoRoot, move.from), path.join(repoRoot, move.to));
    if (!isMoved) return;
  }
  for (const { file: relativePath, mtimeMs, ...texts } of changes) {
    const file = path.join(repoRoot, relativePath);
    const status = entryStatus(file);
    if (!status?.isFile()) continue;
    const present = await readFile(file);
    const change = { file, ...texts };
    const isOurs = present.equals(change.earlier)
      ? status.mtimeMs === mtimeMs
      : status.mtimeMs - begun < LONGEST_CHANGE_MS && isHalfWritten(present, change);
    if (isOurs) overwriteFile({ ...change, earlier: present });
  }
}

/** A file is written from its beginning, and cut to its length at last. */
function isHalfWritten(present: Buffer, { earlier, content }: FileChange): boolean {
  let written = 0;
  while (written < present.length && present[written] === content[written]) written += 1;
  return present.subarray(written).equals(earlier.subarray(written));
}

/** Answers whether the file is in its new place. */
async function finishMove(from: string, to: string): Promise<boolean> {
  const source = entryStatus(from);
  const target = entryStatus(to);
  if (!source) return target !== null;
  if (!target) return moveExclusively(from, to);
  if (!isSameEntry(from, to)) return false;
  // Where letter case is ignored, both names may be the one that the file has.
  if (from.toLowerCase() === to.toLowerCase()) await rename(from, to);
  else await unlink(from);
  return true;
}
