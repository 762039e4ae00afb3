import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { showWholePage } from '../../testing/whole-page.js';

test('the second press of a double click is no answer to the next question', async () => {
  await showWholePage();
  const { confirmAppDialog, showAppDialog } = await import('../core/dialog.js');
  const { endDoubleClick } = await import('./double-clicks.js');
  for (const type of ['pointerdown', 'mousedown', 'click'] as const) {
    document.addEventListener(type, endDoubleClick, { capture: true });
  }
  const confirm = document.querySelector('#app-dialog-confirm');
  confirm?.addEventListener('click', () => void confirmAppDialog());

  const answers: boolean[] = [];
  const ask = async () => answers.push((await showAppDialog()).confirmed);
  void ask().then(ask);
  if (confirm) await userEvent.dblClick(confirm);
  expect(answers).toEqual([true]);
});
