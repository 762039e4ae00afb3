import {
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import { sha256 } from '../hashes.js';
import { worktreeGitFolder } from '../repository/head-files.js';

/** As long as Git itself remembers where its branches were. */
const KEPT_MS = 90 * 24 * 60 * 60_000;

/**
 * What somebody wrote in a document, and what became of it: they saved "a b" (`text`), an agent made "a b c"
 * of it (`latest`), then a reset brought "a" back (`takenBackTo`).
 */
export interface SavedWords {
  /** What was saved here last, by any page. */
  readonly text: string;
  /** The commit that was checked out then; empty where none is known. */
  readonly head: string;
  /** What others have made of it. */
  readonly latest: string;
  /** The earlier text that the file was taken back to; null while it holds the words. */
  readonly takenBackTo: string | null;
}

/** Git neither shows nor publishes what lies in its own folder. */
function placeOf(root: string, file: string): string {
  const name = `${sha256(path.relative(root, file))}.json`;
  return path.join(worktreeGitFolder(root), 'corvane-taken-words', name);
}

function readWordsAt(place: string): SavedWords | null {
  try {
    return JSON.parse(readFileSync(place, 'utf8'));
  } catch {
    return null;
  }
}

export function readSavedWords(root: string, file: string): SavedWords | null {
  return readWordsAt(placeOf(root, file));
}

const tidiedFolders = new Set<string>();

/** Words that stayed in their file for long need no copy, nor do those of files that went. */
function removeOldWords(folder: string): void {
  if (tidiedFolders.has(folder)) return;
  tidiedFolders.add(folder);
  for (const name of readdirSync(folder)) {
    const place = path.join(folder, name);
    const isOld = statSync(place).mtimeMs < Date.now() - KEPT_MS;
    if (isOld && typeof readWordsAt(place)?.takenBackTo !== 'string') rmSync(place);
  }
}

function removeWordsAt(place: string): void {
  try {
    rmSync(place, { force: true });
  } catch {
    // It is not there either.
  }
}

export function writeSavedWords(root: string, file: string, saved: SavedWords): void {
  const place = placeOf(root, file);
  const incoming = `${place}.new`;
  try {
    mkdirSync(path.dirname(place), { recursive: true });
    // Whole or not at all, also when the server is killed.
    writeFileSync(incoming, JSON.stringify(saved));
    renameSync(incoming, place);
    removeOldWords(path.dirname(place));
  } catch {
    // Where nobody may write in Git's folder, the words last as long as the server. On a full disk the part
    // that was written would take the room of the next saves.
    removeWordsAt(incoming);
  }
}

export function removeSavedWords(root: string, file: string): void {
  removeWordsAt(placeOf(root, file));
}
