import { mkdir, mkdtemp, realpath, rm, symlink, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { isGitRepositoryNotFoundError } from '../git-errors.js';
import { resolveNewDocumentPath } from './new-document-path.js';
import {
  findRepoRoot,
  resolveExistingRepoPath,
  resolveOpenablePath,
  resolvePreviewPath,
  resolveRawAssetPath,
} from './paths.js';

let folder: string;
let repo: string;

beforeAll(async () => {
  folder = await realpath(await mkdtemp(path.join(os.tmpdir(), 'corvane-paths-')));
  repo = path.join(folder, 'repo');
  await mkdir(path.join(repo, 'docs'), { recursive: true });
  await mkdir(path.join(repo, ' Archive'));
  await mkdir(path.join(repo, 'library', '.git'), { recursive: true });
  await mkdir(path.join(folder, 'repo-old'));
  for (const file of ['repo-old/a.md', 'repo/docs/Guide.MD', 'repo/data.csv', 'repo/run.sh']) {
    await writeFile(path.join(folder, file), 'text');
  }
  await symlink(path.join(folder, 'repo-old'), path.join(repo, 'linked'));
  await symlink(path.join(folder, 'repo-old/a.md'), path.join(repo, 'outside.md'));
  await symlink(path.join(repo, 'run.sh'), path.join(repo, 'script.md'));
  await symlink(repo, path.join(folder, 'alias'));
  await writeFile(path.join(repo, 'library/.git/notes.md'), 'text');
  await symlink(path.join(repo, 'library/.git'), path.join(repo, 'refs'));
});
afterAll(() => rm(folder, { recursive: true }));

const resolvers = {
  resolveOpenablePath,
  resolvePreviewPath,
  resolveRawAssetPath,
  resolveExistingRepoPath,
};

describe.each(Object.entries(resolvers))('%s', (_, resolve) => {
  test.each(['../repo-old/a.md', 'linked/a.md'])('refuses %s as outside', async (input) => {
    await expect(resolve(repo, input)).rejects.toThrow(/inside the repository|必须位于/);
  });

  test.each(['library/.git/notes.md', '.GIT/new.md', 'refs/notes.md'])(
    'refuses %s as one of Git’s own files',
    async (input) => {
      await expect(resolve(repo, input)).rejects.toMatchObject({ statusCode: 400 });
    },
  );
});

test('a link is shown as itself and never read through', async () => {
  expect(await resolveOpenablePath(repo, 'outside.md')).toMatchObject({
    kind: 'symlink',
    editable: false,
  });
  await expect(resolvePreviewPath(repo, 'outside.md')).rejects.toThrow('inside the repository');
  await expect(resolvePreviewPath(repo, 'script.md')).rejects.toThrow('Markdown or MDX');
});

test('each way of opening accepts its own files', async () => {
  const aliased = path.join(folder, 'alias', 'docs', 'Guide.MD');
  expect(await resolveOpenablePath(repo, aliased)).toMatchObject({
    relativePath: 'docs/Guide.MD',
    kind: 'markdown',
  });
  expect(await resolveOpenablePath(repo, 'library')).toMatchObject({ kind: 'submodule' });
  await expect(resolveOpenablePath(repo, 'docs')).rejects.toThrow('must point to a file: docs');
  expect(await resolveRawAssetPath(repo, 'data.csv')).toMatchObject({ extension: '.csv' });
  await expect(resolveRawAssetPath(repo, 'run.sh')).rejects.toThrow('Unsupported preview asset');
  expect(await resolveExistingRepoPath(repo)).toMatchObject({ relativePath: '' });
});

test('a path keeps the letters that Git and links have for a folder that a Mac spells its own way', async () => {
  const [composed = '', decomposed = ''] = ['NFC', 'NFD'].map((form) =>
    'Übersicht'.normalize(form),
  );
  await mkdir(path.join(repo, decomposed));
  await writeFile(path.join(repo, decomposed, 'a.md'), 'text');
  // Elsewhere a link leads there; a Mac finds the folder itself.
  await symlink(decomposed, path.join(repo, composed)).catch(() => undefined);

  const file = `${composed}/a.md`;
  for (const resolve of [resolveOpenablePath, resolvePreviewPath]) {
    expect(await resolve(repo, file)).toMatchObject({ relativePath: file });
  }
  const created = await resolveNewDocumentPath(repo, { directory: composed, name: 'b' });
  expect(created.relativePath).toBe(`${composed}/b.md`);
});

describe('a new document', () => {
  test.each(['docs', ' Archive'])(
    'in %j gets its path from its name and format',
    async (directory) => {
      const request = { directory, name: ' Plan.md ', format: '.MDX' };
      expect(await resolveNewDocumentPath(repo, request)).toMatchObject({
        relativePath: `${directory}/Plan.mdx`,
        title: 'Plan',
        extension: 'mdx',
      });
    },
  );

  test.each([
    [{ name: 'a:b' }, 'new_document_name_invalid'],
    [{ name: 'NUL' }, 'new_document_name_invalid'],
    [{ name: 'Notes.' }, 'new_document_name_invalid'],
    [{ name: '.md' }, 'new_document_name_required'],
    [{ name: 'a', format: 'txt' }, 'new_document_format_invalid'],
    [{ name: '', directory: '../x' }, 'new_document_path_outside_repository'],
    [{ name: 'a', directory: 'docs/' }, 'new_document_path_outside_repository'],
    [{ name: 'a', directory: 'C:\\docs' }, 'new_document_path_outside_repository'],
    [{ name: 'a', directory: 'linked' }, 'new_document_path_outside_repository'],
    [{ name: 'a', directory: 'library/.git' }, 'new_document_path_outside_repository'],
    [{ name: 'a', directory: 'refs' }, 'new_document_path_outside_repository'],
    [{ name: 'a', directory: 'run.sh' }, 'new_document_directory_invalid'],
  ])('%j is refused with %s', async (request, code) => {
    await expect(resolveNewDocumentPath(repo, request)).rejects.toMatchObject({
      statusCode: 400,
      code,
    });
  });

  test('is refused in the asker’s language', async () => {
    await expect(resolveNewDocumentPath(repo, { locale: 'zh-TW' })).rejects.toThrow(
      '请输入文档名称',
    );
  });
});

test('a folder outside any repository is named as the caller passed it', async () => {
  for (const start of [path.join(folder, 'repo-old'), path.join(folder, 'missing')]) {
    const error: unknown = await findRepoRoot(start).catch((reason: unknown) => reason);
    expect(isGitRepositoryNotFoundError(error)).toBe(true);
    expect(error).toMatchObject({ startPath: start });
  }
});
