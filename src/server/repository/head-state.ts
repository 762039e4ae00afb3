import { type Stats, statSync } from 'node:fs';
import path from 'node:path';
import type { RepositoryInfo } from '../../types/repository.js';
import { runGitCommand } from '../git/git-command.js';
import { type HeadState, readHeadFiles } from './head-files.js';
import { shareRuns } from '../../../public/share-runs.js';
import { currentBranchOrFallback, githubBlobRoot } from './repositories.js';

/** Branch and commit as cheaply as can be, since every request of the page asks for them. */
async function readHeadState(repo: RepositoryInfo): Promise<HeadState> {
  const found = readHeadFiles(repo);
  if (found) return found;
  try {
    const args = ['rev-parse', 'HEAD', '--symbolic-full-name', 'HEAD'];
    const [head = '', name = ''] = (await runGitCommand(repo.root, args)).stdout.trim().split('\n');
    return { head, branch: name.replace(/^refs\/heads\/|^HEAD$/, '') };
  } catch {
    // A branch without commits has a name all the same.
    return { head: repo.head, branch: await currentBranchOrFallback(repo) };
  }
}

function configStatus(commonDir: string): Stats | null {
  try {
    return statSync(path.join(commonDir, 'config'));
  } catch {
    return null;
  }
}

/** The record with the branch, head and code-host root that its worktree has now. */
export type RuntimeBranchReader = (repo: RepositoryInfo) => Promise<RepositoryInfo>;

/** A reader for one server; requests that arrive together share one reading. */
export function createRuntimeBranchReader(): RuntimeBranchReader {
  const readHead = shareRuns(readHeadState);
  let lastBlobRoot = { key: '', value: Promise.resolve<string | null>(null) };

  /** The remote can only change together with the repository's configuration file. */
  async function readBlobRoot(repo: RepositoryInfo, ref: string): Promise<string | null> {
    const config = repo.commonDir && configStatus(repo.commonDir);
    const key = config ? [ref, config.mtimeMs, config.size].join('\0') : '';
    if (key === '' || key !== lastBlobRoot.key) {
      lastBlobRoot = { key, value: githubBlobRoot(repo.root, ref) };
    }
    return lastBlobRoot.value;
  }

  return async (repo) => {
    const { branch, head } = await readHead(repo);
    const blobRoot = await readBlobRoot(repo, branch || head);
    const detached = branch === '';
    return { ...repo, branch, detached, head, githubBlobRoot: blobRoot ?? repo.githubBlobRoot };
  };
}
