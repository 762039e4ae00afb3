import { escapeText } from '../../../src/content/html-escape.js';
import { borrowFocus, returnFocus } from './kept-keys.js';
import { t } from './start-values.js';
import { showCopyToast } from './toast.js';

/** The way around browsers that refuse the clipboard to scripts. */
function copyWithTextareaData(value: string, html = ''): boolean {
  const textarea = document.createElement('textarea');
  borrowFocus(textarea);
  textarea.value = value;
  textarea.style.cssText = 'position: fixed; opacity: 0';
  const fillClipboard = (event: ClipboardEvent) => {
    event.clipboardData?.setData('text/plain', value);
    if (html) event.clipboardData?.setData('text/html', html);
    event.preventDefault();
  };
  document.body.append(textarea);
  document.addEventListener('copy', fillClipboard);
  try {
    textarea.focus({ preventScroll: true });
    textarea.select();
    return document.execCommand('copy');
  } finally {
    document.removeEventListener('copy', fillClipboard);
    textarea.remove();
    returnFocus(textarea);
  }
}

async function succeeds(write: Promise<void> | undefined): Promise<boolean> {
  if (!write) return false;
  return write.then(
    () => true,
    () => false,
  );
}

export async function writeClipboard(value: string): Promise<void> {
  if (await succeeds(navigator.clipboard?.writeText(value))) return;
  if (!copyWithTextareaData(value)) throw new Error('Clipboard write failed');
}

/** Tells whether the text is on the clipboard now. */
export async function copyAndTell(value: string, copiedMessage: string): Promise<void> {
  const isCopied = await succeeds(writeClipboard(value));
  showCopyToast(isCopied ? copiedMessage : t('toast.copyFailed'));
}

/** An address that becomes a link with a text wherever rich text is pasted. */
interface RichLink {
  readonly url: string;
  readonly label: string;
}

function richLinkHtml({ url, label }: RichLink): string {
  return `<a href="${escapeText(url)}">${escapeText(label.trim() || url)}</a>`;
}

/** Rejects for null, which ends the write and leaves the clipboard as it is. */
async function linkAsBlob(
  coming: Promise<RichLink | null>,
  type: string,
  textOf: (link: RichLink) => string,
): Promise<Blob> {
  const link = await coming;
  if (!link) throw new Error('Nothing to copy');
  return new Blob([textOf(link)], { type });
}

/**
 * Copies a link that is still to come; null when there is none after all. Browsers let a page write
 * only within a press: so the write begins at once, and gets its text later.
 */
export async function writeRichLinkClipboard(coming: Promise<RichLink | null>): Promise<void> {
  const parts = {
    'text/plain': linkAsBlob(coming, 'text/plain', ({ url }) => url),
    'text/html': linkAsBlob(coming, 'text/html', richLinkHtml),
  };
  // Nobody else hears of their failure where the write is refused at once.
  for (const part of Object.values(parts)) part.catch(() => undefined);
  const writing = succeeds(navigator.clipboard?.write([new ClipboardItem(parts)]));
  const link = await coming;
  if (!link || (await writing)) return;
  if (!copyWithTextareaData(link.url, richLinkHtml(link))) await writeClipboard(link.url);
}
