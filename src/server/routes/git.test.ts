import { readFile, utimes, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import { runExternalCommand } from '../external-command.js';
import { runGitCommand } from '../git/git-command.js';
import { type TestServer, useTestServer } from '../testing/test-server.js';

/** A server whose repository has a remote beside it. */
async function usePublishedServer(): Promise<TestServer> {
  const server = await useTestServer();
  await server.git('init', '--quiet', '--bare', '--template=', '-b', 'main', '../remote.git');
  await server.git('remote', 'add', 'origin', '../remote.git');
  await server.git('push', '--quiet', '-u', 'origin', 'main');
  return server;
}

/** Somebody else publishes a document. */
async function publishElsewhere(server: TestServer): Promise<void> {
  const other = path.join(server.root, '../other');
  await server.git('clone', '--quiet', '../remote.git', other);
  await writeFile(path.join(other, 'other.md'), '');
  await runGitCommand(other, ['add', '--all']);
  const author = ['-c', 'user.name=Ben', '-c', 'user.email=ben@example.org'];
  await runGitCommand(other, [...author, 'commit', '--quiet', '-m', 'Add a document']);
  await runGitCommand(other, ['push', '--quiet']);
}

test('local changes are listed and published; only a true flag means all of them', async () => {
  const server = await usePublishedServer();
  await writeFile(path.join(server.root, 'new.md'), '');
  expect((await server.ask('/api/git-status')).json()).toMatchObject({
    branch: 'main',
    canEdit: true,
    changes: [{ path: 'new.md', status: 'untracked' }],
  });

  expect((await server.ask('/api/git-sync')).status).toBe(405);
  const refused = await server.post('/api/git-sync?locale=zh-CN', { allChanges: 'true' });
  expect([refused.status, refused.json()]).toMatchObject([
    409,
    { ok: false, step: 'validate', branch: 'main', branchCreated: false },
  ]);
  const synced = await server.post('/api/git-sync', { allChanges: true, note: 'Begin a document' });
  expect([synced.status, synced.json()]).toMatchObject([200, { ok: true, files: ['new.md'] }]);
  expect(await server.git('log', '-1', '--format=%s', 'origin/main')).toBe('Begin a document');
});

test('the first status of a copied folder notes for the others that its files are unchanged', async () => {
  const server = await useTestServer({ 'a.md': 'one\n' });
  // As after a copy, Git cannot tell by the time of a file whether it is the one that it knows.
  await utimes(path.join(server.root, 'a.md'), 1, 1);
  const index = () => readFile(path.join(server.root, '.git/index'), 'latin1');
  const copied = await index();
  await server.ask('/api/git-status');
  const noted = await index();
  expect(noted).not.toBe(copied);
  await utimes(path.join(server.root, 'a.md'), 2, 2);
  await server.ask('/api/git-status');
  expect(await index()).toBe(noted);
});

test('remote changes are prepared, and applied once', async () => {
  const server = await usePublishedServer();
  await publishElsewhere(server);
  const status = async (query: string) =>
    (await server.ask(`/api/git-remote-status${query}`)).json();
  expect(await status('?refresh=0')).toMatchObject({ state: 'current' });
  expect(await status('')).toMatchObject({ state: 'remote_ahead', incomingFiles: ['other.md'] });
  expect((await server.post('/api/git-remote-status')).status).toBe(405);

  const prepare = async () => {
    const answer = (await server.post('/api/git-prepare-remote-merge')).json();
    expect(answer).toMatchObject({ ok: true, prepared: true, branchCreated: false });
    return answer;
  };
  const cancel = async (body: unknown) =>
    (await server.post('/api/git-cancel-prepared-remote-merge', body)).json();
  const cancelled = await prepare();
  expect(await cancel(cancelled)).toEqual({ ok: true, cancelled: true });
  expect(await cancel(cancelled)).toEqual({ ok: true, cancelled: false });

  const prepared = await prepare();
  const apply = () => server.post('/api/git-apply-prepared-remote-merge', prepared);
  expect((await apply()).json()).toMatchObject({ ok: true, applied: true });
  expect(await server.git('ls-files')).toContain('other.md');
  const again = await apply();
  expect([again.status, again.json()]).toMatchObject([
    409,
    { ok: false, code: 'preparation_expired', branch: 'main' },
  ]);
  const merged = await server.post('/api/git-merge-remote');
  expect([merged.status, merged.json()]).toMatchObject([200, { ok: true, mode: 'none' }]);
});

test('a workflow on a detached HEAD gets a branch first', async () => {
  const server = await usePublishedServer();
  await server.git('switch', '--quiet', '--detach');
  await writeFile(path.join(server.root, 'new.md'), '');
  const branch: unknown = expect.stringMatching(/^corvane\/detached-/);
  const asking = { allChanges: true, createsBranch: false };
  const refused = await server.post('/api/git-sync', asking);
  expect(refused.json()).toMatchObject({ newBranch: { name: branch }, branchCreated: true });
  const answer = await server.post('/api/git-sync', { allChanges: true });
  expect(answer.json()).toMatchObject({ ok: true, branch });
  expect((await server.post('/api/git-sync')).json()).toMatchObject({
    branch,
    branchCreated: false,
  });
});

test('a share link that cannot be made says why', async () => {
  const server = await usePublishedServer();
  const answers = [await server.ask('/api/share-link'), await server.post('/api/share-link')];
  for (const answer of answers) {
    expect([answer.status, answer.json()]).toMatchObject([409, { code: 'github_origin_required' }]);
  }
  expect((await server.ask('/api/share-link', { method: 'HEAD' })).status).toBe(405);
  const broken = await useTestServer(undefined, {
    gitRunner: (cwd) => runGitCommand(cwd, ['no-such-command']),
  });
  expect((await broken.ask('/api/share-link')).json()).toMatchObject({ code: 'share_unavailable' });
});

test('in the middle of a rebase conflicts can be solved and saved, and a sync says what waits', async () => {
  const server = await usePublishedServer();
  await writeFile(path.join(server.root, 'a.md'), 'one');
  await server.post('/api/git-sync', { allChanges: true });
  await server.git('switch', '--quiet', '-c', 'side', 'HEAD~');
  await writeFile(path.join(server.root, 'a.md'), 'two');
  await server.git('add', '--all');
  await server.git('commit', '--quiet', '-m', 'Side');
  await expect(server.git('rebase', 'main')).rejects.toThrow('could not apply');

  const sync = async () => (await server.post('/api/git-sync', { allChanges: true })).json();
  expect(await sync()).toMatchObject({
    step: 'preflight',
    error: expect.stringContaining('unresolved conflicts'),
  });
  const saved = await server.post('/api/document?file=a.md', { source: 'one and two' });
  expect([saved.status, saved.json()]).toMatchObject([200, { branch: '', branchCreated: false }]);
  await server.git('add', 'a.md');
  expect(await sync()).toMatchObject({
    step: 'preflight',
    error: expect.stringContaining('A rebase operation'),
  });
  await server.git('-c', 'core.editor=true', 'rebase', '--continue');
  expect(await server.git('show', 'side:a.md')).toBe('one and two');
});

test('changes that an interrupted merge left in a recovery ref are named until they are back', async () => {
  const server = await usePublishedServer();
  const file = path.join(server.root, 'a.md');
  await writeFile(file, 'only copy');
  await server.git('add', 'a.md');
  const tree = await server.git('write-tree');
  const commit = await server.git('commit-tree', tree, '-p', 'HEAD', '-m', 'Snapshot');
  const ref = 'refs/corvane/recovery/remote-merge-1-a';
  await server.git('update-ref', ref, commit);
  await server.git('reset', '--quiet', '--hard');

  const command = `git add --all && git cherry-pick --no-commit ${ref} && git update-ref -d ${ref}`;
  const note: unknown = expect.stringContaining(command);
  const status = async () => (await server.ask('/api/git-status')).json();
  expect(await status()).toMatchObject({ recovery: [note] });
  const failure = (await server.post('/api/git-sync', { allChanges: true })).json();
  expect(failure).toMatchObject({ ok: false, error: note, agentPrompt: note });
  const since = path.join(server.root, 'b.md');
  await writeFile(since, 'written since');
  await server.git('add', 'b.md');
  await runExternalCommand('sh', ['-c', command], { cwd: server.root });
  expect(await readFile(file, 'utf8')).toBe('only copy');
  expect(await readFile(since, 'utf8')).toBe('written since');
  expect(await status()).not.toHaveProperty('recovery');
});
