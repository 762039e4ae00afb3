// A page that is loaded anew lets its writer or reader go on where they were. The stored session is that
// of all windows, and has the places of the one that went last.
import type { ViewMode } from '../../../src/types/preferences.js';
import type { TextRange } from '../../../src/types/source-lines.js';
import { elements } from '../core/elements.js';
import { state } from '../core/state.js';
import { showScrollTop } from '../document/place.js';
import { isEditingModeName } from '../document/view-mode.js';
import { ensureSourceEditor } from '../editing/editor-host.js';
import { readersScrollTop } from '../tabs/tab-state.js';
import { setMode } from './set-mode.js';

const STORAGE_KEY = 'tessen-writing-place';

interface PlaceInFile {
  readonly worktreeId: string;
  readonly path: string;
  /** That of this window: another one may have been put to another since. */
  readonly mode?: ViewMode;
}

interface ReadingPlace extends PlaceInFile {
  readonly scrollTop: number;
}

interface WritingPlace extends PlaceInFile {
  /** At the top of the editor. */
  readonly line: number;
  /** Of who had the keys in the editor; null when they had only read there. */
  readonly selection?: TextRange | null | undefined;
}

function presentPlace(): ReadingPlace | WritingPlace | null {
  const { mode, sourceEditor, currentDocument, editorPath, currentWorktreeId: worktreeId } = state;
  // A page that is still being loaded has yet to go to the place that it remembers.
  if (!currentDocument) return null;
  if (!isEditingModeName(mode)) {
    return { worktreeId, path: currentDocument.path, mode, scrollTop: readersScrollTop() };
  }
  if (!sourceEditor) return null;
  const line = sourceEditor.visibleLine() ?? 1;
  const isWriting = elements.sourceEditor.contains(document.activeElement);
  const selection = isWriting ? sourceEditor.writersRange() : undefined;
  return { worktreeId, path: editorPath, mode, line, selection };
}

/** For a page that goes, perhaps to load itself anew. */
export function rememberPresentPlace(): void {
  const place = presentPlace();
  if (!place) return;
  try {
    sessionStorage.setItem(STORAGE_KEY, JSON.stringify(place));
  } catch {
    // A browser that stores nothing costs the place, not the page.
  }
}

/** An address that somebody opens leads elsewhere than the page before it. */
function isLoadedAnew(): boolean {
  const [load] = performance.getEntriesByType('navigation');
  // What a browser brings back by itself is no reload to it.
  return load instanceof PerformanceNavigationTiming && load.type !== 'navigate';
}

export async function resumePlace(): Promise<void> {
  const place: ReadingPlace | WritingPlace | null = JSON.parse(
    sessionStorage.getItem(STORAGE_KEY) ?? 'null',
  );
  sessionStorage.removeItem(STORAGE_KEY);
  if (!isLoadedAnew() || place?.worktreeId !== state.currentWorktreeId) return;
  if (place.path !== state.currentDocument?.path || state.selectedLines.size > 0) return;
  // The version before this one stored no mode.
  setMode(place.mode ?? state.mode, { persist: false, focus: false });
  if ('scrollTop' in place) {
    showScrollTop(place.scrollTop);
    return;
  }
  await ensureSourceEditor();
  // Somebody may have opened another document since.
  if (place.path !== state.currentDocument?.path) return;
  const { line, selection } = place;
  setMode(state.mode, { persist: false, focus: selection !== undefined });
  if (selection) state.sourceEditor?.selectText(selection);
  state.sourceEditor?.scrollToLine(line, { keepsCursor: Boolean(selection) });
  // What is typed next goes where its writer looks.
  if (!selection) state.sourceEditor?.bringCursorIntoSight();
}
