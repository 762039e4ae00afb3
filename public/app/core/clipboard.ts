import { escapeText } from '../../../src/content/html-escape.js';
import { t } from './start-values.js';
import { showCopyToast } from './toast.js';

/** The way around browsers that refuse the clipboard to scripts. */
function copyWithTextareaData(value: string, html = ''): boolean {
  const textarea = document.createElement('textarea');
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

/** Copies an address that becomes a link with a text wherever rich text is pasted. */
export async function writeRichLinkClipboard(value: string, label = ''): Promise<void> {
  const html = `<a href="${escapeText(value)}">${escapeText(label.trim() || value)}</a>`;
  if (typeof ClipboardItem === 'function') {
    const item = new ClipboardItem({
      'text/plain': new Blob([value], { type: 'text/plain' }),
      'text/html': new Blob([html], { type: 'text/html' }),
    });
    if (await succeeds(navigator.clipboard?.write([item]))) return;
  }
  if (!copyWithTextareaData(value, html)) await writeClipboard(value);
}
