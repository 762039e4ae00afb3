import type { PathDeletePreview } from '../../../../src/types/file-operations.js';
import { removeDocumentTabPath } from '../../../document-tabs.js';
import { showAppDialog } from '../../core/dialog.js';
import { canEditCurrentRepo } from '../../core/edit-right.js';
import { untilNobodyIsDisturbed } from '../../core/page-cover.js';
import { parentDirectoryPath } from '../../core/paths.js';
import { t } from '../../core/start-values.js';
import { state } from '../../core/state.js';
import { showCopyToast } from '../../core/toast.js';
import {
  releaseTreeFocusForRemovedPath,
  showTreeOperationFeedback,
} from '../../sidebar/tree-feedback.js';
import { restoreTreeFocus } from '../../sidebar/tree-focus.js';
import { currentTabStrip } from '../../tabs/tab-state.js';
import { applyDocumentTabClosure } from '../close-tabs.js';
import { removeFavoritePath } from '../favorites.js';
import { loadGitStatus, loadTree } from '../refresh-repository.js';
import { flushPendingSourceSync } from '../writing/save.js';
import { requestFileOperation } from './request.js';

async function confirmDeletion(
  path: string,
  preview: PathDeletePreview,
  askedAt: number,
): Promise<boolean> {
  const { kind, referenceCount: count, requiresUnrecoverableConfirmation: isLost } = preview;
  const name = kind === 'directory' ? 'deleteFolder' : 'deleteFile';
  const { confirmed } = await showAppDialog({
    isExpected: await untilNobodyIsDisturbed(askedAt),
    title: t(`${name}.title`),
    message: [
      t(`${name}.message`, { path }),
      ...(count > 0 ? [t('deleteFile.references', { count })] : []),
      ...(isLost ? [t('deleteFile.unrecoverable')] : []),
    ].join('\n\n'),
    confirmText: t(isLost ? 'action.deleteAnyway' : 'action.delete'),
    variant: 'danger',
    // A key held too long must not delete the only copy.
    initialFocus: isLost ? 'close' : 'confirm',
  });
  return confirmed;
}

/** Deletes a file or an empty folder, after telling what would be lost with it. */
export async function promptDeletePath(path: string): Promise<void> {
  if (!canEditCurrentRepo() || !path) return;
  const askedAt = performance.now();
  try {
    await flushPendingSourceSync();
  } catch (error) {
    showCopyToast(error instanceof Error ? error.message : t('error.editorStillSaving'));
    return;
  }
  const preview = await requestFileOperation<PathDeletePreview>('/api/delete-path', { path });
  if (!preview.ok) {
    showCopyToast(preview.error);
    return;
  }
  const { fingerprint, requiresUnrecoverableConfirmation: confirmUnrecoverable } = preview.data;
  if (!(await confirmDeletion(path, preview.data, askedAt))) return;
  const body = { path, fingerprint, confirmUnrecoverable };
  const answer = await requestFileOperation<PathDeletePreview>('/api/delete-path', body);
  if (answer.ok) await showDeletedPath(path, answer.data.kind);
  else showCopyToast(answer.error);
}

async function showDeletedPath(path: string, kind: PathDeletePreview['kind']): Promise<void> {
  const hadFocus = releaseTreeFocusForRemovedPath(path);
  await removeFavoritePath(kind === 'directory' ? 'directory' : 'document', path);
  if (kind === 'file' && state.documentTabs.length > 0) {
    await applyDocumentTabClosure(() =>
      removeDocumentTabPath({ ...currentTabStrip(), filePath: path }),
    );
  }
  await loadTree({ force: true });
  const parent = parentDirectoryPath(path);
  if (hadFocus) restoreTreeFocus({ itemType: 'directory', path: parent });
  await loadGitStatus();
  if (parent) showTreeOperationFeedback(parent, 'directory');
  showCopyToast(t('toast.pathDeleted', { path }));
}
