import { PassThrough } from 'node:stream';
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
  expect(String(output.read())).toContain('menu File > Export PDF...\n');
});
