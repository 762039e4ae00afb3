import { keymap } from '@codemirror/view';
import { expect, test } from 'vitest';
import { shortcutActionFromKey } from '../../../public/shortcut-commands.js';
import { openEditor } from './testing/editor-page.js';

/** What the workbench does for a key of the editor, such as "Mod-Shift-z", on a Mac or elsewhere. */
function commandFor(name: string, modifier: 'metaKey' | 'ctrlKey'): string | undefined {
  const names = name.split('-');
  const key = names.at(-1) ?? '';
  const isHeld = (held: string) => names.includes(held);
  const command = shortcutActionFromKey({
    key,
    code: { '[': 'BracketLeft', ']': 'BracketRight', '/': 'Slash' }[key] ?? '',
    metaKey: isHeld('Cmd') || isHeld('Meta'),
    ctrlKey: isHeld('Ctrl'),
    shiftKey: isHeld('Shift'),
    altKey: isHeld('Alt'),
    ...(isHeld('Mod') && { [modifier]: true }),
  });
  return command?.command;
}

// The page hears a key first: one that the editor has too is lost to whoever writes.
test('the workbench takes no further keys from the editor', async () => {
  const { view } = await openEditor('');
  const bindings = view.state.facet(keymap).flat();
  const taken = (modifier: 'metaKey' | 'ctrlKey', names: readonly (string | undefined)[]) =>
    new Set(names.filter((name = '') => commandFor(name, modifier)));

  const goingBack = ['Mod-[', 'Mod-]'];
  const elsewhere = bindings.flatMap(({ key, win, linux }) => [win ?? key, linux ?? key]);
  expect(taken('ctrlKey', elsewhere)).toEqual(new Set(goingBack));
  // On a Mac, Ctrl moves the cursor; the workbench hears it as Command.
  const movingKeys = ['b', 'd', 'f', 'k', 'l', 'p'].map((key) => `Ctrl-${key}`);
  const onMac = bindings.map(({ key, mac }) => mac ?? key);
  expect(taken('metaKey', onMac)).toEqual(new Set([...goingBack, ...movingKeys]));
});
