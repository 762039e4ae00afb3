import type { MovedFile } from '../../../../src/types/git.js';
import { isMarkdownPath } from '../../../file-address.js';
import { state } from '../../core/state.js';
import { moveShownDocument } from '../../core/unsaved-text.js';
import { replaceAgentContextPath } from '../../sidebar/agent-context.js';
import { replaceOpenDocumentTabPath } from '../../tabs/tab-state.js';
import { removeFavoritePath, replaceFavoriteDocumentPath } from '../favorites.js';
import { resetDocumentWatch, resetStatusPolling } from '../follow-document.js';
import { syncSourceToDisk } from '../writing/save.js';

/** What is open of a file, and what is typed there, goes along when it gets another name. */
async function followRename({ from, to }: MovedFile): Promise<void> {
  moveShownDocument(from, to);
  replaceOpenDocumentTabPath(from, to);
  replaceAgentContextPath(from, to);
  if (isMarkdownPath(to)) await replaceFavoriteDocumentPath(from, to);
  else await removeFavoritePath('document', from);
}

/** Files have other names now, which people gave them here or brought in with a merge or a sync. */
export async function followMovedFiles(files: readonly MovedFile[]): Promise<void> {
  for (const file of files) await followRename(file);
  if (!files.some(({ to }) => to === state.currentDocument?.path)) return;
  resetStatusPolling();
  resetDocumentWatch();
  // Its last save may have looked for the old name.
  void syncSourceToDisk();
}
