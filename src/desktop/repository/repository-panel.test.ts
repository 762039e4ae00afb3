import { expect, test } from 'vitest';
import {
  desktopRepositoryPanelId,
  desktopRepositoryPanelItems,
  desktopRepositoryPanelShortcutFromInput,
  desktopRepositoryRootForPanelId,
  desktopRepositoryRootsForPanelOrder,
} from './repository-panel.js';

const roots = ['/home/a/docs', '/home/b/docs', '/home/site'];
const ids = roots.map(desktopRepositoryPanelId);

test('folders of one name are told apart by the folder above', () => {
  const items = desktopRepositoryPanelItems(['', ...roots], '/home/site');
  expect(items.map(({ name, context, current }) => [name, context, current])).toEqual([
    ['docs', 'a', false],
    ['docs', 'b', false],
    ['site', '', true],
  ]);
  expect(items.map(({ id }) => desktopRepositoryRootForPanelId(roots, ` ${id} `))).toEqual(roots);
  expect(desktopRepositoryRootForPanelId(roots, ids.join('').slice(0, 15))).toBe('');
});

test('a new order names every repository once', () => {
  const [first = '', second = '', third = ''] = ids;
  expect(desktopRepositoryRootsForPanelOrder(roots, [third, first, second])).toEqual([
    '/home/site',
    '/home/a/docs',
    '/home/b/docs',
  ]);
  const refused = [
    [first, second],
    [first, second, second],
    [first, second, third, third],
    [first, second, third.toUpperCase().replace(/\d/g, 'A')],
  ];
  expect(refused.map((order) => desktopRepositoryRootsForPanelOrder(roots, order))).toEqual(
    refused.map(() => null),
  );
});

test('only digits with Command or Control choose in the open panel', () => {
  const press = {
    type: 'keyDown',
    key: '3',
    code: 'Digit3',
    meta: false,
    control: true,
    shift: false,
    alt: false,
  } as const;
  const actionOf = (change: object, open = true) =>
    desktopRepositoryPanelShortcutFromInput({ ...press, ...change }, { open });
  expect(actionOf({})).toEqual({ command: 'repository-panel-switch-shortcut', shortcut: 3 });
  expect(actionOf({ code: 'Digit0' })).toEqual({ command: 'repository-panel-open-another' });
  const others = [{ shift: true }, { type: 'keyUp' }, { code: 'Numpad3' }, { control: false }];
  expect([actionOf({}, false), ...others.map((change) => actionOf(change))]).toEqual(
    [null, ...others].map(() => null),
  );
});
