import { rename, rm } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import { syncSelectedFiles } from './sync/git-sync.js';
import type { TestClone } from './testing/git-fixture.js';
import { useGitFixture } from './testing/use-git-fixture.js';

const FILES = {
  '.gitignore': '/private/\n',
  'windows.md': 'one\r\ntwo\r\n',
  'plan.md': 'Plan\n=======\n\none\ntwo\nthree\n',
  'long "list".md': '1\n2\n3\n4\n5\n6\n',
  'photo.png': '\0old',
  'docs/a.md': 'a\n',
};

type Files = Readonly<Record<string, string>>;

interface Story {
  readonly name: string;
  readonly theirs: Files;
  /** What they took away. */
  readonly gone?: string;
  readonly mine: Files;
  readonly help: RegExp;
  /** What the help asks for. */
  readonly wayOut: (user: TestClone) => Promise<void>;
}

const remove = ({ root }: TestClone, file: string) =>
  rm(path.join(root, file), { recursive: true });

const STORIES: readonly Story[] = [
  {
    name: 'the same lines',
    theirs: { 'plan.md': 'Road map\n=======\n\none\nTWO\nthree\n' },
    mine: { 'plan.md': 'Plan\n=======\n\none\n  2 {mine}\nthree\n' },
    help: /lines in plan\.md\. [^]*\n\nPublished:\nTWO\n\nYours:\n {2}2 \{mine\}$/,
    wayOut: (user) => user.write('plan.md', 'Plan\n=======\n\none\nTWO\nthree\n'),
  },
  {
    name: 'a document that they renamed',
    theirs: { 'road map.md': 'Plan\n=======\n\none\nTWO\nthree\n' },
    gone: 'plan.md',
    mine: { 'plan.md': 'Plan\n=======\n\none\n2\nthree\n' },
    help: /lines in plan\.md\. [^]*\n\nPublished:\nTWO\n\nYours:\n2$/,
    wayOut: (user) => user.write('plan.md', 'Plan\n=======\n\none\nTWO\nthree\n'),
  },
  {
    name: 'a heading with its line',
    theirs: { 'plan.md': 'Road map\n=======\nnew\n\none\ntwo\nthree\n' },
    mine: { 'plan.md': 'Our plan\n=======\nours\n\none\ntwo\nthree\n' },
    help: /\n\nPublished:\nRoad map\n=======\nnew\n\nYours:\nOur plan\n=======\nours$/,
    wayOut: (user) => user.write('plan.md', 'Road map\n=======\nnew\n\none\ntwo\nthree\n'),
  },
  {
    name: 'lines of a file from Windows',
    theirs: { 'windows.md': 'one\r\nTWO\r\n' },
    mine: { 'windows.md': 'one\r\n2\r\n' },
    help: /\n\nPublished:\nTWO\n\nYours:\n2$/,
    wayOut: (user) => user.write('windows.md', 'one\r\nTWO\r\n'),
  },
  {
    name: 'words after a line that differs in blanks alone',
    theirs: { 'long "list".md': '1  \n2\n3\n4\n5\nSIX\n' },
    mine: { 'long "list".md': '1 \n2\n3\n4\n5\nsix\n' },
    help: /\n\nPublished:\nSIX\n\nYours:\nsix$/,
    wayOut: (user) => user.write('long "list".md', '1\r\n2\n3\n4\n5\nSIX \n'),
  },
  {
    name: 'lines at the end of a document',
    theirs: { 'docs/a.md': 'a\ncall them' },
    mine: { 'docs/a.md': 'a\ncall us\n' },
    help: /\n\nPublished:\ncall them\n\nYours:\ncall us$/,
    wayOut: (user) => user.write('docs/a.md', 'a\ncall them\n\n'),
  },
  {
    name: 'lines to which they add more meanwhile',
    theirs: { 'docs/a.md': 'a\n\none\n\ntwo\n' },
    mine: { 'docs/a.md': 'a\n\nmine\n' },
    help: /\n\nPublished:\none\n\ntwo\n\nYours:\nmine$/,
    wayOut: (user) => user.write('docs/a.md', 'a\n\none\n'),
  },
  {
    name: 'lines that they removed',
    theirs: { 'plan.md': 'Plan\n=======\n\none\nthree\n' },
    mine: { 'plan.md': 'Plan\n=======\n\none\n2\nthree\n' },
    help: /\n\nPublished:\n\(nothing\)\n\nYours:\n2$/,
    wayOut: (user) => user.write('plan.md', 'Plan\n=======\n\none\nthree\n'),
  },
  {
    name: 'the same picture',
    theirs: { 'photo.png': '\0theirs' },
    mine: { 'photo.png': '\0mine' },
    help: /changed photo\.png, .* delete it here/,
    wayOut: (user) => remove(user, 'photo.png'),
  },
  {
    name: 'a folder that became a file',
    theirs: { docs: 'now a file\n' },
    gone: 'docs',
    mine: { 'docs/a.md': 'mine\n', 'docs/b.md': 'mine\n' },
    help: /named docs, .* another name/,
    wayOut: ({ root }) => rename(path.join(root, 'docs'), path.join(root, 'papers')),
  },
  {
    name: 'a private folder in the way',
    theirs: { private: 'a file\n' },
    mine: { 'private/a.md': 'mine\n', 'plan.md': '' },
    help: /published private, .* Move yours out of this repository/,
    wayOut: ({ root }) => rename(path.join(root, 'private'), path.join(root, '../private')),
  },
];

test.each(STORIES)(
  'a conflict about $name names a way out that ends it',
  async ({ theirs, gone, mine, help, wayOut }) => {
    const { user, colleague } = await useGitFixture({ files: FILES });
    const repo = await user.info();
    if (gone) await remove(colleague, gone);
    await colleague.publish(theirs);
    for (const [file, text] of Object.entries(mine)) await user.write(file, text);

    const sync = () => syncSelectedFiles({ repo, allChanges: true });
    expect(await sync()).toMatchObject({ ok: false, resultHelp: expect.stringMatching(help) });
    await wayOut(user);
    expect(await sync()).toMatchObject({ ok: true });
    for (const [file, text] of Object.entries(theirs)) expect(await user.read(file)).toBe(text);
  },
);
