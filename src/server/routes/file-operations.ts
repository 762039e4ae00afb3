import { textField } from '../../../public/json-value.js';
import { deleteRepositoryPath, previewRepositoryDelete } from '../file-operations/deletion.js';
import {
  previewRepositoryFileRename,
  renameRepositoryFile,
} from '../file-operations/file-rename.js';
import {
  createRepositoryDirectory,
  previewRepositoryDirectoryCreation,
} from '../file-operations/folder-creation.js';
import { sendJson } from '../http/answers.js';
import { readJsonFields } from '../http/json-request.js';
import { withWriteBranch } from '../request-repository.js';
import { editableRequestRepository, type RouteTable } from './route.js';

/** Moving and deleting take two requests: one that shows what would happen, and one that does it. */
export const fileOperationRoutes: RouteTable = {
  '/api/create-directory': async (exchange) => {
    const { request, response, context, locale } = exchange;
    const { gitRunner, managedPlaceholders } = context;
    const repo = await editableRequestRepository(exchange, 'POST');
    const { parentPath, name } = await readJsonFields(request);
    const options = {
      repoRoot: repo.root,
      parentPath: textField(parentPath),
      name: textField(name),
      locale,
      gitRunner,
    };
    await previewRepositoryDirectoryCreation(options);
    const answer = await withWriteBranch(repo, context, async (beforeWrite) => {
      await beforeWrite();
      return createRepositoryDirectory({ ...options, managedPlaceholders });
    });
    sendJson(response, 201, answer);
  },

  '/api/rename-file': async (exchange) => {
    const { request, response, context, locale } = exchange;
    const repo = await editableRequestRepository(exchange, 'POST');
    const { path, name, fingerprint } = await readJsonFields(request);
    const options = {
      repoRoot: repo.root,
      filePath: textField(path),
      name: textField(name),
      locale,
      gitRunner: context.gitRunner,
    };
    const answer = fingerprint
      ? await withWriteBranch(repo, context, async (beforeWrite) => {
          await beforeWrite();
          return renameRepositoryFile({ ...options, fingerprint: textField(fingerprint) });
        })
      : await previewRepositoryFileRename(options);
    sendJson(response, 200, answer);
  },

  '/api/delete-path': async (exchange) => {
    const { request, response, context, locale } = exchange;
    const { gitRunner, managedPlaceholders } = context;
    const repo = await editableRequestRepository(exchange, 'POST');
    const { path, fingerprint, confirmUnrecoverable } = await readJsonFields(request);
    const options = {
      repoRoot: repo.root,
      targetPath: textField(path),
      locale,
      gitRunner,
    };
    const answer = fingerprint
      ? await withWriteBranch(repo, context, async (beforeWrite) => {
          await beforeWrite();
          return deleteRepositoryPath({
            ...options,
            fingerprint: textField(fingerprint),
            confirmUnrecoverable: confirmUnrecoverable === true,
            managedPlaceholders,
          });
        })
      : await previewRepositoryDelete(options);
    sendJson(response, 200, answer);
  },
};
