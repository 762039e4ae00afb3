// A page that has to load itself anew lets its writer go on where they were.
import type { TextRange } from '../../../../src/types/source-lines.js';
import { state } from '../../core/state.js';
import { isEditingModeName } from '../../document/view-mode.js';
import { ensureSourceEditor } from '../../editing/editor-host.js';
import { setMode } from '../set-mode.js';

const STORAGE_KEY = 'tessen-writing-place';

interface WritingPlace extends TextRange {
  readonly path: string;
  /** At the top of the editor. */
  readonly line: number;
}

function rememberWritingPlace(): void {
  const { sourceEditor, editorPath: path } = state;
  // The cursor is not where somebody writes in a table's cell.
  if (!sourceEditor || !document.activeElement?.matches('.cm-content')) return;
  const line = sourceEditor.visibleLine() ?? 1;
  const place: WritingPlace = { path, line, ...sourceEditor.selectedRange() };
  sessionStorage.setItem(STORAGE_KEY, JSON.stringify(place));
}

export function reloadPage(): void {
  try {
    rememberWritingPlace();
  } catch {
    // A browser that stores nothing costs the place, not the page.
  }
  window.location.reload();
}

/** After the start of a page that `reloadPage` has loaded. */
export async function resumeWriting(): Promise<void> {
  const place: WritingPlace | null = JSON.parse(sessionStorage.getItem(STORAGE_KEY) ?? 'null');
  sessionStorage.removeItem(STORAGE_KEY);
  if (!place || place.path !== state.currentDocument?.path) return;
  if (!isEditingModeName(state.mode)) return;
  await ensureSourceEditor();
  setMode(state.mode, { persist: false });
  state.sourceEditor?.selectText(place);
  state.sourceEditor?.scrollToLine(place.line);
}
