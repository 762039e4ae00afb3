import type { SourceLine } from '../src/types/source-lines.js';
import { MARKDOWN_ENDING } from './file-address.js';
import { isRecord, pathText, trimmedText } from './json-value.js';
import {
  formatLineRange,
  formatQuotedSourceLines,
  rangesFromLines,
  sortedLines,
} from './line-selection.js';

export const AGENT_CONTEXT_STORAGE_PREFIX = 'tessen-agent-context-v1';

/** Selected lines of a document, as they were when the user put them into the basket. */
export interface AgentContextItem {
  /** Path and lines: the same lines of a document are the same item. */
  readonly id: string;
  readonly repoId: string;
  readonly repoName: string;
  readonly worktreeId: string;
  readonly worktreeName: string;
  readonly branch: string;
  /** The commit at which they were read. */
  readonly revision: string;
  readonly path: string;
  /** Ascending; never empty. */
  readonly selectedLines: readonly number[];
  readonly sourceLines: readonly SourceLine[];
}

/** Every repository and worktree has a basket of its own. Empty without a repository. */
export function agentContextScopeKey({
  repoId,
  worktreeId = '',
}: {
  readonly repoId: string;
  readonly worktreeId?: string;
}): string {
  const repository = repoId.trim();
  if (repository === '') return '';
  const scope = [repository, worktreeId.trim() || repository].map(encodeURIComponent);
  return [AGENT_CONTEXT_STORAGE_PREFIX, ...scope].join(':');
}

function lineNumbers(value: unknown): number[] {
  const numbers = Array.isArray(value) ? value.map(Number) : [];
  return sortedLines(numbers.filter((line) => Number.isInteger(line) && line > 0));
}

function lineTexts(value: unknown): ReadonlyMap<number, string> {
  const lines = Array.isArray(value) ? value.filter(isRecord) : [];
  return new Map(
    lines.map(({ number, text }) => [Number(number), typeof text === 'string' ? text : '']),
  );
}

function readItem(value: unknown): AgentContextItem | null {
  if (!isRecord(value)) return null;
  const path = pathText(value.path);
  const selectedLines = lineNumbers(value.selectedLines);
  if (path === '' || selectedLines.length === 0) return null;
  const texts = lineTexts(value.sourceLines);
  return {
    id: `${path}:${selectedLines.join(',')}`,
    repoId: trimmedText(value.repoId),
    repoName: trimmedText(value.repoName),
    worktreeId: trimmedText(value.worktreeId),
    worktreeName: trimmedText(value.worktreeName),
    branch: trimmedText(value.branch),
    revision: trimmedText(value.revision),
    path,
    selectedLines,
    sourceLines: selectedLines.map((number) => ({ number, text: texts.get(number) ?? '' })),
  };
}

/** Null without a path or a line. */
export function createAgentContextItem(
  fields: Partial<Omit<AgentContextItem, 'id' | 'selectedLines'>> & {
    readonly selectedLines?: Iterable<number>;
  },
): AgentContextItem | null {
  return readItem({ ...fields, selectedLines: [...(fields.selectedLines ?? [])] });
}

export function normalizeAgentContextItems(value: unknown): AgentContextItem[] {
  const items = new Map<string, AgentContextItem>();
  for (const stored of Array.isArray(value) ? value : []) {
    const item = readItem(stored);
    if (item) items.set(item.id, item);
  }
  return [...items.values()];
}

/** An item that is there already is refreshed in its place. */
export function addAgentContextItem(
  items: readonly AgentContextItem[],
  item: AgentContextItem | null,
): AgentContextItem[] {
  return normalizeAgentContextItems([...items, item]);
}

export function removeAgentContextItem(
  items: readonly AgentContextItem[],
  itemId: string,
): AgentContextItem[] {
  return normalizeAgentContextItems(items).filter(({ id }) => id !== itemId);
}

/** The items after a file has got another name. */
export function moveAgentContextItems(
  items: readonly AgentContextItem[],
  from: string,
  to: string,
): AgentContextItem[] {
  return normalizeAgentContextItems(
    items.map((item) => (item.path === from ? { ...item, path: to } : item)),
  );
}

export function agentContextLineCount(items: readonly AgentContextItem[]): number {
  return items.reduce((count, { selectedLines }) => count + selectedLines.length, 0);
}

/** A short name such as "plan · L3–5,L9". */
export function agentContextItemLabel({ path, selectedLines }: AgentContextItem): string {
  const name = path.split('/').at(-1)?.replace(MARKDOWN_ENDING, '') || path;
  const runs = formatLineRange(selectedLines).replaceAll('-', '–').split(',');
  return `${name} · ${runs.map((run) => `L${run}`).join(',')}`;
}

/** Where an item's lines stand, as in "docs/plan.md:L3-L5,L9". */
export function agentContextReferenceLabel({
  path,
  selectedLines,
}: Pick<AgentContextItem, 'path' | 'selectedLines'>): string {
  const runs = rangesFromLines(selectedLines).map(({ start, end }) =>
    start === end ? `L${start}` : `L${start}-L${end}`,
  );
  return `${path}:${runs.join(',')}`;
}

/**
 * Where an item's lines stand in a document that others may have written in since: at the nearest place that
 * holds the most of their text, else by their numbers; none where it has become too short.
 */
export function agentContextLinesIn(
  { selectedLines, sourceLines }: AgentContextItem,
  documentLines: readonly SourceLine[],
): readonly number[] {
  const numbersOf = new Map<string, number[]>();
  for (const { number, text } of documentLines) {
    const numbers = numbersOf.get(text);
    if (numbers) numbers.push(number);
    else if (text !== '') numbersOf.set(text, [number]);
  }
  const lengths = new Map([[0, 0]]);
  for (const { number, text } of sourceLines) {
    for (const newNumber of numbersOf.get(text) ?? []) {
      const shift = newNumber - number;
      lengths.set(shift, (lengths.get(shift) ?? 0) + text.length);
    }
  }
  const [place] = [...lengths].sort(
    ([one, oneLength], [other, otherLength]) =>
      otherLength - oneLength || Math.abs(one) - Math.abs(other),
  );
  const shift = place?.[0] ?? 0;
  return selectedLines
    .map((line) => line + shift)
    .filter((line) => line >= 1 && line <= documentLines.length);
}

/** The whole basket as one text for an agent; empty without items. */
export function formatAgentContextMarkdown(items: readonly AgentContextItem[]): string {
  const [first] = items;
  if (!first) return '';
  const origin = [
    ['Repository', first.repoName || first.repoId],
    ['Worktree', first.worktreeName || first.worktreeId],
    ['Branch', first.branch],
    ['Revision', first.revision],
  ];
  const known = origin.filter(([, value]) => value).map(([name, value]) => `${name}: ${value}`);
  const sections = items.flatMap((item) => [
    formatQuotedSourceLines(item.sourceLines),
    `Source: ${agentContextReferenceLabel(item)}`,
  ]);
  const head = known.length > 0 ? [known.join('\n')] : [];
  return `${['# Agent Context', ...head, ...sections].join('\n\n')}\n\n`;
}

interface Basket<Access extends keyof Storage> {
  readonly storage?: Pick<Storage, Access> | null;
  readonly scopeKey: string;
}

export function readAgentContextItems({
  storage,
  scopeKey,
}: Basket<'getItem'>): AgentContextItem[] {
  if (!storage || scopeKey === '') return [];
  try {
    return normalizeAgentContextItems(JSON.parse(storage.getItem(scopeKey) ?? '[]'));
  } catch {
    return [];
  }
}

/** Whether the basket could be stored. */
export function writeAgentContextItems({
  storage,
  scopeKey,
  items,
}: Basket<'setItem'> & { readonly items: readonly AgentContextItem[] }): boolean {
  if (!storage || scopeKey === '') return false;
  try {
    storage.setItem(scopeKey, JSON.stringify(normalizeAgentContextItems(items)));
    return true;
  } catch {
    return false;
  }
}
