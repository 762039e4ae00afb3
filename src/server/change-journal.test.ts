import { cp, readdir, readFile, rename, symlink, utimes, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import { type ChangePlan, finishInterruptedChanges, withJournal } from './change-journal.js';
import { useRepository } from './testing/test-server.js';

const EARLIER = 'The earlier text of the document';
const CONTENT = 'The new one, much longer than what the document held before';

/** Leaves a repository as if the process had been killed after `begin`. */
async function interrupt(
  root: string,
  plan: ChangePlan,
  begin: () => Promise<void>,
): Promise<void> {
  const journal = path.join(root, '.git/corvane-changes');
  const kept = path.join(root, '../kept');
  const killed = withJournal(root, plan, async () => {
    await cp(journal, kept, { recursive: true });
    await begin();
    throw new Error('killed');
  });
  await expect(killed).rejects.toThrow('killed');
  expect(await readdir(journal)).toEqual([]);
  await cp(kept, journal, { recursive: true });
  // As when another server finishes a change while the journals are read.
  await symlink('gone', path.join(journal, 'gone.json'));
}

test.each<[string, string | null, string?]>([
  ['not yet touched', null, CONTENT],
  ['half written', CONTENT.slice(0, 40), CONTENT],
  ['written over its beginning', CONTENT.slice(0, 9) + EARLIER.slice(9), CONTENT],
  ['written since by somebody else', 'The new one, as a colleague wants it'],
  ['given its earlier text again', EARLIER],
])('a text that was %s when the process died is whole', async (_, present, expected) => {
  const root = await useRepository({ 'a.md': EARLIER });
  const file = path.join(root, 'a.md');
  const change = { file, earlier: Buffer.from(EARLIER), content: Buffer.from(CONTENT) };
  await interrupt(root, { changes: [change] }, async () => {
    if (present === null) return;
    await writeFile(file, present);
    if (present === EARLIER) await utimes(file, 1, 1);
  });
  await finishInterruptedChanges(root);
  expect(await readFile(file, 'utf8')).toBe(expected ?? present);
  expect(await readdir(path.join(root, '.git/corvane-changes'))).toEqual([]);
});

test.each(['before', 'after'])('a rename that broke off %s the move is finished', async (when) => {
  const root = await useRepository({ 'a.md': 'self a.md', 'b.md': 'see a.md', 'c.md': 'see a.md' });
  const at = (name: string) => path.join(root, name);
  const changeOf = (name: string, earlier: string) => ({
    file: at(name),
    earlier: Buffer.from(earlier),
    content: Buffer.from(earlier.replace('a.md', 'new.md')),
  });
  const changes = [
    changeOf('new.md', 'self a.md'),
    changeOf('b.md', 'see a.md'),
    changeOf('c.md', 'see a.md'),
  ];
  const move = { from: at('a.md'), to: at('new.md') };
  await interrupt(root, { move, changes }, async () => {
    if (when === 'before') return;
    await rename(move.from, move.to);
    await writeFile(at('b.md'), 'see new.md');
  });
  await finishInterruptedChanges(root);
  expect((await readdir(root)).sort()).toEqual(['.git', 'b.md', 'c.md', 'new.md']);
  const texts = await Promise.all(changes.map(({ file }) => readFile(file, 'utf8')));
  expect(texts).toEqual(['self new.md', 'see new.md', 'see new.md']);
});
