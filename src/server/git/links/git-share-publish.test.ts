import { expect, test } from 'vitest';
import { runGitCommand } from '../git-command.js';
import { useGitFixture } from '../testing/use-git-fixture.js';
import { publishCorvaneShareLink } from './git-share-publish.js';

const file = 'README.md';
const text = 'one\ntwo\nthree\n';

test('a document is published as far as its link needs it', async () => {
  const { user } = await useGitFixture({ github: 'owner/notes' });
  const repo = await user.info();
  const share = () => publishCorvaneShareLink({ repo, file });
  const head = () => user.git('rev-parse', 'HEAD');

  expect(await share()).toEqual({
    ok: true,
    published: false,
    url: expect.stringContaining(`rev=${await head()}`),
  });

  await user.commit({ [file]: 'committed\n' });
  const committed = await head();
  expect(await share()).toMatchObject({ ok: true, published: true, publishedHead: committed });
  expect(await head()).toBe(committed);

  await user.write(file, 'edited\n');
  await user.write('other.md', 'new\n');
  expect(await share()).toMatchObject({
    ok: true,
    published: true,
    files: [file, 'other.md'],
    url: expect.stringContaining(`rev=${await head()}`),
  });
  expect(await user.git('log', '-1', '--format=%B')).toBe(
    'Sync Corvane files\n\nFiles:\n- README.md\n- other.md',
  );
});

test('the link leads to where a colleague has put the document', async () => {
  const { user, colleague } = await useGitFixture({
    github: 'owner/notes',
    files: { [file]: text },
  });
  await colleague.git('mv', file, 'moved.md');
  await colleague.publish();
  await user.write(file, `${text}mine\n`);
  expect(await publishCorvaneShareLink({ repo: await user.info(), file })).toMatchObject({
    published: true,
    url: expect.stringContaining('path=moved.md'),
  });
});

test('a publication that fails can be tried again or handed to an agent', async () => {
  const { user, colleague } = await useGitFixture({ github: 'owner/notes' });
  const repo = await user.info();
  await colleague.publish({ [file]: 'theirs\n' });
  await user.write(file, 'mine\n');
  const result = await publishCorvaneShareLink({ repo, file, locale: 'zh' });
  expect(result).toMatchObject({
    ok: false,
    code: 'share_publish_failed',
    step: 'rebase remote',
    retryable: true,
    files: [file],
    retryCount: 0,
  });
  expect(result).toHaveProperty(
    'agentPrompt',
    expect.stringContaining('失败步骤：rebase remote\n'),
  );
  expect(result).toHaveProperty('agentPrompt', expect.stringMatching(/\n4\. .*origin\/main.*$/));
});

test('for a link, too, the origin gets a branch only when its name was agreed to', async () => {
  const { user, originRoot } = await useGitFixture({ github: 'owner/notes' });
  await runGitCommand(originRoot, ['branch', '--move', 'main', 'trunk']);
  await user.write(file, 'edited\n');
  const share = { repo: await user.info(), file };
  const asking = { ...share, createsBranch: false };
  expect(await publishCorvaneShareLink(asking)).toMatchObject({ newBranch: { name: 'main' } });
  const other = { branch: 'trunk' };
  expect(await publishCorvaneShareLink({ ...share, ...other })).toMatchObject({
    step: 'head changed',
  });
  expect(await user.git('ls-remote', '--heads', 'origin')).toMatch(/^\S+\trefs\/heads\/trunk$/);
  const agreed = { branch: 'main' };
  expect(await publishCorvaneShareLink({ ...share, ...agreed })).toMatchObject({ published: true });
});

test('an edit during the publication is told', async () => {
  const { user } = await useGitFixture({ github: 'owner/notes' });
  const repo = await user.info();
  await user.write(file, 'edited\n');
  const result = await publishCorvaneShareLink({
    repo,
    file,
    gitRunner: async (cwd, args) => {
      const output = await runGitCommand(cwd, args);
      if (args[0] === 'merge-base') await user.write(file, 'edited again\n');
      return output;
    },
  });
  expect(result).toMatchObject({
    ok: false,
    code: 'document_not_committed',
    step: 'workspace changed',
    publishedHead: await user.git('rev-parse', 'HEAD'),
  });
});

test('what no publication can cure is left to the caller, and nothing is published', async () => {
  const { user } = await useGitFixture({ github: 'owner/notes' });
  await user.git('switch', '--quiet', '-c', 'feature');
  await user.write(file, 'edited\n');
  await expect(publishCorvaneShareLink({ repo: await user.info(), file })).rejects.toMatchObject({
    code: 'main_required',
  });
  expect(await user.git('status', '--porcelain')).toBe(`M ${file}`);
});
