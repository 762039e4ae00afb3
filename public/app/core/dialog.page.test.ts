import { beforeAll, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { showWholePage } from '../../testing/whole-page.js';
import type * as Dialog from './dialog.js';

let dialog: typeof Dialog;
const byId = (id: string) => document.querySelector<HTMLElement>(`#${id}`);

beforeAll(async () => {
  await showWholePage();
  dialog = await import('./dialog.js');
  const root = byId('app-dialog');
  root?.addEventListener('keydown', dialog.handleAppDialogKeydown);
  root?.addEventListener('mousedown', dialog.handleAppDialogBackdropPress);
});

test('a form answers its values on Enter, and gives the focus back', async () => {
  const opener = byId('document-content');
  opener?.focus();
  const answer = dialog.showAppDialog({
    message: 'Where?',
    fields: [
      { id: 'name', label: 'Name', value: 'Plan' },
      { id: 'format', options: ['md', 'mdx'], value: 'mdx' },
      { id: '  ', label: 'dropped' },
    ],
  });
  expect(document.activeElement).toHaveProperty('value', 'Plan');
  await userEvent.keyboard('Notes{Enter}');
  expect(await answer).toEqual({
    confirmed: true,
    value: '',
    values: { name: 'Notes', format: 'mdx' },
  });
  expect(document.activeElement).toBe(opener);
});

test.each([
  ['{ArrowLeft}', 'Found'],
  ['Mine', 'Mine'],
])('after %s a value that comes late makes it %s', async (keys, title) => {
  let find: (value: string) => void = () => undefined;
  const laterValue = new Promise<string>((resolve) => {
    find = resolve;
  });
  const answer = dialog.showAppDialog({ fields: [{ id: 'title', laterValue }] });
  await userEvent.keyboard(keys);
  find('Found');
  await laterValue;
  await userEvent.keyboard('{Enter}');
  expect((await answer).values).toEqual({ title });
});

test('a form stays open with the reason until its values are taken', async () => {
  const answer = dialog.showAppDialog({
    message: 'Where?',
    fields: [{ id: 'title', value: 'It' }, { id: 'link' }],
    refusalOf: async ({ link }) => (link === 'a.md' ? '' : `No "${link}".`),
  });
  await userEvent.keyboard('{Tab}b.md{Enter}');
  await expect.poll(() => byId('app-dialog-message')?.textContent).toBe('Where?\nNo "b.md".');
  await userEvent.keyboard('{Control>}a{/Control}a.md{Enter}');
  expect((await answer).values).toEqual({ title: 'It', link: 'a.md' });
  expect(byId('app-dialog')?.hidden).toBe(true);
});

test('a dialog that stays for its work takes no keys meanwhile', async () => {
  const answer = dialog.showAppDialog({ staysWhenConfirmed: true });
  await dialog.confirmAppDialog();
  const escape = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true });
  document.activeElement?.dispatchEvent(escape);
  expect(byId('app-dialog')?.hidden).toBe(false);
  expect(await answer).toHaveProperty('confirmed', true);
  dialog.endConfirmedDialog();
  expect(byId('app-dialog')?.hidden).toBe(true);
});

test('a second dialog cancels the first; Escape and the backdrop cancel too', async () => {
  const cancelled = { confirmed: false, value: '', values: {} };
  const first = dialog.showAppDialog({ inputLabel: 'Name', inputValue: 'typed' });
  const second = dialog.showAppDialog({ showCancel: false });
  expect(await first).toEqual(cancelled);
  expect(document.activeElement?.id).toBe('app-dialog-confirm');
  expect([byId('workspace-sidebar')?.inert, byId('sidebar-resizer')?.inert]).toEqual([true, true]);
  await userEvent.keyboard('{Escape}');
  expect(await second).toEqual(cancelled);

  const third = dialog.showAppDialog();
  const press = () => new MouseEvent('mousedown', { bubbles: true });
  byId('app-dialog-card')?.dispatchEvent(press());
  expect(byId('app-dialog')?.hidden).toBe(false);
  byId('app-dialog')?.dispatchEvent(press());
  expect(await third).toEqual(cancelled);
  expect([byId('app-dialog')?.hidden, byId('workspace-sidebar')?.inert]).toEqual([true, false]);
});
