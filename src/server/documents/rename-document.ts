import type { IncomingMessage } from 'node:http';
import type { Locale } from '../../../public/i18n.js';
import { HttpStatusError } from '../../http-status-error.js';
import type { DocumentPayload } from '../../types/documents.js';
import type { RepositoryInfo } from '../../types/repository.js';
import { moveExclusively } from '../file-changes.js';
import { checkNewName } from '../file-operations/new-names.js';
import { readJsonFields } from '../http/json-request.js';
import { entryStatus } from '../repository/entry-types.js';
import { resolvePreviewPath } from '../repository/paths.js';
import type { BeforeWrite } from '../request-repository.js';
import { localizedServerMessage } from '../server-messages.js';
import { queueWrite } from '../write-queue.js';
import { documentPayload } from './document-payloads.js';
import { forgetSavedWords } from './saved-words.js';

interface RenameDocumentOptions {
  readonly beforeWrite: BeforeWrite;
  readonly locale?: Locale;
}

/** Makes a Markdown document an MDX document, which may hold components. */
export async function renameDocumentPayload(
  repo: RepositoryInfo,
  file: string,
  request: IncomingMessage,
  { beforeWrite, locale = 'en' }: RenameDocumentOptions,
): Promise<DocumentPayload> {
  const { absolutePath, relativePath } = await resolvePreviewPath(repo.root, file);
  const { extension } = await readJsonFields(request);
  if (extension !== '.mdx') throw new HttpStatusError(400, 'Only .mdx rename is supported.');
  if (!/\.md$/i.test(relativePath)) {
    throw new HttpStatusError(400, 'Only .md files can be renamed to .mdx.');
  }
  const target = asMdx(absolutePath);
  const conflict = () => {
    const values = { path: asMdx(relativePath) };
    const message = localizedServerMessage(locale, 'documentRenameConflict', values);
    return new HttpStatusError(409, message);
  };
  if (entryStatus(target)) throw conflict();

  const keepPrivate = await checkNewName({
    root: repo.root,
    path: asMdx(relativePath),
    source: relativePath,
    locale,
  });

  const onBranch = await beforeWrite();
  await keepPrivate();
  const isMoved = await queueWrite([absolutePath, target], () =>
    moveExclusively(absolutePath, target),
  );
  if (!isMoved) throw conflict();
  forgetSavedWords(repo.root, target);
  return documentPayload(onBranch, asMdx(relativePath), { locale });
}

function asMdx(markdownPath: string): string {
  return markdownPath.replace(/\.md$/i, '.mdx');
}
