// After an edit nearly all blocks of a document have the markup that they had, but for the numbers of
// their lines. This finds the few others.

const BLOCK = '<div class="source-block" data-source-start="';
const BLOCK_BEGIN = new RegExp(`(?=${BLOCK})`);

/** What tells an element its lines. */
export const LINE_ATTRIBUTES = [
  'data-source-start',
  'data-source-end',
  'data-source-lines',
  'data-source-list-line',
  'data-source-table-line',
  'data-source-table-end',
  'data-source-code-line',
] as const;
const LINES = new RegExp(`( (?:${LINE_ATTRIBUTES.join('|')})=")([^"]+)`, 'g');

/** Blocks that take the place of others, which are named by their index in the earlier document. */
export interface ChangedBlocks {
  readonly first: number;
  readonly end: number;
  readonly markup: string;
  /** How many lines further down the blocks behind them stand now. */
  readonly movedBy: number;
}

export function movedLines(lines: string, movedBy: number): string {
  return lines.replace(/\d+/g, (line) => String(Number(line) + movedBy));
}

/** What stands before the first block, and each block with what follows it. */
function pieces(html: string): string[] {
  const blocks = html.split(BLOCK_BEGIN);
  return html.startsWith(BLOCK) ? ['', ...blocks] : blocks;
}

function firstLine(piece = ''): number {
  return Number.parseInt(piece.slice(BLOCK.length), 10);
}

/**
 * Compares a document with an earlier state of it that is in the page. Blocks in quotes and the like
 * can only be replaced together with what they stand in; `areOutermost` tells for each block in the
 * page whether it stands in nothing. Answers null when no block stays.
 */
export function changedBlocks(
  before: string,
  after: string,
  areOutermost: readonly boolean[],
): ChangedBlocks | null {
  const [old, now] = [pieces(before), pieces(after)];
  // The page may show a message instead.
  if (areOutermost.length === 0 || areOutermost.length !== old.length - 1) return null;
  const shorter = Math.min(old.length, now.length);
  let first = 0;
  while (first < shorter && old[first] === now[first]) first += 1;
  while (first > 0 && first < old.length && !areOutermost[first - 1]) first -= 1;
  if (first === 0) return null;

  const movedBy = firstLine(now.at(-1)) - firstLine(old.at(-1)) || 0;
  const moved = (piece = '') =>
    movedBy === 0
      ? piece
      : piece.replace(LINES, (_, name: string, lines: string) => name + movedLines(lines, movedBy));
  let same = 0;
  while (same < shorter - first && moved(old.at(-1 - same)) === now.at(-1 - same)) same += 1;
  while (same > 0 && !areOutermost[old.length - same - 1]) same -= 1;
  return {
    first: first - 1,
    end: old.length - same - 1,
    markup: now.slice(first, now.length - same).join(''),
    movedBy,
  };
}
