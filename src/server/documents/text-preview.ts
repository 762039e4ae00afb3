import type { Stats } from 'node:fs';
import { readFile } from 'node:fs/promises';
import type { Locale } from '../../../public/i18n.js';
import { indentJson } from '../../content/indent-json.js';
import type { TextPreview } from '../../types/documents.js';
import type { OpenablePath } from '../repository/paths.js';
import { localizedServerMessage } from '../server-messages.js';

const TEXT_PREVIEW_MAX_BYTES = 2 * 1024 * 1024;

/** The text of a file that is shown but not edited here. */
export async function textPreviewPayload(
  { absolutePath, kind }: Pick<OpenablePath, 'absolutePath' | 'kind'>,
  { size }: Pick<Stats, 'size'>,
  { locale = 'en' }: { readonly locale?: Locale } = {},
): Promise<TextPreview> {
  const textLimitBytes = TEXT_PREVIEW_MAX_BYTES;
  if (size > textLimitBytes) return { text: '', textTruncated: true, textLimitBytes };
  const text = await readFile(absolutePath, 'utf8');
  const preview = { text, textTruncated: false, textLimitBytes };
  if (kind !== 'json') return preview;
  // Windows programs begin a file with a byte-order mark.
  const indented = indentJson(text.replace(/^\uFEFF/, ''));
  return indented === null
    ? { ...preview, parseError: localizedServerMessage(locale, 'jsonParseError') }
    : { ...preview, text: indented };
}
