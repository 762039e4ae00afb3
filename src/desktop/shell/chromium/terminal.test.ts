import { PassThrough } from 'node:stream';
import { text } from 'node:stream/consumers';
import { expect, test, vi } from 'vitest';
import { findMenuItem } from '../menus.js';
import type { Menu } from '../types.js';
import { createTerminal } from './terminal.js';

test('typed lines answer one dialog after the other, choose from the menu and press keys', async () => {
  const input = new PassThrough();
  const output = new PassThrough();
  const click = vi.fn();
  const press = vi.fn();
  const menus: readonly Menu[] = [
    { label: 'File', items: [{ label: 'Export PDF...', enabled: true, click }] },
  ];
  const chooseItem = (labels: readonly string[]) => {
    const item = findMenuItem(menus, labels);
    if (item && 'click' in item) item.click();
    return item !== null;
  };
  const terminal = createTerminal({ input, output, menus: () => menus, chooseItem, press });
  const box = { type: 'question', message: 'Switch?', buttons: ['Switch', 'Cancel'] } as const;
  terminal.listen(false);
  expect(await terminal.messageBox(box)).toBeNull();
  terminal.listen(true);
  const answers = Promise.all([
    terminal.messageBox(box),
    terminal.askForPath('Open Repository'),
    terminal.messageBox(box),
  ]);
  input.write('menu\nmenu File > Export PDF...\nkey Control+O\nno number\n1\n/notes\n');
  input.end();
  expect(await answers).toEqual([0, '/notes', null]);
  expect(click).toHaveBeenCalledOnce();
  expect(press).toHaveBeenCalledWith('Control+O');
  output.end();
  expect(await text(output)).toContain('menu File > Export PDF...\n');
});

test('nobody answers where the input cannot be read', async () => {
  const input = new PassThrough();
  const terminal = createTerminal({
    input,
    output: new PassThrough(),
    menus: () => [],
    chooseItem: () => false,
    press: () => undefined,
  });
  const answer = terminal.askForPath('Open Repository');
  input.destroy(new Error('Bad file descriptor'));
  expect(await answer).toBeNull();
});
