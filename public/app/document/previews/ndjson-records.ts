import { createElement } from '../../../create-element.js';
import { type NdjsonRecord, parseNdjsonRecords } from '../../../ndjson.js';
import { t } from '../../core/start-values.js';
import { state } from '../../core/state.js';
import { jsonTreeNode } from './json-tree.js';
import { makeLater } from './late-content.js';
import { readonlyMessage } from './messages.js';
import { openablePart } from './openable-part.js';

const NDJSON_RECORD_BATCH_SIZE = 100;

function recordElement(record: NdjsonRecord, number: number): HTMLElement {
  const place = String(record.line);
  const invalid = createElement('span', 'ndjson-record-invalid', {}, [t('ndjson.invalid')]);
  const summary = createElement('summary', 'ndjson-record-summary', {}, [
    createElement('span', 'ndjson-record-identity', {}, [t('ndjson.record', { record: number })]),
    createElement('span', 'ndjson-record-line', {}, [t('ndjson.line', { line: record.line })]),
    ...(record.valid ? [] : [invalid]),
  ]);
  const content = createElement('div', 'ndjson-record-body');
  const make = () =>
    content.append(
      record.valid
        ? jsonTreeNode(record.value, `${place}\0`)
        : createElement('pre', 'ndjson-invalid-source', {}, [record.raw]),
    );
  const isOpen = number === 1;
  return openablePart({ className: 'ndjson-record', place, summary, content, isOpen, make });
}

export function ndjsonPreviewElement(text: string): HTMLElement {
  const { records, invalidCount: invalid } = parseNdjsonRecords(text);
  if (records.length === 0) return readonlyMessage(t('ndjson.emptyTitle'), t('ndjson.emptyDetail'));

  const shownCount = createElement('span', 'ndjson-shown-count');
  const list = createElement('div', 'ndjson-record-list');
  const showMore = createElement('button', 'ndjson-show-more button', { type: 'button' });
  const footer = createElement('footer', 'ndjson-footer', {}, [showMore]);
  const addBatch = (size = NDJSON_RECORD_BATCH_SIZE) => {
    const from = list.childElementCount;
    const batch = records.slice(from, from + size);
    list.append(...batch.map((record, index) => recordElement(record, from + index + 1)));
    const shown = list.childElementCount;
    state.shownRecords = shown;
    const remaining = records.length - shown;
    shownCount.textContent = t('ndjson.showing', { shown, records: records.length });
    footer.hidden = remaining === 0;
    showMore.textContent = t('ndjson.showMore', {
      count: Math.min(NDJSON_RECORD_BATCH_SIZE, remaining),
    });
  };
  showMore.addEventListener('click', () => {
    const { length: from } = list.children;
    addBatch();
    // The button goes with the last records, and the keyboard goes on in these.
    if (footer.hidden)
      list.children[from]?.querySelector('summary')?.focus({ preventScroll: true });
  });
  addBatch(Math.max(NDJSON_RECORD_BATCH_SIZE, state.shownRecords));
  makeLater(list, () => addBatch(records.length));

  const overview = createElement('header', 'ndjson-overview', {}, [
    createElement('span', '', {}, [
      t('ndjson.recordsSummary', { records: records.length, invalid }),
    ]),
    shownCount,
  ]);
  return createElement('section', 'file-preview-ndjson', {}, [overview, list, footer]);
}
