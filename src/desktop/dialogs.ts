import type { MessageBox, SaveProposal } from './shell/types.js';
import { liveMainWindow, state } from './state.js';

/** Answers the index of the chosen button. Like every dialog, it belongs to the main window if there is one. */
export function ask(box: MessageBox): Promise<number> {
  return state.shell.messageBox(box, liveMainWindow() ?? undefined);
}

/** Empty when the user cancels, like the next one. */
export function askForFolder(title: string): Promise<string> {
  return state.shell.chooseFolder(title, liveMainWindow() ?? undefined);
}

export function askWhereToSave(proposal: SaveProposal): Promise<string> {
  return state.shell.chooseSaveFile(proposal, liveMainWindow() ?? undefined);
}
