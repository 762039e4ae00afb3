import { escapeText } from '../html-escape.js';
import { dataBlock } from './rows.js';

/** An element that holds one text, or nothing for the empty text. */
export function textElement(tag: string, className: string, text: string | undefined): string {
  if (!text) return '';
  return `<${tag}${className && ` class="${className}"`}>${escapeText(text)}</${tag}>`;
}

/** Code between backticks and strong text between double asterisks; everything else is plain. */
export function renderInlineText(text: string): string {
  // Asterisks in code are its own, as in `src/**`.
  const codeOf = (_: string, code: string) => `<code>${code.replaceAll('*', '&#42;')}</code>`;
  return escapeText(text)
    .replace(/`([^`]+)`/g, codeOf)
    .replace(/\*\*([^*]+)\*\*/g, '<strong>$1</strong>');
}

const TEXT_FORMATS: readonly string[] = ['md', 'markdown', 'text', 'txt'];
const LIST_MARKER = /^[-*]\s+/;

/** Free text of a component body as paragraphs and lists. */
export function renderRichBlock(body: string): string {
  const block = dataBlock(body);
  const text = block && TEXT_FORMATS.includes(block.format) ? block.data : body;

  const groups: { readonly list: boolean; readonly lines: string[] }[] = [];
  let afterBlank = true;
  for (const line of text.split('\n').map((source) => source.trim())) {
    const list = LIST_MARKER.test(line);
    const group = groups.at(-1);
    if (line !== '') {
      if (group && !afterBlank && group.list === list) group.lines.push(line);
      else groups.push({ list, lines: [line] });
    }
    afterBlank = line === '';
  }

  return groups
    .map(({ list, lines }) => {
      if (!list) return `<p>${renderInlineText(lines.join(' '))}</p>`;
      const items = lines.map(
        (line) => `<li>${renderInlineText(line.replace(LIST_MARKER, ''))}</li>`,
      );
      return `<ul>${items.join('')}</ul>`;
    })
    .join('');
}
