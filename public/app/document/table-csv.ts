/** The lines of a cell stay apart. */
function textOf(cell: HTMLTableCellElement): string {
  const copy = document.createElement('div');
  copy.append(cell.cloneNode(true));
  for (const lineBreak of copy.querySelectorAll('br')) lineBreak.replaceWith('\n');
  return copy.textContent ?? '';
}

/** A rendered table as CSV: every row, every field in quotes. */
export function tableToCsv(table: HTMLTableElement): string {
  return [...table.rows]
    .map((row) =>
      [...row.cells].map((cell) => `"${textOf(cell).replaceAll('"', '""').trim()}"`).join(','),
    )
    .join('\n');
}
