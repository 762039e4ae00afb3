import { MAX_ITEMS, restNote } from './bounds.js';
import { renderInlineText, renderRichBlock, textElement } from './markup.js';
import type { MdxTranslator } from './messages.js';
import { dataBlock, extractRows, presentText, type Row } from './rows.js';
import { normalizeDecisionStatus } from './status-words.js';
import type { MdxLiteAttributes } from './syntax.js';

interface DecisionItem {
  readonly label: string;
  readonly value: string;
}

/**
 * Sentences, of which rows would show a part: "We compared price, value, and service" has a cell that
 * reads "value", and a pipe table between two paragraphs is all that counts as rows.
 */
function isProse(body: string): boolean {
  const lines = body.split('\n').flatMap((line) => line.trim() || []);
  const firstLine = lines[0] ?? '';
  if (/^(?:```|[[{])/.test(firstLine)) return false;
  if (lines.some((line) => line.startsWith('|')))
    return !lines.every((line) => line.startsWith('|'));
  return firstLine.split(',').some((cell) => /\S\s+\S+\s+\S/.test(cell));
}

/** Plain text may look like broken data (an inch mark, a link in front); only declared data fails. */
function decisionRows(body: string): Row[] {
  if (isProse(body)) return [];
  try {
    return extractRows(body);
  } catch (error) {
    if (/^(csv|tsv|json)$/.test(dataBlock(body)?.format ?? '')) throw error;
    return [];
  }
}

function decisionItemOf(row: Row): DecisionItem {
  return {
    label: presentText(row, 'label', 'key', 'name', 'item'),
    value: presentText(row, 'value', 'text', 'body', 'description', 'summary'),
  };
}

function renderDecisionItem({ label, value }: DecisionItem): string {
  const description = value && `<dd>${renderInlineText(value)}</dd>`;
  return `<div>${textElement('dt', '', label)}${description}</div>`;
}

export function renderDecisionBox(
  body: string,
  attributes: MdxLiteAttributes,
  translate: MdxTranslator,
): string {
  const rows = decisionRows(body);
  const items = rows
    .slice(0, MAX_ITEMS)
    .map(decisionItemOf)
    .filter(({ label, value }) => label !== '' || value !== '');
  const status = normalizeDecisionStatus(attributes.status || attributes.decisionStatus || '');
  const badges = [status, attributes.owner, attributes.source]
    .map((badge) => textElement('span', 'mdx-decision-badge', badge))
    .join('');
  return (
    `<section class="mdx-component mdx-decision-box is-${status || 'default'}" data-mdx-component="DecisionBox">` +
    '<div class="mdx-decision-header">' +
    textElement('span', 'mdx-component-kicker', translate('decision.kicker')) +
    textElement('h3', 'mdx-component-title', attributes.title) +
    (badges && `<div class="mdx-decision-badges">${badges}</div>`) +
    '</div>' +
    (items.length > 0
      ? `<dl class="mdx-decision-list">${items.map(renderDecisionItem).join('')}</dl>`
      : `<div class="mdx-decision-body">${renderRichBlock(body)}</div>`) +
    restNote(rows.length > MAX_ITEMS, translate) +
    '</section>'
  );
}
