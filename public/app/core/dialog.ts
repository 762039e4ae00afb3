import { createElement } from '../../create-element.js';
import { isForInputMethod } from '../../input-method.js';
import { elements } from './elements.js';
import { setInert } from './focus.js';
import { borrowFocus, returnFocus } from './kept-keys.js';
import { updatePageInert } from './page-cover.js';
import { t } from './start-values.js';
import { state } from './state.js';
import type { ActiveDialog, AppDialogResult } from './state/frame.js';
import { hideUiTooltip } from './tooltips.js';

interface AppDialogOption {
  readonly label: string;
  readonly value: string;
}

export interface AppDialogField {
  readonly id: string;
  readonly label?: string;
  readonly value?: string;
  /** Takes the place of the value when it comes, unless somebody has typed in the field by then. */
  readonly laterValue?: Promise<string> | undefined;
  readonly placeholder?: string;
  /** Makes the field a drop-down list; a bare text is label and value alike. */
  readonly options?: readonly (AppDialogOption | string)[];
}

interface AppDialogOptions {
  readonly title?: string;
  readonly message?: string;
  readonly content?: HTMLElement | null;
  readonly inputLabel?: string;
  readonly inputValue?: string;
  /** How much of it is selected from its beginning on, to be typed over; all unless given. */
  readonly inputSelection?: number;
  readonly fields?: readonly AppDialogField[];
  readonly confirmText?: string;
  readonly cancelText?: string;
  readonly showCancel?: boolean;
  readonly showConfirm?: boolean;
  readonly variant?: '' | 'danger' | 'shortcuts' | 'help';
  readonly initialFocus?: 'confirm' | 'close';
  /** As `untilNobodyIsDisturbed` tells whoever had to wait before they can ask. */
  readonly isExpected?: boolean;
  /** Nobody shall write before the work has ended that was confirmed: `endConfirmedDialog`. */
  readonly staysWhenConfirmed?: boolean;
  /** Why the fields cannot be taken, empty when they can: until then the dialog stays open and says it. */
  readonly refusalOf?: ActiveDialog['refusalOf'];
}

type FieldControl = HTMLInputElement | HTMLSelectElement;

function fieldControls(): FieldControl[] {
  return [...elements.appDialogFields.querySelectorAll<FieldControl>('[data-dialog-field]')];
}

function optionElement(option: AppDialogOption | string): HTMLOptionElement[] {
  const { label, value } = typeof option === 'string' ? { label: option, value: option } : option;
  return label.trim() && value.trim() ? [new Option(label.trim(), value.trim())] : [];
}

async function fillLater(control: FieldControl, laterValue: Promise<string>): Promise<void> {
  let isTyped = false;
  const noteTyping = () => {
    isTyped = true;
  };
  control.addEventListener('input', noteTyping, { once: true });
  const value = await laterValue;
  if (isTyped) return;
  control.value = value;
  if (control instanceof HTMLInputElement && control === document.activeElement) control.select();
}

function fieldElement(field: AppDialogField): HTMLElement[] {
  const id = field.id.trim();
  const label = (field.label ?? id).trim();
  if (!id || !label) return [];
  const options = (field.options ?? []).flatMap(optionElement);
  const control =
    options.length > 0
      ? createElement('select', 'field', {}, options)
      : createElement('input', 'field', { type: 'text', placeholder: field.placeholder ?? '' });
  control.value = field.value ?? '';
  if (field.laterValue) void fillLater(control, field.laterValue);
  control.dataset['dialogField'] = id;
  return [createElement('label', 'app-dialog-field', {}, [label, control])];
}

function focusFirst(options: AppDialogOptions): void {
  const { appDialogInput, appDialogClose, appDialogConfirm } = elements;
  const [control] = fieldControls();
  const showsInput = Boolean(options.inputLabel);
  const closeFirst = options.initialFocus === 'close' || appDialogConfirm.hidden;
  const target =
    control ?? (showsInput ? appDialogInput : closeFirst ? appDialogClose : appDialogConfirm);
  target.focus({ preventScroll: true });
  if (!(target instanceof HTMLInputElement)) return;
  target.setSelectionRange(0, options.inputSelection ?? target.value.length);
}

/** Asks or tells the user something; the promise settles when the dialog closes, and never rejects. */
export function showAppDialog(options: AppDialogOptions = {}): Promise<AppDialogResult> {
  closeAppDialog(false);
  hideUiTooltip();
  const { message = '', content = null, inputLabel = '', variant = '' } = options;
  const { showCancel = true, showConfirm = true, isExpected = true } = options;
  const { staysWhenConfirmed = false, refusalOf } = options;

  elements.appDialogTitle.textContent = options.title || t('dialog.confirmTitle');
  elements.appDialogMessage.textContent = message;
  elements.appDialogMessage.hidden = message === '';
  elements.appDialogContent.replaceChildren(...(content ? [content] : []));
  elements.appDialogContent.hidden = content === null;
  elements.appDialogCancel.textContent = options.cancelText ?? t('action.cancel');
  elements.appDialogCancel.hidden = !showCancel;
  elements.appDialogConfirm.textContent = options.confirmText ?? t('action.confirm');
  elements.appDialogConfirm.hidden = !showConfirm;
  elements.appDialogActions.hidden = !showCancel && !showConfirm;
  elements.appDialog.classList.toggle('is-shortcuts', variant === 'shortcuts');
  elements.appDialogCard.dataset['variant'] = variant;

  const fields = (options.fields ?? []).flatMap(fieldElement);
  elements.appDialogFields.replaceChildren(...fields);
  elements.appDialogFields.hidden = fields.length === 0;
  elements.appDialogInput.value = options.inputValue ?? '';
  elements.appDialogInputLabel.textContent = inputLabel;
  elements.appDialogInputWrap.hidden = fields.length > 0 || inputLabel === '';

  borrowFocus(elements.appDialog);
  elements.appDialog.hidden = false;
  // It stands where the last dialog was read to.
  elements.appDialogContent.scrollTop = 0;
  updatePageInert();
  // At once: the next key is meant for the dialog.
  if (isExpected) focusFirst(options);
  else elements.appDialogCard.focus({ preventScroll: true });
  return new Promise((resolve) => {
    state.activeDialog = {
      resolve,
      isExpected,
      staysWhenConfirmed,
      message,
      refusalOf,
    };
  });
}

function dialogValues(): Record<string, string> {
  return Object.fromEntries(
    fieldControls().map((control) => [control.dataset['dialogField'] ?? '', control.value]),
  );
}

/** Closes the dialog with what was entered, unless that is refused. */
export async function confirmAppDialog(): Promise<void> {
  const dialog = state.activeDialog;
  if (dialog?.refusalOf) {
    const refusal = await dialog.refusalOf(dialogValues());
    if (state.activeDialog !== dialog) return;
    if (refusal !== '') {
      const told = createElement('span', '', { role: 'alert' }, [refusal]);
      elements.appDialogMessage.replaceChildren(dialog.message, dialog.message && '\n', told);
      elements.appDialogMessage.hidden = false;
      return;
    }
  }
  closeAppDialog(true);
}

export function closeAppDialog(confirmed: boolean): void {
  const dialog = state.activeDialog;
  const stays = confirmed && dialog?.staysWhenConfirmed === true;
  elements.appDialog.hidden = !stays;
  setInert(elements.appDialog, stays);
  if (!dialog) return;
  // The values are read before the fields go.
  dialog.resolve(
    confirmed
      ? { confirmed, value: elements.appDialogInput.value, values: dialogValues() }
      : { confirmed, value: '', values: {} },
  );
  if (stays) return;
  state.activeDialog = null;
  elements.appDialogFields.replaceChildren();
  elements.appDialogContent.replaceChildren();
  updatePageInert();
  returnFocus(elements.appDialog);
}

/** Closes a dialog that has stayed, unless another one has taken its place. */
export function endConfirmedDialog(): void {
  if (elements.appDialog.inert) closeAppDialog(false);
}

/** The press counts: a click may also end here that began with selecting text inside the dialog. */
export function handleAppDialogBackdropPress({ target, button }: MouseEvent): void {
  if (target !== elements.appDialog || button !== 0) return;
  // Where the dialog came by itself, the press may have been meant for the text.
  if (state.activeDialog?.isExpected) closeAppDialog(false);
}

export function handleAppDialogKeydown(event: KeyboardEvent): void {
  // Input methods have these keys for themselves.
  if (isForInputMethod(event)) return;
  const isEntry =
    event.target instanceof HTMLInputElement || event.target instanceof HTMLSelectElement;
  if (event.key === 'Escape') {
    event.preventDefault();
    closeAppDialog(false);
  } else if (event.key === 'Enter' && isEntry) {
    event.preventDefault();
    void confirmAppDialog();
  }
}
