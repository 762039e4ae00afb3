import { type Stats, statSync } from 'node:fs';
import path from 'node:path';
import { shareRuns } from '../../../public/share-runs.js';
import type { RepositoryInfo } from '../../types/repository.js';
import { runGitCommand } from '../git/git-command.js';
import { githubBlobRootOfRemote } from './github-remote.js';
import { type HeadState, readHeadFiles } from './head-files.js';
import { currentBranchOrFallback, readOrigin } from './repositories.js';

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
  let configuration = '';
  let origin: Promise<string> | null = null;

  /**
   * It can only change together with the repository's configuration file. No save waits until Git has
   * read that again: the earlier one holds so long.
   */
  function knownOrigin({ root, commonDir }: RepositoryInfo): Promise<string> {
    const config = commonDir && configStatus(commonDir);
    const version = config ? `${config.mtimeMs} ${config.size}` : '';
    if (origin && version !== '' && version === configuration) return origin;
    configuration = version;
    const latest = readOrigin(root).catch(() => '');
    origin ??= latest;
    void latest.then(() => {
      if (configuration === version) origin = latest;
    });
    return origin;
  }

  return async (repo) => {
    const { branch, head } = await readHead(repo);
    const blobRoot = githubBlobRootOfRemote(await knownOrigin(repo), branch || head);
    const detached = branch === '';
    return { ...repo, branch, detached, head, githubBlobRoot: blobRoot ?? repo.githubBlobRoot };
  };
}
