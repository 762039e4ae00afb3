import path from 'node:path';
import type { DocumentStatus } from '../../types/documents.js';
import type { RepositoryInfo } from '../../types/repository.js';
import { type GitRunner, literalPath } from '../git/git-command.js';
import { readCommittedFile } from '../git/object-reader.js';
import { entryStatus } from '../repository/entry-types.js';
import { isMarkdownPath } from '../repository/file-types.js';
import { untrackedFiles } from '../repository/git-files.js';
import { worktreeGitFolder } from '../repository/head-files.js';
import { countChangedWords } from './changed-words.js';
import {
  type DocumentStatusOptions,
  documentStatusPayload,
  hashSource,
} from './document-status.js';
import { readDocumentText } from './document-text.js';
import { textWithSavedWords } from './saved-words.js';

interface MissingDocument {
  readonly text: string;
  /** The last commit that has it. */
  readonly commit: string;
}

async function findMissingDocument(
  root: string,
  file: string,
  gitRunner: GitRunner,
): Promise<MissingDocument> {
  const saved = textWithSavedWords(path.join(root, file));
  const present = await readCommittedFile(root, 'HEAD', file);
  if (present !== null) return { text: saved ?? present, commit: 'HEAD' };
  // Unlike "log", "rev-list" never prints signatures along.
  const args = ['rev-list', '-1', 'HEAD', '--', literalPath(file)];
  const removal = (await gitRunner(root, args)).stdout.trim();
  const commit = removal ? `${removal}^` : 'HEAD';
  return { text: saved ?? (await readCommittedFile(root, commit, file)) ?? '', commit };
}

interface MissingFile {
  readonly path: string;
  /** The hash of the text that the page has of it. */
  readonly sourceHash: string;
}

/**
 * The place of the document that came when another one went, and has its text or most of its words. Git
 * compares with what was committed only, which may be a small part of what was written since.
 */
async function findNewPlace(
  root: string,
  { path: file, sourceHash }: MissingFile,
  untracked: readonly string[],
  gitRunner: GitRunner,
): Promise<string> {
  const { text, commit } = await findMissingDocument(root, file, gitRunner);
  const args = ['diff', '--no-renames', '--diff-filter=A', '--name-only', '-z', commit];
  const added = (await gitRunner(root, args)).stdout.split('\0');
  let best = { place: '', deleted: Number.POSITIVE_INFINITY };
  for (const place of [...added, ...untracked].filter(isMarkdownPath)) {
    const candidate = await readDocumentText(path.join(root, place));
    if (hashSource(candidate.text) === sourceHash) return place;
    const { deleted, earlier } = countChangedWords(text, candidate.text);
    if (deleted < best.deleted && deleted < earlier / 2) best = { place, deleted };
  }
  return best.place;
}

/** The page asks again and again, mostly while no file comes or goes. */
let latest = { key: '', place: '' };

/** The document under the name that somebody gave it outside of the page; null when it was deleted. */
export async function findMovedDocument(
  repo: RepositoryInfo,
  missing: MissingFile,
  { gitRunner, ...options }: DocumentStatusOptions & { readonly gitRunner: GitRunner },
): Promise<DocumentStatus | null> {
  const { root, head } = repo;
  const index = entryStatus(path.join(worktreeGitFolder(root), 'index'));
  const untracked = (await untrackedFiles(root)).map((entry) => entry.path);
  const key = [root, head, index?.mtimeMs, ...Object.values(missing), ...untracked].join('\0');
  if (key !== latest.key) {
    latest = { key, place: await findNewPlace(root, missing, untracked, gitRunner) };
  }
  return latest.place ? documentStatusPayload(repo, latest.place, options) : null;
}
