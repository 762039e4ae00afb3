// After an edit nearly all blocks of a document have the markup that they had, but for the numbers of
// their lines. This finds the few others.
import { hunksBetween } from '../../hunks.js';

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
interface ChangedBlocks {
  readonly first: number;
  readonly end: number;
  readonly markup: string;
  /** How many lines further down the blocks behind them stand now, as far as the next change. */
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

function moved(piece: string, movedBy: number): string {
  if (movedBy === 0) return piece;
  return piece.replace(
    LINES,
    (_, name: string, lines: string) => name + movedLines(lines, movedBy),
  );
}

/** How many quotes and the like a piece opens, less those that it closes. */
function depthOf(piece: string): number {
  const tags = piece.match(/<\/?(?=(?:div|blockquote|[uo]l|li)\b)/g) ?? [];
  return tags.reduce((depth, tag) => depth + (tag === '<' ? 1 : -1), 0);
}

/** Where pieces stand in both of two stretches that differ, but for those that stand in quotes. */
function piecesInBoth(old: readonly string[], now: readonly string[]): [number, number][] {
  let depth = 0;
  const areOutermost = now.map((piece) => {
    const opened = depthOf(piece);
    depth += opened;
    return depth === 0 && opened === 0;
  });
  const unplaced = (piece: string) => moved(piece, -firstLine(piece));
  const hunks = hunksBetween(old.map(unplaced), now.map(unplaced));
  const rest = { beforeStart: old.length, beforeEnd: 0, afterEnd: 0 };
  const places: [number, number][] = [];
  let [position, newPosition] = [0, 0];
  for (const { beforeStart, beforeEnd, afterEnd } of [...hunks, rest]) {
    for (; position < beforeStart; position += 1, newPosition += 1) {
      if (areOutermost[newPosition]) places.push([position, newPosition]);
    }
    [position, newPosition] = [beforeEnd, afterEnd];
  }
  return places;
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
): readonly ChangedBlocks[] | null {
  const [old, now] = [pieces(before), pieces(after)];
  // The page may show a message instead.
  if (areOutermost.length === 0 || areOutermost.length !== old.length - 1) return null;
  const shorter = Math.min(old.length, now.length);
  let first = 0;
  while (first < shorter && old[first] === now[first]) first += 1;
  while (first > 0 && first < old.length && !areOutermost[first - 1]) first -= 1;
  if (first === 0) return null;

  const allMovedBy = firstLine(now.at(-1)) - firstLine(old.at(-1)) || 0;
  const isSame = (piece = '', newPiece = '') => moved(piece, allMovedBy) === newPiece;
  let same = 0;
  while (same < shorter - first && isSame(old.at(-1 - same), now.at(-1 - same))) same += 1;
  while (same > 0 && !areOutermost[old.length - same - 1]) same -= 1;

  const [oldEnd, newEnd] = [old.length - same, now.length - same];
  const stayed = piecesInBoth(old.slice(first, oldEnd), now.slice(first, newEnd))
    .map(([position, newPosition]) => [first + position, first + newPosition] as const)
    .filter(([position]) => areOutermost[position - 1]);
  const changes: ChangedBlocks[] = [];
  let [start, newStart, lastMovedBy] = [first, first, 0];
  for (const [end, newPosition] of [...stayed, [oldEnd, newEnd] as const]) {
    const movedBy = firstLine(now[newPosition]) - firstLine(old[end]) || 0;
    const markup = now.slice(newStart, newPosition).join('');
    if (start < end || markup || movedBy !== lastMovedBy) {
      changes.push({ first: start - 1, end: end - 1, markup, movedBy });
    }
    [start, newStart, lastMovedBy] = [end + 1, newPosition + 1, movedBy];
  }
  return changes;
}
