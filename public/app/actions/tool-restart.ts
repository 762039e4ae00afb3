// The command keeps one server running. When its program was updated, the page has the server start
// anew and follows it.
import type { HealthPayload, ToolStatusPayload } from '../../../src/types/tool-version.js';
import { delay } from '../core/delay.js';
import { untilNobodyIsDisturbed } from '../core/page-cover.js';
import { requestJson } from '../core/requests.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { showCopyToast } from '../core/toast.js';
import { saveWholePage } from './writing/save.js';

const TOOL_STATUS_CHECK_INTERVAL_MS = 30_000;
const TOOL_RESTART_WAIT_INTERVAL_MS = 150;
/** The server may finish its changes first. */
const TOOL_RESTART_WAIT_TIMEOUT_MS = 15_000;

const PRODUCT_SLUGS = ['corvane', 'tessen'];

export function handleToolStatusActivity(): void {
  void checkToolStatusFromActivity();
}

export function handleToolStatusVisibilityChange(): void {
  if (!document.hidden) void checkToolStatusFromActivity({ force: true });
}

async function checkToolStatusFromActivity({
  force = false,
}: { readonly force?: boolean } = {}): Promise<void> {
  if (!state.canEdit || state.toolRestartInFlight) return;
  const isDue = Date.now() - state.lastToolStatusCheckAt >= TOOL_STATUS_CHECK_INTERVAL_MS;
  if (!isDue && !force) return;
  // Before the answer, so that a server that is away is not asked with every key.
  state.lastToolStatusCheckAt = Date.now();
  const answer = await requestJson<ToolStatusPayload>('/api/tool-status?force=1', {
    cache: 'no-store',
  }).catch(() => null);
  if (answer?.ok && answer.data.stale) await restartToolAfterUpdate();
}

async function restartToolAfterUpdate(): Promise<void> {
  if (state.toolRestartInFlight) return;
  state.toolRestartInFlight = true;
  // What is typed while the page loads anew reaches nobody.
  await untilNobodyIsDisturbed(0);
  showCopyToast(t('toast.toolUpdating'));
  try {
    await saveWholePage();
    const answer = await requestJson('/api/restart', { method: 'POST' });
    if (!answer.ok) throw new Error(answer.error);
    await waitForToolRestart();
    // People type on while the server starts.
    await untilNobodyIsDisturbed(0);
    await saveWholePage();
    window.location.reload();
  } catch {
    state.toolRestartInFlight = false;
    showCopyToast(t('toast.toolUpdateFailed'));
  }
}

async function waitForToolRestart(): Promise<void> {
  const end = Date.now() + TOOL_RESTART_WAIT_TIMEOUT_MS;
  while (Date.now() < end) {
    await delay(TOOL_RESTART_WAIT_INTERVAL_MS);
    const health = await healthPayloadAfterRestart();
    // The old server still answers for a moment, and knows that it is old.
    const isNew = health && health.toolFingerprint !== '' && !health.stale;
    if (isNew && PRODUCT_SLUGS.includes(health.app)) return;
  }
  throw new Error('Corvane restart did not become ready in time');
}

async function healthPayloadAfterRestart(): Promise<HealthPayload | null> {
  try {
    const answer = await requestJson<HealthPayload>('/api/health?check=1', { cache: 'no-store' });
    return answer.ok ? answer.data : null;
  } catch {
    return null;
  }
}
