import { createElement } from '../../../create-element.js';
import { showAppDialog } from '../../core/dialog.js';
import { untilNobodyIsDisturbed } from '../../core/page-cover.js';
import { t } from '../../core/start-values.js';
import { state } from '../../core/state.js';
import {
  type EarlyKeys,
  expectKeys,
  latestKeys,
  writeEarlyKeys,
} from '../../document/early-keys.js';

async function showWords(text: string): Promise<void> {
  const field = createElement('textarea', 'field file-version', { readonly: true, rows: 6 });
  field.value = text;
  await showAppDialog({
    isExpected: false,
    title: t('earlyWords.title'),
    message: t('earlyWords.message'),
    content: field,
    showCancel: false,
    confirmText: t('action.gotIt'),
  });
}

/**
 * What was typed for a document that does not come goes into no other one: its writer can copy it, once
 * they pause. `askedAt` is when they asked for the document.
 */
export async function offerWords(keys: EarlyKeys, askedAt: number): Promise<void> {
  const isLatest = () => keys === latestKeys();
  if (keys.text.trim() !== '') {
    if (isLatest()) state.awaited = 'pause';
    await untilNobodyIsDisturbed(askedAt);
  }
  if (isLatest()) {
    state.awaited = null;
    expectKeys();
    writeEarlyKeys();
  }
  if (keys.text.trim() !== '') await showWords(keys.text);
  keys.text = '';
}
