import type { ImageLineAction } from '../../../../src/types/source-editor.js';
import { showAppDialog } from '../../core/dialog.js';
import { canEditCurrentDocument } from '../../core/edit-right.js';
import { t } from '../../core/start-values.js';
import { state } from '../../core/state.js';
import { showCopyToast } from '../../core/toast.js';
import { loadEditorScript } from '../../editing/editor-host.js';
import { showImageLine } from '../../editing/image-toolbar.js';
import {
  isTargetStillThere,
  openLiveToolbar,
  rewriteTarget,
  sourceLineText,
} from '../../editing/live-toolbar.js';
import { clearLineSelection } from '../select-lines.js';

/** Opens the toolbar for an image that has a line of its own. */
export async function selectImageBlock(line: number, element: HTMLElement): Promise<void> {
  const lineText = sourceLineText(line);
  if (lineText === null || !canEditCurrentDocument()) return;
  const { imageLineAttributes } = await loadEditorScript();
  if (!imageLineAttributes(lineText)) return;
  clearLineSelection();
  state.sourceEditor?.clearLiveContextSelection();
  openLiveToolbar({ kind: 'image', line, lineText, element });
}

async function askForCaption(caption: string): Promise<string | null> {
  const { confirmed, value } = await showAppDialog({
    title: t('image.captionTitle'),
    message: t('image.captionHelp'),
    inputLabel: t('image.captionLabel'),
    inputValue: caption,
    confirmText: t('image.saveCaption'),
  });
  return confirmed ? value : null;
}

export async function editActiveImage(action: ImageLineAction): Promise<void> {
  const { liveEditTarget: target } = state;
  if (target?.kind !== 'image') return;
  const script = await loadEditorScript();
  const attributes = script.imageLineAttributes(target.lineText);
  const caption =
    action === 'caption' ? await askForCaption(attributes?.['data-caption'] ?? '') : '';
  if (caption === null || !isTargetStillThere(target)) return;
  const lineText = script.imageLineForAction(target.lineText, action, { caption });
  if (lineText === '' || lineText === target.lineText) return;
  if (!rewriteTarget(target, { ...target, lineText })) return;
  showImageLine(target, script.imageLineAttributes(lineText) ?? {});
  showCopyToast(t('image.updated'));
}
