import { existsSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import path from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { expect, test } from 'vitest';
import type { RepositoryInfo } from '../../../types/repository.js';
import { type GitRunner, runGitCommand } from '../git-command.js';
import { gitStatusPayload } from '../git-status.js';
import { syncSelectedFiles } from '../sync/git-sync.js';
import type { TestClone } from '../testing/git-fixture.js';
import { useGitFixture } from '../testing/use-git-fixture.js';
import {
  applyPreparedRemoteChanges,
  cancelPreparedRemoteChanges,
  mergeRemoteChanges,
} from './git-remote-apply.js';
import { createRemoteMergePreparationStore } from './git-remote-preparations.js';
import { prepareRemoteChanges, type RemotePreparationOptions } from './git-remote-prepare.js';
import { recoveryNotes } from './recovery-notes.js';

const text = 'one\ntwo\nthree\nfour\nfive\n';

/** The user's clone, one commit of the colleague behind. */
async function behindClone(incoming: Readonly<Record<string, string>>) {
  const fixture = await useGitFixture({
    files: { 'plan.md': text, 'other.md': text, '.gitignore': '*.log\n' },
  });
  const remoteCommit = await fixture.colleague.publish(incoming);
  const head = await fixture.user.git('rev-parse', 'HEAD');
  return { ...fixture, repo: await fixture.user.info(), remoteCommit, head };
}

const theirs = { 'plan.md': text.replace('five', 'FIVE, theirs') };
const mine = text.replace('one', 'ONE, mine');
const both = mine.replace('five', 'FIVE, theirs');

async function prepare(repo: RepositoryInfo, options: Partial<RemotePreparationOptions> = {}) {
  const preparationStore = createRemoteMergePreparationStore();
  const merge = { repo, preparationStore, allowLocalChanges: true, ...options };
  const prepared = await prepareRemoteChanges(merge);
  if (!prepared.ok || !prepared.prepared) throw new Error(JSON.stringify(prepared));
  return {
    prepared,
    apply: { repo, preparationStore, preparationToken: prepared.preparationToken },
  };
}

async function expectNothingLeft(user: TestClone): Promise<void> {
  expect(await user.git('for-each-ref', 'refs/corvane')).toBe('');
}

test('a clean worktree is moved forward', async () => {
  const { user, repo, remoteCommit } = await behindClone(theirs);
  const { prepared, apply } = await prepare(repo, { allowLocalChanges: false });
  expect(prepared).toMatchObject({ mode: 'fast_forward', changes: [], behind: 1 });
  expect(await applyPreparedRemoteChanges(apply)).toMatchObject({
    ok: true,
    applied: true,
    mode: 'fast_forward',
    state: 'current',
    behind: 0,
    changes: [],
  });
  expect(await user.git('rev-parse', 'HEAD')).toBe(remoteCommit);
  expect(await applyPreparedRemoteChanges(apply)).toMatchObject({
    ok: false,
    code: 'preparation_expired',
  });
  expect(await mergeRemoteChanges({ repo })).toMatchObject({ prepared: false, mode: 'none' });
});

test('local changes stay uncommitted on top of the remote ones', async () => {
  const { user, repo, remoteCommit } = await behindClone({ ...theirs, 'new.md': 'new\n' });
  await user.write('plan.md', mine);
  await user.git('add', 'plan.md');
  await user.write('draft.md', 'draft\n');
  await user.write('private.log', 'ignored\n');
  // Settings that change what "git diff" prints.
  await user.git('config', 'color.ui', 'always');
  await user.git('config', 'diff.noprefix', 'true');
  await user.git('config', 'diff.context', '0');
  await user.git('init', '--quiet', 'nested repository');

  const { prepared, apply } = await prepare(repo);
  expect(prepared).toMatchObject({ mode: 'preserve_local_changes', localChangeCount: 2 });
  expect(await user.git('rev-parse', 'HEAD')).toBe(prepared.head);
  expect(await applyPreparedRemoteChanges(apply)).toMatchObject({
    ok: true,
    changes: [
      { path: 'plan.md', rawStatus: ' M' },
      { path: 'draft.md', rawStatus: '??' },
    ],
  });
  expect(await user.git('rev-parse', 'HEAD')).toBe(remoteCommit);
  expect(await user.read('plan.md')).toBe(both);
  expect(await user.read('new.md')).toBe('new\n');
  expect(await user.read('draft.md')).toBe('draft\n');
  await expectNothingLeft(user);
});

test('a branch without commits takes what others published, but over nothing that is here', async () => {
  const { user, colleague } = await useGitFixture();
  await colleague.git('switch', '--quiet', '--create', 'fresh');
  await colleague.publish({ 'plan.md': text });
  await user.git('switch', '--quiet', '--orphan', 'fresh');
  await user.write('README.md', 'mine');
  const repo = await user.info();
  const merge = { repo, allowLocalChanges: true };
  expect(await mergeRemoteChanges(merge)).toMatchObject({
    code: 'merge_failed',
    behind: 2,
    incomingFiles: ['README.md', 'plan.md'],
    resultHelp: expect.stringMatching(/both made README\.md\. .* another name/),
  });
  expect(await user.read('README.md')).toBe('mine');

  await rename(path.join(user.root, 'README.md'), path.join(user.root, 'draft.md'));
  // Nobody sees what the Finder leaves.
  await colleague.publish({ '.DS_Store': '\0theirs' });
  await user.write('.DS_Store', '\0mine');
  expect(await mergeRemoteChanges(merge)).toMatchObject({ ok: true, state: 'current' });
  expect(await user.read('plan.md')).toBe(text);
  expect(await user.git('status', '--porcelain')).toBe('?? draft.md');
});

test('changes that are already in the files only move the branch', async () => {
  const { user, repo, remoteCommit } = await behindClone(theirs);
  await user.write('plan.md', theirs['plan.md']);
  expect(await mergeRemoteChanges({ repo, allowLocalChanges: true })).toMatchObject({
    changes: [],
  });
  expect(await user.git('rev-parse', 'HEAD')).toBe(remoteCommit);
});

test('a draft in a folder that was renamed there is no conflict', async () => {
  const { user, colleague, repo } = await behindClone({ 'notes/1.md': text });
  await user.git('pull', '--quiet');
  await colleague.git('mv', 'notes', 'ideas');
  await colleague.publish();
  await user.write('notes/draft.md', 'draft\n');
  expect(await mergeRemoteChanges({ repo, allowLocalChanges: true })).toMatchObject({
    ok: true,
    changes: [{ path: 'notes/draft.md' }],
  });
});

test('an edited file that was renamed there takes its edits along, and the answer tells', async () => {
  const { user, colleague, repo } = await behindClone(theirs);
  await colleague.git('mv', 'plan.md', 'our plan.md');
  await colleague.publish();
  await user.write('plan.md', mine);
  expect(await mergeRemoteChanges({ repo, allowLocalChanges: true })).toMatchObject({
    movedFiles: [{ from: 'plan.md', to: 'our plan.md' }],
  });
  expect(await user.read('our plan.md')).toBe(both);
});

test('files that the user hid from Git stay hidden', async () => {
  const { user, repo } = await behindClone({ ...theirs, 'other.md': `${text}six\n` });
  await user.git('update-index', '--assume-unchanged', 'plan.md');
  await user.git('update-index', '--skip-worktree', 'other.md');
  await user.write('plan.md', mine);
  await user.write('other.md', mine);
  await user.write('draft.md', 'draft\n');
  expect(await mergeRemoteChanges({ repo, allowLocalChanges: true })).toMatchObject({
    ok: true,
    changes: [{ path: 'draft.md' }],
  });
  expect(await user.read('plan.md')).toBe(both);
  expect(await user.git('status', '--porcelain')).toBe('?? draft.md');
});

test('a password that the user no longer tracks is not tracked again', async () => {
  const { user, colleague, repo } = await behindClone({ 'secret.env': 'old', 'local.env': 'old' });
  await user.git('pull', '--quiet');
  await user.git('rm', '--quiet', '--cached', 'secret.env', 'local.env');
  await user.write('.gitignore', '*.env\n');
  await user.write('secret.env', 'new password');
  // The colleague has the same idea.
  await colleague.git('rm', '--quiet', 'local.env');
  await colleague.publish(theirs);

  expect(await mergeRemoteChanges({ repo, allowLocalChanges: true })).toMatchObject({ ok: true });
  expect(await user.git('status', '--porcelain')).toBe('M .gitignore\nD  secret.env');
  expect(await user.read('secret.env')).toBe('new password');
  expect(await user.read('local.env')).toBe('old');
});

test('what was ignored stays ignored here when the colleague removes the rule', async () => {
  const { user, repo } = await behindClone({ '.gitignore': '.DS_Store\n' });
  const hidden = ['keys/[1] #.log', 'keys/a\nb.log', '! old .log'];
  await user.write('.DS_Store', 'ignored from now on');
  for (const file of hidden) await user.write(file, 'never publish this');
  await user.write('plan.md', mine);
  expect(await mergeRemoteChanges({ repo, allowLocalChanges: true })).toMatchObject({ ok: true });
  expect(await user.git('status', '--porcelain')).toBe('M plan.md');
  await user.write('new.log', 'no rule was there for it');
  expect(await user.git('status', '--porcelain')).toBe('M plan.md\n?? new.log');
});

test('rules of the colleague never share a private file, nor do they hide new documents', async () => {
  const { user, colleague, repo } = await behindClone({ '.gitignore': '*.key\n*.log\n' });
  await user.git('pull', '--quiet');
  for (const file of ['a.key', 'reports/old.log']) await user.write(file, 'never publish this');
  await colleague.publish({ '.gitignore': '*.key\n!a.key\n' });
  const changes = async () =>
    (await gitStatusPayload({ repo })).changes.map(({ path: file }) => file);
  expect(await mergeRemoteChanges({ repo })).toMatchObject({ ok: true });
  expect(await user.git('status', '--porcelain')).toBe('?? a.key');
  expect(await user.read('.git/info/exclude')).toMatch(/\n\/a\.key\n\/reports\/old\.log\n$/);
  expect(await changes()).toEqual([]);

  await user.write('reports/new.md', 'new');
  await colleague.publish(theirs);
  expect(await mergeRemoteChanges({ repo, allowLocalChanges: true })).toMatchObject({ ok: true });
  expect(await changes()).toEqual(['reports/new.md']);
  expect(await syncSelectedFiles({ repo, allChanges: true })).toMatchObject({
    files: ['reports/new.md'],
    remainingChanges: false,
  });
  expect(await user.git('ls-files')).not.toMatch(/key|log/);
  await user.git('add', 'a.key');
  expect(await changes()).toEqual(['a.key']);
});

test('a filter holds for the files that come along with it', async () => {
  const { user, repo } = await behindClone({
    '.gitattributes': '*.bin filter=upper\n',
    'a.bin': 'abc',
  });
  await user.git('config', 'filter.upper.smudge', 'tr a-z A-Z');
  await user.git('config', 'filter.upper.clean', 'tr A-Z a-z');
  await user.write('plan.md', mine);
  expect(await mergeRemoteChanges({ repo, allowLocalChanges: true })).toMatchObject({ ok: true });
  expect(await user.read('a.bin')).toBe('ABC');
});

test('a merge that cannot be safe is refused, and nothing changes', async () => {
  const { user, repo, head } = await behindClone(theirs);
  let temporaryIndex = '';
  const merge = (options: Partial<RemotePreparationOptions>) =>
    mergeRemoteChanges({
      repo,
      snapshotCommandRunner: (cwd, args, command) => {
        temporaryIndex = command?.environment?.['GIT_INDEX_FILE'] ?? temporaryIndex;
        return runGitCommand(cwd, args, command);
      },
      ...options,
    });

  expect(await merge({ expectedHead: 'a', expectedRemoteCommit: 'b' })).toMatchObject({
    code: 'remote_changed',
    agentPrompt: '',
    remoteOk: true,
    behind: 1,
  });
  expect(await merge({ expectedHead: 'a' })).toMatchObject({
    code: 'workspace_changed',
    step: 'confirm workspace version',
  });

  await user.write('plan.md', 'all mine\n');
  expect(await merge({})).toMatchObject({
    code: 'local_changes_require_confirmation',
    files: ['plan.md'],
    agentPrompt: '',
  });
  const conflict = await merge({ allowLocalChanges: true });
  expect(conflict).toMatchObject({ code: 'conflict', step: 'merge snapshots', files: ['plan.md'] });
  expect(conflict).toHaveProperty('agentPrompt', expect.stringContaining('- plan.md\n'));
  const help = /choose “Merge remote changes”[^]*\n\nYours:\nall mine$/;
  expect(conflict).toHaveProperty('resultHelp', expect.stringMatching(help));
  expect(temporaryIndex).toContain('tessen-remote-merge-');
  expect(existsSync(path.dirname(temporaryIndex))).toBe(false);
  expect(await user.read('plan.md')).toBe('all mine\n');
  expect(await user.git('rev-parse', 'HEAD')).toBe(head);

  await user.commit();
  expect(await merge({})).toMatchObject({
    code: 'diverged',
    files: ['plan.md'],
    resultHelp: expect.stringContaining('Commits that Corvane did not make wait here'),
  });
  expect(await merge({ repo: { ...repo, branch: 'new' } })).toMatchObject({
    code: 'no_remote_branch',
    step: 'check remote',
  });
});

test('a cancelled preparation is gone with its files', async () => {
  const { user, repo } = await behindClone(theirs);
  await user.write('plan.md', mine);
  const { apply } = await prepare(repo);
  expect(await cancelPreparedRemoteChanges(apply)).toBe(true);
  expect(await cancelPreparedRemoteChanges(apply)).toBe(false);
});

test.each([
  ['a file is saved', 'workspace_changed', mine, ['mv', 'other.md', 'saved.md']],
  ['a branch is made', 'workspace_changed', text, ['switch', '--quiet', '-c', 'feature']],
  [
    'a fetch moves the remote',
    'remote_changed',
    mine,
    ['update-ref', 'refs/remotes/origin/main', 'HEAD'],
  ],
])('nothing is applied when %s after the preparation', async (_case, code, local, command) => {
  const { user, repo, head } = await behindClone(theirs);
  await user.write('plan.md', local);
  const { apply } = await prepare(repo);
  await user.git(...command);
  expect(await applyPreparedRemoteChanges(apply)).toMatchObject({ ok: false, code });
  expect(await user.read('plan.md')).toBe(local);
  expect(await user.git('rev-parse', 'HEAD', 'main')).toBe(`${head}\n${head}`);
});

/** Runs Git, and something else right before or after the first command with the fragment. */
function intervening(fragment: string, moment: 'before' | 'after', act: () => Promise<unknown>) {
  let isPast = false;
  const commandRunner: typeof runGitCommand = async (cwd, args, options) => {
    const isChosen = !isPast && args.join(' ').includes(fragment);
    isPast ||= isChosen;
    if (isChosen && moment === 'before') await act();
    const result = await runGitCommand(cwd, args, options);
    if (isChosen && moment === 'after') await act();
    return result;
  };
  return { gitRunner: commandRunner, snapshotCommandRunner: commandRunner };
}

test('a merge that fails at any step leaves everything as before', async () => {
  const { user, repo, head, remoteCommit } = await behindClone({
    ...theirs,
    'new.md': 'new\n',
    'other.md': `${text}six\n`,
  });
  await user.write('plan.md', mine);
  await user.git('update-index', '--assume-unchanged', 'other.md');
  await user.write('other.md', mine);
  await user.git('rm', '--quiet', '--cached', '.gitignore');
  await user.write('.git/info/exclude', '.gitignore\n');
  const steps = [
    ['Corvane remote merge recovery', 'after', 'create recovery ref'],
    ['--no-recurse-submodules -m -u', 'after', 'merge remote'],
    ['read-tree --reset', 'after', 'reset index'],
    ['ls-files --modified', 'after', 'merge remote'],
    ['Corvane merged remote changes', 'before', 'advance branch'],
  ] as const;
  for (const [fragment, moment, step] of steps) {
    const killed = intervening(fragment, moment, () => Promise.reject(new Error('killed')));
    const result = await mergeRemoteChanges({ repo, allowLocalChanges: true, ...killed });
    expect(result, `${fragment} ${moment}`).toMatchObject({ code: 'merge_failed', step });
    expect(await user.git('status', '--porcelain')).toBe('D  .gitignore\n M plan.md');
    expect(await user.read('plan.md')).toBe(mine);
    expect(await user.read('other.md')).toBe(mine);
    expect(await user.git('rev-parse', 'HEAD')).toBe(head);
    await expectNothingLeft(user);
  }
  // From here on the merge is done.
  const late = intervening('Corvane merged remote changes', 'after', () =>
    Promise.reject(new Error('killed')),
  );
  const merge = { repo, allowLocalChanges: true, ...late };
  expect(await mergeRemoteChanges(merge)).toMatchObject({ ok: true });
  expect(await user.git('rev-parse', 'HEAD')).toBe(remoteCommit);
  await expectNothingLeft(user);
});

test('a merge that meets an obstacle halfway is taken back', async () => {
  const { user, colleague, repo } = await behindClone(theirs);
  await colleague.write('notes.log', 'shared\n');
  await colleague.git('add', '--force', 'notes.log');
  await colleague.publish({ 'zebra.md': 'new\n' });
  await user.write('plan.md', mine);
  await user.write('notes.log/private.log', 'ignored\n');
  expect(await mergeRemoteChanges({ repo, allowLocalChanges: true })).toMatchObject({
    code: 'merge_failed',
  });
  expect(await user.git('status', '--porcelain')).toBe('M plan.md');
  expect(await user.read('plan.md')).toBe(mine);
  expect(await user.read('notes.log/private.log')).toBe('ignored\n');
  await expectNothingLeft(user);
});

test('what is saved during the merge survives it', async () => {
  const { user, colleague, repo } = await behindClone({ 'new.md': 'new\n' });
  await user.write('plan.md', mine);
  const mergeDuring = (file: string, saved: string) => {
    const save = intervening('read-tree --reset', 'before', () => user.write(file, saved));
    return mergeRemoteChanges({ repo, allowLocalChanges: true, ...save });
  };
  expect(await mergeDuring('draft.md', 'saved\n')).toMatchObject({
    ok: true,
    changes: [{ path: 'plan.md' }, { path: 'draft.md' }],
  });
  expect(await user.read('draft.md')).toBe('saved\n');
  await expectNothingLeft(user);

  const head = await user.git('rev-parse', 'HEAD');
  await colleague.publish(theirs);
  const edited = mine.replace('three', 'THREE');
  expect(await mergeDuring('plan.md', edited)).toMatchObject({ code: 'workspace_changed' });
  expect(await user.read('plan.md')).toBe(edited);
  expect(await user.git('rev-parse', 'HEAD')).toBe(head);
  await expectNothingLeft(user);
});

test('a merge that succeeds leaves nothing to bring back, meanwhile or afterwards', async () => {
  const { user, repo } = await behindClone(theirs);
  await user.write('plan.md', mine);
  const linked = `${user.root} linked`;
  await user.git('worktree', 'add', '--quiet', '--detach', linked);
  const told: unknown[] = [];
  const look = async () => {
    expect(await user.git('for-each-ref', 'refs/corvane')).not.toBe('');
    const notes = [user.root, linked].map((root) => recoveryNotes(root, 'en', runGitCommand));
    told.push(...(await Promise.all(notes)).flat());
  };
  const gitRunner: GitRunner = async (cwd, args) => {
    if (args.includes('Corvane merged remote changes')) await look();
    return runGitCommand(cwd, args);
  };
  // As a killed Git leaves it: no ref can be deleted any more.
  await user.write('.git/packed-refs.lock', '');
  const merge = { repo, allowLocalChanges: true, gitRunner };
  expect(await mergeRemoteChanges(merge)).toMatchObject({ ok: true });
  await look();
  expect(told).toEqual([]);
});

test('a sync that runs beside a merge waits for it', async () => {
  const { user, repo } = await behindClone(theirs);
  await user.write('plan.md', mine);
  let sync: ReturnType<typeof syncSelectedFiles> | undefined;
  const slow = intervening('Corvane merged remote changes', 'before', async () => {
    sync = syncSelectedFiles({ repo, allChanges: true });
    // Long enough to commit the worktree as it stands.
    await setTimeout(1000);
  });
  expect(await mergeRemoteChanges({ repo, allowLocalChanges: true, ...slow })).toMatchObject({
    ok: true,
  });
  await sync;
  expect(await user.read('plan.md')).toBe(both);
});
