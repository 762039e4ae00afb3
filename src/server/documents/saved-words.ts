// Agents stash and reset, and hooks put changes aside while they run. All of it puts an earlier text back
// into the file, and the words that were saved here since then may be nowhere else.
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import path from 'node:path';
import type { TakenBack } from '../../types/documents.js';
import { literalPath, runGitCommand } from '../git/git-command.js';
import { sha256 } from '../hashes.js';
import { isInsideFolder } from '../repository/paths.js';
import { countChangedWords } from './changed-words.js';
import { decodeDocument } from './document-text.js';
import {
  readTakenWords,
  removeTakenWords,
  type SavedWords,
  writeTakenWords,
} from './taken-words.js';

interface WrittenDocument {
  /** Hashes of the texts that the file held, the one saved last behind all that it came after. */
  readonly texts: Set<string>;
  readonly saved: SavedWords | null;
}

const documents = new Map<string, WrittenDocument>();

/** A file that got another name still has its words. */
function documentAt(root: string, file: string, text: string): WrittenDocument {
  const known = documents.get(file);
  if (known) return known;
  const hasMoved = (other: string) => isInsideFolder(root, other) && !existsSync(other);
  const [, source] =
    [...documents].find(([other, { saved }]) => saved?.latest === text && hasMoved(other)) ?? [];
  const saved = source?.saved ?? readTakenWords(root, file);
  const document = { texts: new Set(source?.texts), saved };
  documents.set(file, document);
  return document;
}

/** Words that are in no file must outlive the server. */
function setSavedWords(root: string, file: string, saved: SavedWords): void {
  const { texts = new Set<string>(), saved: earlier = null } = documents.get(file) ?? {};
  documents.set(file, { texts, saved });
  if (saved.takenBackTo === (earlier?.takenBackTo ?? null)) return;
  if (saved.takenBackTo === null) removeTakenWords(root, file);
  else writeTakenWords(root, file, saved);
}

/** A person's own word: whatever the file held before is an earlier text from here on. */
export function noteSave(root: string, file: string, earlier: string, text: string): void {
  const { texts } = documentAt(root, file, earlier);
  const hash = sha256(text);
  texts.add(sha256(earlier)).delete(hash);
  texts.add(hash);
  setSavedWords(root, file, { text, savedAt: Date.now(), latest: text, takenBackTo: null });
}

/** What a file held last with the words that were saved here; null where nobody wrote. */
export function textWithSavedWords(file: string): string | null {
  return documents.get(file)?.saved?.latest ?? null;
}

/** A new file under this name has nothing to do with the one that was there. */
export function forgetSavedWords(root: string, file: string): void {
  documents.delete(file);
  removeTakenWords(root, file);
}

/** Whether what was taken out is still missing, also when others have written on meanwhile. */
function isNearer(text: string, one: string, other: string): boolean {
  const distance = (from: string) => {
    const { deleted, written } = countChangedWords(from, text);
    return deleted + written;
  };
  return distance(one) <= distance(other);
}

/** Whether a document had a text in one of the commits that `revisions` name. */
async function wasCommitted(
  root: string,
  file: string,
  text: string,
  revisions: readonly string[],
): Promise<boolean> {
  const name = path.relative(root, file);
  try {
    const hashArgs = ['hash-object', '--stdin', '--path', name];
    const { stdout: object } = await runGitCommand(root, hashArgs, { input: text });
    const wanted = ['-1', '-m', '--format=%H', `--find-object=${object.trim()}`];
    const logArgs = ['log', ...wanted, ...revisions, '--', literalPath(name)];
    return (await runGitCommand(root, logArgs)).stdout !== '';
  } catch {
    // There are no commits.
    return false;
  }
}

function wasThereBefore({ texts }: WrittenDocument, saved: SavedWords, text: string): boolean {
  const [hash, savedHash] = [sha256(text), sha256(saved.text)];
  const order = [...texts];
  return order.includes(hash) && order.indexOf(hash) < order.indexOf(savedHash);
}

async function lostItsWords(
  root: string,
  file: string,
  document: WrittenDocument,
  saved: SavedWords,
  text: string,
): Promise<boolean> {
  const isMissing = [saved.text, saved.latest].every(
    (words) => countChangedWords(words, text).deleted > 0,
  );
  if (!isMissing) return false;
  // Commits tell their second only, and those that were made then may hold an answer to these words.
  const before = ['--all', `--before=${new Date(saved.savedAt - 1000).toISOString()}`];
  const isEarlier =
    wasThereBefore(document, saved, text) || (await wasCommitted(root, file, text, before));
  // What was published can be had again.
  return isEarlier && !(await wasCommitted(root, file, saved.text, ['--remotes']));
}

/**
 * Whether words that were saved here are missing in what a file holds now because it was taken back to an
 * earlier text. An edit that deletes them is followed, and so is what a page saves. Git may take longer to
 * tell than to bring the words back: whoever hears "outdated" reads the file again.
 */
export async function findTakenBack(
  root: string,
  file: string,
  text: string,
): Promise<TakenBack | 'outdated' | null> {
  const document = documentAt(root, file, text);
  const { saved } = document;
  if (saved && saved.latest !== text) {
    const { latest, takenBackTo } = saved;
    const isTaken =
      takenBackTo === null
        ? await lostItsWords(root, file, document, saved, text)
        : isNearer(text, takenBackTo, latest);
    const present = isTaken ? decodeDocument(await readFile(file)).text : text;
    if (documents.get(file)?.saved !== saved || present !== text) return 'outdated';
    if (isTaken) {
      const earlier = takenBackTo ?? text;
      setSavedWords(root, file, { ...saved, takenBackTo: earlier });
      return { source: latest, sourceHash: sha256(latest), earlier };
    }
  }
  document.texts.add(sha256(text));
  if (saved) setSavedWords(root, file, { ...saved, latest: text, takenBackTo: null });
  return null;
}
