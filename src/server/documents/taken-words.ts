import { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { sha256 } from '../hashes.js';
import { worktreeGitFolder } from '../repository/head-files.js';

/**
 * What somebody wrote in a document, and what became of it: they saved "a b" (`text`), an agent made "a b c"
 * of it (`latest`), then a reset brought "a" back (`takenBackTo`).
 */
export interface SavedWords {
  /** What was saved here last, by any page. */
  readonly text: string;
  /** Milliseconds since the epoch. */
  readonly savedAt: number;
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

export function readTakenWords(root: string, file: string): SavedWords | null {
  try {
    return JSON.parse(readFileSync(placeOf(root, file), 'utf8'));
  } catch {
    return null;
  }
}

export function writeTakenWords(root: string, file: string, saved: SavedWords): void {
  const place = placeOf(root, file);
  try {
    mkdirSync(path.dirname(place), { recursive: true });
    // Whole or not at all, also when the server is killed.
    writeFileSync(`${place}.new`, JSON.stringify(saved));
    renameSync(`${place}.new`, place);
  } catch {
    // Where nobody may write in Git's folder, the words last as long as the server.
  }
}

export function removeTakenWords(root: string, file: string): void {
  try {
    rmSync(placeOf(root, file), { force: true });
  } catch {
    // It is not there either.
  }
}
