import { readFile, rename, writeFile } from 'node:fs/promises';
import path from 'node:path';
import type { Locator } from 'playwright';
import { expect, test } from 'vitest';
import { runGitCommand } from '../src/server/git/git-command.js';
import { addOrigin, moveToCodeHost } from './remote.js';
import { openWorkbench } from './workbench.js';

/** A workbench whose repository has an origin, and a colleague's clone of that. */
async function openShared(files: Readonly<Record<string, string>>) {
  const workbench = await openWorkbench({ files });
  const { git, root, page } = workbench;
  const origin = await addOrigin(workbench);
  const colleague = path.join(root, '../colleague');
  await git('clone', '--quiet', origin, colleague);
  const publish = async (file: string, text: string) => {
    await runGitCommand(colleague, ['pull', '--quiet']);
    await writeFile(path.join(colleague, file), text);
    const author = ['-c', 'user.name=Bob', '-c', 'user.email=bob@example.org'];
    await runGitCommand(colleague, [...author, 'commit', '--quiet', '-am', 'Edit']);
    await runGitCommand(colleague, ['push', '--quiet']);
  };
  await page.reload();
  await page.click('#sidebar-tab-sync');
  const primary = page.locator('#git-sync-open');
  const status = page.locator('#git-remote-status');
  await expect.poll(() => status.textContent()).toBe('Up to date');
  return { ...workbench, origin, publish, primary, status };
}

test('a writer publishes, and receives what a colleague published', async () => {
  const shared = await openShared({ 'README.md': '# Team notes\n', 'plan.md': '# Plan\n\nOld.\n' });
  const { page, write, git, publish, primary, status } = shared;
  await write('README.md', '# Our notes\n');
  await expect.poll(() => page.locator('#git-change-label').textContent()).toBe('1 unpublished');
  await primary.click();
  await page.waitForSelector('#copy-toast:text("Sync complete")');
  expect(await git('log', '-1', '--format=%an', 'origin/main')).toBe('Ann');
  const changes = page.locator('#git-change-label');
  await expect.poll(() => changes.textContent()).toBe('No unpublished changes');

  await publish('plan.md', '# Plan\n\nNew.\n');
  await write('README.md', '| Task |\n|---|\n| Read |\n');
  await expect.poll(() => page.locator('#git-change-label').textContent()).toBe('1 unpublished');
  await page.reload();
  await page.click('#sidebar-tab-sync');
  await expect.poll(() => git('show', ':plan.md')).toContain('New.');
  await expect.poll(() => status.textContent()).toBe('Up to date');
  // The writer's own change is still theirs to publish.
  await expect.poll(() => page.locator('#git-change-label').textContent()).toBe('1 unpublished');

  // Also with the words in a table cell that is still open.
  await page.click('#mode-live');
  await page.click('.cm-live-table td');
  await page.keyboard.type(' it');
  await primary.click();
  await expect.poll(() => git('show', 'origin/main:README.md')).toContain('| Read it |');
  // Who writes there goes on.
  await page.keyboard.type(' all');
  await page.keyboard.press('Enter');
  const text = () => readFile(path.join(shared.root, 'README.md'), 'utf8');
  await expect.poll(text).toContain('| Read it all |');
});

test('a laptop that wakes before its network does hears of colleagues with the network', async () => {
  const shared = await openShared({ 'README.md': '# Team notes\n', 'plan.md': '# Plan\n\nOld.\n' });
  const { page, git, origin, publish, primary, status } = shared;
  await git('remote', 'set-url', 'origin', `${origin}.away`);
  await primary.click();
  await expect.poll(() => status.textContent()).toBe('Temporarily unavailable');
  await publish('plan.md', '# Plan\n\nNew.\n');
  await git('remote', 'set-url', 'origin', origin);
  await page.evaluate(() => window.dispatchEvent(new Event('online')));
  await expect.poll(() => git('show', ':plan.md')).toContain('New.');
});

test('what was published while a merge waited for its writer comes right after it', async () => {
  const shared = await openShared({ 'README.md': '# Team notes\n', 'plan.md': '# Plan\n\nOld.\n' });
  const { page, git, publish, status } = shared;
  const comeBackLater = () =>
    page.evaluate(() => {
      const now = Date.now.bind(Date);
      Date.now = () => now() + 86_400_000;
      document.dispatchEvent(new Event('visibilitychange'));
    });
  await page.click('#mode-source');
  await page.click('.cm-content');
  await publish('README.md', '# Our notes\n');
  await comeBackLater();
  await page.waitForSelector('#git-merge-remote:not([hidden])');
  await publish('plan.md', '# Plan\n\nNew.\n');
  await comeBackLater();
  expect(await status.textContent()).toBe('1 incoming file');
  await page.click('#sidebar-tab-all');
  await page.click('[data-tree-path="plan.md"]');
  await expect.poll(() => git('show', ':plan.md')).toContain('New.');
});

test('what a colleague changed is marked in the open document', async () => {
  const files = { 'README.md': '# Team notes\n\nOld.\n' };
  const { page, publish, primary, root } = await openShared(files);
  await page.click('[data-mode="live"]');
  await page.click('.cm-line:has-text("Team notes")');
  await page.keyboard.press('End');
  await publish('README.md', '# Team notes\n\nNew.\n');
  // Who has pressed goes on writing, also while the merge has the file.
  const inputMethod = await page.context().newCDPSession(page);
  let textOfMerge: string | null = null;
  await page.route('**/api/git-apply-prepared-remote-merge?*', async (route) => {
    await page.keyboard.type(' and ');
    const composition = { text: 'jihua', selectionStart: 5, selectionEnd: 5 };
    await inputMethod.send('Input.imeSetComposition', composition);
    await inputMethod.send('Input.insertText', { text: '计划' });
    textOfMerge = await page.textContent('.cm-content');
    await route.continue();
  });
  await primary.click();
  await page.waitForSelector('.cm-remote-merge-highlight:has-text("New.")');
  await expect
    .poll(() => readFile(path.join(root, 'README.md'), 'utf8'))
    .toBe('# Team notes and 计划\n\nNew.\n');
  expect(textOfMerge).toBe('# Team notesOld.');
});

test.for([
  { place: 'a table cell', leave: '.cm-live-table td', comeBack: '', written: 'Read' },
  { place: 'a selected cell', leave: '.cm-live-table td', comeBack: '', written: 'Read' },
  { place: 'the preview', leave: '#mode-preview', comeBack: '#mode-live', written: 'Notes' },
  { place: 'a menu', leave: '#document-actions-more', comeBack: 'Escape', written: 'Notes' },
])('a merge takes no letter from a writer who is in $place when it begins', async (row) => {
  const { place, leave, comeBack, written } = row;
  const text = '# Notes\n\n| Task |\n|---|\n| Read |\n\nOld.\n';
  const { page, publish, primary, root } = await openShared({ 'README.md': text });
  await page.click('#mode-live');
  await page.click('.cm-line:has-text("Notes")');
  await page.keyboard.press('End');
  await publish('README.md', text.replace('Old.', 'New.'));
  await page.route('**/api/git-prepare-remote-merge?*', async (route) => {
    await page.click(leave);
    if (place === 'a selected cell') await page.keyboard.press('Enter');
    await route.continue();
  });
  await page.route('**/api/git-apply-prepared-remote-merge?*', async (route) => {
    if (comeBack === 'Escape') await page.keyboard.press(comeBack);
    else if (comeBack) await page.click(comeBack);
    await page.keyboard.type(' all');
    await route.continue();
  });
  await primary.click();
  await page.waitForSelector('.cm-line:has-text("New.")');
  if (!comeBack) await page.keyboard.press('Enter');
  await expect
    .poll(() => readFile(path.join(root, 'README.md'), 'utf8'))
    .toBe(text.replace('Old.', 'New.').replace(written, `${written} all`));
});

test('what could not be published waits, and goes with the next try', async () => {
  const shared = await openShared({ 'README.md': '# Team notes\n' });
  const { page, write, git, origin, primary } = shared;
  await git('remote', 'set-url', 'origin', `${origin}-away`);
  await write('README.md', '# Our notes\n');
  await expect.poll(() => primary.textContent()).toBe('Sync and publish');
  await primary.click();
  await page.waitForSelector('#git-sync-panel:not([hidden])');
  await expect
    .poll(() => page.textContent('#git-sync-result-help'))
    .toContain('saved on this computer');
  await expect
    .poll(() => page.locator('#git-sync-agent-prompt').inputValue())
    .toContain('README.md');
  await page.keyboard.press('Enter');
  await expect.poll(() => page.locator('#git-sync-panel').isVisible()).toBe(false);

  await git('remote', 'set-url', 'origin', origin);
  await expect.poll(() => primary.textContent()).toBe('Sync and publish');
  await primary.click();
  await page.waitForSelector('#copy-toast:text("Sync complete")');
  expect(await git('--git-dir', origin, 'show', 'main:README.md')).toBe('# Our notes');
});

test('a branch that somebody made beside the page is published only by its name', async () => {
  const shared = await openShared({ 'README.md': '# Team notes\n' });
  const { page, write, git, origin, primary, status } = shared;
  const branches = () => git('--git-dir', origin, 'branch', '--format=%(refname:short)');
  await git('switch', '--quiet', '--create', 'agent/draft');
  await git('commit', '--quiet', '--allow-empty', '-m', 'Unfinished');
  await write('README.md', '# Our notes\n');
  await page.waitForSelector('#git-sync-open:enabled[data-ui-tooltip*="agent/draft"]');
  await primary.click();
  const question = page.locator('#app-dialog-message');
  await expect.poll(() => question.textContent()).toMatch(/“agent\/draft”[^]*go along: 1\./);
  await page.click('#app-dialog-cancel');
  await page.waitForSelector('#git-sync-result-help:has-text("saved on this computer")');
  const prompt = page.locator('#git-sync-agent-prompt');
  expect(await prompt.inputValue()).toMatch(/- README\.md[^]*Do not push agent\/draft/);
  await page.click('#git-sync-close');
  await expect.poll(() => status.textContent()).toBe('This branch is not there');
  expect(await branches()).toBe('main');

  await primary.click();
  await page.click('#app-dialog-confirm:text("Publish to new branch")');
  await page.waitForSelector('#copy-toast:text("Sync complete")');
  expect(await branches()).toBe('agent/draft\nmain');
});

test('a branch that others published is found when somebody changes to it', async () => {
  const { git, origin } = await openShared({ 'README.md': '# Team notes\n' });
  const theirs = await git('commit-tree', 'HEAD^{tree}', '-p', 'HEAD', '-m', 'Theirs');
  await git('push', '--quiet', origin, `${theirs}:refs/heads/docs`);
  await git('switch', '--quiet', '--create', 'docs');
  await expect.poll(() => git('rev-parse', 'HEAD')).toBe(theirs);
});

test('nobody is asked about a branch that was left before the question could come', async () => {
  const { page, write, git, primary } = await openShared({ 'README.md': '# Team notes\n' });
  await git('switch', '--quiet', '--create', 'agent/draft');
  await write('README.md', '# Our notes\n');
  await page.waitForSelector('#git-sync-open:enabled[data-ui-tooltip*="agent/draft"]');
  // The question waits until no other dialog is open.
  const otherDialog = page.waitForSelector('#app-dialog:not([hidden])');
  await page.route('**/api/git-sync?*', async (route) => {
    await otherDialog;
    await route.continue();
  });
  const answered = page.waitForResponse('**/api/git-sync?*');
  await primary.click();
  await page.click('#document-new');
  await answered;
  await git('switch', '--quiet', 'main');
  await page.waitForSelector('#git-sync-open[data-ui-tooltip*="“main”"]');
  await page.keyboard.press('Escape');
  await page.waitForSelector('#git-sync-result-help:has-text("in place of “agent/draft”")');
});

test('a remote that did not answer a publication is not asked again at once', async () => {
  const shared = await openShared({ 'README.md': '# Team notes\n' });
  const { page, root, write, git, origin, primary, status } = shared;
  await moveToCodeHost(shared, origin);
  const asked = path.join(root, '../asked');
  const away = `echo asked >> '${asked}'; echo 'ssh: Connection timed out' >&2; false`;
  await git('config', 'core.sshCommand', away);
  await write('README.md', '# Our notes\n');
  await expect.poll(() => primary.textContent()).toBe('Sync and publish');
  await primary.click();
  await page.click('#git-sync-close');
  await expect.poll(() => status.textContent()).toBe('Temporarily unavailable');
  expect(await status.getAttribute('title')).toContain('remote is temporarily unavailable.');
  await page.waitForSelector('#git-sync-open:enabled:text("Sync and publish")');
  expect(await readFile(asked, 'utf8')).toBe('asked\n');

  await write('README.md', '# Our own notes\n');
  await page.click('#copy-share-link');
  await page.click('#app-dialog-confirm:text("Sync and copy")');
  const looked = page.waitForResponse(/git-remote-status\?.*refresh=0/);
  await page.click('#app-dialog-cancel:text("Hand off to AI Agent")');
  await looked;
  expect(await readFile(asked, 'utf8')).toBe('asked\nasked\n');
});

test('a conflict is left to the writer, and changes nothing by itself', async () => {
  const shared = await openShared({ 'README.md': '# Team notes\n' });
  const { page, write, git, publish, primary } = shared;
  await write('README.md', '# Our notes\n');
  await publish('README.md', '# Their notes\n');
  await page.reload();
  await page.click('#sidebar-tab-sync');
  await page.waitForSelector('#git-merge-remote:enabled');
  await publish('README.md', '# Their newer notes\n');
  await page.click('#git-merge-remote');
  await page.waitForSelector('#git-sync-panel:not([hidden])');
  expect(await git('diff', '--', 'README.md')).toContain('+# Our notes');
  await page.click('#git-sync-close');
  // The panel names this button.
  await page.waitForSelector('#git-merge-remote:enabled');
  await expect.poll(() => primary.textContent()).toBe('Sync and publish');
  // Only documents at a code host can be shared.
  await page.click('#copy-share-link');
  await page.waitForSelector('#app-dialog:has-text("Could not create share link")');
});

test('a merge waits for the writer, and is left to them once it conflicts', async () => {
  const shared = await openShared({ 'README.md': '# Team notes\n' });
  const { page, publish, primary, git, origin, status } = shared;
  await page.click('#mode-live');
  await publish('README.md', '# Their notes\n');
  const banner = page.locator('#document-remote-merge-status');
  // From within the text, as what comes by itself: a press would let the merge in.
  const run = (button: Locator) => button.evaluate((element: HTMLElement) => element.click());
  await page.focus('.cm-content');
  await run(primary);
  await expect.poll(() => banner.textContent()).toBe('Remote update pending');
  // It still happens by itself when the remote was away while somebody asked for it.
  await rename(origin, `${origin}-away`);
  await run(page.locator('#git-merge-remote'));
  await expect.poll(() => status.textContent()).toBe('Temporarily unavailable');
  await rename(`${origin}-away`, origin);
  await page.waitForSelector('#git-sync-open:enabled');
  await run(primary);
  await expect.poll(() => banner.textContent()).toBe('Remote update pending');
  expect(await git('status', '--short')).toBe('');
  await page.keyboard.type('My ');
  await page.waitForSelector('#git-merge-remote:enabled');
  await expect.poll(() => banner.isVisible()).toBe(false);
  await page.waitForSelector('#git-remote-status[title*="conflict"]');
});

test('a document is published for its link, and its commit waits where that is refused', async () => {
  const shared = await openShared({ 'README.md': '# Team notes\n' });
  const { page, write, git, origin, status } = shared;
  await moveToCodeHost(shared, origin);
  const share = async (text: string) => {
    await write('README.md', text);
    await page.focus('#copy-share-link:enabled');
    await page.keyboard.press('Enter');
    await page.click('#app-dialog-confirm:text("Sync and copy")');
  };
  await share('# Our notes\n');
  await page.waitForSelector('#copy-toast:text("Published and copied share link")');
  expect(await git('--git-dir', origin, 'show', 'main:README.md')).toBe('# Our notes');

  await git('--git-dir', origin, 'config', 'receive.maxInputSize', '1');
  await share('# Our own notes\n');
  await page.click('#app-dialog-cancel:text("Hand off to AI Agent")');
  await page.waitForSelector('#git-sync-close:focus');
  await page.keyboard.press('Escape');
  await expect.poll(() => status.textContent()).toBe('Waiting for your changes');
  await page.waitForSelector('#copy-share-link:focus');

  // What waits on one branch says nothing about another one.
  await git('checkout', '--quiet', '--detach', 'origin/main');
  await expect.poll(() => status.textContent()).toBe('Temporarily unavailable');

  await git('checkout', '--quiet', 'main');
  await expect.poll(() => status.textContent()).toBe('Waiting for your changes');
  await git('--git-dir', origin, 'config', '--unset', 'receive.maxInputSize');
  await git('push', '--quiet');
  await expect.poll(() => status.textContent()).toBe('Up to date');
});

test('says that there is no branch as long as a rebase waits, whatever is written', async () => {
  const { page, write, git } = await openWorkbench({ files: { 'README.md': '# Notes\n' } });
  const commit = async (text: string) => {
    await write('README.md', text);
    await git('commit', '--quiet', '-am', 'Edit');
  };
  await git('checkout', '--quiet', '-b', 'theirs');
  await commit('# Their notes\n');
  await git('checkout', '--quiet', '-B', 'main', 'HEAD~1');
  await commit('# Our notes\n');
  await expect(git('rebase', 'theirs')).rejects.toThrow('could not apply');
  await page.waitForSelector('#branch-status:has-text("no branch")');
  await page.click('#mode-source');
  const saved = page.waitForResponse((response) => response.request().method() === 'POST');
  await page.locator('.cm-content').press('x');
  expect((await (await saved).json()).branch).toBe('');
  await page.evaluate(() => new Promise(requestAnimationFrame));
  expect(await page.locator('#branch-status').isVisible()).toBe(true);
});
