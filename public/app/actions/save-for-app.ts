import { state } from '../core/state.js';
import { endEditing } from '../core/unsaved-text.js';
import { commitOpenCell } from '../editing/editor-host.js';
import { flushPageMemory } from './leave-page.js';
import { flushPendingSourceSync } from './writing/save.js';

/** Less than the desktop app waits for an answer. */
const PATIENCE_MS = 2500;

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
  commitOpenCell();
  if (!isTextDropped && !state.unsavedText?.isGivenUp) {
    try {
      await flushPendingSourceSync(PATIENCE_MS);
    } catch (error) {
      const message = error instanceof Error ? error.message : '';
      return { file: state.unsavedText?.path ?? '', message };
    }
  }
  if (isLeaving) {
    endEditing();
    flushPageMemory();
    // The keyboard still belongs to this page while the app already shows another one over it.
    document.body.inert = true;
  }
  return null;
}

/** The desktop app calls it by name, before it reads the files or takes the page away. */
export function offerSaving(): void {
  Object.assign(window, { corvaneSaveEdits: saveEdits });
}
