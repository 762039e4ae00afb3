import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import type { GitSyncResult, RemoteMergeResult } from '../../types/git.js';
import type { RepositoryInfo } from '../../types/repository.js';
import { runGitCommand } from './git-command.js';
import { publishCurrentBranch } from './sync/git-publish-branch.js';
import { mergeRemoteChanges } from './remote/git-remote-apply.js';
import { gitStatusPayload } from './git-status.js';
import { syncSelectedFiles } from './sync/git-sync.js';
import {
  committedTexts,
  createBusyRepository,
  SHARED_DOCUMENTS,
  sharedDocument,
} from './testing/busy-repository.js';
import { createFaultyGit } from './testing/faulty-git.js';
import { createGitFixture, type GitFixture, type TestClone } from './testing/git-fixture.js';
import { createRandom, type Random } from './testing/random.js';

const ROUNDS = 6;

/** By hand: GIT_RUN_SECONDS=600 for a long run, GIT_RUN_SEED=… to begin with a seed that failed. */
const seconds = Number(process.env['GIT_RUN_SECONDS'] ?? 5);
const firstSeed = Number(process.env['GIT_RUN_SEED'] ?? 1);

type Outcome = GitSyncResult | RemoteMergeResult;

async function filesOf(clone: TestClone): Promise<string> {
  const entries = await readdir(clone.root, { recursive: true, withFileTypes: true });
  const files = entries
    .filter((entry) => entry.isFile())
    .map((entry) => path.join(entry.parentPath, entry.name))
    .filter((file) => !file.includes(`${path.sep}.git${path.sep}`));
  return (await Promise.all(files.map((file) => readFile(file, 'utf8')))).join('\n');
}

/** Runs one workflow of the workbench, chosen at random. */
async function runWorkflow(
  repo: RepositoryInfo,
  random: Random,
  git: typeof runGitCommand,
): Promise<Outcome> {
  const options = { repo, gitRunner: git, commandRunner: git };
  const syncEverything = () => syncSelectedFiles({ ...options, allChanges: true });
  const syncSome = async () => {
    const { changes } = await gitStatusPayload({ repo });
    const files = changes.map((change) => change.path).filter(() => random.chance(0.5));
    return syncSelectedFiles({ ...options, files });
  };
  const merge = () =>
    mergeRemoteChanges({ ...options, snapshotCommandRunner: git, allowLocalChanges: true });
  const publish = () => publishCurrentBranch(options);
  return random.pick([syncEverything, syncEverything, syncSome, merge, merge, merge, publish])();
}

/** The files that a commit of a sync changed without naming them in its message. */
async function unselectedFiles(clone: Pick<TestClone, 'git'>): Promise<string[]> {
  const commits = await clone.git('log', '--all', '--format=%x01%B%x02', '--name-only', '-M');
  return commits.split('\x01').flatMap((commit) => {
    const [message = '', names = ''] = commit.split('\x02');
    if (!message.includes('\nFiles:\n')) return [];
    const selected = new Set(message.split('\n').map((line) => line.replace(/^- /, '')));
    return names.split('\n').filter((name) => name !== '' && !selected.has(name));
  });
}

async function runSeed(seed: number, fixture: GitFixture): Promise<void> {
  const { user, originRoot } = fixture;
  const random = createRandom(seed);
  const busy = createBusyRepository(fixture, random);
  const origin = {
    git: async (...args: string[]) => (await runGitCommand(originRoot, args)).stdout,
  };
  await user.write('hidden.md', 'never publish this');
  await user.git('update-index', '--skip-worktree', 'hidden.md');
  await user.git('rm', '--quiet', '--cached', 'secret.env');
  await user.write('.git/info/exclude', 'secret.env\n');
  await user.write('secret.env', 'never publish this');
  await user.write('ignored.log', 'never publish this');
  const info = await user.info();

  for (let round = 1; round <= ROUNDS; round += 1) {
    if (random.chance(0.8)) await busy.reconcile();
    if (random.chance(0.7)) await busy.actOfColleague();
    for (let edits = random.below(4); edits > 0; edits -= 1) await busy.edit();
    const branch = await user.git('branch', '--show-current');
    const trouble = { fault: random.below(50), interruption: random.below(50) };
    const git = createFaultyGit(random, trouble, () => busy.interfere());
    const outcome = await runWorkflow({ ...info, branch }, random, git);

    const where = `seed ${seed}, round ${round}: ${JSON.stringify(outcome)}`;
    const worktree = await filesOf(user);
    const texts = worktree + (await committedTexts(user));
    const lost = [...busy.saved.values()].filter((word) => !texts.includes(word));
    expect(lost, `lost, ${where}`).toEqual([]);
    expect(worktree, `conflict marks, ${where}`).not.toMatch(/^(<<<<<<<|>>>>>>>)/m);
    expect(await committedTexts(origin), `published, ${where}`).not.toContain('never publish');
    expect(await unselectedFiles(origin), `not selected, ${where}`).toEqual([]);
    for (const file of SHARED_DOCUMENTS) {
      const word = busy.published.get(file) ?? '';
      expect(await origin.git('show', `main:${file}`), `taken back, ${where}`).toContain(word);
    }

    if (!outcome.ok && 'code' in outcome && outcome.code === 'recovery_required') return;
  }
}

test(
  'whatever fails or happens meanwhile, no text is lost and none published unasked',
  { timeout: (seconds + 120) * 1000 },
  async () => {
    const end = Date.now() + seconds * 1000;
    for (let seed = firstSeed; seed === firstSeed || Date.now() < end; seed += 1) {
      const files = Object.fromEntries(SHARED_DOCUMENTS.map((file) => [file, sharedDocument()]));
      const fixture = await createGitFixture({
        files: { ...files, 'hidden.md': '', 'secret.env': '', '.gitignore': '*.log\n' },
      });
      try {
        await runSeed(seed, fixture);
      } finally {
        await fixture.remove();
      }
    }
  },
);
