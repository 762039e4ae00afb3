import { readdir, rm, symlink, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import { useTestServer } from '../testing/test-server.js';
import { deleteRepositoryPath, previewRepositoryDelete } from './deletion.js';
import { createRepositoryDirectory } from './folder-creation.js';
import { cleanupManagedDirectoryPlaceholder } from './folder-placeholders.js';

test('a new folder holds a placeholder, so that Git can record it', async () => {
  const server = await useTestServer({ 'docs/a.md': '' });
  const folder = { parentPath: 'docs', name: '  notes  ' };
  const answer = await server.post('/api/create-directory', folder);
  expect([answer.status, answer.json()]).toEqual([
    201,
    {
      path: 'docs/notes',
      markerPath: 'docs/notes/.gitkeep',
      name: 'notes',
      branch: 'main',
      branchCreated: false,
    },
  ]);
  expect(await server.git('status', '--porcelain', '-uall')).toBe('?? docs/notes/.gitkeep');
});

test.each(['.DS_Store', '# none'])(
  'a folder that the tree does not show, since its documents are gone, can be made again with the rule "%s"',
  async (rule) => {
    const server = await useTestServer({ 'docs/deep/a.md': '', '.gitignore': rule });
    await rm(path.join(server.root, 'docs/deep/a.md'));
    await writeFile(path.join(server.root, 'docs/.DS_Store'), 'icons');
    const create = () => server.post('/api/create-directory', { name: 'docs' });
    expect((await create()).json()).toMatchObject({ path: 'docs', markerPath: 'docs/.gitkeep' });
    expect((await create()).json()).toMatchObject({ code: 'file_target_conflict' });

    const deletion = { repoRoot: server.root, targetPath: 'docs' };
    const { fingerprint } = await previewRepositoryDelete(deletion);
    await deleteRepositoryPath({ ...deletion, fingerprint });
    expect(await readdir(path.join(server.root, 'docs'))).toEqual(['.DS_Store', 'deep']);
    expect((await create()).status).toBe(201);
  },
);

test('a folder is refused by its place first, then by its name', async () => {
  const server = await useTestServer({
    'docs/a.md': '',
    'docs/inner/b.md': '',
    '.gitignore': 'cache/',
  });
  await symlink('docs', path.join(server.root, 'link'));
  await symlink('/', path.join(server.root, 'out'));
  await symlink('nowhere', path.join(server.root, 'docs/dangling'));
  await server.git('checkout', '--quiet', '--detach');
  const refusals = [
    ['docs/', 'x', 400, 'file_path_invalid'],
    ['./docs', 'x', 400, 'file_path_invalid'],
    ['../notes', 'x', 400, 'file_path_invalid'],
    ['C:\\docs', 'x', 400, 'file_path_invalid'],
    ['docs/.GIT', 'x', 400, 'file_path_invalid'],
    ['docs/a.md', 'x', 400, 'directory_required'],
    ['docs/a.md/b', 'x', 404, 'directory_unavailable'],
    ['link', 'x', 400, 'directory_required'],
    ['link/inner', 'x', 400, 'file_path_symlinked'],
    ['out/tmp', 'x', 400, 'file_path_outside_repository'],
    ['gone', '', 404, 'directory_unavailable'],
    ['docs', ' ', 400, 'file_name_required'],
    ['docs', '..', 400, 'file_name_invalid'],
    ['docs', 'a:b', 400, 'file_name_invalid'],
    ['docs', 'notes.', 400, 'file_name_invalid'],
    ['docs', 'Com1.tar.gz', 400, 'file_name_reserved'],
    ['docs', '.GIT', 400, 'file_name_reserved'],
    ['docs', 'a.md', 409, 'file_target_conflict'],
    ['docs', 'dangling', 409, 'file_target_conflict'],
    ['docs', 'cache', 409, 'folder_marker_ignored'],
  ] as const;
  for (const [parentPath, name, status, code] of refusals) {
    const answer = await server.post('/api/create-directory', { parentPath, name });
    const refusal = { status, text: expect.stringContaining(code) };
    expect(answer, `${parentPath}|${name}`).toMatchObject(refusal);
  }
  expect(await server.git('branch', '--show-current')).toBe('');
});

test('the messages speak the page’s language and name what is in the way', async () => {
  const server = await useTestServer({ 'docs/a.md': '', '.gitignore': '/docs/new/' });
  const create = (locale: string) =>
    server.post(`/api/create-directory?locale=${locale}`, { parentPath: 'docs', name: 'new' });
  expect((await create('en')).text).toContain('because docs/new/.gitkeep is ignored');
  expect((await create('zh-CN')).text).toContain('因为 docs/new/.gitkeep 已被忽略');
});

test.each([
  { state: 'untouched', isRemoved: true },
  { state: 'edited', isRemoved: false },
  { state: 'added', isRemoved: false },
])(
  'an $state placeholder goes with the first document: $isRemoved',
  async ({ state, isRemoved }) => {
    const server = await useTestServer();
    const managedPlaceholders = new Set<string>();
    const options = { repoRoot: server.root, managedPlaceholders };
    const { markerPath } = await createRepositoryDirectory({ ...options, name: '[draft]' });
    if (state === 'edited') await writeFile(path.join(server.root, markerPath), 'on purpose');
    if (state === 'added') await server.git('add', '--all');

    const clean = () =>
      cleanupManagedDirectoryPlaceholder({ ...options, createdPath: '[draft]/a.md' });
    expect([await clean(), await clean()]).toEqual([isRemoved, false]);
    expect(await readdir(path.join(server.root, '[draft]'))).toHaveLength(isRemoved ? 0 : 1);
  },
);

test('a placeholder that another server made stays', async () => {
  const server = await useTestServer({ 'docs/.gitkeep': '' });
  const options = { repoRoot: server.root, createdPath: 'docs/a.md' };
  expect(await cleanupManagedDirectoryPlaceholder(options)).toBe(false);
  const managedPlaceholders = new Set<string>();
  expect(await cleanupManagedDirectoryPlaceholder({ ...options, managedPlaceholders })).toBe(false);
});
