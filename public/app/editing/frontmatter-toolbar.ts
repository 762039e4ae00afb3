import type { FrontmatterFieldDescriptor } from '../../../src/types/frontmatter.js';
import { createElement } from '../../create-element.js';
import { readFrontmatterValue } from '../../frontmatter-edit.js';
import type { AppDialogField } from '../core/dialog.js';
import { elements } from '../core/elements.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';

/** The fields that the repository's rules know for the shown document. */
export function frontmatterProfileFields(): readonly FrontmatterFieldDescriptor[] {
  const profile = state.currentDocument?.frontmatterProfile;
  return profile?.enabled ? profile.fields : [];
}

export function frontmatterFieldDefinition(key: string): FrontmatterFieldDescriptor {
  const unknown = { key, type: 'text', values: [], inferredValue: '', required: false } as const;
  const field = frontmatterProfileFields().find((candidate) => candidate.key === key);
  return field ?? { ...unknown, suggested: false };
}

function optionValues({ type, values }: FrontmatterFieldDescriptor, value: string): string[] {
  const known = values.filter((option) => option !== '');
  const options = known.length === 0 && type === 'boolean' ? ['true', 'false'] : known;
  const isOther = value !== '' && options.length > 0 && !options.includes(value);
  return isOther ? [value, ...options] : options;
}

/** The local date, as fields have it. */
export function todayIsoDate(now = new Date()): string {
  const parts = [now.getFullYear(), now.getMonth() + 1, now.getDate()];
  return parts.map((part) => String(part).padStart(2, '0')).join('-');
}

export function defaultFrontmatterValue(definition: FrontmatterFieldDescriptor): string {
  if (definition.inferredValue) return definition.inferredValue;
  return definition.type === 'date' ? todayIsoDate() : (optionValues(definition, '')[0] ?? '');
}

export function dialogFieldForFrontmatterValue(
  definition: FrontmatterFieldDescriptor,
  value: string,
): AppDialogField {
  return {
    id: 'value',
    label: definition.key,
    value,
    placeholder: definition.type === 'date' ? 'YYYY-MM-DD' : '',
    options: optionValues(definition, value),
  };
}

function valueControl(
  definition: FrontmatterFieldDescriptor,
  value: string,
): HTMLInputElement | HTMLSelectElement | null {
  const { key, type } = definition;
  const attributes = { 'data-frontmatter-field-value': key, 'aria-label': key };
  const options = optionValues(definition, value);
  if (options.length > 0) {
    // A browser that translates the page changes the texts, and these would be the values.
    const choices = options.map((option) => new Option(option, option));
    if (value === '') choices.unshift(new Option(t('action.select'), ''));
    return createElement('select', 'field', attributes, choices);
  }
  return type === 'date' ? createElement('input', 'field', { type, ...attributes }) : null;
}

function actionButton(action: string, label: string): HTMLButtonElement {
  const attributes = { type: 'button', 'data-frontmatter-field-action': action };
  return createElement('button', '', attributes, [label]);
}

/** Fills the toolbar for a field. */
export function renderFrontmatterFieldPopover(key: string, writtenValue: string): void {
  const { frontmatterFieldPopover: toolbar } = elements;
  const definition = frontmatterFieldDefinition(key);
  const value = readFrontmatterValue(writtenValue).text;
  const control = valueControl(definition, value);
  if (control) control.value = value;
  const close = actionButton('close', '×');
  close.className = 'live-edit-toolbar-close';
  close.ariaLabel = t('action.close');
  toolbar.replaceChildren(
    createElement('span', 'frontmatter-field-popover-key', {}, [key]),
    control ?? actionButton('edit', t('action.edit')),
    ...(control && definition.type === 'date' ? [actionButton('today', t('action.today'))] : []),
    actionButton('add', t('action.addField')),
    actionButton('delete', t('action.delete')),
    close,
  );
}

/** Shows a new value. A control that has it already stays: somebody may be typing there. */
export function showFrontmatterFieldValue(key: string, writtenValue: string): void {
  const control = elements.frontmatterFieldPopover.querySelector<
    HTMLInputElement | HTMLSelectElement
  >('[data-frontmatter-field-value]');
  if (control?.value === readFrontmatterValue(writtenValue).text) return;
  renderFrontmatterFieldPopover(key, writtenValue);
}
