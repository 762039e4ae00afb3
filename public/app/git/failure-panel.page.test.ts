import { expect, test } from 'vitest';
import { showWholePage } from '../../testing/whole-page.js';

test('a browser that translates the page leaves the lines alone that are to be copied', async () => {
  await showWholePage();
  const { showGitSyncFailure } = await import('./failure-panel.js');
  const resultHelp =
    'Put these lines in place of yours.\n\nPublished:\nNew\n\nlines\n\nYours:\nOld';
  await showGitSyncFailure({ resultHelp }, performance.now());
  const help = document.querySelector('#git-sync-result-help');
  expect(help).toHaveProperty('textContent', resultHelp);
  expect(help?.querySelector('[translate="no"]')?.textContent).toMatch(/^\n\nPublished:[^]*Old$/);
});
