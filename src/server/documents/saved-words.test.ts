import { cp, mkdir, readdir, rename, rm, utimes, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { expect, test, vi } from 'vitest';
import { previewRepositoryFileRename } from '../file-operations/file-rename.js';
import { runGitCommand } from '../git/git-command.js';
import { type TestServer, useTestServer } from '../testing/test-server.js';
import { readSavedWords } from './saved-words-file.js';
import { findTakenBack } from './saved-words.js';

const FIRST = '# Notes\n\nOne.\n';
const DRAFT = `${FIRST}\nA draft of others.\n`;
const SAVED = `${DRAFT}\nMy words.\n`;

/** What happens in a clone to a file that was saved here last, and to the file beside it. */
interface Steps {
  readonly root: string;
  readonly git: TestServer['git'];
  readonly ask: TestServer['ask'];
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

/** A page asks how the branch stands to the remote. */
const publishInSight = async (steps: Steps) => {
  await publish(steps);
  await steps.ask('/api/git-remote-status');
  const file = path.join(steps.root, 'a.md');
  await expect.poll(() => readSavedWords(steps.root, file)).toBeNull();
};

/** Others have published a text that is not here yet. */
const publishElsewhere = async ({ git, write }: Steps, text: string) => {
  await write(text);
  await git('add', 'a.md');
  const tree = await git('write-tree');
  const commit = await git('commit-tree', '-p', 'HEAD', '-m', 'Theirs', tree);
  await git('push', '--quiet', 'origin', `${commit}:main`);
  await git('branch', '--quiet', '--set-upstream-to=origin/main');
  await git('reset', '--quiet', '--hard');
};

const writeBesideOthers = async (steps: Steps) => {
  await publish(steps);
  await publishElsewhere(steps, SAVED.replace('One.', 'Two.'));
  await steps.save(`${SAVED}\nMore.\n`);
};

/** Others did so before, and wrote on elsewhere. */
const writeWhatOthersPublished = async (steps: Steps) => {
  await publish(steps);
  const words = SAVED.replace('My', 'Our');
  await publishElsewhere(steps, words.replace('One.', 'Two.'));
  await steps.save(words);
};

const pullByHand = ({ git }: Steps) => git('pull', '--quiet', '--rebase', '--autostash');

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
    'a backup of the whole clone, which lacks the commit that was checked out',
    async ({ root, git, save }) => {
      await cp(root, `${root}/../backup`, { recursive: true });
      await git('commit', '--quiet', '--all', '--message', 'Words');
      await save(`${SAVED}\nMore.\n`);
      await rm(`${root}/.git`, { recursive: true });
      await cp(`${root}/../backup`, root, { recursive: true });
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
    'a text that no commit has, with words saved since the last publication',
    async (steps) => {
      await publishInSight(steps);
      await steps.save(`${SAVED}\nMore.\n`);
      await steps.write(DRAFT);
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
    'a reset to what a merge has brought since',
    async (steps) => {
      await writeBesideOthers(steps);
      await steps.post('/api/git-merge-remote', { allowLocalChanges: true });
      await steps.git('reset', '--quiet', '--hard');
    },
  ],
  [
    'a reset to what was pulled by hand since',
    async (steps) => {
      await writeBesideOthers(steps);
      await pullByHand(steps);
      await steps.git('reset', '--quiet', '--hard');
    },
  ],
  [
    'a reset to what others had staged before they were saved',
    async ({ git, look, save }) => {
      await git('add', 'a.md');
      await save(`${SAVED}\nMore.\n`);
      await git('commit', '--quiet', '--message', 'Staged');
      await look();
      await git('reset', '--quiet', '--hard');
    },
  ],
  [
    'a reset, where they had been published and written over before',
    async (steps) => {
      await publish(steps);
      await steps.save(SAVED.replace('My', 'Our'));
      await steps.git('commit', '--quiet', '--all', '--message', 'Our words');
      await steps.git('push', '--quiet', 'origin', 'main');
      await steps.save(SAVED);
      await steps.git('reset', '--quiet', '--hard');
    },
  ],
  [
    'a reset, where others had squashed the branch with those from before',
    async (steps) => {
      const { git, save } = steps;
      const before = `${SAVED}\nWords from before.\n`;
      await publish(steps);
      await publishElsewhere(steps, before);
      await git('switch', '--quiet', '--create', 'work');
      await save(before);
      await git('commit', '--quiet', '--all', '--message', 'Before');
      await save(`${before}\nMore.\n`);
      await git('reset', '--quiet', '--hard');
      await git('switch', '--quiet', 'main');
      await git('pull', '--quiet');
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
  [
    'others deleted them, and a sync published that',
    async (steps) => {
      await publish(steps);
      await steps.save(SAVED.replace('My', 'Our'));
      await steps.write(`${FIRST}\nOthers know better.\n`);
      await steps.post('/api/git-sync', { allChanges: true });
      expect(await steps.git('show', 'origin/main:a.md')).toContain('better');
    },
  ],
  [
    'somebody solved a conflict by hand in a rebase',
    async (steps) => {
      const { git, save, write } = steps;
      await publish(steps);
      await publishElsewhere(steps, SAVED.replace('My', 'Their'));
      await save(SAVED.replace('My', 'Our'));
      await git('commit', '--quiet', '--all', '--message', 'Our words');
      await expect(pullByHand(steps)).rejects.toThrow('could not apply');
      await write(SAVED.replace('My', 'All'));
      await git('add', 'a.md');
      await git('-c', 'core.editor=true', 'rebase', '--continue');
    },
  ],
  [
    'they were committed, and a merge by hand decided for those of others',
    async (steps) => {
      const { git, save } = steps;
      await publish(steps);
      await publishElsewhere(steps, SAVED.replace('My', 'Their'));
      await save(SAVED.replace('My', 'Our'));
      await git('commit', '--quiet', '--all', '--message', 'Our words');
      await git('pull', '--quiet', '--no-rebase', '--no-edit', '--strategy-option=theirs');
    },
  ],
  [
    'others wrote them anew, and Git has forgotten the commit on which they were saved',
    async (steps) => {
      const { git, save, write } = steps;
      await git('commit', '--quiet', '--all', '--message', 'Words');
      await save(SAVED.replace('My', 'Our'));
      await git('commit', '--quiet', '--all', '--amend', '--no-edit');
      await git('reflog', 'expire', '--expire=now', '--all');
      await git('prune');
      await write('More.\n', 'b.md');
      await publish(steps);
      await publishElsewhere(steps, SAVED.replace('My', 'Their'));
      await pullByHand(steps);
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
    'a merge brings a text in which others had published the same',
    async (steps) => {
      await writeWhatOthersPublished(steps);
      await steps.post('/api/git-sync', { allChanges: true });
      expect(await steps.git('show', 'HEAD:a.md')).toContain('Two.');
    },
  ],
  [
    'a pull by hand brings a text in which others had published the same',
    async (steps) => {
      await writeWhatOthersPublished(steps);
      await pullByHand(steps);
      expect(await steps.git('diff', 'origin/main')).toBe('');
    },
  ],
  [
    'they were published beside those of others, and an agent looks at an older commit',
    async (steps) => {
      await publish(steps);
      await publishElsewhere(steps, SAVED.replace('One.', 'Two.'));
      await steps.save(SAVED.replace('My', 'Our'));
      await steps.post('/api/git-sync', { allChanges: true });
      expect(await steps.git('show', 'origin/main:a.md')).toContain('Two.');
      await steps.git('switch', '--quiet', '--detach', 'HEAD~2');
    },
  ],
  [
    'they were published, their writer typed a letter and took it back, and an agent looks back',
    async (steps) => {
      await publish(steps);
      await steps.save(`${SAVED}x`);
      await steps.save(SAVED);
      await steps.git('switch', '--quiet', '--detach', 'HEAD~');
    },
  ],
  [
    'others corrected them in a pull request that they squashed',
    async (steps) => {
      const { git } = steps;
      await git('switch', '--quiet', '--create', 'work');
      await publishInSight(steps);
      await git('switch', '--quiet', 'main');
      await publishElsewhere(steps, SAVED.replace('My', 'Our'));
      await git('pull', '--quiet');
      await git('branch', '--quiet', '-D', 'work');
      await git('branch', '--quiet', '-D', '--remotes', 'origin/work');
    },
  ],
  [
    'they were published by a new name, and an agent looks at an older commit',
    async (steps) => {
      await steps.git('mv', 'a.md', 'plan.md');
      await publishInSight(steps);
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

test('words come back beside what was pulled while they were away', async () => {
  const steps = await openSteps();
  await writeBesideOthers(steps);
  await steps.git('stash', '--quiet');
  await steps.git('pull', '--quiet');
  expect(await steps.look()).toMatchObject({ takenBack: { earlier: SAVED } });
  await steps.git('stash', 'pop', '--quiet');
  expect(await steps.look()).not.toHaveProperty('takenBack');
});

test('words come back beside what a newer branch has, which was shown before', async () => {
  const steps = await openSteps();
  const { git, look, save } = steps;
  await publish(steps);
  await git('branch', 'older');
  await save(SAVED.replace('One.', 'Two.'));
  await git('commit', '--quiet', '--all', '--message', 'Two');
  await git('switch', '--quiet', 'older');
  await look();
  await save(`${SAVED}\nMore.\n`);
  await git('stash', '--quiet');
  await git('switch', '--quiet', 'main');
  expect(await look()).toMatchObject({ takenBack: { earlier: SAVED } });
});

test('words are missed where others write on before anybody opens their document', async () => {
  const { ask, git, look, post, root, write } = await openSteps();
  await post('/api/document?file=b.md', { source: SAVED });
  // Nobody can read the one that was written before.
  await rm(path.join(root, 'a.md'));
  await mkdir(path.join(root, 'a.md'));
  await git('checkout', 'b.md');
  await write('Shown.\n', 'c.md');
  await ask('/api/document-status?file=c.md');
  const takenBackTo = () => readSavedWords(root, path.join(root, 'b.md'))?.takenBackTo;
  await expect.poll(takenBackTo).toBe('Two.\n');
  await write('Two.\n\nAdded.\n', 'b.md');
  expect(await look('b.md')).toMatchObject({ takenBack: { source: SAVED } });
});

test('saved words outlive the server, in their file and out of it', async () => {
  const { root } = await openSteps();
  // No server knows the folder by this name.
  const [moved, movedAgain] = [`${root}-moved`, `${root}-moved-again`];
  await rename(root, moved);
  await runGitCommand(moved, ['reset', '--quiet', '--hard']);
  const found = { source: SAVED, earlier: FIRST };
  expect(await findTakenBack(moved, path.join(moved, 'a.md'), FIRST)).toMatchObject(found);
  await rename(moved, movedAgain);
  const file = path.join(movedAgain, 'a.md');
  expect(await findTakenBack(movedAgain, file, FIRST)).toMatchObject(found);
  expect(await findTakenBack(movedAgain, file, 'Other words.')).toBe('outdated');
});

test('who starts the server on another branch misses nothing that theirs has', async () => {
  const { git, root } = await openSteps();
  await git('switch', '--quiet', '--create', 'work');
  await git('commit', '--quiet', '--all', '--message', 'Words');
  await git('switch', '--quiet', 'main');
  // No server knows the folder by this name.
  const moved = `${root}-moved`;
  await rename(root, moved);
  expect(await findTakenBack(moved, path.join(moved, 'a.md'), FIRST)).toBeNull();
});

test('nobody keeps what stayed in its file for months, but what was taken out of it', async () => {
  const { git, look, root } = await openSteps();
  await git('reset', '--quiet', '--hard');
  await look();
  const folder = path.join(root, '.git/corvane-taken-words');
  const [taken = ''] = await readdir(folder);
  const lastYear = new Date(Date.now() - 365 * 86_400_000);
  await writeFile(path.join(folder, 'b.json'), JSON.stringify({ takenBackTo: null }));
  for (const name of [taken, 'b.json']) await utimes(path.join(folder, name), lastYear, lastYear);
  // The next server does not know the folder.
  vi.resetModules();
  const { noteSave } = await import('./saved-words.js');
  noteSave(root, path.join(root, 'c.md'), '', 'Words.');
  const left = await readdir(folder);
  expect(left).toContain(taken);
  expect(left).not.toContain('b.json');
});

test('where a copy of saved words finds no place, no part of it stays', async () => {
  const { root, save } = await openSteps();
  const folder = path.join(root, '.git/corvane-taken-words');
  const places = await readdir(folder);
  for (const place of places) {
    await rm(path.join(folder, place));
    await mkdir(path.join(folder, place));
  }
  expect(await save('Words.')).toMatchObject({ status: 200 });
  expect(await readdir(folder)).toEqual(places);
});
