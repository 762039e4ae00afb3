import type { LiveFrontmatterClick } from '../../../../src/types/source-editor.js';
import {
  addFrontmatterFieldToSource,
  frontmatterFieldLines,
  frontmatterKeysFromSource,
  frontmatterLineForValue,
  linesDeletedWithField,
  readFrontmatterValue,
} from '../../../frontmatter-edit.js';
import { recordTelemetryFeature } from '../../../telemetry.js';
import { currentDocumentRequest, isCurrentDocumentRequest } from '../../core/current-document.js';
import { showAppDialog } from '../../core/dialog.js';
import { canEditCurrentDocument } from '../../core/edit-right.js';
import { t } from '../../core/start-values.js';
import { state } from '../../core/state.js';
import { showCopyToast } from '../../core/toast.js';
import {
  defaultFrontmatterValue,
  dialogFieldForFrontmatterValue,
  frontmatterFieldDefinition,
  frontmatterProfileFields,
  renderFrontmatterFieldPopover,
  showFrontmatterFieldValue,
} from '../../editing/frontmatter-toolbar.js';
import {
  closeLiveToolbar,
  isTargetStillThere,
  isTargetThere,
  openLiveToolbar,
  rewriteTarget,
  sourceLineText,
} from '../../editing/live-toolbar.js';
import { clearLineSelection } from '../select-lines.js';

function activeField() {
  const { liveEditTarget: target } = state;
  return target?.kind === 'field' ? target : null;
}

/** Answers false where there are no rules, and so no toolbar. */
export function selectLiveFrontmatterField(click: LiveFrontmatterClick): boolean {
  const { line, element, key, value } = click;
  const lineText = sourceLineText(line);
  const hasRules = state.currentDocument?.frontmatterProfile.enabled === true;
  if (lineText === null || !hasRules || !canEditCurrentDocument()) return false;
  clearLineSelection();
  state.sourceEditor?.clearLiveContextSelection();
  renderFrontmatterFieldPopover(key, value);
  openLiveToolbar({ kind: 'field', line, lineText, element, key, value });
  return true;
}

/** Removes lines from the last to the first, so that the others keep their numbers. */
function deleteLines(start: number, end: number): void {
  for (let line = end; line >= start; line -= 1) state.sourceEditor?.deleteLine(line);
}

export function updateActiveFrontmatterFieldValue(value: string): void {
  const target = activeField();
  if (!target || !state.sourceEditor || !isTargetThere(target)) return;
  const lineText = frontmatterLineForValue(target.key, value, target.value);
  if (lineText === '') {
    showCopyToast(t('frontmatter.invalidKey'));
    return;
  }
  const { start, end } = frontmatterFieldLines(state.sourceEditor.getValue(), target.line);
  deleteLines(start + 1, end);
  const written = lineText.slice(lineText.indexOf(':') + 1).trim();
  if (!rewriteTarget(target, { ...target, lineText, value: written })) return;
  // There is nothing left to press that the toolbar could stand above.
  if (value.trim() === '') closeLiveToolbar();
  else showFrontmatterFieldValue(target.key, written);
  recordTelemetryFeature('editing.frontmatter', { action: 'edit', result: 'success' });
  showCopyToast(t('frontmatter.updated'));
}

export async function editActiveFrontmatterField(): Promise<void> {
  const target = activeField();
  if (!target || !state.sourceEditor) return;
  const { key, value } = target;
  const { start, end } = frontmatterFieldLines(state.sourceEditor.getValue(), target.line);
  if (end > start) {
    // A dialog has room for one line. The others are seen where the cursor stands now.
    closeLiveToolbar();
    return;
  }
  const { text } = readFrontmatterValue(value);
  const field = dialogFieldForFrontmatterValue(frontmatterFieldDefinition(key), text);
  const { confirmed, values } = await showAppDialog({
    title: t('frontmatter.editTitle', { key }),
    fields: [field],
    confirmText: t('action.save'),
  });
  const newValue = values['value'] ?? '';
  // A value may be written in more than one way, and stays in its own.
  if (!confirmed || newValue === field.value || !isTargetStillThere(target)) return;
  updateActiveFrontmatterFieldValue(newValue);
}

export function deleteActiveFrontmatterField(): void {
  const target = activeField();
  if (!target || !state.sourceEditor || !isTargetThere(target)) return;
  const { start, end } = linesDeletedWithField(state.sourceEditor.getValue(), target.line);
  closeLiveToolbar();
  deleteLines(start, end);
  recordTelemetryFeature('editing.frontmatter', { action: 'delete', result: 'success' });
  showCopyToast(t('frontmatter.deleted'));
}

/** Asks for one of the fields that the document lacks, and for its value. */
async function askForNewField(source: string): Promise<readonly [string, string] | null> {
  const present = new Set(frontmatterKeysFromSource(source));
  const missing = frontmatterProfileFields().filter(({ key }) => !present.has(key));
  const [first] = missing;
  if (!first) {
    showCopyToast(t('frontmatter.noneAvailable'));
    return null;
  }
  const field = await showAppDialog({
    title: t('frontmatter.addTitle'),
    fields: [
      {
        id: 'field',
        label: t('frontmatter.field'),
        value: first.key,
        options: missing.map(({ key }) => key),
      },
    ],
    confirmText: t('action.next'),
  });
  if (!field.confirmed) return null;
  const key = field.values['field'] ?? first.key;
  const definition = frontmatterFieldDefinition(key);
  const { confirmed, values } = await showAppDialog({
    title: t('frontmatter.setTitle', { key }),
    fields: [dialogFieldForFrontmatterValue(definition, defaultFrontmatterValue(definition))],
    confirmText: t('action.add'),
  });
  return confirmed ? [key, values['value'] ?? ''] : null;
}

export async function addFrontmatterField(): Promise<void> {
  const { sourceEditor } = state;
  const request = currentDocumentRequest();
  if (!sourceEditor) return;
  const field = await askForNewField(sourceEditor.getValue());
  if (!field || !isCurrentDocumentRequest(request) || !canEditCurrentDocument()) return;
  const [key, value] = field;
  // People and agents may have written meanwhile.
  const source = sourceEditor.getValue();
  if (frontmatterKeysFromSource(source).includes(key)) return;
  closeLiveToolbar();
  const lines = source.split('\n');
  const newLines = addFrontmatterFieldToSource(source, key, value).split('\n');
  const at = newLines.findIndex((line, index) => line !== lines[index]);
  if (newLines.length === lines.length + 1) {
    // Unlike a new text, a new line leaves the document where the writer sees it.
    const text = `${newLines[at]}\n${lines[at]}`;
    sourceEditor.replaceLine(at + 1, text, { preserveSelection: true });
  } else {
    sourceEditor.replaceDocument(newLines.join('\n'));
  }
  recordTelemetryFeature('editing.frontmatter', { action: 'add', result: 'success' });
  showCopyToast(t('frontmatter.added'));
}
