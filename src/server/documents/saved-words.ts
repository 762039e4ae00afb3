// Agents stash and reset, and hooks put changes aside while they run. All of it puts an earlier text back
// into the file, and the words that were saved here since then may be nowhere else.
import { existsSync } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import path from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { TakenBack } from '../../types/documents.js';
import { runGitCommand } from '../git/git-command.js';
import { sha256 } from '../hashes.js';
import { commonGitFolder, readHeadFiles } from '../repository/head-files.js';
import { isInsideFolder, toPosixPath } from '../repository/paths.js';
import { countChangedWords, missingWords } from './changed-words.js';
import { decodeDocument, readSettledDocumentText } from './document-text.js';
import { areLost, gitObjectOf, isCommitted, readCommonText } from './lost-words.js';
import {
  readSavedWords,
  removeSavedWords,
  type SavedWords,
  writeSavedWords,
} from './saved-words-file.js';

interface WrittenDocument {
  /** The folder of its worktree, which may lie in another one. */
  readonly root: string;
  /** Hashes of the texts that the file held, the one saved last behind all that it came after. */
  readonly texts: Set<string>;
  readonly saved: SavedWords | null;
  /** The commit that was checked out when the file was last seen to hold the latest of them. */
  readonly seenHead: string;
}

const documents = new Map<string, WrittenDocument>();

/** The commit of the branch; empty without one, as during a rebase. */
const headOf = (root: string) =>
  readHeadFiles({ root, commonDir: commonGitFolder(root) })?.head ?? '';

/** A file that got another name still has its words. */
function documentAt(root: string, file: string, text: string): WrittenDocument {
  const known = documents.get(file);
  if (known) return known;
  const hasMoved = (other: string) => isInsideFolder(root, other) && !existsSync(other);
  const [, source] =
    [...documents].find(([other, { saved }]) => saved?.latest === text && hasMoved(other)) ?? [];
  const saved = source?.saved ?? readSavedWords(root, file);
  const document = { root, texts: new Set(source?.texts), saved, seenHead: saved?.head ?? '' };
  documents.set(file, document);
  return document;
}

/** Words may be taken out of their file while no server runs, and must outlive it then, too. */
function setSavedWords(root: string, file: string, saved: SavedWords): void {
  const earlier = documents.get(file);
  const { texts = new Set<string>(), seenHead = '' } = earlier ?? {};
  documents.set(file, { root, texts, saved, seenHead: headOf(root) || seenHead });
  if (!isDeepStrictEqual(saved, earlier?.saved)) writeSavedWords(root, file, saved);
}

/** A person's own word: whatever the file held before is an earlier text from here on. */
export function noteSave(root: string, file: string, earlier: string, text: string): void {
  const { texts } = documentAt(root, file, earlier);
  const hash = sha256(text);
  texts.add(sha256(earlier)).delete(hash);
  texts.add(hash);
  setSavedWords(root, file, { text, head: headOf(root), latest: text, takenBackTo: null });
}

/** What a file held last with the words that were saved here; null where nobody wrote. */
export function textWithSavedWords(file: string): string | null {
  return documents.get(file)?.saved?.latest ?? null;
}

/** A new file under this name has nothing to do with the one that was there. */
export function forgetSavedWords(root: string, file: string): void {
  documents.delete(file);
  removeSavedWords(root, file);
}

/**
 * What a commit of the remote has, by whatever name, is lost by nothing that happens here. Later no branch may
 * have it as it was written: others correct it in a pull request and squash that, or a branch comes on which the
 * document still has its earlier name.
 */
export async function forgetPublishedWords(root: string, commit: string): Promise<void> {
  const written = [...documents].flatMap(([file, { root: ownRoot, saved }]) =>
    ownRoot === root && saved?.takenBackTo === null ? [{ file, text: saved.latest }] : [],
  );
  if (written.length === 0) return;
  const { stdout: published } = await runGitCommand(root, ['ls-tree', '-r', commit]);
  for (const { file, text } of written) {
    const name = toPosixPath(path.relative(root, file));
    const isPublished = published.includes(await gitObjectOf({ root, name }, text));
    const document = documents.get(file);
    if (!isPublished || document?.saved?.latest !== text) continue;
    // Words that are written from now on may be taken back to what the file held before.
    documents.set(file, { ...document, saved: null });
    removeSavedWords(root, file);
  }
}

/** Whether what was taken out is still missing, also when others have written on meanwhile. */
function isNearer(text: string, one: string, other: string): boolean {
  const distance = (from: string) => {
    const { deleted, written } = countChangedWords(from, text);
    return deleted + written;
  };
  return distance(one) <= distance(other);
}

function wasThereBefore({ texts }: WrittenDocument, saved: SavedWords, text: string): boolean {
  const [hash, savedHash] = [sha256(text), sha256(saved.text)];
  const order = [...texts];
  return order.includes(hash) && order.indexOf(hash) < order.indexOf(savedHash);
}

/** The text that a file was taken back to, where the saved words are lost by that; else null. */
async function findEarlierText(
  root: string,
  file: string,
  document: WrittenDocument,
  saved: SavedWords,
  text: string,
): Promise<string | null> {
  const isWhole = (words: string) => missingWords(words, text).size === 0;
  if (isWhole(saved.text) || isWhole(saved.latest)) return null;
  const place = { root, name: toPosixPath(path.relative(root, file)) };
  // An edit brings a new text.
  const isPutBack = wasThereBefore(document, saved, text) || (await isCommitted(place, text));
  // Another branch here is enough only before the server knows the file: later an agent may have left it
  // under an open page.
  const keepers = ['HEAD', '--remotes', ...(document.texts.size === 0 ? ['--branches'] : [])];
  const { seenHead } = document;
  if (!isPutBack || !(await areLost(place, { ...saved, seenHead }, text, keepers))) return null;
  // What others have published since was not there before: it stays when the words come back.
  const common = await readCommonText(place, seenHead);
  return common !== null && isNearer(text, common, saved.latest) ? common : text;
}

/**
 * Whether words that were saved here are missing in what a file holds now because another text was put back.
 * An edit that deletes them is followed, and so is what a page saves. Git may take longer to tell than to
 * bring the words back: whoever hears "outdated" reads the file again.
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
    const earlier = takenBackTo ?? (await findEarlierText(root, file, document, saved, text));
    const isTaken = earlier !== null && isNearer(text, earlier, latest);
    const present = isTaken ? decodeDocument(await readFile(file)).text : text;
    if (documents.get(file)?.saved !== saved || present !== text) return 'outdated';
    if (isTaken) {
      setSavedWords(root, file, { ...saved, takenBackTo: earlier });
      return { source: latest, sourceHash: sha256(latest), earlier };
    }
  }
  document.texts.add(sha256(text));
  if (saved) setSavedWords(root, file, { ...saved, latest: text, takenBackTo: null });
  return null;
}

/** When each file was last looked at: its own time, and the commit that was checked out. */
const looks = new Map<string, string>();

async function lookAt(root: string, file: string, head: string): Promise<void> {
  const look = `${(await stat(file)).mtimeMs} ${head}`;
  if (looks.get(file) === look) return;
  const { text, isExact } = await readSettledDocumentText(file);
  const isOutdated = isExact && (await findTakenBack(root, file, text)) === 'outdated';
  if (!isOutdated) looks.set(file, look);
}

const rootsInSight = new Set<string>();

/**
 * Looks at every file that somebody wrote in. An agent may take one back and write on in it before anybody
 * opens it: by then the words would seem to have gone by that edit. All pages ask for this every two seconds,
 * also for each of their pictures, and Git may need longer for many files.
 */
export async function lookAfterSavedWords(root: string): Promise<void> {
  if (rootsInSight.has(root)) return;
  rootsInSight.add(root);
  const head = headOf(root);
  for (const [file, document] of documents) {
    // Whoever opens a file that is gone or cannot be read is told.
    if (document.saved && document.root === root) {
      await lookAt(root, file, head).catch(() => undefined);
    }
  }
  rootsInSight.delete(root);
}
