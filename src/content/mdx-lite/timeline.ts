import { MAX_ITEMS, restNote } from './bounds.js';
import { textElement } from './markup.js';
import type { MdxTranslator } from './messages.js';
import { extractRows, presentText, type Row } from './rows.js';
import { normalizeStatus } from './status-words.js';
import type { MdxLiteAttributes } from './syntax.js';

function renderTimelineItem(row: Row): string {
  return (
    `<li class="mdx-timeline-item is-${normalizeStatus(presentText(row, 'status'))}">` +
    '<div class="mdx-timeline-marker" aria-hidden="true"></div>' +
    '<div class="mdx-timeline-content">' +
    textElement('time', '', presentText(row, 'date', 'time', 'month')) +
    textElement('strong', '', presentText(row, 'title', 'name', 'event')) +
    textElement('p', '', presentText(row, 'body', 'description', 'summary', 'note')) +
    textElement('span', 'mdx-timeline-meta', presentText(row, 'owner', 'assignee')) +
    '</div></li>'
  );
}

export function renderTimeline(
  body: string,
  attributes: MdxLiteAttributes,
  translate: MdxTranslator,
): string {
  const rows = extractRows(body);
  if (rows.length === 0) throw new Error('Timeline requires CSV or JSON rows.');
  return (
    '<section class="mdx-component mdx-timeline" data-mdx-component="Timeline">' +
    textElement('h3', 'mdx-component-title', attributes.title) +
    `<ol class="mdx-timeline-list">${rows.slice(0, MAX_ITEMS).map(renderTimelineItem).join('')}</ol>` +
    `${restNote(rows.length > MAX_ITEMS, translate)}</section>`
  );
}
