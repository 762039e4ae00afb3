import type { TreeFile } from '../../../src/types/file-tree.js';
import type { TextRange } from '../../../src/types/source-lines.js';
import { createElement } from '../../create-element.js';
import {
  fileTextFilterMatchDetails,
  type HighlightedText,
  textFilterAncestors,
  textFilterMatchRanges,
} from '../../frontmatter-filters.js';
import { state } from '../core/state.js';
import { AI_SNIPPET_LABEL } from '../core/ui-tooltip.js';

export function isTreeTextSearchActive(): boolean {
  return state.sidebarTab === 'all' && state.filter !== '';
}

/** The folders around what the search finds open by themselves. */
export function openFoundDirectories(): void {
  const { tree, frontmatterFiles, filter, showDocumentTitles } = state;
  const search = isTreeTextSearchActive() ? filter : '';
  state.searchAutoExpandedTreeDirectories = textFilterAncestors(tree, frontmatterFiles, search, {
    showDocumentTitles,
  });
}

/** A search passes over the rest of a folder in which it has found something. */
const FOUND_NOWHERE = '\0';

/** Looks once at what all rows show, so that the first letter does not wait for it. */
export function prepareTreeSearch(): void {
  const { tree, frontmatterFiles, showDocumentTitles } = state;
  const options = { showDocumentTitles };
  const prepare = () => textFilterAncestors(tree, frontmatterFiles, FOUND_NOWHERE, options);
  window.setTimeout(prepare);
}

/** Another search begins with the folders as it finds them. */
export function resetTreeSearchDirectoryState(): void {
  state.searchAutoExpandedTreeDirectories = new Set();
  state.searchExpandedTreeDirectories = new Set();
  state.searchCollapsedTreeDirectories = new Set();
}

export function recordSearchDirectoryToggle(directoryPath: string, open: boolean): void {
  const expanded = new Set(state.searchExpandedTreeDirectories);
  const collapsed = new Set(state.searchCollapsedTreeDirectories);
  (open ? expanded : collapsed).add(directoryPath);
  (open ? collapsed : expanded).delete(directoryPath);
  state.searchExpandedTreeDirectories = expanded;
  state.searchCollapsedTreeDirectories = collapsed;
}

function highlighted(text: string, ranges: readonly TextRange[]): (string | HTMLElement)[] {
  let end = 0;
  const parts = ranges.flatMap(({ from, to }) => {
    const before = text.slice(end, from);
    end = to;
    return [before, createElement('mark', 'tree-search-match', {}, [text.slice(from, to)])];
  });
  return [...parts, text.slice(end)];
}

/** The text of a row, with what the search found in it. */
export function treeSearchLabel(text: string): readonly (string | HTMLElement)[] {
  if (!isTreeTextSearchActive()) return [text];
  return highlighted(text, textFilterMatchRanges(text, state.filter));
}

interface SearchEvidence {
  readonly line: HTMLElement;
  readonly description: string;
}

function evidenceLine({ text, ranges }: HighlightedText): HTMLElement {
  return createElement('span', 'tree-file-search-evidence', {}, [
    createElement('span', 'tree-file-search-source', { 'aria-hidden': 'true' }, ['AI']),
    createElement('span', 'tree-file-search-snippet', {}, highlighted(text, ranges)),
  ]);
}

/** Why the search finds a file whose name and title do not tell. */
export function treeSearchEvidence(file: TreeFile): SearchEvidence | null {
  if (!isTreeTextSearchActive()) return null;
  const { frontmatterFiles, filter, showDocumentTitles } = state;
  const metadata = Object.hasOwn(frontmatterFiles, file.path)
    ? frontmatterFiles[file.path]
    : undefined;
  const { snippetMatch, snippetExcerpt } = fileTextFilterMatchDetails(file, metadata, filter, {
    showDocumentTitles,
  });
  if (!snippetMatch || !snippetExcerpt) return null;
  return {
    line: evidenceLine(snippetExcerpt),
    description: `${AI_SNIPPET_LABEL}${snippetMatch.text}`,
  };
}
