import type { LinkTargetPayload, LinkTitlePayload } from '../../../../src/types/documents.js';
import {
  isWebAddress,
  markdownLink,
  type WrittenLink,
  writtenLink,
} from '../../../markdown-link.js';
import { showAppDialog } from '../../core/dialog.js';
import { type ApiAnswer, apiUrl, noAnswer, refusal, requestJson } from '../../core/requests.js';
import { t } from '../../core/start-values.js';
import { state } from '../../core/state.js';
import { showToastWhile } from '../../core/toast.js';

interface LinkFields {
  readonly title: string;
  readonly message: string;
  readonly titleValue?: string;
  readonly laterTitle?: Promise<string> | undefined;
  readonly linkValue?: string;
  readonly linkPlaceholder: string;
  readonly confirmText?: string;
}

/** Asks for the two parts of a link until they make one; null when the user gives it up. */
export async function askForLink(
  {
    title,
    message,
    titleValue = '',
    laterTitle,
    linkValue = '',
    linkPlaceholder,
    confirmText = t('link.save'),
  }: LinkFields,
  linkOf: (title: string, address: string) => Promise<ApiAnswer<WrittenLink>>,
): Promise<WrittenLink | null> {
  let link: WrittenLink | null = null;
  const { confirmed } = await showAppDialog({
    title,
    message,
    fields: [
      {
        id: 'title',
        label: t('link.fieldTitle'),
        value: titleValue,
        laterValue: laterTitle,
        placeholder: t('link.defaultTitlePlaceholder'),
      },
      {
        id: 'link',
        label: t('link.fieldLink'),
        value: linkValue,
        placeholder: linkPlaceholder,
      },
    ],
    confirmText,
    async refusalOf(values) {
      const answer = await linkOf(values['title']?.trim() ?? '', values['link']?.trim() ?? '');
      if (!answer.ok) return answer.error;
      link = answer.data;
      return '';
    },
  });
  return confirmed ? link : null;
}

/** The link to a document of the repository. The server finds it, and knows its title. */
export async function linkToDocument(target: string, title = ''): Promise<ApiAnswer<WrittenLink>> {
  if (target.trim() === '') return refusal(t('link.empty'));
  const file = state.currentDocument?.path;
  const error = t('error.readTargetDocument');
  const answer = await requestJson<LinkTargetPayload>(
    apiUrl('/api/link-target', { file, target: target.trim(), locale: state.locale }),
    {},
    error,
  ).catch(noAnswer(error));
  if (!answer.ok) return answer;
  const { title: documentTitle, path, href } = answer.data;
  return { ok: true, data: writtenLink(title.trim() || documentTitle || path, href) };
}

export async function externalLink(
  title: string,
  address: string,
): Promise<ApiAnswer<WrittenLink>> {
  if (!isWebAddress(address)) return refusal(t('link.invalidUrl'));
  return { ok: true, data: writtenLink(title || address, address) };
}

/** The title that the page behind an address has; a link works without it. */
async function externalLinkTitle(url: string): Promise<string> {
  const answer = await requestJson<LinkTitlePayload>(apiUrl('/api/link-title', { url }), {
    cache: 'no-store',
  }).catch(noAnswer(''));
  return answer.ok ? answer.data.title.trim() : '';
}

/**
 * Asks for the two parts of a link to the web; answers nothing when the user gives it up. It asks at
 * once, or it would take the keys of who writes on.
 */
export async function askForExternalLink(url: string, selectedText = ''): Promise<string> {
  const address = url.trim();
  // A field has one line, and would join the words around a line break.
  const titleValue = selectedText.trim().replace(/\s*\n[\s>]*/g, ' ');
  const laterTitle =
    titleValue === '' && isWebAddress(address)
      ? showToastWhile(t('link.readingTitle'), externalLinkTitle(address))
      : undefined;
  const fields = {
    title: t('link.externalTitle'),
    message: t('link.externalHelp'),
    titleValue,
    laterTitle,
    linkValue: address || 'https://',
    linkPlaceholder: 'https://example.com',
    confirmText: t('link.insert'),
  };
  const link = await askForLink(fields, externalLink);
  return link ? markdownLink(link) : '';
}
