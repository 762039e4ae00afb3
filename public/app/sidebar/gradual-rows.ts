import { elements } from '../core/elements.js';

/** More than a sidebar shows. */
const ROWS_AT_ONCE = 80;
const LOWEST_ROW_PX = 28;

type Work = () => void;

/** What is left of the last drawing, in the order of the page. */
let waiting: readonly Work[] = [];
/** A folder that somebody opens shows all it holds. */
let budget = Number.POSITIVE_INFINITY;
let lastRow: Element | null = null;

const end = new IntersectionObserver(
  (entries) => {
    if (entries.some(({ isIntersecting }) => isIntersecting)) drawMore();
  },
  // Less than is drawn at first, or more rows would follow at once.
  { root: elements.fileTree, rootMargin: '90%' },
);

function endDrawing(): void {
  budget = Number.POSITIVE_INFINITY;
  end.disconnect();
  if (waiting.length > 0 && lastRow) end.observe(lastRow);
}

function drawMore(): void {
  const [work, ...rest] = waiting;
  waiting = [];
  budget = ROWS_AT_ONCE;
  work?.();
  // What a list leaves over stands above the lists behind it.
  waiting = [...waiting, ...rest];
  endDrawing();
}

/** For who looks for a row, wherever it is. Answers whether there were rows to draw. */
export function drawRemainingRows(): boolean {
  const works = waiting;
  waiting = [];
  for (const work of works) work();
  endDrawing();
  return works.length > 0;
}

/** As many as reach one screen below the place that the list is scrolled to. */
function rowsNearScreen(): number {
  const { clientHeight, scrollTop } = elements.fileTree;
  // A hidden sidebar has no height.
  if (clientHeight === 0) return ROWS_AT_ONCE;
  return (scrollTop + 2 * clientHeight) / LOWEST_ROW_PX;
}

/**
 * Draws rows, or as many as come near the screen: a search may find more than a key press can wait
 * for. Ends the drawing before.
 */
export function drawRows({ gradually }: { readonly gradually: boolean }, draw: Work): void {
  waiting = [];
  budget = gradually ? rowsNearScreen() : Number.POSITIVE_INFINITY;
  draw();
  endDrawing();
}

export function fillRows(list: Element, rows: readonly (() => Element)[]): void {
  const fill = (from: number) => {
    for (let index = from; index < rows.length; index += 1) {
      if (budget <= 0) {
        waiting = [...waiting, () => fill(index)];
        return;
      }
      budget -= 1;
      const row = rows[index]?.();
      if (!row) continue;
      list.append(row);
      // A folder's row ends with the rows in it.
      if (!lastRow || !row.contains(lastRow)) lastRow = row;
    }
  };
  fill(0);
}
