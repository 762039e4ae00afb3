// How a request to open something ends: for the user, the usage counts and the page that sent it.
import type { DEEP_LINK_FAILURE_REASONS } from '../../../public/telemetry.js';
import { showHomePage } from '../pages/home-page.js';
import { state } from '../state.js';
import { ensureMainWindow, focusMainWindow } from '../window/window.js';
import type { DesktopOpenRequest } from './deep-links.js';
import { confirmDesktopHandoff, logDesktopHandoff } from './web-handoff.js';

export type DeepLinkFailureReason = (typeof DEEP_LINK_FAILURE_REASONS)[number];

export type RequestFailure =
  | { readonly status: 'cancelled'; readonly detail: string }
  | {
      readonly status: 'error';
      readonly failureReason: DeepLinkFailureReason;
      readonly detail: string;
    };

/** Null: what was asked for is open. */
export type RequestEnd = RequestFailure | null;

/** Counts links to repositories of the code host, without saying which. */
function recordDeepLinkTelemetry(
  request: DesktopOpenRequest,
  result: Readonly<Record<string, string>>,
): void {
  if (!('repository' in request)) return;
  const namesWorktree = 'worktree' in request && Boolean(request.worktree);
  const type = namesWorktree ? 'exact_worktree' : 'repository';
  state.telemetryClient?.recordFeature('navigation.deep_link', { type, ...result });
}

export async function recordEnd(request: DesktopOpenRequest, end: RequestEnd): Promise<void> {
  if (!end) {
    recordDeepLinkTelemetry(request, { result: 'success' });
    void confirmDesktopHandoff(request);
  } else if (end.status === 'cancelled') {
    recordDeepLinkTelemetry(request, { result: 'cancel' });
    await logDesktopHandoff('cancelled', request, end.detail);
  } else {
    const { failureReason, detail } = end;
    recordDeepLinkTelemetry(request, { result: 'error', failure_reason: failureReason });
    await logDesktopHandoff('failed', request, detail);
  }
}

/** The window shows the document now, or already tells why it did not open. */
export async function endInWindow(
  request: DesktopOpenRequest,
  isOpen: boolean,
  failure: RequestFailure,
): Promise<RequestEnd> {
  focusMainWindow();
  const end = isOpen ? null : failure;
  await recordEnd(request, end);
  return end;
}

/**
 * At its start the app has shown nothing yet. No question, long wait or end of a request leaves the
 * window empty.
 */
export async function fillEmptyWindow(): Promise<void> {
  if (state.isQuitting || state.isRepositoryTransitioning) return;
  const url = ensureMainWindow().page.url();
  if (url === '' || url === 'about:blank') await showHomePage();
}

export async function endWithoutDocument(
  request: DesktopOpenRequest,
  failure: RequestFailure,
): Promise<RequestFailure> {
  await fillEmptyWindow();
  focusMainWindow();
  await recordEnd(request, failure);
  return failure;
}
