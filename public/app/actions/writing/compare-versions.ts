import type { DocumentPayload } from '../../../../src/types/documents.js';
import { createElement } from '../../../create-element.js';
import { withLineFeeds } from '../../../document-changes.js';
import { stretchBetween } from '../../../hunks.js';
import { joinTexts } from '../../../joined-texts.js';
import { closeAppDialog, showAppDialog } from '../../core/dialog.js';
import { untilNobodyIsDisturbed } from '../../core/page-cover.js';
import { noAnswer, requestJson } from '../../core/requests.js';
import { t } from '../../core/start-values.js';
import { state } from '../../core/state.js';
import { showCopyToast } from '../../core/toast.js';
import { acceptFileText } from '../../core/unsaved-text.js';
import { focusActiveDocumentSurface } from '../../document/focus.js';
import { syncSourceToDisk } from './save.js';
import { takeOverText } from './take-over-text.js';

/** Shows another version of the text; answers which one to keep, or null to decide later. */
async function askForVersion(
  fileText: string,
  ownText: string,
  isExpected: boolean,
): Promise<'own' | 'file' | null> {
  let takesFile = false;
  const field = createElement('textarea', 'field file-version', { readonly: true, rows: 14 });
  field.value = fileText;
  const useFile = createElement('button', 'button', { type: 'button' }, [t('unsaved.useFile')]);
  useFile.addEventListener('click', () => {
    takesFile = true;
    closeAppDialog(false);
  });
  const answer = showAppDialog({
    isExpected,
    title: t('unsaved.compareTitle'),
    message: t('unsaved.compareMessage'),
    content: createElement('div', 'file-version-choice', {}, [field, useFile]),
    confirmText: t('unsaved.keepOwn'),
    cancelText: t('unsaved.later'),
    initialFocus: 'close',
  });
  // Nobody has to look for what is different.
  const { beforeStart: at } = stretchBetween(fileText, ownText);
  const lineStart = at && fileText.lastIndexOf('\n', at - 1) + 1;
  // Only the cursor is scrolled to, and keys that were meant for the text choose nothing here.
  field.setSelectionRange(lineStart, lineStart);
  field.focus();
  field.setSelectionRange(lineStart, (fileText.indexOf('\n', at) + 1 || fileText.length + 1) - 1);
  const { confirmed } = await answer;
  // The button that opened this goes with the bar, and people write on.
  focusActiveDocumentSurface();
  if (confirmed) return 'own';
  return takesFile ? 'file' : null;
}

/** The file changed while somebody wrote: they see both texts, and choose whose words
 * stay in the lines that both changed. */
export async function compareVersions(): Promise<void> {
  const { unsavedText } = state;
  const askedAt = performance.now();
  if (!unsavedText) return;
  const answer = await requestJson<DocumentPayload>(unsavedText.url).catch(
    noAnswer(t('unsaved.noServer', { port: window.location.port })),
  );
  if (!answer.ok || answer.data.kind !== 'markdown') {
    showCopyToast(answer.ok ? t('error.load') : answer.error);
    return;
  }
  const { source = '', sourceHash, takenBack } = answer.data;
  const fileText = withLineFeeds(source);
  const isExpected = await untilNobodyIsDisturbed(askedAt);
  // They may have left the text meanwhile, or it fits by now.
  if (state.unsavedText?.path !== unsavedText.path) return;
  const choice = await askForVersion(fileText, unsavedText.text, isExpected);
  const { unsavedText: latest } = state;
  if (choice === null || latest?.path !== unsavedText.path) return;
  const { text, base } = latest;
  // Words that were taken out of the file are the writer's own, not what others made of them.
  const joined =
    choice === 'own'
      ? joinTexts(takenBack?.earlier ?? base.source, text, fileText)
      : joinTexts(base.source, fileText, text);
  acceptFileText(unsavedText, { source, sourceHash, isCompared: true });
  // An edit like any other: undo brings the own text back.
  if (joined.text !== text) state.sourceEditor?.replaceDocument(joined.text);
  // Nobody may have opened the editor since the words were saved.
  if (!state.sourceEditor) takeOverText(joined.text);
  await syncSourceToDisk();
}
