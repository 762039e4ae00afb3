import { mkdir, rm, symlink, utimes, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import type { FileTreeNode } from '../../types/file-tree.js';
import { useGitFixture } from '../git/testing/use-git-fixture.js';
import { fileRecord } from './file-record.js';
import { buildFileTree, treeFromFiles } from './tree.js';

/** The tree as lines: folders end in "/", files carry their kind and title. */
function outline(nodes: readonly FileTreeNode[], indent = ''): string[] {
  return nodes.flatMap((node) =>
    node.type === 'directory'
      ? [`${indent}${node.name}/`, ...outline(node.children, `${indent}  `)]
      : [`${indent}${node.name} ${node.kind}${node.title ? ` "${node.title}"` : ''}`],
  );
}

test('the tree shows what Git would show, in reading order, with the titles of documents', async () => {
  const { user } = await useGitFixture({
    files: {
      '.gitignore': 'ignored.md\nkept.txt\n',
      'b.md': '# Beta\n',
      'a.md': 'text',
      '中文.md': '# 标题',
      '_assets/x.png': '',
      'Zeta/deleted.md': '',
      'Zeta/folder/now-a-file.md': '',
      'docs/.gitkeep': '',
    },
  });
  await user.write('kept.txt', 'tracked all the same');
  await user.git('add', '--force', 'kept.txt');
  await user.write('ignored.md', '');
  await user.write('Zeta/new.md', '---\ntitle: New\n---');
  await rm(path.join(user.root, 'Zeta/deleted.md'));
  await rm(path.join(user.root, 'Zeta/folder'), { recursive: true });
  await user.write('Zeta/folder', 'text');
  await symlink(path.join(user.root, 'docs'), path.join(user.root, 'link'));
  await mkdir(path.join(user.root, 'nested'));
  await user.git('init', '--quiet', 'nested');

  const tree = await buildFileTree(user.root);
  expect(outline(tree)).toEqual([
    '.gitignore code',
    '中文.md markdown',
    'a.md markdown',
    'b.md markdown "Beta"',
    'kept.txt text',
    'link symlink',
    'docs/',
    '  .gitkeep placeholder',
    'Zeta/',
    '  folder unknown',
    '  new.md markdown "New"',
    '_assets/',
    '  x.png image',
  ]);
  expect(tree.find(({ name }) => name === 'docs')).toMatchObject({ placeholderOnly: true });
});

test('a title is read again when its file changed', async () => {
  const { user } = await useGitFixture({ files: { 'a.md': '# One' } });
  expect(outline(await buildFileTree(user.root))).toEqual(['a.md markdown "One"']);
  await writeFile(path.join(user.root, 'a.md'), '# Two');
  await utimes(path.join(user.root, 'a.md'), 1, 1);
  expect(outline(await buildFileTree(user.root))).toEqual(['a.md markdown "Two"']);
});

test('submodules are entries of their own; a file that a sparse checkout leaves out is none', async () => {
  const { user } = await useGitFixture({ files: { 'a.json': '{}', 'b.json': '{}' } });
  expect(outline(await buildFileTree(user.root))).toEqual(['a.json json', 'b.json json']);
  const head = await user.git('rev-parse', 'HEAD');
  await user.git('update-index', '--add', '--cacheinfo', `160000,${head},module`);
  await mkdir(path.join(user.root, 'module'));
  await user.git('update-index', '--skip-worktree', 'a.json');
  await rm(path.join(user.root, 'a.json'));
  expect(outline(await buildFileTree(user.root))).toEqual(['b.json json', 'module submodule']);
});

test('where nobody can look the tree shows the rest', async () => {
  const { user } = await useGitFixture({ files: { 'closed/a.md': '', 'open.md': '' } });
  const closed = path.join(user.root, 'closed');
  await rm(closed, { recursive: true });
  // The superuser may look everywhere, but not through a link that leads to itself.
  await symlink(closed, closed);
  expect(outline(await buildFileTree(user.root))).toEqual(['closed symlink', 'open.md markdown']);
});

test('a folder without a work tree is scanned', async () => {
  const { originRoot } = await useGitFixture();
  expect(outline(await buildFileTree(originRoot))).toContain('HEAD unknown');
});

test('names that every object has are plain names', () => {
  const records = ['constructor/__proto__/a.md', 'toString'].map((name) => fileRecord(name));
  expect(outline(treeFromFiles(records))).toEqual([
    'toString unknown',
    'constructor/',
    '  __proto__/',
    '    a.md markdown',
  ]);
});
