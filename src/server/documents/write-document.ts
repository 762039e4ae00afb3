import { stat } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import type { DocumentWritePayload } from '../../types/documents.js';
import type { RepositoryInfo } from '../../types/repository.js';
import { overwriteFile } from '../file-changes.js';
import { readJsonFields } from '../http/json-request.js';
import { HttpStatusError } from '../../http-status-error.js';
import { resolveOpenablePath } from '../repository/paths.js';
import type { BeforeWrite } from '../request-repository.js';
import { queueWrite } from '../write-queue.js';
import { hashSource } from './document-status.js';
import { readDocumentText } from './document-text.js';

/** Saves the whole text of a document; of two saves at once the last one wins. */
export async function writeDocumentPayload(
  repo: RepositoryInfo,
  file: string,
  request: IncomingMessage,
  { beforeWrite }: { readonly beforeWrite: BeforeWrite },
): Promise<DocumentWritePayload> {
  const { absolutePath, relativePath, editable } = await resolveOpenablePath(repo.root, file);
  if (!editable) {
    throw new HttpStatusError(400, 'Only Markdown and MDX documents can be edited.');
  }
  if (!(await readDocumentText(absolutePath)).isExact) {
    throw new HttpStatusError(400, 'Only documents in valid UTF-8 can be edited.');
  }
  const { source } = await readJsonFields(request);
  if (typeof source !== 'string') throw new HttpStatusError(400, 'source must be a string');

  await beforeWrite();
  const { mtimeMs } = await queueWrite(absolutePath, async () => {
    await overwriteFile(absolutePath, source);
    return stat(absolutePath);
  });
  return { path: relativePath, mtimeMs, sourceHash: hashSource(source) };
}
