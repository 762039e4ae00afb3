import { githubFileUrl } from '../../../public/file-actions.js';
import type { Locale } from '../../../public/i18n.js';
import { sourceLinesFromMarkdown } from '../../../public/line-selection.js';
import { extractTitle } from '../../content/markdown/document-title.js';
import { renderMarkdown } from '../../content/markdown/renderer.js';
import type { DocumentPayload } from '../../types/documents.js';
import type { RepositoryInfo } from '../../types/repository.js';
import type { GitRunner } from '../git/git-command.js';
import { frontmatterDocumentProfile } from '../repository/frontmatter-profile.js';
import { localizedServerMessage } from '../server-messages.js';
import { documentChangeBaselinePayload } from './change-baseline.js';
import {
  type DocumentStatusOptions,
  type OpenedDocument,
  openDocument,
} from './document-status.js';
import { textPreviewPayload } from './text-preview.js';

/** Rendering takes some hundred times the memory of the text, and the server waits for it. */
const MAX_PREVIEW_LENGTH = 4_000_000;

/** A picture within the text, as word processors export it; it costs a tenth of its length. */
const EMBEDDED_PICTURE = /;base64,[\w+/=]+/g;

const isTooLong = (text: string): boolean =>
  text.length > MAX_PREVIEW_LENGTH &&
  (text.length > 10 * MAX_PREVIEW_LENGTH ||
    text.replace(EMBEDDED_PICTURE, '').length > MAX_PREVIEW_LENGTH);

interface DocumentPayloadOptions extends DocumentStatusOptions {
  /** Add what only an editor needs. */
  readonly includeSource?: boolean;
  readonly locale?: Locale;
  /** Blocks only say their lines. */
  readonly withoutLineButtons?: boolean;
  /** Without one the document has no text at HEAD to be compared with. */
  readonly gitRunner?: GitRunner;
}

/** A file with all that the page needs to show it. */
export async function documentPayload(
  repo: RepositoryInfo,
  file: string,
  options: DocumentPayloadOptions = {},
): Promise<DocumentPayload> {
  const opened = await openDocument(repo, file, options);
  const { relativePath, kind, extension, fileStat } = opened.document;
  const common = {
    ...opened.status,
    detached: repo.detached,
    worktreeId: repo.worktreeId,
    extension,
    title: relativePath.split('/').at(-1) ?? '',
    size: fileStat.size,
    githubUrl: githubFileUrl(repo.githubBlobRoot, relativePath) || null,
    sourceLines: [],
    frontmatterProfile: { enabled: false, fields: [] },
  };
  switch (kind) {
    case 'markdown':
      return { ...common, kind, ...(await markdownFields(repo, opened, options)) };
    case 'csv':
    case 'json':
    case 'ndjson':
    case 'yaml':
    case 'text':
    case 'code':
      return { ...common, kind, ...(await textPreviewPayload(opened.document, fileStat, options)) };
    case 'image':
    case 'pdf':
    case 'html':
    case 'unsupported':
    case 'symlink':
    case 'submodule':
      return { ...common, kind };
  }
}

async function markdownFields(
  repo: RepositoryInfo,
  { document: { absolutePath, relativePath }, source, status, takenBack }: OpenedDocument,
  {
    includeSource = true,
    locale = 'en',
    withoutLineButtons = false,
    gitRunner,
  }: DocumentPayloadOptions,
) {
  const isForEditor = includeSource && status.editable;
  // Git works while the document is rendered.
  const baseline = isForEditor && documentChangeBaselinePayload(repo, relativePath, gitRunner);
  const rendered = (text: string) => ({
    html: isTooLong(text)
      ? `<p>${localizedServerMessage(locale, 'documentTooLong')}</p>`
      : renderMarkdown(text, {
          currentFile: relativePath,
          currentRepo: repo.id,
          locale,
          withoutLineButtons,
        }),
    sourceLines: sourceLinesFromMarkdown(text),
  });
  return {
    ...rendered(source),
    title: extractTitle(source, relativePath),
    frontmatterProfile: await frontmatterDocumentProfile(repo.root, relativePath, source),
    ...(baseline && {
      source,
      repoRoot: repo.root,
      absolutePath,
      ...(await baseline),
      ...(takenBack && { takenBack: { ...takenBack, ...rendered(takenBack.source) } }),
    }),
  };
}
