// A page that has to load itself anew lets its writer go on where they were.
import type { TextRange } from '../../../../src/types/source-lines.js';
import { elements } from '../../core/elements.js';
import { state } from '../../core/state.js';
import { isEditingModeName } from '../../document/view-mode.js';
import { ensureSourceEditor } from '../../editing/editor-host.js';
import { setMode } from '../set-mode.js';

const STORAGE_KEY = 'tessen-writing-place';

interface WritingPlace {
  readonly worktreeId: string;
  readonly path: string;
  /** At the top of the editor. */
  readonly line: number;
  /** Of who had the keys in the editor; null when they had only read there. */
  readonly selection?: TextRange | null | undefined;
}

/** For a page that goes, perhaps to load itself anew. */
export function rememberWritingPlace(): void {
  const { sourceEditor, editorPath: path, currentWorktreeId: worktreeId } = state;
  if (!sourceEditor || !isEditingModeName(state.mode)) return;
  const line = sourceEditor.visibleLine() ?? 1;
  const isWriting = elements.sourceEditor.contains(document.activeElement);
  const selection = isWriting ? sourceEditor.writersRange() : undefined;
  const place: WritingPlace = { worktreeId, path, line, selection };
  try {
    sessionStorage.setItem(STORAGE_KEY, JSON.stringify(place));
  } catch {
    // A browser that stores nothing costs the place, not the page.
  }
}

export function reloadPage(): void {
  rememberWritingPlace();
  window.location.reload();
}

/** An address that somebody opens leads elsewhere than the page before it. */
function isLoadedAnew(): boolean {
  const [load] = performance.getEntriesByType('navigation');
  return load instanceof PerformanceNavigationTiming && load.type === 'reload';
}

export async function resumeWriting(): Promise<void> {
  const place: WritingPlace | null = JSON.parse(sessionStorage.getItem(STORAGE_KEY) ?? 'null');
  sessionStorage.removeItem(STORAGE_KEY);
  if (!isLoadedAnew() || place?.worktreeId !== state.currentWorktreeId) return;
  if (place.path !== state.currentDocument?.path || state.selectedLines.size > 0) return;
  if (!isEditingModeName(state.mode)) return;
  await ensureSourceEditor();
  const { line, selection } = place;
  setMode(state.mode, { persist: false, focus: selection !== undefined });
  if (selection) state.sourceEditor?.selectText(selection);
  state.sourceEditor?.scrollToLine(line, { keepsCursor: Boolean(selection) });
  // What is typed next goes where its writer looks.
  if (!selection) state.sourceEditor?.bringCursorIntoSight();
}
