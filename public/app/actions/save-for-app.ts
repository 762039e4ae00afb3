import { setInert } from '../core/focus.js';
import { preferencesKept } from '../core/preferences.js';
import { state } from '../core/state.js';
import { endEditing } from '../core/unsaved-text.js';
import { flushPageMemory } from './leave-page.js';
import { saveWholePage } from './writing/save.js';

/** A save that takes longer has failed by then. The app decides itself how long it waits. */
const PATIENCE_MS = 16_000;

interface SaveOptions {
  /** Another page comes next, on the same port: this one must leave nothing behind that saves. */
  readonly isLeaving: boolean;
  /** The person goes without the text that could not be saved. */
  readonly isTextDropped?: boolean;
}

/** Writes what was typed. Answers null, or what is in the way. */
async function saveEdits({
  isLeaving,
  isTextDropped = false,
}: SaveOptions): Promise<{ readonly file: string; readonly message: string } | null> {
  const { activeElement, body } = document;
  // The keyboard belongs to this page for as long as it is there, even under another one.
  setInert(body, isLeaving);
  try {
    if (!isTextDropped) await saveWholePage(PATIENCE_MS);
  } catch (error) {
    setInert(body, false);
    if (activeElement instanceof HTMLElement) activeElement.focus({ preventScroll: true });
    const message = error instanceof Error ? error.message : '';
    return { file: state.unsavedText?.path ?? state.currentFile, message };
  }
  if (isLeaving) {
    endEditing();
    flushPageMemory();
    await preferencesKept();
  }
  return null;
}

/** The desktop app calls it by name, before it reads the files or takes the page away. */
export function offerSaving(): void {
  Object.assign(window, { corvaneSaveEdits: saveEdits });
}
