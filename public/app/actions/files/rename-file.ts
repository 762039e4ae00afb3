import type { FileRenamePreview } from '../../../../src/types/file-operations.js';
import { endConfirmedDialog, showAppDialog } from '../../core/dialog.js';
import { canEditCurrentRepo } from '../../core/edit-right.js';
import { untilNobodyIsDisturbed } from '../../core/page-cover.js';
import { pathBasename, renamedDocument, stemLength } from '../../core/paths.js';
import { t } from '../../core/start-values.js';
import { state } from '../../core/state.js';
import { showCopyToast } from '../../core/toast.js';
import { moveShownDocument } from '../../core/unsaved-text.js';
import {
  releaseTreeFocusForRemovedPath,
  showTreeOperationFeedback,
} from '../../sidebar/tree-feedback.js';
import { restoreTreeFocus } from '../../sidebar/tree-focus.js';
import { refreshCurrentDocument } from '../refresh-document.js';
import { loadGitStatus, loadTree } from '../refresh-repository.js';
import { flushPendingSourceSync, holdSaves } from '../writing/save.js';
import { followMovedFiles } from './follow-rename.js';
import { requestFileOperation } from './request.js';

async function confirmReferences(preview: FileRenamePreview, askedAt: number): Promise<boolean> {
  const { referenceCount: count, referenceFileCount: files } = preview;
  if (count === 0) return true;
  const { confirmed } = await showAppDialog({
    isExpected: await untilNobodyIsDisturbed(askedAt),
    title: t('renameFile.title'),
    message: t('renameFile.references', { count, files }),
    confirmText: t('action.rename'),
    // Somebody may be about to write into a line whose link is changed.
    staysWhenConfirmed: true,
  });
  return confirmed;
}

/** Answers why the name was refused; nothing when the file has it or the user changed their mind. */
async function renameFile(path: string, name: string, askedAt: number): Promise<string> {
  try {
    await flushPendingSourceSync();
  } catch (error) {
    showCopyToast(error instanceof Error ? error.message : t('error.editorStillSaving'));
    return '';
  }
  const preview = await requestFileOperation<FileRenamePreview>('/api/rename-file', { path, name });
  if (!preview.ok) return preview.error;
  const { fingerprint, referenceFiles } = preview.data;
  if (!(await confirmReferences(preview.data, askedAt))) return '';
  const renamed = await holdSaves(async () => {
    const body = { path, name, fingerprint };
    const answer = await requestFileOperation<FileRenamePreview>('/api/rename-file', body);
    if (answer.ok) moveShownDocument(path, answer.data.targetPath);
    return answer;
  }, endConfirmedDialog);
  if (!renamed.ok) return renamed.error;
  await showRenamedFile(path, renamed.data.targetPath, referenceFiles);
  return '';
}

async function showRenamedFile(
  path: string,
  targetPath: string,
  referenceFiles: readonly string[],
): Promise<void> {
  const hadFocus = releaseTreeFocusForRemovedPath(path);
  await followMovedFiles([{ from: path, to: targetPath }]);
  const shownPath = state.currentDocument?.path ?? '';
  if (shownPath === targetPath || referenceFiles.includes(shownPath)) {
    await refreshCurrentDocument();
  }
  await loadTree({ force: true });
  if (hadFocus) restoreTreeFocus({ itemType: 'file', path: targetPath });
  await loadGitStatus();
  showTreeOperationFeedback(targetPath, 'file');
  showCopyToast(t('toast.fileRenamed', { path: targetPath }));
}

/** Asks for a name until the server takes it. Links to the file are rewritten with it. */
export async function promptRenameFile(path: string): Promise<void> {
  if (!canEditCurrentRepo() || !path) return;
  let name = pathBasename(path);
  let error = '';
  let isExpected = true;
  for (;;) {
    const { confirmed, value } = await showAppDialog({
      isExpected,
      title: t('renameFile.title'),
      message: error,
      inputLabel: t('renameFile.name'),
      inputValue: name,
      inputSelection: stemLength(name),
      confirmText: t('action.rename'),
    });
    if (!confirmed) return;
    const askedAt = performance.now();
    name = value;
    error = await renameFile(path, renamedDocument(path, name), askedAt);
    if (error === '') return;
    isExpected = await untilNobodyIsDisturbed(askedAt);
  }
}
