import { createElement } from './create-element.js';
import { readFileAddress } from './file-address.js';
import { createTranslator, type LanguageTag, messageCatalog, type Translator } from './i18n.js';
import { IMAGE_FAILURE_TEXTS } from './image-failure-texts.js';

const IMAGE_FAILURE_MESSAGES = messageCatalog(IMAGE_FAILURE_TEXTS);

type ImageTranslator = Translator<keyof typeof IMAGE_FAILURE_TEXTS>;

const FRAME_SELECTOR = '.tessen-image-frame, .file-preview-image';
const NOTE_SELECTOR = '.tessen-image-error';
const WEB_ADDRESS = /^(?:https?:)?\/\//i;

interface ImageLoadStateOptions {
  readonly locale?: LanguageTag;
}

export function enhanceImageLoadStates(root: ParentNode, options?: ImageLoadStateOptions): void {
  for (const image of root.querySelectorAll('img')) attachImageLoadState(image, options);
}

/** Names the image and the likely reason in its frame for as long as it cannot be loaded. */
export function attachImageLoadState(
  image: HTMLImageElement | null,
  { locale = 'zh-CN' }: ImageLoadStateOptions = {},
): void {
  if (!image || image.dataset['corvaneLoadStateAttached'] === 'true') return;
  image.dataset['corvaneLoadStateAttached'] = 'true';

  const onLoad = () => clearFailure(image);
  const onError = () => showFailure(image, locale);
  image.addEventListener('load', onLoad);
  image.addEventListener('error', onError);
  if (image.complete) queueMicrotask(image.naturalWidth > 0 ? onLoad : onError);
}

function frameOf(image: HTMLImageElement): Element | null {
  return image.closest(FRAME_SELECTOR) ?? image.parentElement;
}

function clearFailure(image: HTMLImageElement): void {
  image.removeAttribute('aria-invalid');
  const frame = frameOf(image);
  frame?.classList.remove('is-load-error');
  frame?.querySelector(NOTE_SELECTOR)?.remove();
}

function showFailure(image: HTMLImageElement, locale: LanguageTag): void {
  const frame = frameOf(image);
  if (!frame || frame.querySelector(NOTE_SELECTOR)) return;
  const failure = { src: image.getAttribute('src') || image.currentSrc, alt: image.alt };
  const message = imageLoadFailureMessage(failure, locale);
  image.setAttribute('aria-invalid', 'true');
  frame.classList.add('is-load-error');
  frame.append(createElement('span', 'tessen-image-error', { role: 'note' }, [message]));
}

export function imageLoadFailureMessage(
  { src = '', alt = '' }: { readonly src?: string; readonly alt?: string },
  locale: LanguageTag = 'zh-CN',
): string {
  const translate = createTranslator(IMAGE_FAILURE_MESSAGES, locale);
  const source = src.trim();
  const reason = WEB_ADDRESS.test(source) ? 'image.remoteFailure' : 'image.localFailure';
  return translate('image.failure', {
    label: imageLabel(source, alt.trim(), translate),
    reason: translate(reason),
  });
}

function imageLabel(source: string, alt: string, translate: ImageTranslator): string {
  const base = 'http://page.invalid';
  const repositoryFile = readFileAddress(source, base);
  if (repositoryFile?.pathname === '/raw' && repositoryFile.file) return repositoryFile.file;
  const address = URL.canParse(source, base) ? new URL(source, base) : null;
  if (address && WEB_ADDRESS.test(source)) return address.href;
  if (address?.protocol === 'data:') return alt || translate('image.inline');
  return source || alt || translate('image.unknown');
}
