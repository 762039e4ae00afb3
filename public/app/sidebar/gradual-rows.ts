/** As many rows as fit into a frame, and more than a sidebar is high. */
const ROWS_IN_A_FRAME = 400;

type Work = () => void;

/** What is left of the last drawing, in the order of the page. */
let waiting: readonly Work[] = [];
let frame = 0;
let budget = 0;

function continueNext(): void {
  const [work, ...rest] = waiting;
  waiting = [];
  budget = ROWS_IN_A_FRAME;
  work?.();
  // What a list leaves over stands above the lists behind it.
  waiting = [...waiting, ...rest];
  if (waiting.length > 0) frame = requestAnimationFrame(continueNext);
}

/** Begins a drawing, which ends the one before. A search may find more rows than a key can wait for. */
export function beginRows({ gradually }: { readonly gradually: boolean }): void {
  cancelAnimationFrame(frame);
  waiting = [];
  budget = gradually ? ROWS_IN_A_FRAME : Number.POSITIVE_INFINITY;
  frame = requestAnimationFrame(continueNext);
}

/** Fills a list with rows: at once as far as the frame allows, the rest from frame to frame. */
export function fillRows(list: Element, rows: readonly (() => Element)[]): void {
  const fill = (from: number) => {
    for (const [index, make] of rows.slice(from).entries()) {
      if (budget <= 0) {
        waiting = [...waiting, () => fill(from + index)];
        return;
      }
      budget -= 1;
      list.append(make());
    }
  };
  fill(0);
}
