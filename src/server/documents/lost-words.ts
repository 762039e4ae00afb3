// Words that a file lacks are lost when nobody deleted them, and no commit keeps them for their writer.
import { literalPath, runGitCommand } from '../git/git-command.js';
import { readCommittedFile } from '../git/object-reader.js';
import { SYNC_LOG_ACTION } from '../git/sync/waiting-commits.js';
import { missingWords } from './changed-words.js';
import type { SavedWords } from './saved-words-file.js';

/** A document by its name in the repository. */
interface Place {
  readonly root: string;
  readonly name: string;
}

/** The name that Git gives to this text of a document. */
export async function gitObjectOf({ root, name }: Place, text: string): Promise<string> {
  const args = ['hash-object', '--stdin', '--path', name];
  return (await runGitCommand(root, args, { input: text })).stdout.trim();
}

/** Whether any commit has this text of a document. */
export async function isCommitted(place: Place, text: string): Promise<boolean> {
  const { root, name } = place;
  try {
    const object = await gitObjectOf(place, text);
    const wanted = ['--all', '-1', '-m', '--format=%H', `--find-object=${object}`];
    return (await runGitCommand(root, ['log', ...wanted, '--', literalPath(name)])).stdout !== '';
  } catch {
    // There are no commits.
    return false;
  }
}

/**
 * What a document held where the branch of an earlier commit and the present one part. Null where it had none,
 * and where it now holds another text than HEAD: that did not come with the branch.
 */
export async function readCommonText({ root, name }: Place, head: string): Promise<string | null> {
  try {
    await runGitCommand(root, ['diff', '--quiet', 'HEAD', '--', literalPath(name)]);
    const { stdout } = await runGitCommand(root, ['merge-base', head, 'HEAD']);
    return await readCommittedFile(root, stdout.trim(), name);
  } catch {
    return null;
  }
}

async function listCommits(root: string, ...args: readonly string[]): Promise<readonly string[]> {
  const { stdout } = await runGitCommand(root, ['rev-list', ...args]).catch(() => ({ stdout: '' }));
  return stdout.split('\n').filter(Boolean);
}

const MADE_HERE = RegExp(`^(\\w+) (?:commit|${SYNC_LOG_ACTION}:|.*\\(continue\\))`, 'gm');

/**
 * What was committed here since HEAD was at a commit, by hand or by a sync. Whoever deletes words may commit
 * that. Only the order of the log tells: its times are those at which Git started, before hooks and editors.
 */
async function listEdits({ root, name }: Place, head: string): Promise<readonly string[]> {
  const args = ['log', '--walk-reflogs', '--no-show-signature', '--format=%H %gs', 'HEAD', '--'];
  const { stdout } = await runGitCommand(root, args).catch(() => ({ stdout: '' }));
  const [later = '', earlier] = `\n${stdout}`.split(`\n${head}`, 2);
  // A backup of the clone was put back: its log tells nothing of the time since.
  if (earlier === undefined) return [];
  const commits = Array.from(later.matchAll(MADE_HERE), ([, commit = '']) => commit);
  return listCommits(root, '--no-walk', ...commits, '--', literalPath(name));
}

/**
 * A commit, and all that `keepers` have got since. Where they have lost that one, the last before it that they
 * still have stands in its place.
 */
async function listKept(
  { root, name }: Place,
  head: string,
  keepers: readonly string[],
): Promise<readonly string[]> {
  const base = await listCommits(root, '--no-walk', head);
  const gone = await listCommits(root, '--boundary', ...base, '--not', ...keepers);
  const stayed = gone.filter((commit) => commit.startsWith('-')).map((commit) => commit.slice(1));
  // Git forgets what was replaced months ago: then the latest commits count.
  const since = base.length === 0 ? ['--max-count=100'] : ['--not', ...base];
  const args = ['--reverse', '--full-history', ...keepers, ...since, '--', literalPath(name)];
  return [...(gone.length === 0 ? base : stayed), ...(await listCommits(root, ...args))];
}

/**
 * Whether some words that were saved here are neither in the present text nor in a commit that `keepers` kept
 * or got since, though nobody deleted them. Who has all that was saved, or all that others made of it, misses
 * nothing.
 *
 * HEAD has "a", and somebody saves "a b c" (`text`). An agent deletes "b" and commits "a c" (`latest`), then
 * `git reset --hard origin/main` brings "a" back (`present`): "b" and "c" are missing. The agent's commit, one of
 * the `edits`, has no "b", so that was deleted. It has "c", but no branch has this commit any more, and nothing
 * that was `kept` has "c": it is lost. Had the agent pushed its commit to any branch, nothing would be.
 */
export async function areLost(
  place: Place,
  { text, latest, head, seenHead }: SavedWords & { readonly seenHead: string },
  present: string,
  keepers: readonly string[],
): Promise<boolean> {
  const edits = await listEdits(place, head);
  const unseen = new Set(await listEdits(place, seenHead));
  const kept = await listKept(place, head, keepers);
  const isLost = async (words: string) => {
    const missingIn = async (commit: string) =>
      missingWords(words, (await readCommittedFile(place.root, commit, place.name)) ?? '');
    let lost = [...missingWords(words, present)];
    const hadGone = missingWords(words, latest);
    for (const commit of edits) {
      if (lost.length === 0) return false;
      const deleted = await missingIn(commit);
      // The file may hold more than was staged, and still have had it when it was last seen.
      const isDeleted = (word: number) => unseen.has(commit) || hadGone.has(word);
      lost = lost.filter((word) => !deleted.has(word) || !isDeleted(word));
    }
    for (const commit of kept) {
      if (lost.length === 0) return false;
      const missing = await missingIn(commit);
      lost = lost.filter((word) => missing.has(word));
    }
    return lost.length > 0;
  };
  return (await isLost(text)) && (await isLost(latest));
}
