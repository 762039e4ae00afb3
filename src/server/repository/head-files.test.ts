import path from 'node:path';
import { expect, test } from 'vitest';
import { useGitFixture } from '../git/testing/use-git-fixture.js';
import { readHeadFiles } from './head-files.js';
import { createRepositoryInfo } from './repositories.js';

test('Git’s files tell branch and commit of each worktree, and where they don’t, Git is asked', async () => {
  const { user } = await useGitFixture();
  const info = await user.info();
  await user.git('switch', '--quiet', '-c', 'team/draft');
  const head = await user.commit();
  expect(readHeadFiles(info)).toEqual({ branch: 'team/draft', head });

  const other = path.join(user.root, '../other');
  await user.git('worktree', 'add', '--quiet', '-b', 'other', other, 'main');
  const mainHead = await user.git('rev-parse', 'main');
  const linked = await createRepositoryInfo(other);
  expect(readHeadFiles(linked)).toEqual({ branch: 'other', head: mainHead });

  await user.git('pack-refs', '--all');
  expect(readHeadFiles(info)).toEqual({ branch: 'team/draft', head });
  await user.git('switch', '--quiet', '--detach');
  expect(readHeadFiles(info)).toBeNull();
});
