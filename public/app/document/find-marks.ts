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

/** The current match in the block that stands for its line; a row of a table counts by itself. */
function activeRangeIn(blocks: readonly HTMLElement[]): StaticRange | undefined {
  const { sourceEditor, documentSearchMatches: matches, documentSearchIndex: index } = state;
  const active = matches[index];
  if (!sourceEditor || !active) return undefined;
  const linesBefore = sourceEditor.getValue().slice(0, active.from).split('\n');
  const line = linesBefore.length;
  const block = blocks.find(
    ({ dataset }) =>
      Number(dataset['liveBlockStart']) <= line && line <= Number(dataset['liveBlockEnd']),
  );
  if (!block) return undefined;
  const startLine = Number(block.dataset['liveBlockStart']);
  const row = block.querySelector(`[data-source-table-line="${line - startLine + 1}"]`);
  const from = active.from - linesBefore.slice((row ? line : startLine) - 1).join('\n').length;
  const before = matches.slice(0, index).filter((match) => match.from >= from).length;
  const found = findTextRanges(row ?? block, state.documentSearchQuery);
  // What stands in an address or an attribute is not shown.
  return found[Math.min(before, found.length - 1)]?.range;
}

/**
 * Marks the matches in the blocks that Live mode shows now; others come as the writer scrolls. Answers
 * the current one when it is among them.
 */
export function highlightInLiveBlocks(): StaticRange | undefined {
  if (elements.documentSearch.hidden || state.mode !== 'live') return undefined;
  const blocks = [...editorSurface.querySelectorAll<HTMLElement>('.cm-live-block-preview')];
  const active = activeRangeIn(blocks);
  const found = blocks.flatMap((block) => findTextRanges(block, state.documentSearchQuery));
  highlight(
    editorSurface,
    found.map(({ range }) => range),
    active,
  );
  return active;
}
