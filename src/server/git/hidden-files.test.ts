import { writeFileSync } from 'node:fs';
import { mkdir, rename, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import { hideFiles } from './hidden-files.js';
import { mergeRemoteChanges } from './remote/git-remote-apply.js';
import { syncSelectedFiles } from './sync/git-sync.js';
import { useGitFixture } from './testing/use-git-fixture.js';

const RULES = '/*\n!/docs/\n!/.gitignore\n';

test('a folder of private files stays private when a colleague adds its name to what is shared', async () => {
  const files = { '.gitignore': RULES, 'docs/a.md': 'a\n' };
  const { user, colleague } = await useGitFixture({ files });
  await mkdir(path.join(user.root, 'data'));
  for (let number = 0; number <= 1000; number += 1) {
    writeFileSync(path.join(user.root, 'data', `${number}.csv`), 'never publish this');
  }
  await colleague.publish({ '.gitignore': `${RULES}!/data/\n` });
  await user.write('docs/a.md', 'b\n');
  const synced = await syncSelectedFiles({ repo: await user.info(), allChanges: true });
  expect(synced).toMatchObject({ ok: true, files: ['docs/a.md'], remainingChanges: false });
  expect(await user.git('ls-files')).toBe('.gitignore\ndocs/a.md');
});

test('what others have in a hidden folder is shared as anywhere else', async () => {
  const { user } = await useGitFixture({ files: { 'data/shared.csv': 'theirs\n' } });
  await hideFiles(user.root, ['data/']);
  // Git lets a rule of the repository win.
  await user.publish({ '.gitignore': '!/data/\n' });
  await user.write('data/own.csv', 'never publish this');
  await user.write('data/shared.csv', 'ours\n');
  const synced = await syncSelectedFiles({ repo: await user.info(), allChanges: true });
  expect(synced).toMatchObject({ ok: true, files: ['data/shared.csv'], remainingChanges: false });
  expect(await user.git('ls-files')).toBe('.gitignore\ndata/shared.csv');
});

/** "café", as older systems wrote it. */
const oldName = (root: string, ending: string) =>
  Buffer.concat([Buffer.from(`${root}/caf`), Buffer.from([0xe9]), Buffer.from(ending)]);

test.runIf(process.platform === 'linux')(
  'a private file whose name is not in UTF-8 stays private',
  async () => {
    const { user, colleague } = await useGitFixture({ files: { '.gitignore': '*.log\n' } });
    const repo = await user.info();
    await writeFile(oldName(user.root, '.log'), 'never publish this');
    for (const rules of ['*.md\n', '*.md\n!caf*\n']) {
      await colleague.publish({ '.gitignore': rules });
      expect(await mergeRemoteChanges({ repo })).toMatchObject({ ok: true });
      await user.write('cafeteria.log', rules);
      const synced = await syncSelectedFiles({ repo, allChanges: true });
      expect(synced).toMatchObject({ ok: true, files: ['cafeteria.log'] });
      await colleague.git('pull', '--quiet');
    }
    expect(await user.git('ls-files')).toBe('.gitignore\ncafeteria.log');
  },
);

test.runIf(process.platform === 'linux')(
  'a published name that is not in UTF-8 is told of, and another one ends it',
  async () => {
    const { user, colleague } = await useGitFixture();
    const repo = await user.info();
    await writeFile(oldName(colleague.root, '.md'), 'theirs');
    await colleague.publish();
    const help = expect.stringMatching(/published a file .* cannot read: caf.\.md\. .* rename it/);
    expect(await mergeRemoteChanges({ repo })).toMatchObject({ ok: false, resultHelp: help });
    await user.write('mine.md', 'mine');
    const sync = () => syncSelectedFiles({ repo, allChanges: true });
    expect(await sync()).toMatchObject({ ok: false, resultHelp: help });
    expect(await user.read('mine.md')).toBe('mine');

    await rename(oldName(colleague.root, '.md'), path.join(colleague.root, 'café.md'));
    await colleague.publish();
    expect(await sync()).toMatchObject({ ok: true });
    expect(await user.read('café.md')).toBe('theirs');
  },
);

test.runIf(process.platform === 'linux')(
  'a file that lost such a name does not come back to the others',
  async () => {
    const { user, colleague } = await useGitFixture();
    await writeFile(oldName(colleague.root, '.md'), 'theirs');
    await colleague.publish();
    // Git itself can bring it.
    await user.git('pull', '--quiet');
    await rename(oldName(colleague.root, '.md'), path.join(colleague.root, 'café.md'));
    await colleague.publish();
    await user.write('mine.md', 'mine');
    const synced = await syncSelectedFiles({ repo: await user.info(), allChanges: true });
    expect(synced).toMatchObject({ ok: true, files: ['mine.md'], remainingChanges: false });
  },
);
