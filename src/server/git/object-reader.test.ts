import { expect, test } from 'vitest';
import { readCommittedFile } from './object-reader.js';
import { useGitFixture } from './testing/use-git-fixture.js';

test('reads the files of a commit, several at once and however long', async () => {
  const long = 'Zeile für Zeile 文\n'.repeat(20_000);
  const { user, folder } = await useGitFixture({
    files: { 'a b.md': 'one', 'empty.md': '', 'docs/文.md': long },
  });
  const commit = await user.git('rev-parse', 'HEAD');
  await user.write('a b.md', 'two');
  const paths = ['a b.md', 'missing.md', 'docs', 'docs/文.md', 'empty.md\ndocs/文.md', 'empty.md'];
  const read = (path: string) => readCommittedFile(user.root, commit, path);
  expect(await Promise.all(paths.map(read))).toEqual(['one', null, null, long, null, '']);

  // A name of two lines, as "git log" prints it behind a signature, would shift every later answer.
  expect(await readCommittedFile(user.root, `Good signature\n${commit}`, 'a b.md')).toBeNull();
  expect(await read('empty.md')).toBe('');

  for (const root of [folder, '/no/such/folder']) {
    const answers = ['a b.md', 'docs'].map((path) => readCommittedFile(root, commit, path));
    expect(await Promise.all(answers)).toEqual([null, null]);
  }
  expect(await read('a b.md')).toBe('one');
});
