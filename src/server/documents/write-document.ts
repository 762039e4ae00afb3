import { readFileSync } from 'node:fs';
import { mkdir, stat } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import path from 'node:path';
import type { Locale } from '../../../public/i18n.js';
import type { JsonObject } from '../../../public/json-value.js';
import { HttpStatusError } from '../../http-status-error.js';
import type { DocumentWritePayload } from '../../types/documents.js';
import type { RepositoryInfo } from '../../types/repository.js';
import { withJournal } from '../change-journal.js';
import { createFile, overwriteFile } from '../file-changes.js';
import { readJsonFields } from '../http/json-request.js';
import { isMarkdownPath } from '../repository/file-types.js';
import { isMissingEntry, resolveMissingPath, resolveOpenablePath } from '../repository/paths.js';
import type { BeforeWrite } from '../request-repository.js';
import { localizedServerMessage } from '../server-messages.js';
import { whenFree } from '../when-free.js';
import { createQueue, queueWrite } from '../write-queue.js';
import { documentConflict } from './create-document.js';
import { hashSource } from './document-status.js';
import { decodeDocument } from './document-text.js';
import { findTakenBack, noteSave } from './saved-words.js';

interface WriteDocumentOptions {
  readonly beforeWrite: BeforeWrite;
  readonly locale?: Locale;
}

const notEditable = () =>
  new HttpStatusError(400, 'Only Markdown and MDX documents can be edited.');

/** A page that closes does not wait for its last save but one, and the last is based on that. */
const queueSave = createQueue();

/** The page sends a text anew that does not arrive, and the saves after it wait for their turn. */
const ARRIVAL_LIMIT_MS = 5000;

function receiveFields(request: IncomingMessage, locale: Locale): Promise<JsonObject> {
  return new Promise((resolve, reject) => {
    const message = localizedServerMessage(locale, 'textNotReceived');
    const refuse = () => reject(new HttpStatusError(408, message));
    const timer = setTimeout(refuse, ARRIVAL_LIMIT_MS);
    readJsonFields(request)
      .then(resolve, reject)
      .finally(() => clearTimeout(timer));
  });
}

/**
 * Saves the whole text of a document. A save that names the text it is based on replaces no other
 * one; without that the last save wins.
 */
export function writeDocumentPayload(
  repo: RepositoryInfo,
  file: string,
  request: IncomingMessage,
  options: WriteDocumentOptions,
): Promise<DocumentWritePayload> {
  // The text arrives while its file is looked up, whose failure is told first.
  const fields = receiveFields(request, options.locale ?? 'en');
  fields.catch(() => undefined);
  const save = () =>
    saveDocument(repo, file, fields, options).catch(async (error: unknown) => {
      const { source, bringsBack } = await fields.catch((): JsonObject => ({}));
      if (!isMissingEntry(error) || bringsBack !== true || typeof source !== 'string') throw error;
      return bringBackDocument(repo, file, source, options);
    });
  return queueSave(path.resolve(repo.root, file), save);
}

/** Writes the text of a document whose file has gone into a new one. */
async function bringBackDocument(
  repo: RepositoryInfo,
  file: string,
  source: string,
  { beforeWrite, locale = 'en' }: WriteDocumentOptions,
): Promise<DocumentWritePayload> {
  const { absolutePath, relativePath } = await resolveMissingPath(repo.root, file);
  if (!isMarkdownPath(relativePath)) throw notEditable();
  await beforeWrite();
  const { mtimeMs } = await queueWrite(absolutePath, async () => {
    await mkdir(path.dirname(absolutePath), { recursive: true });
    if (!(await createFile(absolutePath, source))) throw documentConflict(locale);
    return stat(absolutePath);
  });
  return { path: relativePath, mtimeMs, sourceHash: hashSource(source) };
}

async function saveDocument(
  repo: RepositoryInfo,
  file: string,
  fields: Promise<JsonObject>,
  { beforeWrite, locale = 'en' }: WriteDocumentOptions,
): Promise<DocumentWritePayload> {
  const { absolutePath, relativePath, editable } = await resolveOpenablePath(repo.root, file);
  if (!editable) throw notEditable();
  const { source, baseHash } = await fields;
  if (typeof source !== 'string') throw new HttpStatusError(400, 'source must be a string');
  if (baseHash !== undefined && typeof baseHash !== 'string') {
    throw new HttpStatusError(400, 'baseHash must be a string');
  }
  /** What the file holds, where this save may replace it. */
  const readReplaceable = async (): Promise<Buffer> => {
    const earlier = readFileSync(absolutePath);
    const { text, isExact } = decodeDocument(earlier);
    if (!isExact) throw new HttpStatusError(400, 'Only documents in valid UTF-8 can be edited.');
    const sourceHash = hashSource(text);
    // The text that is sent may be there already: the answer to an earlier save can get lost.
    if (baseHash === undefined || baseHash === sourceHash || text === source) return earlier;
    const takenBack = await findTakenBack(repo.root, absolutePath, text);
    if (takenBack === 'outdated') return readReplaceable();
    const message = localizedServerMessage(locale, 'documentChanged');
    const details = { source: text, sourceHash, ...(takenBack && { takenBack }) };
    throw new HttpStatusError(409, message, 'document_changed', { details });
  };
  let earlier = await queueWrite(absolutePath, readReplaceable);
  await beforeWrite();
  const content = Buffer.from(source);
  const replace = () => {
    const change = { file: absolutePath, earlier, content };
    return withJournal(repo.root, { changes: [change] }, async () => overwriteFile(change));
  };
  const { mtimeMs } = await queueWrite(absolutePath, async () => {
    // Another program may write between a look at the file and the next.
    while (!(await whenFree(replace))) earlier = await readReplaceable();
    noteSave(repo.root, absolutePath, decodeDocument(earlier).text, source);
    return stat(absolutePath);
  });
  return { path: relativePath, mtimeMs, sourceHash: hashSource(source) };
}
