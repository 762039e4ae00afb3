import { existsSync } from 'node:fs';
import {
  appendFile,
  mkdir,
  readdir,
  readFile,
  rm,
  symlink,
  utimes,
  writeFile,
} from 'node:fs/promises';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { runGitCommand } from '../git/git-command.js';
import { type TestServer, useTestServer } from '../testing/test-server.js';
import { queueWrite } from '../write-queue.js';
import { deleteRepositoryPath, previewRepositoryDelete } from './deletion.js';

const previewDeletion = ({ root }: TestServer, targetPath: string) =>
  previewRepositoryDelete({ repoRoot: root, targetPath });

test('a file that Git holds is deleted once its references have been shown', async () => {
  const server = await useTestServer({ 'a.md': '', 'b.md': '[a](a.md) [a](./a.md)', 'c.md': '' });
  const preview = await previewDeletion(server, 'a.md');
  expect(preview).toEqual({
    path: 'a.md',
    kind: 'file',
    fingerprint: expect.any(String),
    recoverableByGit: true,
    requiresUnrecoverableConfirmation: false,
    recoverabilityReason: 'git',
    referenceCount: 2,
    referenceFileCount: 1,
    referenceFiles: ['b.md'],
  });
  expect((await server.post('/api/delete-path', { path: 'a.md' })).json()).toEqual(preview);
  const { fingerprint } = preview;
  const answer = await server.post('/api/delete-path', { path: 'a.md', fingerprint });
  expect(answer.json()).toEqual({ ...preview, branch: 'main', branchCreated: false });
  expect(await server.git('status', '--porcelain')).toBe('D a.md');
});

test('Git can bring back exactly what the last commit holds', async () => {
  const server = await useTestServer({
    '.gitignore': 'ignored.md\n[[]a].md',
    'a.md': '',
    'changed.md': '',
    'hidden.md': '',
    'staged.md': '',
    'half-staged.md': '',
    'windows.md': 'a\n',
  });
  const write = (file: string, text: string) => writeFile(path.join(server.root, file), text);
  await server.git('config', 'core.autocrlf', 'true');
  await server.git('update-index', '--assume-unchanged', 'hidden.md');
  await write('staged.md', 'new');
  await write('half-staged.md', 'new');
  await write('staged-new.md', 'new');
  await server.git('add', 'staged.md', 'staged-new.md', 'half-staged.md');
  await write('half-staged.md', 'newer');
  for (const file of ['changed.md', 'hidden.md', 'ignored.md', '[a].md', 'new.md']) {
    await write(file, 'new');
  }
  await rm(path.join(server.root, 'windows.md'));
  await server.git('checkout', '--', 'windows.md');
  expect(await readFile(path.join(server.root, 'windows.md'), 'utf8')).toBe('a\r\n');
  const reasons = {
    'a.md': 'git',
    'windows.md': 'git',
    'staged.md': 'unstaged',
    'changed.md': 'unstaged',
    'hidden.md': 'unstaged',
    'half-staged.md': 'unstaged',
    'staged-new.md': 'untracked',
    'new.md': 'untracked',
    'ignored.md': 'untracked',
    '[a].md': 'untracked',
  };
  for (const [file, recoverabilityReason] of Object.entries(reasons)) {
    const requiresUnrecoverableConfirmation = recoverabilityReason !== 'git';
    const expected = { recoverabilityReason, requiresUnrecoverableConfirmation };
    expect(await previewDeletion(server, file), file).toMatchObject(expected);
  }
});

test('content that only the disk holds asks for a second confirmation', async () => {
  const server = await useTestServer();
  const draft = path.join(server.root, 'draft.md');
  await writeFile(draft, 'the only copy');
  const { fingerprint } = await previewDeletion(server, 'draft.md');
  const request = { path: 'draft.md', fingerprint };
  for (const confirmUnrecoverable of [undefined, 'true', 1]) {
    const answer = await server.post('/api/delete-path', { ...request, confirmUnrecoverable });
    const refusal = { status: 409, text: expect.stringContaining('confirmation_required') };
    expect(answer).toMatchObject(refusal);
  }
  expect(await readFile(draft, 'utf8')).toBe('the only copy');
  await server.post('/api/delete-path', { ...request, confirmUnrecoverable: true });
  expect(existsSync(draft)).toBe(false);
});

test.skipIf(path.sep === '\\')('a "\\" in a name leads to no other file', async () => {
  const server = await useTestServer({ 'notes/plan.md': 'theirs' });
  const name = String.raw`notes\plan.md`;
  await writeFile(path.join(server.root, name), 'mine');
  expect((await server.ask('/api/git-status')).json()).toMatchObject({ changes: [{ path: name }] });
  const { fingerprint } = await previewDeletion(server, name);
  const request = { path: name, fingerprint, confirmUnrecoverable: true };
  expect((await server.post('/api/delete-path', request)).status).toBe(200);
  expect(await readdir(server.root)).toEqual(['.git', 'notes']);
  expect(await readdir(path.join(server.root, 'notes'))).toEqual(['plan.md']);
});

test('a file touched since the preview stays', async () => {
  const server = await useTestServer({ 'a.md': '' });
  const { fingerprint } = await previewDeletion(server, 'a.md');
  await utimes(path.join(server.root, 'a.md'), 0, 0);
  const answer = await server.post('/api/delete-path', { path: 'a.md', fingerprint });
  expect(answer).toMatchObject({ status: 409, text: expect.stringContaining('_stale') });
  expect(existsSync(path.join(server.root, 'a.md'))).toBe(true);
});

test('a file saved during its deletion stays', async () => {
  const { root } = await useTestServer();
  const draft = path.join(root, 'draft.md');
  await writeFile(draft, 'first');
  const options = { repoRoot: root, targetPath: 'draft.md', confirmUnrecoverable: true };
  const { fingerprint } = await previewRepositoryDelete(options);
  const deleting = deleteRepositoryPath({
    ...options,
    fingerprint,
    // The file's content has been looked at when Git is asked.
    gitRunner: async (cwd, args) => {
      if (args[0] === 'status') await appendFile(draft, ' second');
      return runGitCommand(cwd, args);
    },
  });
  await expect(deleting).rejects.toMatchObject({ code: 'file_operation_stale' });
  expect(await readFile(draft, 'utf8')).toBe('first second');
});

test('only folders without content are deleted', async () => {
  const server = await useTestServer({
    'kept/.gitkeep': '',
    'edited/.gitkeep': 'why this folder is here',
    'full/.gitkeep': '',
    'full/.DS_Store': '',
    'full/a.md': '',
  });
  await mkdir(path.join(server.root, 'empty'));
  await symlink('empty', path.join(server.root, 'link'));
  const refusals = [
    ['edited', 409, 'directory_placeholder_modified'],
    ['full', 409, 'directory_not_empty'],
    ['link', 400, 'regular_file_required'],
    ['.git', 400, 'file_path_invalid'],
    ['.', 400, 'file_path_invalid'],
  ] as const;
  for (const [target, status, code] of refusals) {
    const answer = await server.post('/api/delete-path', { path: target });
    expect(answer, target).toMatchObject({ status, text: expect.stringContaining(code) });
  }
  for (const [target, placeholderOnly] of Object.entries({ kept: true, empty: false })) {
    const preview = await previewDeletion(server, target);
    expect(preview).toMatchObject({ kind: 'directory', placeholderOnly, referenceCount: 0 });
    const { fingerprint } = preview;
    await server.post('/api/delete-path', { path: target, fingerprint });
  }
  expect(await readdir(server.root)).toEqual(['.git', 'edited', 'full', 'link']);
});

test('a document created while its folder is deleted stays, and so does the placeholder', async () => {
  const { root } = await useTestServer({ 'docs/.gitkeep': '' });
  const options = { repoRoot: root, targetPath: 'docs' };
  const { fingerprint } = await previewRepositoryDelete(options);
  const creating = queueWrite(path.join(root, 'docs/.gitkeep'), async () => {
    await wait(100);
    await writeFile(path.join(root, 'docs/a.md'), '');
  });
  await expect(deleteRepositoryPath({ ...options, fingerprint })).rejects.toMatchObject({
    code: 'directory_not_empty',
  });
  await creating;
  expect(await readdir(path.join(root, 'docs'))).toEqual(['.gitkeep', 'a.md']);
});

test('a new document in a repository without commits is untracked', async () => {
  const server = await useTestServer();
  await server.git('update-ref', '-d', 'HEAD');
  await writeFile(path.join(server.root, 'new.md'), 'new');
  expect(await previewDeletion(server, 'new.md')).toMatchObject({
    recoverabilityReason: 'untracked',
  });
});
