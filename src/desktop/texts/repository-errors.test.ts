import { mkdtemp, rm } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { runGitCommand } from '../../server/git/git-command.js';
import {
  repositorySelectionErrorMessage,
  startupRepositoryErrorMessage,
} from './repository-errors.js';

function failure(message: string, properties: object = {}): Error {
  return Object.assign(new Error(message), properties);
}

test('Git itself tells that a folder is in no repository', async () => {
  const folder = await mkdtemp(path.join(os.tmpdir(), 'corvane-errors-'));
  const error: unknown = await runGitCommand(folder, ['status']).catch((reason: unknown) => reason);
  await rm(folder, { recursive: true });
  expect(repositorySelectionErrorMessage('/notes', error)).toBe(
    [
      'Could not open this folder: /notes',
      'This folder is not inside a Git repository.',
      'Choose a Git repository folder or any folder inside one.',
    ].join('\n'),
  );
});

test('advice and one line of the cause follow any other failure', () => {
  const error = failure('Command failed: git status', {
    code: 'EACCES',
    stderr: 'warning: slow\r\n  fatal: detected dubious ownership  \r\n',
  });
  expect(startupRepositoryErrorMessage('/notes', error, { locale: 'zh-CN' })).toBe(
    [
      '已保存的仓库暂时不可用：/notes',
      'Corvane 没有运行 Git 或读取此文件夹的权限。',
      '请检查 Git 命令和仓库文件夹的访问权限，然后重试。',
      '技术信息：fatal: detected dubious ownership',
    ].join('\n'),
  );
});

test.each([
  [failure('Command failed: git\nusage: git status\nno space left'), 'no space left'],
  [failure('Command failed: git'), 'Command failed: git'],
  [failure('x'.repeat(300)), 'x'.repeat(240)],
  ['plain text', 'plain text'],
])('the cause of %s', (error, detail) => {
  const lines = repositorySelectionErrorMessage('/notes', error).split('\n');
  expect(lines[3]).toBe(`Technical information: ${detail}`);
});

test('without an error there is no cause to name', () => {
  expect(startupRepositoryErrorMessage('/notes', undefined).split('\n')).toHaveLength(3);
});
