import { apiUrl, postJson } from '../core/requests.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { showCopyToast } from '../core/toast.js';
import { canEditCurrentRepo } from '../core/edit-right.js';

/** Opens the shown file with the program that the system has for it. */
export async function openCurrentSource(): Promise<void> {
  const file = state.currentDocument?.path;
  if (!file || !canEditCurrentRepo()) return;
  const answer = await postJson(apiUrl('/api/open-source', { file }), {}).catch(() => null);
  if (!answer?.ok) showCopyToast(t('toast.openSystemFailed'));
}
