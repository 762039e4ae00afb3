import type { Locale } from '../../../public/i18n.js';
import type { JsonObject } from '../../content/json-value.js';
import type { RepositoryInfo } from '../../types/repository.js';
import {
  previewRepositoryFileRename,
  renameRepositoryFile,
} from '../file-operations/file-rename.js';
import {
  createRepositoryDirectory,
  deleteRepositoryPath,
  previewRepositoryDelete,
  previewRepositoryDirectoryCreation,
} from '../file-operations/repository-file-operations.js';
import { requireEditableRequest } from '../http/access-checks.js';
import { sendJson } from '../http/answers.js';
import { readJsonFields, textField } from '../http/json-request.js';
import {
  branchStatePayload,
  ensureRepositoryWriteBranch,
  previewLocaleFromRequest,
} from '../request-repository.js';
import { type Exchange, localRequestRepository, requireMethod, type RouteTable } from './route.js';

interface FileOperationRequest {
  readonly repo: RepositoryInfo;
  readonly locale: Locale;
  readonly body: JsonObject;
}

async function fileOperationRequest(exchange: Exchange): Promise<FileOperationRequest> {
  const { request, url } = exchange;
  const repo = await localRequestRepository(exchange);
  requireEditableRequest(request, repo);
  requireMethod(exchange, 'POST');
  return { repo, locale: previewLocaleFromRequest(url), body: await readJsonFields(request) };
}

export const fileOperationRoutes: RouteTable = {
  '/api/create-directory': async (exchange) => {
    const { response, context } = exchange;
    const { gitRunner, managedPlaceholders } = context;
    const { repo, locale, body } = await fileOperationRequest(exchange);
    const options = {
      repoRoot: repo.root,
      parentPath: textField(body['parentPath']),
      name: textField(body['name']),
      locale,
      gitRunner,
    };
    await previewRepositoryDirectoryCreation(options);
    const branchState = await ensureRepositoryWriteBranch(repo, context);
    const created = await createRepositoryDirectory({ ...options, managedPlaceholders });
    sendJson(response, 201, { ...created, ...branchStatePayload(branchState) });
  },

  '/api/rename-file': async (exchange) => {
    const { response, context } = exchange;
    const { repo, locale, body } = await fileOperationRequest(exchange);
    const options = {
      repoRoot: repo.root,
      filePath: textField(body['path']),
      name: textField(body['name']),
      locale,
    };
    if (!body['fingerprint']) {
      return sendJson(response, 200, await previewRepositoryFileRename(options));
    }
    const branchState = await ensureRepositoryWriteBranch(repo, context);
    const fingerprint = textField(body['fingerprint']);
    const renamed = await renameRepositoryFile({ ...options, fingerprint });
    sendJson(response, 200, { ...renamed, ...branchStatePayload(branchState) });
  },

  '/api/delete-path': async (exchange) => {
    const { response, context } = exchange;
    const { gitRunner, managedPlaceholders } = context;
    const { repo, locale, body } = await fileOperationRequest(exchange);
    const options = {
      repoRoot: repo.root,
      targetPath: textField(body['path']),
      locale,
      gitRunner,
    };
    if (!body['fingerprint']) {
      return sendJson(response, 200, await previewRepositoryDelete(options));
    }
    const branchState = await ensureRepositoryWriteBranch(repo, context);
    const deleted = await deleteRepositoryPath({
      ...options,
      fingerprint: textField(body['fingerprint']),
      confirmUnrecoverable: body['confirmUnrecoverable'] === true,
      managedPlaceholders,
    });
    sendJson(response, 200, { ...deleted, ...branchStatePayload(branchState) });
  },
};
