import { BUILD_INFO } from '../../build-info.js';
import { CORVANE_PRODUCT_SLUG } from '../../product-identity.js';
import type { HealthPayload } from '../../types/tool-version.js';
import { canEditRequest, requireLoopbackHost } from '../http/access-checks.js';
import { sendHtml, sendJson } from '../http/answers.js';
import { workbenchPage } from '../http/workbench-page.js';
import { servedRepository } from '../request-repository.js';
import { toolStatusPayload } from '../server-context.js';
import type { RouteTable } from './route.js';

/** What anybody may ask: the page itself and whether this is a Corvane server. */
export const pageRoutes: RouteTable = {
  '/': async ({ request, response, url, context }) => {
    // The page's start values name the user's files.
    requireLoopbackHost(request);
    const repo = servedRepository(url, context);
    const page = await workbenchPage({
      initialFile: context.initialFile,
      initialRepo: repo.id,
      worktreeId: repo.worktreeId || repo.id,
      canEdit: canEditRequest(request),
      desktopPreferences: context.desktopPreferences,
      telemetryEnabled: typeof context.hooks.recordTelemetryActions === 'function',
      assetVersion: context.assetVersion,
    });
    sendHtml(response, page);
  },

  '/api/health': async ({ response, url, context }) => {
    const force = url.searchParams.get('check') === '1';
    const { toolFingerprint, stale } = await toolStatusPayload(context, { force });
    const { repoRoot, initialFile } = context;
    const answer: HealthPayload = {
      app: CORVANE_PRODUCT_SLUG,
      repoRoot,
      initialFile,
      toolFingerprint,
      stale,
      buildInfo: BUILD_INFO,
    };
    sendJson(response, 200, answer);
  },
};
