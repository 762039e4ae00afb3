import { mkdtemp, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { runGitCommand } from '../src/server/git/git-command.js';
import { gitStatusPayload } from '../src/server/git/git-status.js';
import { syncSelectedFiles } from '../src/server/git/sync/git-sync.js';
import { createRepositoryInfo } from '../src/server/repository/repositories.js';
import { removeFolder } from '../src/server/testing/remove-folder.js';
import { type Benchmark, medianTime, timeRatio } from './benchmark.js';
import { largeRepository } from './support/large-repository.js';

function compare(whole: number, bare: number) {
  const { ratio, text } = timeRatio(whole, bare);
  return { result: text, ok: ratio <= 1.5 };
}

export const gitStatus: Benchmark = {
  name: 'The Git status of 20,000 files against the bare command',
  goal: 'at most 1.5 times',
  async measure() {
    const { root } = await largeRepository();
    const repo = await createRepositoryInfo(root);
    const bare = await medianTime(() =>
      runGitCommand(root, ['status', '--porcelain', '--untracked-files=all']),
    );
    return compare(await medianTime(() => gitStatusPayload({ repo })), bare);
  },
};

export const gitSync: Benchmark = {
  name: 'Syncing one of 20,000 files to a local origin against the bare commands',
  goal: 'at most 1.5 times',
  async measure() {
    const folder = await mkdtemp(path.join(os.tmpdir(), 'corvane-bench-'));
    try {
      const origin = path.join(folder, 'origin.git');
      const root = path.join(folder, 'clone');
      const identity = ['-c', 'user.name=Ann', '-c', 'user.email=ann@example.org'];
      const { root: source } = await largeRepository();
      await runGitCommand(folder, ['clone', '--quiet', '--bare', source, origin]);
      await runGitCommand(folder, ['clone', '--quiet', ...identity, origin, root]);
      const repo = await createRepositoryInfo(root);
      let edits = 0;
      const edit = () => writeFile(path.join(root, 'note.md'), `Edit ${(edits += 1)}\n`);

      const bare = await medianTime(async () => {
        await edit();
        // Looks, fetches, looks again at what moved meanwhile, commits, pushes, asks the remote.
        const look = ['status', '--porcelain', '--untracked-files=all'];
        const fetch = ['fetch', '--quiet', 'origin', 'main'];
        await runGitCommand(root, look);
        await runGitCommand(root, fetch);
        await runGitCommand(root, look);
        await runGitCommand(root, ['add', '--all']);
        await runGitCommand(root, ['commit', '--quiet', '--message', 'Edit']);
        await runGitCommand(root, ['push', '--quiet', 'origin', 'main']);
        await runGitCommand(root, fetch);
      });
      const whole = await medianTime(async () => {
        await edit();
        const result = await syncSelectedFiles({ repo, allChanges: true });
        if (!result.ok) throw new Error(result.error);
      });
      return compare(whole, bare);
    } finally {
      await removeFolder(folder);
    }
  },
};
