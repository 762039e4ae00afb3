import { commands } from 'vitest/browser';

/** Puts the page's own elements into the test's page: the modules of `app` look them up when they load. */
export async function showWholePage(): Promise<void> {
  const source = await commands.readFile('public/index.html');
  const page = new DOMParser().parseFromString(source, 'text/html');
  document.body.replaceChildren(...page.body.children);
}
