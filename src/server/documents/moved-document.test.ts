import { rename, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import { sha256 } from '../hashes.js';
import { useTestServer } from '../testing/test-server.js';

test('a document is found under the name that it was given elsewhere, and no other one', async () => {
  const server = await useTestServer({ 'plan.md': '# Plan\n', 'a.md': 'One.\n' });
  const placeOf = async (file: string) =>
    (await server.ask(`/api/moved-document?file=${file}`)).json();
  // Git has seen little of it.
  await server.post('/api/document?file=plan.md', {
    source: '# Plan\n\nAll that we want to do next.\n',
  });
  await rename(path.join(server.root, 'plan.md'), path.join(server.root, 'then.md'));
  expect(await placeOf('plan.md')).toMatchObject({ document: { path: 'then.md' } });
  await rename(path.join(server.root, 'then.md'), path.join(server.root, 'next.md'));
  expect(await placeOf('plan.md')).toMatchObject({ document: { path: 'next.md' } });

  await server.git('add', '--all');
  await server.git('commit', '--quiet', '--all', '--message', 'Rename');
  await writeFile(path.join(server.root, 'next.md'), '# Next\n\nAll that we want to do next.\n');
  await writeFile(path.join(server.root, 'new.md'), 'All that others want.\n');
  await server.git('add', '--all');
  expect(await placeOf('plan.md')).toMatchObject({ document: { path: 'next.md' } });

  // Nobody but the page knows what this draft held.
  await writeFile(path.join(server.root, 'final.md'), 'A draft.\n');
  expect(await placeOf(`draft.md&sourceHash=${sha256('A draft.\n')}`)).toMatchObject({
    document: { path: 'final.md' },
  });

  await server.git('rm', '--quiet', 'a.md');
  expect(await placeOf('a.md')).toEqual({ document: null });
});

test('a document is found behind a signed commit, whatever Git says of signatures', async () => {
  const server = await useTestServer({ 'plan.md': 'All that we want to do next.\n' });
  const signer = path.join(server.root, '../signer');
  const signature = '-----BEGIN PGP SIGNATURE-----\\n\\n-----END PGP SIGNATURE-----\\n';
  const script = `#!/bin/sh\ncat > /dev/null\nprintf '\\n[GNUPG:] SIG_CREATED \\n' >&2\nprintf -- '${signature}'\n`;
  await writeFile(signer, script, { mode: 0o755 });
  await server.git('config', 'gpg.program', signer);
  await server.git('config', 'log.showSignature', 'true');
  await server.git('mv', 'plan.md', 'next.md');
  await server.git('commit', '--quiet', '--gpg-sign=Ann', '--message', 'Rename');
  await writeFile(path.join(server.root, 'next.md'), 'All that we want to do next week.\n');
  const answer = await server.ask('/api/moved-document?file=plan.md');
  expect(answer.json()).toMatchObject({ document: { path: 'next.md' } });
});
