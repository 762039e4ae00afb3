import { writeClipboard } from '../core/clipboard.js';
import { tableToCsv } from './table-csv.js';

function filterRows(table: HTMLTableElement, search: string): void {
  const needle = search.trim().toLowerCase();
  for (const row of table.querySelectorAll<HTMLTableRowElement>('tbody tr')) {
    row.hidden = needle !== '' && !(row.textContent ?? '').toLowerCase().includes(needle);
  }
}

/** Wires the tools of table cards that asked for them; each card once. */
export function enhanceTables(root: ParentNode): void {
  for (const card of root.querySelectorAll<HTMLElement>('[data-enhanced-table]')) {
    const table = card.querySelector('table');
    if (!table || card.dataset['tableEnhanced'] === 'true') continue;
    card.dataset['tableEnhanced'] = 'true';
    const search = card.querySelector<HTMLInputElement>('[data-table-search]');
    search?.addEventListener('input', () => filterRows(table, search.value));
    const freeze = card.querySelector<HTMLInputElement>('[data-table-freeze]');
    freeze?.addEventListener('change', () => {
      card.classList.toggle('is-first-column-frozen', freeze.checked);
    });
    card.querySelector('[data-table-copy]')?.addEventListener('click', () => {
      writeClipboard(tableToCsv(table)).catch(() => undefined);
    });
  }
}
