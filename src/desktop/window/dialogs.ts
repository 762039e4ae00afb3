import type { MessageBox, SaveProposal, ShellWindow } from '../shell/types.js';
import { liveMainWindow, state } from '../state.js';

/** Every dialog belongs to the main window, if there is one, and would stay out of sight with it. */
function dialogOwner(): ShellWindow | undefined {
  const window = liveMainWindow() ?? undefined;
  if (window?.state().minimized) window.set({ minimized: false });
  return window;
}

/** Answers the index of the chosen button. */
export function ask(box: MessageBox): Promise<number> {
  return state.shell.messageBox(box, dialogOwner());
}

/** Empty when the user cancels, like the next one. */
export function askForFolder(title: string): Promise<string> {
  return state.shell.chooseFolder(title, dialogOwner());
}

export function askWhereToSave(proposal: SaveProposal): Promise<string> {
  return state.shell.chooseSaveFile(proposal, dialogOwner());
}
