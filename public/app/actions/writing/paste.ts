import type { ImageAssetPayload } from '../../../../src/types/documents.js';
import type { BranchStatePayload } from '../../../../src/types/repository.js';
import { documentFromAddress, isWebAddress, markdownLink } from '../../../markdown-link.js';
import { recordTelemetryFeature } from '../../../telemetry.js';
import { currentDocumentRequest, isCurrentDocumentRequest } from '../../core/current-document.js';
import { canEditCurrentDocument } from '../../core/edit-right.js';
import { apiUrl, postJson, noAnswer } from '../../core/requests.js';
import { t } from '../../core/start-values.js';
import { state } from '../../core/state.js';
import { showCopyToast } from '../../core/toast.js';
import { applyBranchProtectionPayload } from '../protect-branch.js';
import { askForExternalLink, linkToDocument } from './links.js';

function readFileAsDataUrl(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.addEventListener('load', () => {
      if (typeof reader.result === 'string') resolve(reader.result);
    });
    reader.addEventListener('error', () => reject(new Error(t('error.readImage'))));
    reader.readAsDataURL(file);
  });
}

async function storeImage(file: File): Promise<ImageAssetPayload> {
  const url = apiUrl('/api/image-assets', {
    file: state.currentDocument?.path,
    locale: state.locale,
  });
  const fallbackError = t('error.saveImage');
  const body = { dataUrl: await readFileAsDataUrl(file), name: file.name };
  const answer = await postJson<ImageAssetPayload & BranchStatePayload>(url, body, {
    fallbackError,
  }).catch(noAnswer(fallbackError));
  if (!answer.ok) throw new Error(answer.error);
  // The image is stored, whatever fails in showing its branch.
  applyBranchProtectionPayload(answer.data).catch(() => undefined);
  return answer.data;
}

/** Stores a pasted image beside the document; answers the element to insert, or nothing. */
export async function pasteImageAsset(file: File): Promise<string> {
  const request = currentDocumentRequest();
  if (!request || !canEditCurrentDocument()) {
    showCopyToast(t('toast.notEditable'));
    return '';
  }
  showCopyToast(t('toast.savingImage'));
  try {
    const { tag } = await storeImage(file);
    recordTelemetryFeature('editing.image_paste', { result: 'success' });
    const isStillOpen = isCurrentDocumentRequest(request);
    showCopyToast(t(isStillOpen ? 'toast.imageInserted' : 'toast.imageNotInserted'));
    return isStillOpen ? tag : '';
  } catch (error) {
    recordTelemetryFeature('editing.image_paste', { result: 'error' });
    showCopyToast(error instanceof Error ? error.message : t('error.saveImage'));
    return '';
  }
}

/**
 * Makes a link of a pasted address or path. A text that only looks like one, and names no document,
 * is pasted as it is.
 */
export async function pasteTextLink(
  text: string,
  { selectedText }: { readonly selectedText: string },
): Promise<string> {
  if (!canEditCurrentDocument()) return '';
  const isDocument = documentFromAddress(text, window.location.origin) !== null;
  if (isWebAddress(text) && !isDocument) return askForExternalLink(text, selectedText);
  const link = await linkToDocument(text, selectedText);
  return link.ok ? markdownLink(link.data) : text;
}
