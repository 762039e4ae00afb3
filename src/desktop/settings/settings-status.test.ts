import { rm } from 'node:fs/promises';
import path from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { runGitCommand } from '../../server/git/git-command.js';
import { useRepository } from '../../server/testing/test-server.js';
import { startDesktopCorvaneServer } from '../repository/server.js';
import { createMemoryShell } from '../shell/memory.js';
import { beginState, state } from '../state.js';
import { settingsCenterRepositoryStatus, settingsCenterStatus } from './settings-status.js';

const values = (block: Readonly<Record<string, { readonly value: string }>>) =>
  Object.values(block).map(({ value }) => value);

test('the open repository is told, and what of it needs a look', async () => {
  const rules = 'docs/frontmatter-rules.json';
  const repoRoot = await useRepository({
    'README.md': '# Notes',
    'docs/plan/a.mdx': '# Plan',
    [rules]: JSON.stringify({ basicFields: ['status', 'owner'] }),
  });
  beginState(createMemoryShell({ folder: repoRoot }));
  const server = await startDesktopCorvaneServer({ repoRoot, port: 0 });
  onTestFinished(() => server.close());
  state.activeServer = server;
  expect(values(await settingsCenterRepositoryStatus('zh-CN'))).toEqual([
    'notes',
    repoRoot,
    '主工作目录',
    'main',
    '3 个文件',
    '2 个文件',
    '已检测到，包含 2 个筛选字段：status、owner',
  ]);

  await runGitCommand(repoRoot, ['checkout', '--quiet', '--detach']);
  await rm(path.join(repoRoot, rules));
  const { branch, frontmatter } = await settingsCenterRepositoryStatus('en');
  expect(branch).toEqual({ label: 'Branch', value: 'Detached HEAD', status: 'warning' });
  expect(frontmatter).toMatchObject({
    value: 'docs/frontmatter-rules.json was not found',
    status: 'warning',
  });

  // What the server does not tell is unknown. Why not is written down.
  const report = vi.spyOn(console, 'error').mockImplementation(() => undefined);
  onTestFinished(() => report.mockRestore());
  await server.close();
  const unknown = await settingsCenterRepositoryStatus('en');
  expect(unknown['branch']).toMatchObject({ value: 'Unknown', status: 'ok' });
  expect(unknown['files']?.value).toBe('0 files');
  expect(report).toHaveBeenCalledOnce();
  state.isRepositoryTransitioning = true;
  expect(await settingsCenterRepositoryStatus('en')).toEqual({});
});

test('the app tells of itself, also without a repository', async () => {
  beginState(createMemoryShell({ folder: '/data' }));
  const { app, environment, repository } = await settingsCenterStatus('en');
  expect(Object.keys(app)).toEqual(['version', 'build', 'release', 'update', 'privacy']);
  expect(app['update']).toMatchObject({
    value: 'Updates have not been checked yet.',
    status: 'warning',
  });
  expect(environment).toHaveLength(3);
  expect(repository).toEqual({});

  state.desktopUpdateStatus = { state: 'downloaded', message: '' };
  const { app: updated } = await settingsCenterStatus('zh-CN');
  expect(updated['update']).toMatchObject({
    value: '新版本已准备好，退出 Corvane 后会自动安装。',
    status: 'ok',
  });
});
