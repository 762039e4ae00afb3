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

/** An item of a list, or more than two words. */
const SENTENCE = /^(?:[-*+]|\d+[.)])\s|\S\s+\S+\s+\S/;

/**
 * Whether a text begins like rows. "We compared price, value, and service" also has a cell that reads
 * "value", but no column is named by a sentence, and a line that reads "Summary" is a title.
 */
function beginsWithNames(text: string): boolean {
  const lines = text.split('\n').flatMap((line) => line.trim() || []);
  if (lines.some((line) => line.startsWith('|')))
    return lines.every((line) => line.startsWith('|'));
  const names = lines[0]?.split(',') ?? [];
  return names.length === 1
    ? /^[a-z]+$/.test(names.join())
    : !names.some((name) => SENTENCE.test(name));
}

/** Plain text may look like broken data (an inch mark, a link in front); only declared data fails. */
function decisionRows(body: string): Row[] {
  const block = dataBlock(body);
  if (/^(csv|tsv|json)$/.test(block?.format ?? '')) return extractRows(body);
  const text = (block?.data ?? body).trim();
  if (!/^[[{]/.test(text) && !beginsWithNames(text)) return [];
  try {
    return extractRows(body);
  } catch {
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
