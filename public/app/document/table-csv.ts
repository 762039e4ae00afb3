/** A rendered table as CSV: every row, every field in quotes. */
export function tableToCsv(table: HTMLTableElement): string {
  return [...table.rows]
    .map((row) =>
      [...row.cells]
        .map((cell) => `"${(cell.textContent ?? '').replaceAll('"', '""').trim()}"`)
        .join(','),
    )
    .join('\n');
}
