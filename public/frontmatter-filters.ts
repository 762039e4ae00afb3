import type { FileTreeNode, TreeDirectory, TreeFile } from '../src/types/file-tree.js';
import type {
  FrontmatterFilter,
  FrontmatterMetadata,
  FrontmatterValue,
} from '../src/types/frontmatter.js';
import type { TextRange } from '../src/types/source-lines.js';
import { displayedTreeFileTitle } from './tree-file-title.js';
import { treeDirectoryPath } from './tree-state.js';

type MetadataByPath = Readonly<Record<string, FrontmatterMetadata>>;

export interface HighlightedText {
  readonly text: string;
  readonly ranges: readonly TextRange[];
}

/** Why a search finds a file. The snippet parts are there when name and title alone do not tell. */
export interface TextFilterMatchDetails {
  readonly matches: boolean;
  readonly nameMatchesAllTokens: boolean;
  readonly nameRanges: readonly TextRange[];
  readonly snippetMatch: HighlightedText | null;
  readonly snippetExcerpt: HighlightedText | null;
}

interface TextFilterOptions {
  readonly showDocumentTitles?: boolean;
}

export function normalizeFrontmatterValue(value: FrontmatterValue | number | undefined): string {
  return String(value ?? '').trim();
}

/** One filter for each allowed key: the last value counts, at the place of the first. */
export function normalizeFrontmatterFilters(
  filters: readonly FrontmatterFilter[],
  allowedKeys: readonly string[] = [],
): FrontmatterFilter[] {
  const allowed = new Set(allowedKeys.map((key) => key.trim()).filter((key) => key !== ''));
  const values = new Map<string, string>();
  for (const { key, value } of filters) {
    const text = normalizeFrontmatterValue(value);
    if (allowed.has(key) && text !== '') values.set(key, text);
  }
  return [...values].map(([key, value]) => ({ key, value }));
}

/** Keys and paths come from documents and may be named like something that objects inherit. */
function entryOf<Value>(record: Readonly<Record<string, Value>>, key: string): Value | undefined {
  return Object.hasOwn(record, key) ? record[key] : undefined;
}

function hasValue(metadata: FrontmatterMetadata, { key, value }: FrontmatterFilter): boolean {
  return [entryOf(metadata, key)].flat().some((item) => normalizeFrontmatterValue(item) === value);
}

/** Filters are normalized once for a whole tree. */
function hasAllValues(
  metadata: FrontmatterMetadata | undefined,
  filters: readonly FrontmatterFilter[],
): boolean {
  return metadata !== undefined && filters.every((filter) => hasValue(metadata, filter));
}

export function fileMatchesFrontmatterFilters(
  metadata: FrontmatterMetadata | undefined,
  filters: readonly FrontmatterFilter[],
  allowedKeys?: readonly string[],
): boolean {
  const active = normalizeFrontmatterFilters(filters, allowedKeys);
  return active.length === 0 || hasAllValues(metadata, active);
}

/** The files that match all filters, with the folders above them. */
export function filterFrontmatterTree(
  nodes: readonly FileTreeNode[],
  metadataByPath: MetadataByPath,
  filters: readonly FrontmatterFilter[],
  allowedKeys?: readonly string[],
): readonly FileTreeNode[] {
  const active = normalizeFrontmatterFilters(filters, allowedKeys);
  if (active.length === 0) return nodes;
  const filterNodes = (level: readonly FileTreeNode[]): FileTreeNode[] =>
    level.flatMap((node): FileTreeNode[] => {
      if (node.type === 'file') {
        return hasAllValues(entryOf(metadataByPath, node.path), active) ? [node] : [];
      }
      const children = filterNodes(node.children);
      return children.length > 0 ? [{ ...node, children }] : [];
    });
  return filterNodes(nodes);
}

function searchWords(filter: string): string[] {
  return [...new Set(filter.toLowerCase().split(/\s+/))].filter((word) => word !== '');
}

function holdsAll(text: string, words: readonly string[]): boolean {
  const lowerText = text.toLowerCase();
  return words.every((word) => lowerText.includes(word));
}

function textMatchRangesForTokens(text: string, words: readonly string[]): TextRange[] {
  const lowerText = text.toLowerCase();
  const found = words.flatMap((word) => {
    const ranges: TextRange[] = [];
    let from = lowerText.indexOf(word);
    while (from >= 0) {
      const to = from + word.length;
      ranges.push({ from, to });
      from = lowerText.indexOf(word, to);
    }
    return ranges;
  });
  const merged: TextRange[] = [];
  for (const range of found.sort((one, other) => one.from - other.from || one.to - other.to)) {
    const last = merged.at(-1);
    if (last && range.from <= last.to) {
      merged[merged.length - 1] = { from: last.from, to: Math.max(last.to, range.to) };
    } else {
      merged.push(range);
    }
  }
  return merged;
}

/** Where the words of a search stand in a text; words that touch make one range. */
export function textFilterMatchRanges(text: string, filter: string): TextRange[] {
  return textMatchRangesForTokens(text, searchWords(filter));
}

/** A stretch of the snippet around the first match, with "…" where it was cut. */
function textFilterExcerpt(
  snippet: string,
  words: readonly string[],
  maxLength: number,
): HighlightedText | null {
  const ranges = textMatchRangesForTokens(snippet, words);
  const [match] = ranges;
  if (!match) return null;
  if (snippet.length <= maxLength) return { text: snippet, ranges };
  const length = maxLength - 2;
  const centred = Math.round((match.from + match.to - length) / 2);
  const from = Math.max(0, Math.min(centred, snippet.length - length));
  const to = from + length;
  // A character of two units is left out rather than halved.
  const stretch = snippet.slice(from, to).replace(/^[\uDC00-\uDFFF]|[\uD800-\uDBFF]$/g, '');
  const text = `${from > 0 ? '…' : ''}${stretch}${to < snippet.length ? '…' : ''}`;
  return { text, ranges: textMatchRangesForTokens(text, words) };
}

/** Each key press searches all files: what does not change with it is computed once. */
const textsWithTitles = new WeakMap<TreeFile, string>();
const textsWithoutTitles = new WeakMap<TreeFile, string>();

/** What a file's row shows, in lower case. */
function visibleText(node: TreeFile, options: TextFilterOptions): string {
  const texts = options.showDocumentTitles === false ? textsWithoutTitles : textsWithTitles;
  let text = texts.get(node);
  if (text === undefined) {
    text = `${node.name} ${displayedTreeFileTitle(node, options)}`.toLowerCase();
    texts.set(node, text);
  }
  return text;
}

function snippetOf(metadata: FrontmatterMetadata | undefined): string {
  return String((metadata && entryOf(metadata, 'ai_snippet')) ?? '');
}

/** Whether a search finds a file. Its words are split once for a whole tree. */
function fileHoldsAll(
  node: TreeFile,
  metadata: FrontmatterMetadata | undefined,
  words: readonly string[],
  options: TextFilterOptions,
): boolean {
  const visible = visibleText(node, options);
  if (words.every((word) => visible.includes(word))) return true;
  const snippet = snippetOf(metadata);
  return snippet !== '' && holdsAll(`${visible} ${snippet}`, words);
}

function directoryHoldsAll({ name }: TreeDirectory, words: readonly string[]): boolean {
  return holdsAll(name, words);
}

export function fileTextFilterMatchDetails(
  node: TreeFile,
  metadata: FrontmatterMetadata | undefined,
  filter: string,
  {
    maxSnippetLength = 120,
    ...options
  }: TextFilterOptions & { readonly maxSnippetLength?: number } = {},
): TextFilterMatchDetails {
  const words = searchWords(filter);
  const visible = visibleText(node, options);
  const snippet = snippetOf(metadata);
  const matches = fileHoldsAll(node, metadata, words, options);
  const bySnippet = matches && !holdsAll(visible, words);
  return {
    matches,
    nameMatchesAllTokens: holdsAll(node.name, words),
    nameRanges: matches ? textMatchRangesForTokens(node.name, words) : [],
    snippetMatch: bySnippet
      ? { text: snippet, ranges: textMatchRangesForTokens(snippet, words) }
      : null,
    snippetExcerpt: bySnippet ? textFilterExcerpt(snippet, words, maxSnippetLength) : null,
  };
}

export function fileMatchesTextFilter(
  node: TreeFile,
  metadata: FrontmatterMetadata | undefined,
  filter: string,
  options: TextFilterOptions = {},
): boolean {
  return fileHoldsAll(node, metadata, searchWords(filter), options);
}

export function directoryMatchesTextFilter(node: TreeDirectory, filter: string): boolean {
  return directoryHoldsAll(node, searchWords(filter));
}

/** The folders around everything that a search finds in the whole tree. */
export function textFilterAncestors(
  nodes: readonly FileTreeNode[],
  metadataByPath: MetadataByPath,
  filter: string,
  options: TextFilterOptions = {},
): ReadonlySet<string> {
  const words = searchWords(filter);
  const ancestors = new Set<string>();
  const holdsMatch = (level: readonly FileTreeNode[], parentPath: string): boolean => {
    let isFound = false;
    for (const node of level) {
      if (node.type === 'file') {
        isFound ||= fileHoldsAll(node, entryOf(metadataByPath, node.path), words, options);
        continue;
      }
      const path = treeDirectoryPath(parentPath, node.name);
      const isAround = holdsMatch(node.children, path);
      if (isAround) ancestors.add(path);
      isFound ||= isAround || directoryHoldsAll(node, words);
    }
    return isFound;
  };
  if (words.length > 0) holdsMatch(nodes, '');
  return ancestors;
}

function directoryPath(path: string): string {
  return path.replaceAll('\\', '/').replace(/^\/+|\/+$/g, '');
}

/**
 * The files and folders that a search finds, with the folders above them. A found folder that the
 * user opened shows all it holds.
 */
export function filterTextTree(
  nodes: readonly FileTreeNode[],
  metadataByPath: MetadataByPath,
  filter: string,
  {
    expandedDirectoryPaths = [],
    ...options
  }: TextFilterOptions & { readonly expandedDirectoryPaths?: Iterable<string> } = {},
): readonly FileTreeNode[] {
  const words = searchWords(filter);
  if (words.length === 0) return nodes;
  const expanded = new Set(Array.from(expandedDirectoryPaths, directoryPath));
  const filterNodes = (level: readonly FileTreeNode[], parentPath: string): FileTreeNode[] => {
    const kept: FileTreeNode[] = [];
    for (const node of level) {
      if (node.type === 'file') {
        const metadata = entryOf(metadataByPath, node.path);
        if (fileHoldsAll(node, metadata, words, options)) kept.push(node);
        continue;
      }
      const path = directoryPath(node.path ?? `${parentPath}/${node.name}`);
      const matches = directoryHoldsAll(node, words);
      const children =
        matches && expanded.has(path) ? node.children : filterNodes(node.children, path);
      if (matches || children.length > 0) kept.push({ ...node, children });
    }
    return kept;
  };
  return filterNodes(nodes, '');
}
