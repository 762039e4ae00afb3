// Gets the shown file ready for paper, which cannot scroll.
import { elements } from '../core/elements.js';
import { finishDocument } from './gradual-layout.js';
import { fillShownLists } from './previews/late-content.js';

/** Addresses and the like: letters with which they fit could not be read. */
const LONG_WORD = /\S{30}/;
/** Amounts and dates, which browsers break at their signs and blanks. */
const NUMBER = /^\s*(?:\S*\d\S*|[^\p{L}]{1,20})\s*$/u;

const { documentContent } = elements;

/** Says how wide each table is whose words are whole, by the height of its letters: they become smaller. */
function measureTables(): void {
  const tables = [...documentContent.querySelectorAll<HTMLTableElement>('.table-scroll > table')];
  for (const cell of documentContent.querySelectorAll('.table-scroll > table :is(th, td)')) {
    const text = cell.textContent ?? '';
    if (LONG_WORD.test(text)) cell.classList.add('has-long-word');
    else if (NUMBER.test(text)) cell.classList.add('is-number');
  }
  // The tables themselves would lose the place to which the reader has scrolled them.
  const copies = tables.map((table) => {
    const copy = document.importNode(table, true);
    copy.classList.remove('is-large');
    copy.classList.add('is-measured');
    return copy;
  });
  for (const [index, copy] of copies.entries()) tables[index]?.after(copy);
  const widths = copies.map(
    (copy) => copy.offsetWidth / Number.parseFloat(getComputedStyle(copy).fontSize),
  );
  for (const copy of copies) copy.remove();
  for (const [index, width] of widths.entries()) {
    tables[index]?.style.setProperty('--width-on-paper', width.toFixed(1));
  }
}

export function prepareForPaper(): void {
  finishDocument();
  fillShownLists(documentContent);
  measureTables();
}
