import { writeClipboard } from '../core/clipboard.js';
import { tableToCsv } from './table-csv.js';

/** Shows a table as its tools say. */
function followTools(card: HTMLElement): void {
  const search = card.querySelector<HTMLInputElement>('[data-table-search]');
  const needle = search?.value.trim().toLowerCase() ?? '';
  for (const row of card.querySelectorAll<HTMLTableRowElement>('tbody tr')) {
    row.hidden = needle !== '' && !(row.textContent ?? '').toLowerCase().includes(needle);
  }
  const freeze = card.querySelector<HTMLInputElement>('[data-table-freeze]');
  card.classList.toggle('is-first-column-frozen', freeze?.checked === true);
}

/** Wires the tools of table cards that asked for them; each card once, which may get other rows. */
export function enhanceTables(root: ParentNode): void {
  for (const card of root.querySelectorAll<HTMLElement>('[data-enhanced-table]')) {
    if (card.dataset['tableEnhanced'] === 'true') {
      followTools(card);
      continue;
    }
    card.dataset['tableEnhanced'] = 'true';
    card.addEventListener('input', () => followTools(card));
    card.querySelector('[data-table-copy]')?.addEventListener('click', () => {
      const table = card.querySelector('table');
      if (table) writeClipboard(tableToCsv(table)).catch(() => undefined);
    });
  }
}
