import { mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { randomFrom } from './random-steps.js';
import { openWorkbench } from './workbench.js';

/** By hand: `SEED=1000 SEEDS=200 npx vitest run --project e2e e2e/writing-beside-programs`. */
const FIRST_SEED = Number(process.env['SEED'] ?? 1);
const SEEDS = Number(process.env['SEEDS'] ?? 1);
const STEPS = 4;

const TEXT = `# Notes

A story:

## Tasks

- [ ] one
- [ ] two

## Log

- Begun.
`;

/** A writer at the end of the story, in Source mode. */
async function openStory() {
  const workbench = await openWorkbench({
    files: { 'notes.md': TEXT, 'other.md': 'Other.\n' },
    address: '/?file=notes.md',
  });
  const { page, root } = workbench;
  const text = (file = 'notes.md') => readFileSync(path.join(root, file), 'utf8');
  const story = page.locator('.cm-line:has-text("A story:")');
  const type = async (words: string) => {
    await story.click();
    await page.keyboard.press('End');
    await page.keyboard.type(words);
  };
  /** What changes a file in the moment of its save comes before it, and the page saves once more. */
  const save = () => page.evaluate<unknown>('window.corvaneSaveEdits({ isLeaving: false })');
  await page.click('#mode-source');
  await type(' It was late.');
  await save();
  return { ...workbench, text, story, type, save };
}

test('words that Git takes out of a file stay with their writer until they choose', async () => {
  const { page, git, browser, origin, write, text, story, type, save } = await openStory();
  const message = page.locator('#unsaved-text-message');
  await git('reset', '--quiet', '--hard');
  await expect
    .poll(() => message.textContent())
    .toBe('What you wrote was taken out of this file. What you write here is not saved.');
  expect(await story.textContent()).toBe('A story: It was late.');
  expect(await page.textContent('#document-content')).toContain('late');
  // Whoever comes later finds them too.
  const other = await browser.newPage();
  await other.goto(`${origin}/?file=notes.md`);
  await other.click('#mode-source');
  await other.waitForSelector('.cm-line:has-text("late")');
  await write('notes.md', `${TEXT}\nOthers wrote.\n`);
  await page.click('#unsaved-text-compare');
  await page.waitForSelector('.file-version');
  await write('notes.md', `${TEXT}\nOthers wrote on.\n`);
  await page.click('text="Use this version"');
  await message.waitFor({ state: 'hidden' });
  await other.waitForSelector('.cm-line:text-is("A story:")');
  expect(text()).toBe(`${TEXT}\nOthers wrote on.\n`);

  await page.keyboard.type(' It was early.');
  await save();
  await git('stash', '--quiet');
  await message.waitFor();
  await type(' The sun rose.');
  await git('stash', 'pop', '--quiet');
  await expect.poll(text).toContain('A story: It was early. The sun rose.\n');
  await message.waitFor({ state: 'hidden' });
});

test('a writer goes along when others give their document another name', async () => {
  const { page, root, git, text, type } = await openStory();
  await git('mv', 'notes.md', 'story.md');
  await git('commit', '--quiet', '--all', '--message', 'Rename');
  await page.waitForSelector('.document-tab.is-active[data-document-tab-path="story.md"]');
  await type(' Birds sang.');
  await expect.poll(() => text('story.md')).toContain('late. Birds sang.');

  renameSync(path.join(root, 'story.md'), path.join(root, 'morning.md'));
  writeFileSync(path.join(root, 'morning.md'), text('morning.md').replace('Begun', 'Ended'));
  await page.click('text="Go on there"');
  await page.waitForSelector('.cm-line:has-text("Ended")');
  await type(' All was well.');
  await expect.poll(() => text('morning.md')).toContain('Birds sang. All was well.');
  expect(readdirSync(root)).toEqual(['.git', 'morning.md', 'other.md']);
});

/** Sees only what is committed, as the usual tools for hooks have it. */
const HOOK = `#!/bin/sh
git diff --output=.git/unstaged
git checkout -- .
sleep 1
sed -i 's/ *$//' other.md
git add other.md
test ! -s .git/unstaged || git apply .git/unstaged
`;

const wordsIn = (text: string, letter: string) => text.match(RegExp(`${letter}\\d+`, 'g')) ?? [];

test.each(Array.from({ length: SEEDS }, (_, index) => FIRST_SEED + index))(
  'programs and Git do anything to a file, and nobody loses a word of those typed there (%i)',
  async (seed) => {
    // Each has numbers of its own: which of the two is quicker differs from run to run.
    const [random, hand] = [randomFrom(seed), randomFrom(-seed)];
    const { page, root, git } = await openStory();
    const clone = path.join(root, '../clone');
    await git('clone', '--quiet', '.', clone);
    await git('-C', clone, 'config', 'user.name', 'Bob');
    await git('-C', clone, 'config', 'user.email', 'bob@example.org');
    const hooks = path.join(root, '../hooks');
    mkdirSync(hooks);
    writeFileSync(path.join(hooks, 'pre-commit'), HOOK, { mode: 0o755 });
    const inClone = (...args: string[]) => git('-C', clone, ...args);

    const name = (folder = root) =>
      readdirSync(folder).find((file) => file.startsWith('notes')) ?? '';
    const read = () => readFileSync(path.join(root, name()), 'utf8');
    /** Without a pause between the two, as nobody can write then. */
    const edit = (change: (text: string) => string, folder = root) => {
      const file = path.join(folder, name(folder));
      writeFileSync(file, change(readFileSync(file, 'utf8')));
    };
    let count = 0;
    const next = () => `added${(count += 1)}`;
    /** What others wrote and nobody took out. */
    const added = new Set<string>();
    const add = (place: string, line: (word: string) => string) => {
      const word = next();
      edit((text) => text.replace(place, () => line(word)));
      added.add(word);
    };

    const program: Readonly<Record<string, () => unknown>> = {
      async 'stash and pop'() {
        await git('stash', '--quiet');
        await wait(random() * 1500);
        if (await git('stash', 'list')) await git('stash', 'pop', '--quiet');
      },
      async 'commit with a hook'() {
        writeFileSync(path.join(root, 'other.md'), next());
        await git('add', 'other.md');
        await git('-c', `core.hooksPath=${hooks}`, 'commit', '--quiet', '--message', 'Other');
      },
      async reset() {
        await git('reset', '--quiet', '--hard');
        added.clear();
      },
      async 'commit elsewhere'() {
        await git('switch', '--quiet', '--create', `branch-${next()}`);
        await git('commit', '--quiet', '--all', '--allow-empty', '--message', 'Work');
        await git('switch', '--quiet', 'main');
        added.clear();
      },
      format: () => edit((text) => text.replace(/[ \t]+$/gm, '').replace(/\n{3,}/g, '\n\n')),
      append: () => add('- Begun.', (word) => `- Begun.\n- ${word}`),
      'tick off': () => edit((text) => text.replace('[ ]', '[x]')),
      'add a task': () => add('## Log', (word) => `- [ ] ${word}\n\n## Log`),
      async rename() {
        renameSync(path.join(root, name()), path.join(root, `notes-${next()}.md`));
        // The page looks for it before Git knows its name, or after.
        await wait(random() * 6000);
        await git('add', '--all');
        await git('commit', '--quiet', '--message', 'Rename');
      },
      async merge() {
        const word = next();
        await inClone('pull', '--quiet');
        edit((text) => text.replace('# Notes', `# Notes ${word}`), clone);
        await inClone('commit', '--quiet', '--all', '--message', 'Title');
        await git('pull', '--quiet', '--no-rebase', '--no-edit', '--autostash', clone, 'main');
        added.add(word);
      },
      commit: () => git('commit', '--quiet', '--all', '--allow-empty', '--message', 'Work'),
    };

    const typed: string[] = [];
    const steps: string[] = [];
    const type = async () => {
      for (let words = 1 + hand() * 6; words > 0; words -= 1) {
        const word = `typed${typed.length}`;
        typed.push(word);
        await page.keyboard.type(` ${word}`);
        await wait(hand() < 0.3 ? 700 : hand() * 200);
      }
    };
    /** Answers what the page asks, and only then: a question may go while a hand is on its way. */
    const settle = async () => {
      for (let calm = 0; calm < 2; calm += 1) {
        await wait(700);
        const asked = page.locator(
          '#unsaved-text-go-on:visible, #unsaved-text-compare:visible, #app-dialog-confirm:visible',
        );
        if (await page.locator('#unsaved-text-notice').isVisible()) calm = -1;
        await asked
          .last()
          .click({ timeout: 2000 })
          .catch(() => undefined);
      }
    };

    for (let step = 0; step < STEPS; step += 1) {
      const names = Object.keys(program);
      const chosen = names[Math.floor(random() * names.length)] ?? '';
      steps.push(chosen);
      const run = async () => {
        await wait(random() * 500);
        // Git refuses what would overwrite a word that was saved just then.
        await program[chosen]?.();
      };
      await Promise.all([type(), run().catch((error: unknown) => steps.push(String(error)))]);
      await settle();
    }
    await expect.poll(() => wordsIn(read(), 'typed'), { message: steps.join(', ') }).toEqual(typed);
    const found = wordsIn(read(), 'added');
    expect(found.filter((word) => added.has(word)).toSorted()).toEqual([...added].toSorted());
  },
);
