import type { MessageBox } from '../types.js';
import type { ChromiumPage } from './page.js';

/** The dialog stands beside the page's body, which takes no keys while the app leaves it. */
const ASK_FUNCTION = `({ message, detail = '', buttons, defaultId = 0, cancelId = 0 }) => {
  const create = (tag, css, ...content) => {
    const element = document.createElement(tag);
    element.style.cssText = css;
    element.append(...content);
    return element;
  };
  const buttonStyle =
    'padding: 5px 14px; border: 1px solid var(--control-border, GrayText); border-radius: 6px; font: inherit;';
  const choices = buttons.map((label) => create('button', buttonStyle, label));
  const dialog = create(
    'dialog',
    'width: fit-content; max-width: min(480px, 90vw); padding: 20px; border: 0; border-radius: 8px;' +
      'background: var(--panel, Canvas); color: var(--text, CanvasText);' +
      'box-shadow: var(--shadow-dialog, 0 0 0 1px GrayText); font: 13px/1.5 var(--font-sans, system-ui);',
    create('strong', 'display: block; font-size: 15px;', message),
    create('p', 'margin: 8px 0 20px; white-space: pre-wrap; overflow-wrap: anywhere;', detail),
    create('div', 'display: flex; justify-content: flex-end; gap: 8px;', ...choices),
  );
  document.documentElement.append(dialog);
  dialog.showModal();
  choices[defaultId]?.focus();
  return new Promise((resolve) => {
    let answer = cancelId;
    choices.forEach((button, index) =>
      button.addEventListener('click', ({ isTrusted }) => {
        if (isTrusted) answer = index;
        dialog.close();
      }),
    );
    dialog.addEventListener('close', () => {
      dialog.remove();
      resolve(answer);
    });
  });
}`;

// Both ask for an app that has no terminal. The page's own scripts cannot answer.

export async function askInPage(page: ChromiumPage | undefined, box: MessageBox): Promise<number> {
  const script = `(${ASK_FUNCTION})(${JSON.stringify(box)})`;
  const answer = await page?.runApart(script).catch(() => null);
  return typeof answer === 'number' ? answer : (box.cancelId ?? 0);
}

/** Empty when the user gives none. */
export async function askForPathInPage(
  page: ChromiumPage | undefined,
  title: string,
  proposal = '',
): Promise<string> {
  const script = `prompt(${JSON.stringify(title)}, ${JSON.stringify(proposal)})`;
  const answer = await page?.runApart(script).catch(() => null);
  return typeof answer === 'string' ? answer.trim() : '';
}
