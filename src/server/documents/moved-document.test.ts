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
