import type { DocumentSource } from '../../types/documents.js';
import type { RepositoryInfo } from '../../types/repository.js';
import { isExternalCommandExit } from '../external-command.js';
import type { GitRunner } from '../git/git-command.js';
import { readCommittedFile } from '../git/object-reader.js';

type ChangeBaseline = Pick<DocumentSource, 'changeBaselineAvailable' | 'changeBaselineSource'>;

type CommittedRepository = Pick<RepositoryInfo, 'root' | 'head'>;

/** The text at HEAD, with which the page marks what is not published yet. */
export async function documentChangeBaselinePayload(
  repo: CommittedRepository,
  relativePath: string,
  gitRunner: GitRunner | undefined,
): Promise<ChangeBaseline> {
  if (!gitRunner) return { changeBaselineAvailable: false };
  try {
    const changeBaselineSource = await committedText(repo, relativePath, gitRunner);
    return { changeBaselineAvailable: true, changeBaselineSource };
  } catch {
    // Without a commit there is no text yet; outside a worktree there is nothing to compare with.
    const isWorktree = await isInsideWorktree(repo.root, gitRunner);
    return isWorktree
      ? { changeBaselineAvailable: true, changeBaselineSource: '' }
      : { changeBaselineAvailable: false };
  }
}

/** The open document is asked for after each change on disk, mostly between the same two commits. */
let latest = { key: '', text: '' };

async function committedText(
  { root, head }: CommittedRepository,
  relativePath: string,
  gitRunner: GitRunner,
): Promise<string> {
  const key = head === '' ? '' : [root, head, relativePath].join('\0');
  if (key !== '' && key === latest.key) return latest.text;
  const showText = () =>
    gitRunner(root, ['show', `${head || 'HEAD'}:${relativePath}`]).then(
      ({ stdout }) => stdout,
      (error: unknown) => {
        // Git knows the commit, but the file is not in it.
        if (key !== '' && isExternalCommandExit(error, 128)) return '';
        throw error;
      },
    );
  const known = key === '' ? null : await readCommittedFile(root, head, relativePath);
  const text = known ?? (await showText());
  latest = { key, text };
  return text;
}

async function isInsideWorktree(root: string, gitRunner: GitRunner): Promise<boolean> {
  return gitRunner(root, ['rev-parse', '--is-inside-work-tree']).then(
    ({ stdout }) => stdout.trim() === 'true',
    () => false,
  );
}
