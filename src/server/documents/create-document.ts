import type { Locale } from '../../../public/i18n.js';
import { HttpStatusError } from '../../http-status-error.js';
import type { DocumentPayload } from '../../types/documents.js';
import type { RepositoryInfo } from '../../types/repository.js';
import { createFile } from '../file-changes.js';
import type { NewDocumentPath } from '../repository/new-document-path.js';
import { localizedServerMessage } from '../server-messages.js';
import { queueWrite } from '../write-queue.js';
import { documentPayload } from './document-payloads.js';
import { forgetSavedWords } from './saved-words.js';

export function documentConflict(locale: Locale): HttpStatusError {
  return new HttpStatusError(409, localizedServerMessage(locale, 'documentConflict'));
}

/** Writes a new document that holds its name as a heading. */
export async function createDocumentPayload(
  repo: RepositoryInfo,
  { absolutePath, relativePath, title }: NewDocumentPath,
  { locale = 'en' }: { readonly locale?: Locale } = {},
): Promise<DocumentPayload> {
  const isNew = await queueWrite(absolutePath, () => createFile(absolutePath, `# ${title}\n\n`));
  if (!isNew) throw documentConflict(locale);
  forgetSavedWords(repo.root, absolutePath);
  return documentPayload(repo, relativePath, { locale });
}
