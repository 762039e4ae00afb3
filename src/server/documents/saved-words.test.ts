import { rename, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import { previewRepositoryFileRename } from '../file-operations/file-rename.js';
import { runGitCommand } from '../git/git-command.js';
import { type TestServer, useTestServer } from '../testing/test-server.js';
import { findTakenBack } from './saved-words.js';

const FIRST = '# Notes\n\nOne.\n';
const DRAFT = `${FIRST}\nA draft of others.\n`;
const SAVED = `${DRAFT}\nMy words.\n`;

/** What happens in a clone to a file that was saved here last, and to the file beside it. */
interface Steps {
  readonly root: string;
  readonly git: TestServer['git'];
  readonly post: TestServer['post'];
  readonly write: (text: string, file?: string) => Promise<void>;
  readonly save: (source: string) => Promise<unknown>;
  readonly look: (file?: string) => Promise<unknown>;
}

async function openSteps(): Promise<Steps> {
  const server = await useTestServer({ 'a.md': FIRST, 'b.md': 'Two.\n' });
  const write = (text: string, file = 'a.md') => writeFile(path.join(server.root, file), text);
  const look = async (file = 'a.md') => (await server.ask(`/api/document?file=${file}`)).json();
  const save = (source: string) => server.post('/api/document?file=a.md', { source });
  await runGitCommand(server.root, ['commit', '--quiet', '--amend', '--no-edit'], {
    environment: { GIT_COMMITTER_DATE: '2026-01-01T00:00:00Z' },
  });
  await write(DRAFT);
  await look();
  await save(SAVED);
  return { ...server, write, save, look };
}

const publish = async ({ git, root }: Steps) => {
  await git('commit', '--quiet', '--all', '--message', 'Words');
  await git('clone', '--quiet', '--bare', '.', `${root}/../origin.git`);
  await git('remote', 'add', 'origin', `${root}/../origin.git`);
  await git('fetch', '--quiet');
};

test.each<readonly [string, (steps: Steps) => Promise<unknown>]>([
  ['a reset to a text that was never shown', ({ git }) => git('reset', '--quiet', '--hard')],
  ['a text that was shown', ({ write }) => write(DRAFT)],
  [
    'an earlier save',
    async ({ save, write }) => {
      await save(`${SAVED}\nMore.\n`);
      await write(SAVED);
    },
  ],
  [
    'a branch without the commit that has the words',
    async ({ git }) => {
      await git('switch', '--quiet', '--create', 'work');
      await git('commit', '--quiet', '--all', '--message', 'Words');
      await git('switch', '--quiet', 'main');
    },
  ],
  [
    'a text from before the last publication, with words saved since then',
    async (steps) => {
      await publish(steps);
      await steps.save(`${SAVED}\nMore.\n`);
      await steps.write(FIRST);
    },
  ],
  [
    'an earlier text, to which others add',
    async ({ git, look, write }) => {
      await git('stash', '--quiet');
      await look();
      await write(`${FIRST}\nAdded.\n`);
    },
  ],
  [
    'an earlier text under a new name',
    async ({ git, look, write }) => {
      await git('mv', 'a.md', 'b.md', '--force');
      await look('b.md');
      await write(DRAFT, 'b.md');
    },
  ],
])('words that were saved here are missed after %s', async (_, change) => {
  const steps = await openSteps();
  await change(steps);
  const file = (await steps.git('ls-files')).split('\n', 1).join();
  expect(await steps.look(file)).toMatchObject({
    takenBack: { source: expect.stringContaining('My words.') },
  });
});

test.each<readonly [string, (steps: Steps) => Promise<unknown>]>([
  [
    'others deleted them, and committed that',
    async ({ git, write }) => {
      await write(`${FIRST}\nOthers know better.\n`);
      await git('commit', '--quiet', '--all', '--message', 'Know better');
    },
  ],
  ['another page took them back', ({ save }) => save(DRAFT)],
  [
    'they were published, and Git has them',
    async (steps) => {
      await publish(steps);
      await steps.git('switch', '--quiet', '--detach', 'HEAD~');
    },
  ],
  [
    'they went and came back with more',
    async ({ git, look, write }) => {
      await git('stash', '--quiet');
      await look();
      await write(`# Our notes\n${SAVED.slice(SAVED.indexOf('\n'))}`);
    },
  ],
  [
    'their document was deleted, and another one has its name',
    async ({ look, post, root }) => {
      await rm(path.join(root, 'a.md'));
      await post('/api/create-document', { name: 'a' });
      await look();
      await post('/api/document?file=a.md', { source: 'words' });
      await rm(path.join(root, 'a.md'));
      await post('/api/create-document', { name: 'a' });
    },
  ],
  [
    'their writer deleted them while their document had another name',
    async ({ look, post, root }) => {
      const renameTo = async (from: string, name: string) => {
        const options = { repoRoot: root, filePath: from, name };
        const { fingerprint } = await previewRepositoryFileRename(options);
        await post('/api/rename-file', { path: from, name, fingerprint });
      };
      await renameTo('a.md', 'plan.md');
      await look('plan.md');
      await post('/api/document?file=plan.md', { source: FIRST });
      await renameTo('plan.md', 'a.md');
    },
  ],
])('nobody misses words when %s', async (_, change) => {
  const steps = await openSteps();
  await change(steps);
  expect(await steps.look()).not.toHaveProperty('takenBack');
});

test('words that were taken out of a file outlive the server', async () => {
  const { git, look, root } = await openSteps();
  await git('reset', '--quiet', '--hard');
  await look();
  // No server knows the folder by this name.
  const moved = `${root}-again`;
  await rename(root, moved);
  const found = await findTakenBack(moved, path.join(moved, 'a.md'), FIRST);
  expect(found).toMatchObject({ source: SAVED, earlier: FIRST });
  expect(await findTakenBack(moved, path.join(moved, 'a.md'), 'Other words.')).toBe('outdated');
});
