import { expect, test } from 'vitest';
import { PUBLIC_FILES } from '../src/server/http/public-files.js';
import { openWorkbench } from './workbench.js';

test('every module that is served can be loaded by its address', async () => {
  const { page } = await openWorkbench({ files: { 'README.md': '' } });
  const modules = [...PUBLIC_FILES].filter((name) => name.endsWith('.js') && name !== 'app.js');
  // As a text: what stands in a function here would be loaded here.
  const load = (name: string) => page.evaluate(`import('/${name}').then(() => true)`);
  for (const name of modules) expect(await load(name), name).toBe(true);
});
