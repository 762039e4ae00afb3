import { createElement } from '../../../../public/create-element.js';
import { trimmedText } from '../../../../public/json-value.js';
import { normalizeExternalUrl } from '../external-url.js';
import { elements } from './elements.js';
import { recordsOf } from './records.js';
import { text } from './text.js';

/** An article that begins this far below the edge is still the one that is read. */
const READING_LINE_PX = 88;
const END_TOLERANCE_PX = 2;

function articleAnchor(id: unknown, index: number): string {
  const name = trimmedText(id)
    .toLowerCase()
    .replace(/[^a-z0-9_-]+/g, '-')
    .replace(/^-+|-+$/g, '');
  return `help-${name || index + 1}`;
}

function fileTypesTable(rows: readonly unknown[]): HTMLElement {
  const headings = [text('fileType'), text('contentMode'), text('openBehavior')].map((heading) =>
    createElement('th', '', { scope: 'col' }, [heading]),
  );
  const lines = recordsOf(rows).map(({ files, visibility, behavior }) =>
    createElement(
      'tr',
      '',
      {},
      [files, visibility, behavior].map((cell) => createElement('td', '', {}, [trimmedText(cell)])),
    ),
  );
  const table = createElement('table', '', {}, [
    createElement('thead', '', {}, [createElement('tr', '', {}, headings)]),
    createElement('tbody', '', {}, lines),
  ]);
  return createElement('div', 'file-types', { tabindex: 0 }, [table]);
}

function linkParagraph({ url, label }: Readonly<Record<string, unknown>>): readonly HTMLElement[] {
  const href = normalizeExternalUrl(url);
  if (!href) return [];
  const link = createElement('a', '', { href }, [trimmedText(label) || href]);
  return [createElement('p', '', {}, [link])];
}

function articleTitle({ title }: Readonly<Record<string, unknown>>): string {
  return trimmedText(title) || text('helpFallback');
}

function articleElement(article: Readonly<Record<string, unknown>>, index: number): HTMLElement {
  const { id, body, fileTypes, links } = article;
  const paragraphs = (Array.isArray(body) ? body : []).map((paragraph) =>
    createElement('p', '', {}, [trimmedText(paragraph)]),
  );
  const anchor = articleAnchor(id, index);
  return createElement('section', 'settings-group help-article', { id: anchor }, [
    createElement('h2', '', {}, [articleTitle(article)]),
    createElement('div', 'help-text', {}, [
      ...paragraphs,
      ...recordsOf(links).flatMap(linkParagraph),
    ]),
    ...(Array.isArray(fileTypes) ? [fileTypesTable(fileTypes)] : []),
  ]);
}

export function showHelp(sections: unknown): void {
  const articles = recordsOf(sections);
  elements.helpNav.replaceChildren(
    ...articles.map((article, index) =>
      createElement(
        'button',
        '',
        { type: 'button', 'data-anchor': articleAnchor(article['id'], index) },
        [articleTitle(article)],
      ),
    ),
  );
  elements.helpArticles.replaceChildren(
    ...(articles.length > 0
      ? articles.map(articleElement)
      : [createElement('p', 'settings-group settings-empty', {}, [text('noHelp')])]),
  );
  requestAnimationFrame(showCurrentArticle);
}

function markArticle(current: Element | undefined): void {
  for (const entry of elements.helpNav.children) {
    if (entry === current) entry.setAttribute('aria-current', 'location');
    else entry.removeAttribute('aria-current');
  }
}

/** Marks the article that is being read. */
export function showCurrentArticle(): void {
  if (elements.helpNav.hidden) return;
  const { content, helpNav, helpArticles } = elements;
  const entries = [...helpNav.children];
  const isAtEnd =
    content.scrollTop + content.clientHeight >= content.scrollHeight - END_TOLERANCE_PX;
  const readingLine = content.getBoundingClientRect().top + READING_LINE_PX;
  const reached = [...helpArticles.children].findLastIndex(
    (article) => article.getBoundingClientRect().top <= readingLine,
  );
  markArticle(isAtEnd ? entries.at(-1) : entries[Math.max(reached, 0)]);
}

export function goToArticle(entry: HTMLElement): void {
  markArticle(entry);
  document
    .getElementById(entry.dataset['anchor'] ?? '')
    ?.scrollIntoView({ behavior: 'smooth', block: 'start' });
}
