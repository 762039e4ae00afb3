import { onTestFinished, vi } from 'vitest';
import { chooseUserData } from '../profile/user-data.js';
import { createMemoryShell, type MemoryShell, type MemoryShellOptions } from '../shell/memory.js';
import type { MessageBox } from '../shell/types.js';
import { startDesktop } from '../start-up.js';
import { state } from '../state.js';

interface RunningApp {
  readonly shell: MemoryShell;
  /** The texts of the dialogs so far. */
  readonly asked: readonly string[];
  /** The buttons that the user chooses from here on; after the last one, every dialog is left. */
  readonly choose: (...buttons: readonly string[]) => void;
  readonly shownPage: () => string;
}

interface StartOptions {
  readonly args?: readonly string[];
  /** What the system hands over while the app starts. */
  readonly links?: readonly string[];
  /** The buttons that the user chooses meanwhile. */
  readonly buttons?: readonly string[];
  /** What kind of app it is; one from the sources where nothing is said. */
  readonly build?: Pick<MemoryShellOptions, 'packaged' | 'platform' | 'version'>;
}

/** Starts the app without a screen, with its user data in the folder. */
export async function startApp(
  folder: string,
  { args = [], links = [], buttons: firstChoices = [], build = {} }: StartOptions = {},
): Promise<RunningApp> {
  const shell = createMemoryShell({ ...build, folder, argv: ['corvane', ...args] });
  const asked: string[] = [];
  const choices = [...firstChoices];
  shell.answers.messageBox = ({ message, buttons, cancelId = 0 }: MessageBox) => {
    asked.push(message);
    const choice = choices.shift();
    return choice === undefined ? cancelId : buttons.indexOf(choice);
  };
  shell.answers.run = (script) => script.includes('is-workbench-loading');
  chooseUserData(shell);
  startDesktop(shell);
  for (const link of links) shell.tell('open-url', link);
  onTestFinished(async () => {
    await state.activeServer?.close();
  });
  await vi.waitFor(() => {
    if (!state.isDesktopReady) throw new Error('The app has not started.');
  }, 10_000);
  return {
    shell,
    asked,
    choose: (...buttons) => void choices.push(...buttons),
    shownPage: () => decodeURIComponent(shell.createdWindows[0]?.page.url() ?? ''),
  };
}

/** Takes down what the hosted service is told, in place of sending it. */
export function listenToHandoffs(): readonly string[] {
  const posted: string[] = [];
  const fetchFn = vi.spyOn(globalThis, 'fetch').mockImplementation(async (input, options) => {
    const { method, url } = new Request(input, options);
    // An app of an earlier test may still ask for updates.
    if (method === 'POST') posted.push(`${method} ${url}`);
    return new Response(null, { status: 204 });
  });
  onTestFinished(() => fetchFn.mockRestore());
  return posted;
}
