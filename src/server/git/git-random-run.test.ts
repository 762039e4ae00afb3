import { mkdtemp, readdir, readFile, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { createRandom, type Random } from '../../testing/random.js';
import type { GitSyncResult, RemoteMergeResult } from '../../types/git.js';
import type { RepositoryInfo } from '../../types/repository.js';
import { removeFolder } from '../testing/remove-folder.js';
import { runGitCommand } from './git-command.js';
import { gitStatusPayload } from './git-status.js';
import { hideFiles } from './hidden-files.js';
import { mergeRemoteChanges } from './remote/git-remote-apply.js';
import { publishCurrentBranch } from './sync/git-publish-branch.js';
import { syncSelectedFiles } from './sync/git-sync.js';
import {
  committedTexts,
  createBusyRepository,
  SHARED_DOCUMENTS,
  sharedDocument,
} from './testing/busy-repository.js';
import { askServer, BUSY_FILES, createBusyPeople, whenFilesMove } from './testing/busy-server.js';
import { createFaultyGit } from './testing/faulty-git.js';
import { createGitFixture, type GitFixture, type TestClone } from './testing/git-fixture.js';
import { buildKillableServer } from './testing/killable-server.js';

const ROUNDS = 6;

/** By hand: GIT_RUN_SECONDS=600 for a long run, GIT_RUN_SEED=… to begin with a seed that failed. */
const seconds = Number(process.env['GIT_RUN_SECONDS'] ?? 5);
const firstSeed = Number(process.env['GIT_RUN_SEED'] ?? 1);

/** How long people work before the server's end. */
const WORK_MS = Math.min(15, seconds / 2) * 1000;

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

async function hideSecrets(user: TestClone): Promise<void> {
  await user.write('hidden.md', 'never publish this');
  await user.git('update-index', '--skip-worktree', 'hidden.md');
  await user.git('rm', '--quiet', '--cached', 'secret.env');
  await user.write('.git/info/exclude', 'secret.env\n');
  await user.write('secret.env', 'never publish this');
  await user.write('ignored.log', 'never publish this');
}

async function runSeed(seed: number, fixture: GitFixture): Promise<void> {
  const { user, originRoot } = fixture;
  const random = createRandom(seed);
  const busy = createBusyRepository(fixture, random);
  const origin = {
    git: async (...args: string[]) => (await runGitCommand(originRoot, args)).stdout,
  };
  await hideSecrets(user);
  const info = await user.info();

  for (let round = 1; round <= ROUNDS; round += 1) {
    if (random.chance(0.8)) await busy.reconcile();
    if (random.chance(0.7)) await busy.actOfColleague();
    for (let edits = random.below(4); edits > 0; edits -= 1) await busy.edit();
    const branch = await user.git('branch', '--show-current');
    const trouble = {
      fault: random.below(50),
      interruption: random.below(50),
      refusesPush: random.chance(0.4),
    };
    const git = createFaultyGit(random, trouble, () => busy.interfere());
    const outcome = await runWorkflow({ ...info, branch }, random, git);
    // What ran beside a command that failed ends before this one.
    await git(user.root, ['version']).catch(() => undefined);

    const where = `seed ${seed}, round ${round}: ${JSON.stringify(outcome)}`;
    const worktree = await filesOf(user);
    const texts = worktree + (await committedTexts(user));
    const lost = [...busy.saved.values()].filter((word) => !texts.includes(word));
    expect(lost, `lost, ${where}`).toEqual([]);
    expect(worktree, `conflict marks, ${where}`).not.toMatch(/^(<<<<<<<|>>>>>>>)/m);
    expect(await committedTexts(origin), `published, ${where}`).not.toContain('never publish');
    const branches = await user.git('rev-list', '--branches');
    const replaced = [...busy.byHand].filter((commit) => !branches.includes(commit));
    expect(replaced, `replaced, ${where}`).toEqual([]);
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

/** Locks that a killed Git left behind, which people remove by hand; those of the server are its own. */
async function removeLocksOfGit({ root }: TestClone): Promise<void> {
  const entries = await readdir(path.join(root, '.git'), { recursive: true });
  for (const name of entries.filter((entry) => entry.endsWith('.lock'))) {
    const lock = path.join(root, '.git', name);
    // A Git that still runs may remove its own first.
    const found = await stat(lock).catch(() => null);
    if (found?.nlink === 1) await rm(lock, { force: true });
  }
}

async function runServerSeed(
  seed: number,
  fixture: GitFixture,
  startServer: Awaited<ReturnType<typeof buildKillableServer>>,
): Promise<void> {
  const { user, originRoot } = fixture;
  const origin = {
    git: async (...args: string[]) => (await runGitCommand(originRoot, args)).stdout,
  };
  const random = createRandom(seed);
  await hideSecrets(user);
  await user.write('private/ignored.md', 'never publish this');
  await hideFiles(user.root, ['private/']);
  let server = await startServer(user.root, random.pick([0, 40, 100]));
  const people = createBusyPeople(fixture, random, (target, body) =>
    askServer(server.origin + target, body),
  );
  const work = people.work(WORK_MS);
  // Whoever works on would write into a folder that is gone.
  const workEnds = work.catch(() => undefined);
  try {
    if (random.chance(0.8)) {
      await wait(random.below(WORK_MS / 2));
      await whenFilesMove(user.root, WORK_MS);
      await wait(random.below(100));
      await server.kill();
      await removeLocksOfGit(user);
      server = await startServer(user.root, 0);
    }
    await work;
    await server.kill();
    await removeLocksOfGit(user);

    server = await startServer(user.root, 0);
    const where = `seed ${seed}`;
    const status = await askServer(`${server.origin}/api/git-status`);
    expect(status, where).toMatchObject({ ok: true });
    const worktree = await filesOf(user);
    const texts = worktree + (await committedTexts(user));
    const lost = [...people.kept].filter(
      ([, words]) => !words.some((word) => texts.includes(word)),
    );
    expect(lost, `lost, ${where}`).toEqual([]);

    const last = await askServer(`${server.origin}/api/git-sync`, { allChanges: true });
    // A file saved in the middle of a merge keeps the colleague's text, and may conflict with the next.
    const isConflict = JSON.stringify(last?.body).includes('CONFLICT');
    if (!last?.ok && !isConflict) expect(last?.body, where).toMatchObject({ step: 'validate' });
    const publishedTexts = await committedTexts(origin);
    expect(publishedTexts, `published, ${where}`).not.toContain('never publish');
    expect(await unselectedFiles(origin), `not selected, ${where}`).toEqual([]);
    for (const [place, words] of isConflict ? [] : people.kept) {
      const isPublished = words.some((word) => publishedTexts.includes(word));
      expect(isPublished, `not published: ${place} ${words.join()}, ${where}`).toBe(true);
    }
    for (const [file, word] of people.published) {
      expect(await origin.git('show', `main:${file}`), `taken back, ${where}`).toContain(word);
    }
  } finally {
    await server.kill();
    await workEnds;
  }
}

test(
  'saves, merges, syncs and renames may meet in any order, and the server may be killed',
  { timeout: (seconds + 120) * 1000 },
  async () => {
    const folder = await mkdtemp(path.join(tmpdir(), 'corvane-killable-'));
    onTestFinished(() => removeFolder(folder));
    const startServer = await buildKillableServer(folder);
    const end = Date.now() + seconds * 1000;
    for (let seed = firstSeed; seed === firstSeed || Date.now() < end; seed += 1) {
      const fixture = await createGitFixture({
        files: { ...BUSY_FILES, 'hidden.md': '', 'secret.env': '', '.gitignore': '*.log\n' },
      });
      try {
        await runServerSeed(seed, fixture, startServer);
      } finally {
        await fixture.remove();
      }
    }
  },
);
