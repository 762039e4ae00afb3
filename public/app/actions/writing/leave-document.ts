import { showAppDialog } from '../../core/dialog.js';
import { untilNobodyIsDisturbed } from '../../core/page-cover.js';
import { t } from '../../core/start-values.js';
import { state } from '../../core/state.js';
import { giveUpUnsavedText } from '../../core/unsaved-text.js';
import { saveAllThatIsTyped } from './save.js';

/**
 * Saves what was typed before its document goes. Where that fails the person decides: a full disk or
 * a deleted file must lock nobody in. Answers whether the document may go. `askedAt` is when they
 * pressed what leads away.
 */
export async function mayLeaveDocument(askedAt = performance.now()): Promise<boolean> {
  try {
    await saveAllThatIsTyped();
    return true;
  } catch (error) {
    const isExpected = await untilNobodyIsDisturbed(askedAt);
    // The text may have been saved by now, and whoever has gone on writing it stays.
    if (!state.unsavedText) return isExpected;
    const { confirmed } = await showAppDialog({
      isExpected,
      title: t('unsaved.leaveTitle', { file: state.unsavedText.path }),
      message: error instanceof Error ? error.message : '',
      confirmText: t('unsaved.leave'),
      cancelText: t('unsaved.stay'),
      variant: 'danger',
      initialFocus: 'close',
    });
    if (confirmed) giveUpUnsavedText();
    return confirmed;
  }
}
