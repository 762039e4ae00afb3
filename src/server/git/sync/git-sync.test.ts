import { mkdir, rename, rm, symlink, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { describe, expect, test } from 'vitest';
import { runGitCommand } from '../git-command.js';
import { mergeRemoteChanges } from '../remote/git-remote-apply.js';
import type { TestClone } from '../testing/git-fixture.js';
import { useGitFixture } from '../testing/use-git-fixture.js';
import { type SyncOptions, syncSelectedFiles } from './git-sync.js';

async function sync(
  clone: TestClone,
  { git, ...options }: Omit<SyncOptions, 'repo'> & { readonly git?: typeof runGitCommand } = {
    allChanges: true,
  },
) {
  const runners = git && { gitRunner: git, commandRunner: git };
  return syncSelectedFiles({ repo: await clone.info(), ...runners, ...options });
}

/** Does something once, right before the first Git command that starts with this word. */
function slipIn(command: string, action: () => Promise<unknown>): typeof runGitCommand {
  let done = false;
  return async (cwd, args, options) => {
    if (!done && args.includes(command)) {
      done = true;
      await action();
    }
    return runGitCommand(cwd, args, options);
  };
}

/** A document may have the name of what Git has checked out. */
const namedHead = { HEAD: '' };

const changedFiles = (clone: TestClone, revision = 'HEAD') =>
  clone.git('show', '--no-renames', '--format=', '--name-status', revision);

describe('publishing', () => {
  test('commits and pushes every kind of change', async () => {
    const files = { 'gone.md': '1', 'moved.md': '2', 'edited.md': '3', 'staged-gone.md': '4' };
    const { user } = await useGitFixture({ files });
    await user.git('rm', '--quiet', 'staged-gone.md');
    await user.git('mv', 'moved.md', '[new].md');
    await user.git('rm', '--quiet', '--cached', 'gone.md');
    await user.write('.gitignore', 'gone.md\nlink-target\n');
    await user.write('edited.md', 'other');
    await user.write('half.md', 'added, then deleted');
    await user.git('add', 'half.md');
    await rm(path.join(user.root, 'half.md'));
    await symlink('link-target', path.join(user.root, 'link'));
    await user.git('worktree', 'add', '--quiet', '--detach', '.worktrees/agent');
    await user.git('init', '--quiet', 'inner');

    // Chinese users of old terminals have this setting.
    await user.git('config', 'i18n.commitEncoding', 'GBK');

    const result = await sync(user, { allChanges: true, note: 'Tidy up\n终于' });
    const head = await user.git('rev-parse', 'HEAD');
    expect(result).toMatchObject({
      ok: true,
      driftKind: 'none',
      retryCount: 0,
      remainingChanges: false,
      publishedHead: head,
    });
    expect(await user.git('ls-remote', 'origin', 'main')).toContain(head);
    expect((await changedFiles(user)).split('\n')).toEqual([
      'A\t.gitignore',
      'A\t[new].md',
      'M\tedited.md',
      'D\tgone.md',
      'A\tlink',
      'D\tmoved.md',
      'D\tstaged-gone.md',
    ]);
    expect(await user.git('log', '-1', '--encoding=UTF-8', '--format=%B')).toMatch(
      /^Tidy up\n\n终于\n\nFiles:\n- /,
    );
  });

  test('leaves out what is not selected, staged or not', async () => {
    const { user } = await useGitFixture({ files: { 'a.md': '1', 'secret.env': 'old' } });
    await user.git('rm', '--quiet', '--cached', 'secret.env');
    await user.write('.git/info/exclude', 'secret.env\n');
    await user.write('secret.env', 'new password');
    await user.write('staged.md', 'not yet');
    await user.git('add', 'staged.md');
    await user.write('s.md', 'not this one');
    await user.write('[s].md', 'this one');

    const result = await sync(user, { files: ['[s].md', 'secret.env'] });
    expect(result).toMatchObject({ ok: true, remainingChanges: true });
    expect(await changedFiles(user)).toBe('A\t[s].md\nD\tsecret.env');
    expect(await user.git('status', '--porcelain')).toBe('A  staged.md\n?? s.md');
  });

  test('a deleted file is published without the folder that took its place', async () => {
    const { user } = await useGitFixture({ files: { 'plan.md': 'plan', 'other.md': 'other' } });
    await user.git('rm', '--quiet', 'other.md');
    await user.write('other.md/staged draft.md', 'new');
    await user.git('add', '--all');
    await rm(path.join(user.root, 'plan.md'));
    await user.write('plan.md/draft.md', 'newer');
    expect(await sync(user, { files: ['plan.md', 'other.md'] })).toMatchObject({ ok: true });
    expect(await changedFiles(user)).toBe('D\tother.md\nD\tplan.md');
    const drafts = 'A  "other.md/staged draft.md"\n?? plan.md/';
    expect(await user.git('status', '--porcelain')).toBe(drafts);
  });

  test('many files do not make a command line too long', async () => {
    const { user } = await useGitFixture();
    const folder = 'notes '.repeat(30).trim();
    const files = Array.from({ length: 200 }, (_, number) => `${folder}/${number}.md`);
    for (const file of files) await user.write(file, '');
    await user.write('other.md', '');
    let longest = 0;
    const git: typeof runGitCommand = (cwd, args, options) => {
      longest = Math.max(longest, args.join(' ').length);
      return runGitCommand(cwd, args, options);
    };
    expect(await sync(user, { files, git })).toMatchObject({ ok: true });
    // Windows takes 32 KiB.
    expect(longest).toBeLessThan(2 ** 15);
  });

  test('the origin gets a new branch, but only with consent where somebody is to be asked', async () => {
    const { user } = await useGitFixture({ files: namedHead });
    // As in a clone of one branch, which remembers no other.
    await user.git('config', 'remote.origin.fetch', '+refs/heads/main:refs/remotes/origin/main');
    await user.git('switch', '--quiet', '--create', 'fix/#1', 'origin/main');
    await user.commit({ 'unfinished.md': '' }, 'By an agent');
    await user.write('a.md', 'one');
    const question = { ok: false, newBranch: { name: 'fix/#1', commits: 1 }, files: ['a.md'] };
    const asking = { allChanges: true, createsBranch: false };
    expect(await sync(user, asking)).toMatchObject(question);
    expect(await user.git('ls-remote', '--heads', 'origin')).not.toContain('fix');
    expect(await user.git('status', '--porcelain')).toBe('?? a.md');

    const agreed = { allChanges: true, branch: 'fix/#1' };
    expect(await sync(user, agreed)).toMatchObject({ ok: true, branch: 'fix/#1' });
    expect(await user.git('config', 'branch.fix/#1.merge')).toBe('refs/heads/fix/#1');
    await user.write('a.md', 'two');
    expect(await sync(user)).toMatchObject({ ok: true });

    await user.git('switch', '--quiet', 'main');
    await user.write('a.md', 'three');
    expect(await sync(user, agreed)).toMatchObject({
      step: 'head changed',
      error: expect.stringContaining('Another branch is checked out'),
    });
  });

  test('a branch that was deleted at the origin does not come back by itself', async () => {
    const { user, colleague } = await useGitFixture();
    await colleague.git('switch', '--quiet', '--create', 'draft');
    await colleague.publish({ 'b.md': '' });
    await user.git('fetch', '--quiet');
    await user.git('switch', '--quiet', 'draft');
    await user.write('a.md', 'a');
    const git = slipIn('commit', () =>
      colleague.git('push', '--quiet', '--delete', 'origin', 'draft'),
    );
    expect(await sync(user, { allChanges: true, git })).toMatchObject({ ok: false, step: 'push' });
    const asking = { allChanges: true, createsBranch: false };
    expect(await sync(user, asking)).toMatchObject({ newBranch: { name: 'draft', commits: 2 } });
    expect(await user.git('ls-remote', '--heads', 'origin')).not.toContain('draft');
  });

  test('a new folder beside a sparse checkout is published, and gets what others write there', async () => {
    const { user, colleague } = await useGitFixture({ files: { 'docs/a.md': '', 'b/b.md': '' } });
    await user.git('sparse-checkout', 'set', 'docs');
    await user.write('new/c.md', 'mine\n');
    expect(await sync(user)).toMatchObject({ ok: true, files: ['new/c.md'] });
    expect(await changedFiles(user)).toBe('A\tnew/c.md');
    await colleague.git('pull', '--quiet');
    await colleague.publish({ 'new/c.md': 'mine\ntheirs\n' });
    await user.write('docs/a.md', 'more');
    expect(await sync(user)).toMatchObject({ ok: true, files: ['docs/a.md'] });
    expect(await user.read('new/c.md')).toBe('mine\ntheirs\n');
  });

  test('a branch without a commit gets its first one, as after cloning an empty origin', async () => {
    const { user } = await useGitFixture();
    await user.git('switch', '--quiet', '--orphan', 'fresh');
    expect(await sync(user)).toMatchObject({ error: 'There are no local file changes to sync.' });
    await user.write('a.md', 'a');
    const result = await sync(user);
    expect(result).toMatchObject({ ok: true, files: ['a.md'], remainingChanges: false });
    expect(await user.git('log', '--format=%s', '@{upstream}')).toBe('Sync Corvane files');
  });

  test('a branch without a commit begins with those of others, but over nothing that is here', async () => {
    const { user, colleague } = await useGitFixture();
    await colleague.git('switch', '--quiet', '--create', 'fresh');
    await colleague.publish({ 'b.md': 'theirs' }, 'Theirs');
    await user.git('switch', '--quiet', '--orphan', 'fresh');
    await user.write('b.md', 'mine');
    expect(await sync(user)).toMatchObject({ ok: false, step: 'fast-forward' });
    expect(await user.read('b.md')).toBe('mine');
    await rename(path.join(user.root, 'b.md'), path.join(user.root, 'a.md'));
    expect(await sync(user, { allChanges: true, note: 'Mine' })).toMatchObject({ ok: true });
    expect(await user.git('log', '--format=%s', '@{upstream}')).toBe('Mine\nTheirs\nBegin');
    expect(await user.read('b.md')).toBe('theirs');
  });

  test('what is private when a branch begins is neither replaced nor published', async () => {
    const { user, colleague } = await useGitFixture();
    await colleague.git('switch', '--quiet', '--create', 'fresh');
    await colleague.publish({ 'b.md': 'theirs', '.gitignore': '!*.md\n' });
    await user.git('switch', '--quiet', '--orphan', 'fresh');
    await user.write('.git/info/exclude', 'b.md\nprivate.md\n');
    await user.write('b.md', 'only copy');
    await user.write('private.md', '');
    await user.write('a.md', '');
    const inTheWay = expect.stringContaining('Somebody published b.md');
    expect(await sync(user)).toMatchObject({ step: 'fast-forward', resultHelp: inTheWay });
    expect(await user.read('b.md')).toBe('only copy');
    await rm(path.join(user.root, 'b.md'));
    expect(await sync(user)).toMatchObject({ ok: true, files: ['a.md'] });
    await user.write('a.md', 'more');
    expect(await sync(user)).toMatchObject({ ok: true, files: ['a.md'] });
  });

  test('refuses a selection that holds no change', async () => {
    const { user } = await useGitFixture();
    expect(await sync(user, { files: ['../a.md'] })).toMatchObject({
      ok: false,
      step: 'validate',
      error: 'Select at least one file to sync.',
      files: [],
      agentPrompt: '',
    });
    expect(await sync(user, { files: ['README.md'], locale: 'zh' })).toMatchObject({
      step: 'validate',
      error: '选中文件没有本地改动：README.md',
    });
    const nothing = await sync(user);
    expect(nothing).toMatchObject({ error: 'There are no local file changes to sync.' });
    expect(nothing).toHaveProperty(
      'agentPrompt',
      expect.stringContaining(`Repository path: ${user.root}\nCurrent branch: main\n`),
    );
  });
});

describe('with new commits on the remote', () => {
  test('puts the local commit on top of them', async () => {
    const { user, colleague } = await useGitFixture({ files: { 'a.md': '1\n2\n3\n4\n5\n' } });
    const remote = await colleague.publish({ 'a.md': '1\n2\n3\n4\nfive\n', 'new.md': '' });
    await user.write('a.md', 'one\n2\n3\n4\n5\n');
    const result = await sync(user, { allChanges: true, note: 'Grüße' });
    expect(result).toMatchObject({ ok: true, remainingChanges: false });
    expect(await user.read('a.md')).toBe('one\n2\n3\n4\nfive\n');
    expect(await user.git('log', '-1', '--format=%P %s')).toBe(`${remote} Grüße`);
    expect(await user.git('status', '--porcelain', '--branch')).toBe('## main...origin/main');
  });

  test.each([
    ['changed beside each other', '- 1\n- 2\n', '- 1\n- two\n', '- one\n- 2\n', '- one\n- two\n'],
    ['changed and added', '- 1\n- 2\n', '- 1\n- two\n', '- 1\n- 2\n- 3\n', '- 1\n- two\n- 3\n'],
    ['added to a list', 'a\n', 'a\n\n- both\n- 1', 'a\n\n- both\n- 2\n', 'a\n\n- both\n- 1\n- 2\n'],
    ['added below a title', '# a', '# a\n\n- 1', '# a\n\n- 2', '# a\n\n- 1\n- 2\n'],
    ['added to a row', '- a\n', '- a\n  - 1\n', '- a\n  - 2\n', '- a\n  - 1\n  - 2\n'],
    ['brought together by hand', 'a\n', 'a\n\n1\n', 'a\n\n1\n\n2\n', 'a\n\n1\n\n2\n'],
    ['added to a table', '|0|\n', '|0|\n|1|\n', '|0|\n|2|\n', '|0|\n|1|\n|2|\n'],
    ['wrote, one on Windows', 'a\n\nb\n', 'a\r\n\r\nb\r\n', '1\n\nb\n', '1\r\n\r\nb\r\n'],
    ['wrote, one elsewhere', 'a\r\n\r\nb\r\n', '1\r\n\r\nb\r\n', 'a\n\n2\n', '1\r\n\r\n2\r\n'],
  ])('joins rows that two people %s', async (_case, before, theirs, mine, joined) => {
    const { user, colleague } = await useGitFixture({ files: { 'a.md': before } });
    await colleague.publish({ 'a.md': theirs });
    await user.write('a.md', mine);
    expect(await sync(user)).toMatchObject({ ok: true });
    expect(await user.read('a.md')).toBe(joined);
  });

  test.each([
    ['halves of a sentence', 'a.md', 'one\ntwo\n', 'one\n2\n', '1\ntwo\n'],
    ['fields of one name', 'a.md', '---\n---\n', '---\na: 1\n---\n', '---\na: 2\n---\n'],
    ['a row under a new column', 'a.md', '|a|\n|-|\n', '|a|b|\n|-|-|\n', '|a|\n|-|\n|1|\n'],
    ['a row of another row', 'a.md', '- 1\n', '- 1\n- 2\n', '- 1\n  - of 1\n'],
    ['a row of another list', 'a.md', '- 1\n', '- 1\n\n1. a\n', '- 1\n- 2\n'],
    ['words that stand elsewhere', 'a.md', 'a\n', 'a\n\n1\n\nno\n\n2\n\nyes\n', 'a\n\n1\n\nyes\n'],
    ['a row below a new list', 'a.md', '|a|\n|-|\n', '|a|\n|-|\n\n- 1\n', '|a|\n|-|\n|1|\n'],
    ['two tables', 'a.md', '', '|a|\n|-|\n|1|\n', '|b|\n|-|\n|2|\n'],
    ['a row that one deleted', 'a.md', '- 1\n- 2\n', '- 1\n', '- 1\n- two\n'],
    ['a row that one deleted and one moved', 'a.md', '- 1\n- 2\n', '- 2 b\n', '- 2\n- 1\n'],
    ['lines of data', 'a.yml', '- 1\n', '- 1\n- 2\n', '- 1\n- 3\n'],
  ])('leaves %s to people', async (_case, file, before, theirs, mine) => {
    const { user, colleague } = await useGitFixture({ files: { [file]: before } });
    await colleague.publish({ [file]: theirs });
    await user.write(file, mine);
    expect(await sync(user)).toMatchObject({ ok: false, step: 'rebase remote' });
  });

  test('tells which files moved with them, also when the push fails afterwards', async () => {
    const { user, colleague, originRoot } = await useGitFixture({ files: { 'a.md': '1\n2\n3\n' } });
    await colleague.git('mv', 'a.md', 'b.md');
    await colleague.publish();
    await user.write('a.md', '1\n2\n3\nfour\n');
    const git = slipIn('push', () => user.git('remote', 'set-url', 'origin', `${originRoot}x`));
    expect(await sync(user, { allChanges: true, git })).toMatchObject({
      step: 'push',
      movedFiles: [{ from: 'a.md', to: 'b.md' }],
    });
    expect(await user.read('b.md')).toBe('1\n2\n3\nfour\n');
  });

  test('finds those of a colleague who published a branch of this name first', async () => {
    const { user, colleague } = await useGitFixture();
    for (const clone of [colleague, user]) await clone.git('switch', '--quiet', '-c', 'draft');
    await colleague.publish({ 'b.md': 'b' }, 'Theirs');
    await user.write('a.md', 'a');
    expect(await sync(user, { allChanges: true, note: 'Mine' })).toMatchObject({ ok: true });
    expect(await user.git('log', '--format=%s', '@{upstream}')).toBe('Mine\nTheirs\nBegin');
  });

  test('the same edit on both sides needs no commit', async () => {
    const { user, colleague } = await useGitFixture();
    const remote = await colleague.publish({ 'README.md': 'same' });
    await user.write('README.md', 'same');
    expect(await sync(user)).toMatchObject({ ok: true, publishedHead: remote });
  });

  test('asks for every change, and names the missing ones', async () => {
    const { user, colleague } = await useGitFixture();
    await colleague.publish({ 'new.md': '' });
    await user.write('a.md', 'a');
    await user.write('b.md', 'b');
    const result = await sync(user, { files: ['a.md'] });
    expect(result).toMatchObject({ ok: false, step: 'validate' });
    expect(result).toHaveProperty('error', expect.stringMatching(/first:\n- b\.md$/));
    expect(await user.git('log', '--format=%s')).toBe('Begin');
  });

  test('a conflict leaves the commit and the files as they were', async () => {
    const { user, colleague } = await useGitFixture();
    await colleague.publish({ 'README.md': 'theirs' });
    await user.write('README.md', 'ours');
    const result = await sync(user);
    expect(result).toMatchObject({ ok: false, step: 'rebase remote' });
    expect(result).toHaveProperty(
      'error',
      expect.stringMatching(/CONFLICT .* README\.md[^]*restored the local commit and files\.$/),
    );
    expect(await user.read('README.md')).toBe('ours');
    expect(await user.git('status', '--porcelain')).toBe('');
    expect(await sync(user)).toMatchObject({ step: 'rebase remote' });

    await user.commit({ 'README.md': 'ours again' }, 'By hand');
    expect(await sync(user)).toMatchObject({
      step: 'compare remote',
      agentPrompt: expect.stringContaining('- README.md\n'),
    });
  });

  test.each([
    ['takes the words back', 'first'],
    ['types what was published', 'theirs'],
  ])('a conflict ends when the writer %s', async (_way, words) => {
    const { user, colleague } = await useGitFixture({ files: { 'a.md': 'first\n' } });
    await colleague.publish({ 'a.md': 'theirs\n', 'their new.md': '' }, 'Theirs');
    await user.write('a.md', 'ours\n');
    await user.write('new.md', '');
    expect(await sync(user)).toMatchObject({ resultHelp: expect.stringContaining('in a.md.') });
    await user.write('a.md', 'ours, too\n');
    expect(await sync(user)).toMatchObject({ step: 'rebase remote' });

    await user.write('a.md', `${words}\n`);
    expect(await sync(user)).toMatchObject({ ok: true, remainingChanges: false });
    expect(await user.read('a.md')).toBe('theirs\n');
    expect(await user.git('status', '--porcelain', '--branch')).toBe('## main...origin/main');
    expect(await user.git('log', '--format=%B', '-1')).toBe(
      'Sync Corvane files\n\nFiles:\n- new.md',
    );
    expect(await changedFiles(user)).toBe('A\tnew.md');
  });

  test('what one side deleted stays where the other has changed it', async () => {
    const files = { 'a.md': '1\n2\n3\n', 'b.md': '1\n2\n3\n', 'c.md': '' };
    const { user, colleague } = await useGitFixture({ files });
    await colleague.git('rm', '--quiet', 'a.md', 'c.md');
    await colleague.publish({ 'b.md': '1\n2\n3\ntheirs\n' });
    await user.write('a.md', '1\n2\n3\nours\n');
    await rm(path.join(user.root, 'b.md'));
    expect(await sync(user)).toMatchObject({ ok: true });
    expect(await user.read('a.md')).toBe('1\n2\n3\nours\n');
    expect(await user.read('b.md')).toBe('1\n2\n3\ntheirs\n');
    expect(await user.git('ls-tree', '--name-only', 'origin/main')).toBe('a.md\nb.md');
  });

  test('but not where it was deleted to be private', async () => {
    const { user, colleague } = await useGitFixture({ files: { 'pay.md': '1\n', 'a.md': '' } });
    await colleague.publish({ '.gitignore': 'pay.md\n' });
    // Most people see only then that the rule alone does not take it out.
    await user.git('pull', '--quiet');
    await colleague.git('rm', '--quiet', '--cached', 'pay.md');
    await colleague.publish({ '.gitignore': 'pay.md\ntalks/\n' });
    await user.write('talks/new.md', '');
    await user.write('pay.md', '1\nours\n');
    expect(await sync(user)).toMatchObject({ ok: true });
    expect(await user.git('ls-tree', '--name-only', 'origin/main')).toBe('.gitignore\na.md');
    expect(await user.read('pay.md')).toBe('1\nours\n');
    expect(await user.git('status', '--porcelain')).toBe('');
  });

  test('a commit that was taken off the remote does not come back', async () => {
    const { user, colleague } = await useGitFixture();
    await colleague.publish({ 'password.md': 'secret' });
    await user.git('pull', '--quiet');
    await colleague.git('reset', '--quiet', '--hard', 'HEAD~');
    await colleague.commit({ 'b.md': '' }, 'Theirs');
    await colleague.git('push', '--quiet', '--force', 'origin', 'HEAD');
    await user.write('a.md', 'a');
    const rewritten = expect.stringContaining('Somebody rewrote this branch');
    expect(await sync(user)).toMatchObject({
      step: 'compare remote',
      resultHelp: rewritten,
      agentPrompt: expect.not.stringContaining('password.md'),
    });
    const merge = mergeRemoteChanges({ repo: await user.info(), allowLocalChanges: true });
    expect(await merge).toMatchObject({ code: 'diverged', resultHelp: rewritten });
    expect(await user.git('log', '--format=%s', 'origin/main')).toBe('Theirs\nBegin');
  });

  test('nor does it when Git has cleaned up since', async () => {
    const { user, colleague } = await useGitFixture();
    const environment = { GIT_COMMITTER_DATE: '2020-01-01T12:00Z' };
    await colleague.publish({ 'password.md': 'secret' });
    await runGitCommand(user.root, ['pull', '--quiet'], { environment });
    await colleague.git('push', '--quiet', '--force', 'origin', 'HEAD~:main');
    await runGitCommand(user.root, ['fetch', '--quiet'], { environment });

    // Git does so where it finds more packs than this.
    await user.git('config', 'gc.autoPackLimit', '1');
    await user.git('config', 'gc.autoDetach', 'false');
    await user.git('config', 'maintenance.auto', 'true');
    await user.git('repack', '--quiet');
    await user.commit({ 'a.md': 'a' });
    await user.git('repack', '--quiet');
    expect(await sync(user)).toMatchObject({ step: 'compare remote' });
  });

  test('an ignored file that the remote adds is not overwritten', async () => {
    const { user, colleague } = await useGitFixture();
    await colleague.publish({ 'local.env': 'theirs' });
    await user.write('.git/info/exclude', 'local.env\n');
    await user.write('local.env', 'only copy');
    await user.write('a.md', 'a');
    expect(await sync(user)).toMatchObject({ ok: false, step: 'rebase remote' });
    expect(await user.read('local.env')).toBe('only copy');
  });
});

describe('a commit that did not reach the remote', () => {
  const lines = '1\n2\n3\n4\n5\n';

  /** Two syncs whose pushes failed, the second one with an edit of what the first one wrote. */
  async function waitingClone() {
    const fixture = await useGitFixture({ files: { 'a.md': lines, ...namedHead } });
    const { user, originRoot } = fixture;
    for (const text of ['one', 'ONE']) {
      await user.write('a.md', lines.replace('1', text));
      const git = slipIn('push', () => user.git('remote', 'set-url', 'origin', `${originRoot}x`));
      expect(await sync(user, { allChanges: true, note: text, git })).toMatchObject({
        step: 'push',
      });
      await user.git('remote', 'set-url', 'origin', originRoot);
    }
    return fixture;
  }

  test('is published by the next sync, without what was taken back since', async () => {
    const { user } = await waitingClone();
    expect(await sync(user)).toMatchObject({ ok: true, files: [] });
    await user.commit({}, 'By hand');
    expect(await sync(user)).toMatchObject({ ok: true, files: [] });
    expect(await user.git('log', '--format=%s', 'origin/main')).toBe('By hand\none\nBegin');
    expect(await user.git('log', '--patch', 'origin/main')).not.toContain('+one\n');
  });

  test('stays as it is where another branch has it, or somebody made it by hand', async () => {
    const { user } = await waitingClone();
    await user.git('push', '--quiet', 'origin', 'main:review');
    const shared = await user.git('rev-parse', 'HEAD');
    await user.write('a.md', '');
    expect(await sync(user)).toMatchObject({ ok: true });
    expect(await user.git('rev-parse', 'HEAD^')).toBe(shared);

    const byHand = await user.commit({ 'b.md': '' }, 'By hand');
    const git = slipIn('push', () => Promise.reject(new Error('refused')));
    await user.write('a.md', 'more');
    expect(await sync(user, { allChanges: true, note: byHand, git })).toMatchObject({ ok: false });
    await user.write('a.md', 'most');
    expect(await sync(user)).toMatchObject({ ok: true });
    expect(await user.git('rev-parse', 'HEAD^')).toBe(byHand);
  });

  test('leaves without what was taken back, whatever it stands on', async () => {
    const { user, originRoot } = await useGitFixture();
    // As hosts do that look for passwords, in messages too.
    const look = 'git log --patch "$new" --not --all | grep --quiet password && exit 1';
    await mkdir(path.join(originRoot, 'hooks'));
    const hook = path.join(originRoot, 'hooks/pre-receive');
    await writeFile(hook, `#!/bin/sh\nwhile read old new ref; do ${look}; done\nexit 0\n`, {
      mode: 0o755,
    });
    const publish = async () => {
      await user.write('password.md', '');
      expect(await sync(user)).toMatchObject({ step: 'push' });
      await rm(path.join(user.root, 'password.md'));
      await user.write('a.md', await user.git('branch', '--show-current'));
      expect(await sync(user)).toMatchObject({ ok: true });
    };
    const byHand = await user.commit({ 'b.md': '' }, 'By hand');
    await publish();
    expect(await user.git('rev-parse', 'HEAD^')).toBe(byHand);
    await user.git('switch', '--quiet', '--create', 'new');
    await publish();
    await user.git('switch', '--quiet', '--orphan', 'first');
    await publish();
  });

  test('leaves without a file that is ignored by now, but with one that always was', async () => {
    const { user } = await useGitFixture({ files: { '.gitignore': '*.pdf\n' } });
    const git = slipIn('push', () => Promise.reject(new Error('refused')));
    await user.write('.env', 'password');
    await user.write('a.pdf', '');
    await user.git('add', '--force', 'a.pdf');
    await user.write('docs/a.md', '');
    expect(await sync(user, { allChanges: true, git })).toMatchObject({ step: 'push' });
    await user.write('.git/info/exclude', '.env\n');
    await user.git('gc', '--quiet');
    await rename(path.join(user.root, 'docs'), path.join(user.root, 'texts'));
    await symlink('texts', path.join(user.root, 'docs'));
    const agent = slipIn('fetch', async () => {
      await user.write('.gitignore', '*.pdf\n*.png\n');
      await user.write('b.png', '');
      await user.git('add', '--force', 'b.png');
    });
    const result = await sync(user, { allChanges: true, git: agent });
    expect(result).toMatchObject({ ok: true, remainingChanges: false });
    expect((await changedFiles(user, 'origin/main')).split('\n')).toEqual([
      'M\t.gitignore',
      'A\ta.pdf',
      'A\tb.png',
      'A\tdocs',
      'A\ttexts/a.md',
    ]);
    expect(await user.read('.env')).toBe('password');
    await user.write('.env', 'other password');
    expect(await sync(user)).toMatchObject({ step: 'validate' });
  });

  test('waits while Git cannot tell who made it', async () => {
    const { user } = await waitingClone();
    await user.write('a.md', '');
    const git = slipIn('--walk-reflogs', () => Promise.reject(new Error('killed')));
    expect(await sync(user, { allChanges: true, git })).toMatchObject({ ok: false });
    expect(await user.git('log', '--format=%s', 'origin/main')).toBe('Begin');
  });

  test('takes no commit of others along when nothing of it is left', async () => {
    const { user } = await useGitFixture();
    const byHand = await user.commit({ 'b.md': '' }, 'By hand');
    for (const text of ['more', '']) {
      await user.write('b.md', text);
      const git = slipIn('push', () => Promise.reject(new Error('refused')));
      expect(await sync(user, { allChanges: true, git })).toMatchObject({ ok: false });
    }
    expect(await user.git('rev-parse', 'HEAD')).toBe(byHand);
    await user.write('a.md', '');
    expect(await sync(user)).toMatchObject({ ok: true });
    expect(await user.git('rev-parse', 'HEAD^')).toBe(byHand);
  });

  test('that the remote took after all is followed by what was written since', async () => {
    const { user, originRoot } = await waitingClone();
    const late = await user.git('rev-parse', 'HEAD');
    await user.write('a.md', lines.replace('1', 'ONE!'));
    const git = slipIn('push', () => user.git('push', '--quiet', originRoot, `${late}:main`));
    expect(await sync(user, { allChanges: true, git })).toMatchObject({ step: 'push' });
    await user.write('a.md', lines.replace('1', 'ONE!!'));
    expect(await sync(user)).toMatchObject({ ok: true });
    expect(await user.git('show', 'origin/main:a.md')).toBe(lines.replace('1', 'ONE!!').trim());
    expect(await user.git('rev-parse', 'origin/main^')).toBe(late);
  });

  test('is published also when another branch of the remote has it', async () => {
    const { user } = await useGitFixture();
    const commit = await user.commit({ 'a.md': '' });
    await user.git('push', '--quiet', 'origin', 'main:review');
    expect(await sync(user)).toMatchObject({ ok: true, publishedHead: commit });
  });

  test.each(['main', 'new'])(
    'is published when only a mirror took the branch "%s"',
    async (branch) => {
      const { colleague: user, originRoot, folder } = await useGitFixture();
      const mirror = path.join(folder, 'mirror.git');
      await user.git('clone', '--quiet', '--bare', originRoot, mirror);
      for (const url of [originRoot, mirror]) {
        await user.git('remote', 'set-url', '--add', '--push', 'origin', url);
      }
      await mkdir(path.join(originRoot, 'hooks'));
      const hook = path.join(originRoot, 'hooks/pre-receive');
      await writeFile(hook, '#!/bin/sh\nexit 1\n', { mode: 0o755 });
      await user.git('switch', '--quiet', '--force-create', branch);
      await user.write('a.md', '');
      expect(await sync(user)).toMatchObject({ step: 'push' });
      await rm(hook);
      expect(await sync(user)).toMatchObject({ ok: true });
    },
  );

  test('that the remote took after all may be the first one of its branch', async () => {
    const { user, originRoot } = await useGitFixture();
    await user.git('switch', '--quiet', '--orphan', 'new');
    const publish = async (text: string, whilePushing: () => Promise<unknown>) => {
      await user.write(`${text}.md`, '');
      return sync(user, { allChanges: true, git: slipIn('push', whilePushing) });
    };
    await publish('a', () => Promise.reject(new Error('refused')));
    const late = await user.git('rev-parse', 'HEAD');
    await publish('b', () => user.git('push', '--quiet', originRoot, `${late}:refs/heads/new`));
    expect(await publish('c', () => Promise.resolve())).toMatchObject({ ok: true });
  });

  test('leaves staged what somebody staged beside it', async () => {
    const { user } = await waitingClone();
    await user.write('b.md', 'staged');
    await user.git('add', 'b.md');
    await user.write('b.md', 'staged and more');
    await user.write('a.md', '');
    expect(await sync(user, { files: ['a.md'] })).toMatchObject({ ok: true });
    expect(await user.git('show', ':b.md')).toBe('staged');
  });

  test('goes on top of what arrived meanwhile, as long as nobody committed by hand', async () => {
    const { user, colleague } = await waitingClone();
    await colleague.publish({ 'a.md': lines.replace('5', 'five') }, 'Theirs');
    await user.write('new.md', '');
    expect(await sync(user, { allChanges: true, note: 'New' })).toMatchObject({ ok: true });
    expect(await user.git('log', '--format=%s', 'origin/main')).toBe('one\nTheirs\nBegin');
    expect(await user.read('a.md')).toBe('ONE\n2\n3\n4\nfive\n');

    await user.commit({ 'new.md': 'mine' }, 'By hand');
    await colleague.git('pull', '--quiet');
    await colleague.publish({ 'b.md': '' });
    await user.write('new.md', 'more');
    expect(await sync(user)).toMatchObject({ step: 'compare remote' });
  });
});

describe('while others work on', () => {
  test('looks again when a file is saved during the fetch', async () => {
    const { user } = await useGitFixture();
    await user.write('a.md', 'first');
    const git = slipIn('fetch', () => user.write('a.md', 'second'));
    expect(await sync(user, { allChanges: true, git })).toMatchObject({
      ok: true,
      retryCount: 1,
      driftKind: 'content_changed',
    });
    expect(await user.git('show', 'HEAD:a.md')).toBe('second');
  });

  test('publishes for somebody who writes on, also on top of what others published', async () => {
    const { user, colleague } = await useGitFixture();
    await colleague.publish({ 'b.md': 'theirs' });
    await user.write('a.md', '');
    let saves = 0;
    const git: typeof runGitCommand = async (cwd, args, options) => {
      await user.write('a.md', String((saves += 1)));
      return runGitCommand(cwd, args, options);
    };
    expect(await sync(user, { allChanges: true, git })).toMatchObject({
      ok: true,
      remainingChanges: true,
    });
    expect(await user.git('ls-tree', '--name-only', 'origin/main', 'a.md', 'b.md')).toBe(
      'a.md\nb.md',
    );
    expect(await user.read('a.md')).toBe(String(saves));
  });

  test('publishes no marks of a conflict that somebody met meanwhile', async () => {
    const { user } = await useGitFixture({ files: { 'a.md': '', 'b.md': '' } });
    await user.write('b.md', 'stashed');
    await user.git('stash', '--quiet');
    await user.commit({ 'b.md': 'committed' });
    await user.write('a.md', 'mine');
    await user.git('add', 'a.md');
    const git = slipIn('fetch', () => user.git('stash', 'pop').catch(() => undefined));
    expect(await sync(user, { allChanges: true, git })).toMatchObject({ step: 'preflight' });
    expect(await user.git('ls-files', '--unmerged')).toContain('b.md');
  });

  test('publishes no file that appeared after the selection, and none as deleted', async () => {
    const { user } = await useGitFixture({ files: { 'b.md': '', 'same.md': '' } });
    await user.write('a.md', 'a');
    await user.write('b.md', 'b');
    const git = slipIn('add', async () => {
      await user.write('late.md', 'draft');
      for (const file of ['b.md', 'same.md']) {
        await rename(path.join(user.root, file), path.join(user.root, `new ${file}`));
      }
    });
    expect(await sync(user, { allChanges: true, git })).toMatchObject({
      ok: true,
      files: ['b.md', 'a.md'],
      remainingChanges: true,
      driftKind: 'post_commit_changed',
    });
    expect(await changedFiles(user)).toBe('A\ta.md');
    expect(await user.git('diff', '--cached', '--name-only')).toBe('');
  });

  test('leaves a conflict and a file taken out of the index to who made them meanwhile', async () => {
    const { user } = await useGitFixture({ files: { 'b.md': '', 'secret.env': '' } });
    await user.write('b.md', 'stashed');
    await user.git('stash', '--quiet');
    await user.publish({ 'b.md': 'other' });
    await user.write('a.md', '');
    await user.write('secret.env', 'password');
    const git: typeof runGitCommand = async (cwd, args, options) => {
      const result = await runGitCommand(cwd, args, options);
      if (args.includes('add')) {
        await user.git('rm', '--quiet', '--cached', 'secret.env');
        await user.git('stash', 'pop').catch(() => '');
      }
      return result;
    };
    expect(await sync(user, { allChanges: true, git })).toMatchObject({ ok: true });
    expect(await user.git('status', '--porcelain', 'b.md')).toBe('UU b.md');
    expect(await user.git('ls-files', 'secret.env')).toBe('');
  });

  test('publishes what a hook corrects, but nothing that an agent stages meanwhile', async () => {
    const { user } = await useGitFixture({ files: { 'a.md': '' } });
    await user.write('a.md', 'a');
    await mkdir(path.join(user.root, '.git/hooks'));
    const agent = 'touch late.md; env -u GIT_INDEX_FILE git add late.md';
    const script = `#!/bin/sh\necho corrected > a.md; git add a.md\n${agent}\n`;
    await writeFile(path.join(user.root, '.git/hooks/pre-commit'), script, { mode: 0o755 });
    expect(await sync(user)).toMatchObject({ ok: true, remainingChanges: true });
    expect(await changedFiles(user)).toBe('M\ta.md');
    expect(await user.git('show', 'HEAD:a.md')).toBe('corrected');
    expect(await user.git('status', '--porcelain')).toBe('A  late.md');
  });

  test.each(['add', 'diff', 'commit'])(
    'leaves staged what was, and what an agent stages, when "%s" fails',
    async (command) => {
      const { user } = await useGitFixture({ files: { 'a.md': '' } });
      await user.write('a.md', 'staged');
      await user.git('add', 'a.md');
      for (const file of ['a.md', 'agent.md', 'new.md']) await user.write(file, 'later');
      const git = slipIn(command, async () => {
        await user.write('agent.md', 'newer');
        await user.git('add', 'agent.md');
        throw new Error('refused');
      });
      const step = expect.stringContaining(command);
      expect(await sync(user, { allChanges: true, git })).toMatchObject({ step });
      expect(await user.git('status', '--porcelain')).toBe('MM a.md\nA  agent.md\n?? new.md');
    },
  );

  test('what was staged and taken back since stops one sync only', async () => {
    const { user } = await useGitFixture({ files: { 'a.md': '' } });
    for (const file of ['a.md', 'new.md']) await user.write(file, 'draft');
    await user.git('add', '--all');
    await user.write('a.md', '');
    await rm(path.join(user.root, 'new.md'));
    expect(await sync(user, { allChanges: true })).toMatchObject({ step: 'diff staged' });
    expect(await user.git('status', '--porcelain')).toBe('');
  });

  test('a file that an agent on Windows saved with other line ends alone stops no sync', async () => {
    const { user } = await useGitFixture({ files: { 'a.md': 'one\n' } });
    await user.git('config', 'core.autocrlf', 'true');
    await user.write('a.md', 'one\r\n');
    const publishedHead = await user.git('rev-parse', 'HEAD');
    expect(await sync(user, { allChanges: true })).toMatchObject({ ok: true, publishedHead });
    expect(await user.git('status', '--porcelain')).toBe('');
  });

  test.each(['add', 'merge-tree', 'push'])(
    'a branch switched before "%s" gets no commit of the sync',
    async (command) => {
      const { user, colleague } = await useGitFixture();
      const published = await colleague.publish({ 'b.md': 'b' });
      await user.write('a.md', 'a');
      const git = slipIn(command, () => user.git('switch', '--quiet', '--create', 'other'));
      const result = await sync(user, { allChanges: true, git });
      expect(await user.git('branch', '--show-current')).toBe('other');
      expect(await user.git('log', '--format=%s', 'main..other')).toBe('');
      expect(await user.git('ls-remote', 'origin')).not.toContain('other');
      if (command === 'push') return expect(result).toMatchObject({ ok: true });
      expect(result).toMatchObject({ step: 'head changed', driftKind: 'head_changed' });
      expect(await user.git('ls-remote', 'origin', 'main')).toContain(published);
    },
  );

  test('a commit made right after the one of the sync is not published', async () => {
    const { user } = await useGitFixture();
    await user.write('a.md', 'a');
    const git: typeof runGitCommand = async (cwd, args, options) => {
      const result = await runGitCommand(cwd, args, options);
      if (args.includes('commit')) await user.commit({ 'private.md': '' });
      return result;
    };
    expect(await sync(user, { allChanges: true, git })).toMatchObject({
      step: 'head changed',
    });
    expect(await user.git('log', '--format=%s', 'origin/main')).toBe('Begin');
  });

  test.each([
    ['saved file', 'workspace changed', (user: TestClone) => user.write('a.md', 'newer')],
    ['commit', 'head changed', (user: TestClone) => user.commit({ 'other.md': 'newer' }, 'Mine')],
  ])('a %s survives the move onto the remote', async (_, step, act) => {
    const { user, colleague } = await useGitFixture({ files: { 'a.md': '1\n2\n3\n4\n5\n' } });
    await colleague.publish({ 'a.md': '1\n2\n3\n4\nfive\n' });
    await user.write('a.md', 'one\n2\n3\n4\n5\n');
    const git = slipIn('-u', () => act(user));
    const result = await sync(user, { allChanges: true, git });
    expect(result).toMatchObject({ ok: false, step });
    expect(result).toHaveProperty('resultHelp', expect.stringContaining('Publish again.'));
    const texts = [await user.read('a.md'), await user.git('log', '--format=%s')].join('\n');
    expect(texts).toMatch(/newer|Mine/);
    expect(await user.git('branch', '--show-current')).toBe('main');
  });
});

test('a push that arrived is no failure when only its answer got lost', async () => {
  const { user } = await useGitFixture();
  await user.write('a.md', 'a');
  const git: typeof runGitCommand = async (...command) => {
    const result = await runGitCommand(...command);
    if (command[1].includes('push')) throw new Error('fatal: the remote end hung up unexpectedly');
    return result;
  };
  expect(await sync(user, { allChanges: true, git })).toMatchObject({ ok: true });
});

test('a push that the remote refuses keeps the commit and tells what Git said', async () => {
  const { user, originRoot } = await useGitFixture();
  await user.write('a.md', 'a');
  const git = slipIn('push', () => user.git('remote', 'set-url', 'origin', `${originRoot}x`));
  const result = await sync(user, { allChanges: true, git });
  expect(result).toMatchObject({ ok: false, step: 'push', files: ['a.md'] });
  expect(result).toHaveProperty('error', expect.stringContaining('does not appear to be a git'));
  expect(await user.git('log', '-1', '--format=%s')).toBe('Sync Corvane files');
});
