import { writeImageAssetPayload } from '../documents/image-assets.js';
import { linkTargetPayload } from '../documents/link-targets.js';
import { externalLinkTitlePayload } from '../documents/link-titles.js';
import { requireEditableRequest } from '../http/access-checks.js';
import { sendJson } from '../http/answers.js';
import {
  documentFileFromRequest,
  previewLocaleFromRequest,
  requestRepository,
  withWriteBranch,
} from '../request-repository.js';
import { editableRequestRepository, requireMethod, type RouteTable } from './route.js';

/** What the page does with the open document. */
export const documentRoutes: RouteTable = {
  '/api/image-assets': async (exchange) => {
    const { request, response, url, context } = exchange;
    const repo = await editableRequestRepository(exchange, 'POST');
    const file = documentFileFromRequest(url, repo);
    const locale = previewLocaleFromRequest(url);
    const answer = await withWriteBranch(repo, context, (beforeWrite) =>
      writeImageAssetPayload(repo, file, request, { beforeWrite, locale }),
    );
    sendJson(response, 200, answer);
  },

  '/api/link-target': async (exchange) => {
    const { response, url } = exchange;
    const currentRepo = await editableRequestRepository(exchange, 'GET');
    const file = documentFileFromRequest(url, currentRepo);
    const rawTarget = url.searchParams.get('target') ?? '';
    const locale = previewLocaleFromRequest(url);
    sendJson(response, 200, await linkTargetPayload({ currentRepo, file, rawTarget, locale }));
  },

  '/api/link-title': async (exchange) => {
    const { request, response, url, context } = exchange;
    requireEditableRequest(request, await requestRepository(url, context));
    requireMethod(exchange, 'GET');
    sendJson(response, 200, await externalLinkTitlePayload(url.searchParams.get('url') ?? ''));
  },
};
