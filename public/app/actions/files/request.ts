import type { BranchStatePayload } from '../../../../src/types/repository.js';
import { apiUrl, postJson } from '../../core/requests.js';
import { t } from '../../core/start-values.js';
import { state } from '../../core/state.js';
import { applyBranchProtectionPayload } from '../protect-branch.js';

type FileAnswer<Payload> =
  | { readonly ok: true; readonly data: Payload }
  /** A sentence for the user. */
  | { readonly ok: false; readonly error: string };

/** Asks the server for a file operation. A server that does not answer has refused, too. */
export async function requestFileOperation<Payload>(
  pathname: string,
  body: object,
  fallbackError = t('error.fileOperation'),
): Promise<FileAnswer<Payload>> {
  const url = apiUrl(pathname, { locale: state.locale });
  const refused = { ok: false as const, error: t('error.noServer') };
  const answer = await postJson<Payload & Partial<BranchStatePayload>>(url, body, {
    fallbackError,
  }).catch(() => refused);
  if (!answer.ok) return answer;
  const { branch, branchCreated = false } = answer.data;
  if (branch) await applyBranchProtectionPayload({ branch, branchCreated });
  return answer;
}
