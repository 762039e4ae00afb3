// Marks what was found where there is only rendered text: in the document, and in the tables and
// diagrams that Live mode draws in place of their source.
import { findTextRanges } from '../../document-search.js';
import { elements } from '../core/elements.js';
import { state } from '../core/state.js';

const MATCH_HIGHLIGHT = 'tessen-document-search-match';
const ACTIVE_HIGHLIGHT = 'tessen-document-search-active';

const { documentContent, sourceEditor: editorSurface } = elements;

export function clearHighlights(): void {
  for (const name of [MATCH_HIGHLIGHT, ACTIVE_HIGHLIGHT]) {
    // Safari draws anew only what is taken out of a highlight, not where a whole one was.
    CSS.highlights.get(name)?.clear();
    CSS.highlights.delete(name);
  }
}

/**
 * The rules for marks slow down a long document, so they hold only while somebody searches; and
 * switching them takes as long, so they stay from letter to letter.
 */
export function leaveHighlightRules(): void {
  for (const surface of [documentContent, editorSurface]) surface.classList.remove('is-searched');
}

export function highlight(
  surface: HTMLElement,
  ranges: readonly StaticRange[],
  active: StaticRange | undefined,
): void {
  surface.classList.add('is-searched');
  CSS.highlights.set(MATCH_HIGHLIGHT, new Highlight(...ranges));
  const activeHighlight = new Highlight(...(active ? [active] : []));
  activeHighlight.priority = 1;
  CSS.highlights.set(ACTIVE_HIGHLIGHT, activeHighlight);
}

/** The place of the current match among those of the block that stands for its line; -1 for none. */
function activeIndexIn({ dataset }: HTMLElement): number {
  const { sourceEditor, documentSearchMatches: matches, documentSearchIndex: index } = state;
  const active = matches[index];
  if (!sourceEditor || !active) return -1;
  const [first, last] = [Number(dataset['liveBlockStart']), Number(dataset['liveBlockEnd'])];
  const lines = sourceEditor.getValue().split('\n');
  const startOf = (line: number) =>
    lines.slice(0, line - 1).reduce((length, text) => length + text.length + 1, 0);
  const from = startOf(first);
  if (active.from < from || active.from >= startOf(last + 1)) return -1;
  return matches.slice(0, index).filter((match) => match.from >= from).length;
}

/**
 * Marks the matches in the blocks that Live mode shows now; others come as the writer scrolls. Answers
 * the current one when it is among them.
 */
export function highlightInLiveBlocks(): StaticRange | undefined {
  if (elements.documentSearch.hidden || state.mode !== 'live') return undefined;
  const blocks = editorSurface.querySelectorAll<HTMLElement>('.cm-live-block-preview');
  let active: StaticRange | undefined;
  const ranges = [...blocks].flatMap((block) => {
    const found = findTextRanges(block, state.documentSearchQuery).map(({ range }) => range);
    if (found.length > 0) active ??= found[activeIndexIn(block)];
    return found;
  });
  highlight(editorSurface, ranges, active);
  return active;
}
