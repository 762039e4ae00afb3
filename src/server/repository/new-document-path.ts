import { realpath, stat } from 'node:fs/promises';
import path from 'node:path';
import { MARKDOWN_ENDING } from '../../../public/file-address.js';
import { createTranslator, messageCatalog } from '../../../public/i18n.js';
import { pathText } from '../../../public/json-value.js';
import { HttpStatusError } from '../../http-status-error.js';
import { fillServerMessage, type ServerMessageValues } from '../server-messages.js';
import { isGitOwned, isInsideFolder, type RootedPath, rootedPath, toPosixPath } from './paths.js';
import { holdsUnsupportedCharacter, isDeviceName } from './portable-names.js';

export const NEW_DOCUMENT_MESSAGES = messageCatalog({
  location: ['The document location must be an existing directory.', '创建位置必须是已有目录。'],
  format: ['Document format must be Markdown or MDX.', '文档格式只支持 Markdown 或 MDX。'],
  nameRequired: ['Enter a document name.', '请输入文档名称。'],
  nameInvalid: [
    'The document name contains characters that are not supported by the system.',
    '文档名称包含系统不支持的字符。',
  ],
  locationOutside: [
    'The document location must be inside the current repository.',
    '创建位置必须位于当前仓库内。',
  ],
  pathOutside: [
    'The document path must be inside the current repository: {path}',
    '路径必须位于当前仓库内：{path}',
  ],
});

type MessageKey = keyof typeof NEW_DOCUMENT_MESSAGES.en;

type NewDocumentTranslator = (key: MessageKey, values?: ServerMessageValues) => string;

export const NEW_DOCUMENT_ERROR_CODES: Readonly<Record<MessageKey, string>> = {
  location: 'new_document_directory_invalid',
  format: 'new_document_format_invalid',
  nameRequired: 'new_document_name_required',
  nameInvalid: 'new_document_name_invalid',
  locationOutside: 'new_document_path_outside_repository',
  pathOutside: 'new_document_path_outside_repository',
};

export interface NewDocumentRequest {
  readonly directory?: string | undefined;
  readonly name?: string | undefined;
  readonly format?: string | undefined;
  readonly language?: string | undefined;
  readonly locale?: string | undefined;
}

export interface NewDocumentPath extends RootedPath {
  readonly title: string;
  /** Without its dot. */
  readonly extension: 'md' | 'mdx';
}

/** Any tag that begins with "zh" is Chinese here, and a placeholder without a value is empty. */
export function createNewDocumentTranslator(locale: string): NewDocumentTranslator {
  const translate = createTranslator(NEW_DOCUMENT_MESSAGES, /^zh/i.test(locale) ? 'zh-CN' : 'en');
  return (key, values) => fillServerMessage(translate(key), values);
}

export async function resolveNewDocumentPath(
  repoRoot: string,
  {
    directory = '',
    name = '',
    format = 'md',
    language = 'en',
    locale = language,
  }: NewDocumentRequest,
): Promise<NewDocumentPath> {
  const translate = createNewDocumentTranslator(locale);
  const refusal = (key: MessageKey, values?: ServerMessageValues) =>
    new HttpStatusError(400, translate(key, values), NEW_DOCUMENT_ERROR_CODES[key]);

  const root = await realpath(repoRoot);
  const relativeDirectory = normalizeRelativeDirectory(directory);
  if (relativeDirectory === null) throw refusal('locationOutside');
  const wantedFolder = path.resolve(root, relativeDirectory);
  const isContent = (place: string) => isInsideFolder(root, place) && !isGitOwned(root, place);
  if (!isContent(wantedFolder)) throw refusal('pathOutside', { path: directory });
  const folder = await realpath(wantedFolder);
  if (!isContent(folder)) throw refusal('pathOutside', { path: directory });
  if (!(await stat(folder)).isDirectory()) throw refusal('location');

  const extension = normalizeDocumentFormat(format);
  if (extension === null) throw refusal('format');
  const title = name.trim().replace(MARKDOWN_ENDING, '').trim();
  if (title === '') throw refusal('nameRequired');
  if (holdsUnsupportedCharacter(title) || isDeviceName(title)) throw refusal('nameInvalid');

  const fileName = `${title}.${extension}`;
  const absolutePath = path.join(folder, fileName);
  if (!isInsideFolder(root, absolutePath)) throw refusal('pathOutside', { path: fileName });
  const asked = path.join(wantedFolder, fileName);
  return { ...(await rootedPath(root, asked, absolutePath)), title, extension };
}

function normalizeRelativeDirectory(directory: string): string | null {
  const text = toPosixPath(pathText(directory));
  if (text === '' || text === '.') return '';
  if (path.posix.isAbsolute(text) || path.win32.isAbsolute(text)) return null;
  const isPlain = text
    .split('/')
    .every((segment) => segment !== '' && segment !== '.' && segment !== '..');
  return isPlain ? text : null;
}

function normalizeDocumentFormat(format: string): 'md' | 'mdx' | null {
  const text = format.trim().toLowerCase().replace(/^\./, '');
  return text === 'md' || text === 'mdx' ? text : null;
}
