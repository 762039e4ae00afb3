export interface OutlineItem {
  /** That of the heading element. */
  readonly id: string;
  readonly title: string;
  readonly level: number;
  /** The first line of the block that holds the heading, where it is known. */
  readonly sourceLine?: number;
  /** From 1; skipped levels do not count. */
  readonly depth: number;
}

interface Heading {
  readonly id: string;
  readonly text: string;
  readonly tagName: string;
  readonly sourceLine?: number | null;
}

const DEEPEST_LEVEL = 5;

export function outlineItemsFromHeadings(headings: readonly Heading[]): OutlineItem[] {
  const listed = headings
    .map(({ id, text, tagName, sourceLine }) => ({
      id,
      title: text.trim(),
      level: Number(/^h([1-6])$/i.exec(tagName)?.[1] ?? 0),
      ...(Number.isInteger(sourceLine) ? { sourceLine: Number(sourceLine) } : {}),
    }))
    .filter(({ id, title, level }) => id && title && level >= 1 && level <= DEEPEST_LEVEL);

  // A lone heading of the first level at the top is the document's title.
  const hasTitle = listed.findLastIndex(({ level }) => level === 1) === 0;
  const levels: number[] = [];
  return listed.slice(hasTitle ? 1 : 0).map((item) => {
    while ((levels.at(-1) ?? 0) >= item.level) levels.pop();
    return { ...item, depth: levels.push(item.level) };
  });
}

/** The entry whose section holds a line; empty above the first one. */
export function activeOutlineIdForSourceLine(
  sourceLine: number | null,
  items: readonly OutlineItem[],
): string {
  const placed = items
    .flatMap(({ id, sourceLine: line }) => (line === undefined ? [] : { id, line }))
    .sort((one, other) => one.line - other.line);
  if (placed.length === 0 || sourceLine === null || !Number.isInteger(sourceLine)) {
    return items[0]?.id ?? '';
  }
  return placed.findLast(({ line }) => line <= sourceLine)?.id ?? '';
}

interface OutlineClickViewportGuard {
  /** A click in the outline scrolls the document. */
  begin(): void;
  /** The reader moves on by themselves. */
  end(): void;
  isActive(): boolean;
  /** Whether the outline keeps its own place while the document scrolls. */
  preserveForContentScroll(): boolean;
}

export function createOutlineClickViewportGuard(): OutlineClickViewportGuard {
  let active = false;
  const isActive = () => active;
  return {
    begin: () => {
      active = true;
    },
    end: () => {
      active = false;
    },
    isActive,
    preserveForContentScroll: isActive,
  };
}

/** What the outline does with its own scroll position. */
type OutlineViewportAction = 'preserve' | 'center' | 'top';

interface OutlineTransition {
  readonly documentPath: string;
  /** Empty when no heading is reached. */
  readonly activeId: string;
  readonly preserveViewport?: boolean;
}

interface OutlineActiveViewportState {
  transition(next: OutlineTransition): OutlineViewportAction;
  reset(): void;
}

export function createOutlineActiveViewportState(): OutlineActiveViewportState {
  let shown = { documentPath: '', activeId: '' };
  return {
    transition({ documentPath, activeId, preserveViewport = false }) {
      const previousId = shown.documentPath === documentPath ? shown.activeId : '';
      shown = { documentPath, activeId };
      if (preserveViewport || activeId === previousId) return 'preserve';
      return activeId === '' ? 'top' : 'center';
    },
    reset() {
      shown = { documentPath: '', activeId: '' };
    },
  };
}
