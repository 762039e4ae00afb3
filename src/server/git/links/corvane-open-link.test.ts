import { rename } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import { useGitFixture } from '../testing/use-git-fixture.js';
import { createCorvaneOpenLink, createCorvaneShareLink } from './corvane-open-link.js';

const query = (url: string) => Object.fromEntries(new URL(url).searchParams);

test('a share link names the published version of a document', async () => {
  const { user } = await useGitFixture({
    github: 'Owner/Notes',
    files: { 'docs/[a] b.md': '---\ntitle: Release plan\n---\n', 'docs/a b.md': '# Other\n' },
  });
  const rev = await user.git('rev-parse', 'HEAD');
  await user.publish({ 'docs/a b.md': '# Other, later\n' });
  await user.write('draft.md', 'draft\n');

  const link = { repoRoot: user.root, file: 'docs/[a] b.md' };
  expect(query(await createCorvaneShareLink(link))).toEqual({
    v: '1',
    repo: 'owner/notes',
    path: 'docs/[a] b.md',
    rev,
    title: 'Release plan',
  });
});

test('a document that is not published cannot be shared, and the code says why', async () => {
  const { user, folder } = await useGitFixture({ github: 'owner/notes' });
  const file = 'README.md';
  const share = (options: { file?: string; repoRoot?: string; locale?: string } = {}) =>
    createCorvaneShareLink({ repoRoot: user.root, file, ...options });

  await user.write(file, 'edited\n');
  await user.write('new.md', 'new\n');
  for (const edited of [file, 'new.md']) {
    await expect(share({ file: edited })).rejects.toMatchObject({
      code: 'document_not_committed',
      message: 'This document has uncommitted changes. Sync it before sharing.',
    });
  }
  await user.commit();
  await expect(share({ locale: 'zh_Hans' })).rejects.toMatchObject({
    code: 'document_not_published',
    message: '当前文档已经提交，但尚未发布到 origin/main。',
  });

  await user.git('update-ref', '-d', 'refs/remotes/origin/main');
  await expect(share()).rejects.toMatchObject({ code: 'document_not_published' });

  const linked = path.join(folder, 'linked');
  await user.git('worktree', 'add', '--quiet', '-b', 'feature', linked);
  await expect(share({ repoRoot: linked })).rejects.toMatchObject({ code: 'primary_required' });
  const id = query(await createCorvaneOpenLink({ repoRoot: linked, file }));
  expect(id).toEqual({
    repo: 'owner/notes',
    path: file,
    worktree: expect.stringMatching(/^[0-9a-f]{16}$/),
  });
  expect(query(await createCorvaneOpenLink({ repoRoot: user.root, file }))).not.toHaveProperty(
    'worktree',
  );

  await user.git('switch', '--quiet', '--detach');
  await expect(share()).rejects.toMatchObject({ code: 'main_required' });
  await user.git('switch', '--quiet', 'main');
  await user.git('remote', 'set-url', 'origin', 'https://example.org/owner/notes.git');
  await expect(share()).rejects.toMatchObject({ code: 'github_origin_required' });
  await user.git('remote', 'remove', 'origin');
  await expect(share()).rejects.toThrow('No such remote');
});

test('where a publication would not help, none is offered', async () => {
  const { user, originRoot } = await useGitFixture({
    github: 'owner/notes',
    files: { 'README.md': '# Notes\n', 'own.md': 'own\n' },
  });
  const inner = path.join(user.root, 'inner');
  await user.git(
    '-c',
    'protocol.file.allow=always',
    'submodule',
    '--quiet',
    'add',
    originRoot,
    inner,
  );
  await user.write('.gitignore', 'own.md\n');
  await user.git('rm', '--quiet', '--cached', 'own.md');
  await user.publish();
  await rename(path.join(user.root, 'README.md'), path.join(user.root, 'Notes.md'));

  const refusals = [
    ['README.md', 'document_missing', 'was deleted or renamed'],
    ['gone/never.md', 'document_missing', 'was deleted or renamed'],
    ['inner/README.md', 'document_elsewhere', 'belongs to another repository'],
    ['own.md', 'document_hidden', 'Git ignores this document'],
  ] as const;
  for (const [file, code, words] of refusals) {
    await expect(createCorvaneShareLink({ repoRoot: user.root, file })).rejects.toMatchObject({
      code,
      message: expect.stringContaining(words),
    });
  }
});
