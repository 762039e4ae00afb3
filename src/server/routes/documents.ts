import { textField } from '../../../public/json-value.js';
import { datasetQueryPayload } from '../datasets/dataset-requests.js';
import { createDocumentPayload, documentConflict } from '../documents/create-document.js';
import { documentPayload } from '../documents/document-payloads.js';
import { documentStatusPayload } from '../documents/document-status.js';
import { streamDocumentWatch } from '../documents/document-watch.js';
import { writeImageAssetPayload } from '../documents/image-assets.js';
import { linkTargetPayload } from '../documents/link-targets.js';
import { externalLinkTitlePayload } from '../documents/link-titles.js';
import { findMovedDocument } from '../documents/moved-document.js';
import { renameDocumentPayload } from '../documents/rename-document.js';
import { lookAfterSavedWords } from '../documents/saved-words.js';
import { writeDocumentPayload } from '../documents/write-document.js';
import { cleanupManagedDirectoryPlaceholder } from '../file-operations/folder-placeholders.js';
import { checkNewName } from '../file-operations/new-names.js';
import { canEditRequest, requireEditableRequest } from '../http/access-checks.js';
import { sendJson } from '../http/answers.js';
import { readJsonFields, readJsonRequest } from '../http/json-request.js';
import { entryStatus } from '../repository/entry-types.js';
import { resolveNewDocumentPath } from '../repository/new-document-path.js';
import {
  documentFileFromRequest,
  requestRepository,
  withWriteBranch,
} from '../request-repository.js';
import {
  editableRequestRepository,
  type Exchange,
  localRequestRepository,
  requireMethod,
  type RouteTable,
} from './route.js';

async function readDocument(exchange: Exchange): Promise<void> {
  const { request, response, url, context, locale } = exchange;
  const repo = await localRequestRepository(exchange);
  const file = documentFileFromRequest(url, repo);
  const canEdit = canEditRequest(request);
  const { gitRunner } = context;
  const withoutLineButtons = url.searchParams.get('lineButtons') === 'late';
  const options = { includeSource: canEdit, canEdit, locale, withoutLineButtons, gitRunner };
  sendJson(response, 200, await documentPayload(repo, file, options));
}

async function saveDocument(exchange: Exchange): Promise<void> {
  const { request, response, url, context, locale } = exchange;
  const repo = await localRequestRepository(exchange);
  const file = documentFileFromRequest(url, repo);
  requireEditableRequest(request, repo);
  const answer = await withWriteBranch(repo, context, (beforeWrite) =>
    writeDocumentPayload(repo, file, request, { beforeWrite, locale }),
  );
  sendJson(response, 200, answer);
}

/** What the page does with the open document. */
export const documentRoutes: RouteTable = {
  '/api/document': (exchange) =>
    exchange.request.method === 'POST' ? saveDocument(exchange) : readDocument(exchange),

  '/api/document-status': async (exchange) => {
    const { request, response, url } = exchange;
    const repo = await localRequestRepository(exchange);
    const file = documentFileFromRequest(url, repo);
    const canEdit = canEditRequest(request);
    sendJson(response, 200, await documentStatusPayload(repo, file, { canEdit }));
    await lookAfterSavedWords(repo.root);
  },

  '/api/moved-document': async (exchange) => {
    const { request, response, url, context } = exchange;
    const repo = await localRequestRepository(exchange);
    const missing = {
      path: documentFileFromRequest(url, repo),
      sourceHash: url.searchParams.get('sourceHash') ?? '',
    };
    const options = { canEdit: canEditRequest(request), gitRunner: context.gitRunner };
    sendJson(response, 200, { document: await findMovedDocument(repo, missing, options) });
  },

  '/api/watch': async (exchange) => {
    const { request, response, url, context } = exchange;
    const repo = await localRequestRepository(exchange);
    const file = documentFileFromRequest(url, repo);
    await streamDocumentWatch(request, response, repo, file, context);
  },

  '/api/create-document': async (exchange) => {
    const { request, response, context, locale } = exchange;
    const repo = await editableRequestRepository(exchange, 'POST');
    const { directory, name, format = 'md' } = await readJsonFields(request);
    const documentPath = await resolveNewDocumentPath(repo.root, {
      directory: textField(directory),
      name: textField(name),
      format: textField(format),
      locale,
    });
    if (entryStatus(documentPath.absolutePath)) throw documentConflict(locale);
    const { root, relativePath } = documentPath;
    const { gitRunner } = context;
    await checkNewName({ root, path: relativePath, locale, gitRunner });
    const answer = await withWriteBranch(repo, context, async (beforeWrite) =>
      createDocumentPayload(await beforeWrite(), documentPath, { locale }),
    );
    await cleanupManagedDirectoryPlaceholder({
      repoRoot: repo.root,
      createdPath: relativePath,
      gitRunner,
      managedPlaceholders: context.managedPlaceholders,
    });
    sendJson(response, 201, answer);
  },

  '/api/rename-document': async (exchange) => {
    const { request, response, url, context, locale } = exchange;
    const repo = await editableRequestRepository(exchange, 'POST');
    const file = documentFileFromRequest(url, repo);
    const answer = await withWriteBranch(repo, context, (beforeWrite) =>
      renameDocumentPayload(repo, file, request, { beforeWrite, locale }),
    );
    sendJson(response, 200, answer);
  },

  '/api/image-assets': async (exchange) => {
    const { request, response, url, context, locale } = exchange;
    const repo = await editableRequestRepository(exchange, 'POST');
    const file = documentFileFromRequest(url, repo);
    const answer = await withWriteBranch(repo, context, (beforeWrite) =>
      writeImageAssetPayload(repo, file, request, { beforeWrite, locale }),
    );
    sendJson(response, 200, answer);
  },

  '/api/dataset-query': async (exchange) => {
    const { request, response, url, locale } = exchange;
    const repo = await localRequestRepository(exchange);
    requireMethod(exchange, 'POST');
    const file = documentFileFromRequest(url, repo);
    const body = await readJsonRequest(request);
    sendJson(response, 200, await datasetQueryPayload(repo, file, body, { locale }));
  },

  '/api/link-target': async (exchange) => {
    const { response, url, locale } = exchange;
    const currentRepo = await editableRequestRepository(exchange, 'GET');
    const file = documentFileFromRequest(url, currentRepo);
    const rawTarget = url.searchParams.get('target') ?? '';
    sendJson(response, 200, await linkTargetPayload({ currentRepo, file, rawTarget, locale }));
  },

  '/api/link-title': async (exchange) => {
    const { request, response, url, context } = exchange;
    requireEditableRequest(request, await requestRepository(url, context));
    requireMethod(exchange, 'GET');
    sendJson(response, 200, await externalLinkTitlePayload(url.searchParams.get('url') ?? ''));
  },
};
