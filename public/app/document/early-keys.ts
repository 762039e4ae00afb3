// Whoever asks for a document and types on means that one. Until it is there a field of its own has
// the keys, and then the editor does what they would have done.
import type { EarlyInput } from '../../../src/types/source-editor.js';
import { isForInputMethod } from '../../input-method.js';
import { isDocumentAwaited } from '../core/current-document.js';
import { canEditCurrentDocument } from '../core/edit-right.js';
import { elements } from '../core/elements.js';
import { state } from '../core/state.js';
import { focusActiveDocumentSurface } from './focus.js';
import { isEditingModeName } from './view-mode.js';

/** What was typed for one document. */
export interface EarlyKeys {
  inputs: readonly EarlyInput[];
  /** The words of it, for the case that the document does not come. */
  text: string;
}

const { earlyKeys: field } = elements;

let latest: EarlyKeys = { inputs: [], text: '' };
/** The latest ones, and earlier ones whose words are still to be written. */
let awaiting: readonly EarlyKeys[] = [];
let isComposing = false;

export function latestKeys(): EarlyKeys {
  return latest;
}

/** Whether words stand in no document yet, whichever they were typed for. */
export function hasEarlyWords(): boolean {
  return awaiting.some(({ text }) => text !== '');
}

/** From here on keys are meant for another document. */
export function expectKeys(keys: EarlyKeys = { inputs: [], text: '' }): void {
  latest = keys;
  awaiting = [...awaiting.filter(({ text }) => text !== ''), keys];
  field.value = keys.text;
}

/** Takes the keys out of a text that they are not meant for. */
export function leaveShownText(): void {
  const isWriting = elements.sourceEditor.contains(document.activeElement);
  if (isWriting && isDocumentAwaited()) focusActiveDocumentSurface();
}

/** Does in the editor what was typed for the document that it shows now. */
export function writeEarlyKeys(keys = latest): void {
  const { mode, sourceEditor } = state;
  const isEditing = isEditingModeName(mode);
  const mayEdit = canEditCurrentDocument();
  if (mayEdit && !sourceEditor && (isEditing || keys.text !== '')) return;
  if (keys === latest) {
    // An input method has the field until its word is whole, and a merge has the text until it is there.
    if (isDocumentAwaited() || isComposing || elements.sourceEditorPane.inert) return;
    if (document.activeElement === field) focusActiveDocumentSurface();
    // Where no document is shown nobody writes.
    field.blur();
    field.value = '';
  }
  const { inputs, text } = keys;
  keys.inputs = [];
  keys.text = '';
  if (!mayEdit || (!isEditing && text === '')) return;
  // Somebody reads already what they have written.
  if (!isEditing) sourceEditor?.setMode('live');
  sourceEditor?.replay(inputs);
  if (!isEditing) sourceEditor?.setMode(mode);
}

function record(input: EarlyInput): void {
  latest.inputs = [...latest.inputs, input];
}

/** The browser takes the clipboard back after the event. */
function copyOfPaste({ clipboardData }: ClipboardEvent): ClipboardEvent {
  const copy = new DataTransfer();
  for (const type of clipboardData?.types ?? []) {
    if (type !== 'Files') copy.setData(type, clipboardData?.getData(type) ?? '');
  }
  for (const file of clipboardData?.files ?? []) copy.items.add(file);
  return new ClipboardEvent('paste', { clipboardData: copy, bubbles: true, cancelable: true });
}

export function attachEarlyKeys(): void {
  field.addEventListener('keydown', (event) => {
    if (isForInputMethod(event)) return;
    if (event.key === 'Tab') event.preventDefault();
    record(new KeyboardEvent(event.type, event));
  });
  field.addEventListener('beforeinput', ({ inputType, data }) => {
    if (inputType === 'insertText' && data) record(data);
  });
  field.addEventListener('paste', (event) => record(copyOfPaste(event)));
  field.addEventListener('compositionstart', () => {
    isComposing = true;
  });
  field.addEventListener('compositionend', ({ data }) => {
    isComposing = false;
    record(data);
    writeEarlyKeys();
  });
  field.addEventListener('input', () => {
    latest.text = field.value;
  });
  // Nobody hears of it while the editor has the keys.
  field.addEventListener('blur', () => {
    field.ariaHidden = 'true';
  });
  field.addEventListener('focus', () => {
    field.ariaHidden = null;
    // A dialog gives the keys back to where they were before it.
    writeEarlyKeys();
  });
}
