import type { TextRange } from '../src/types/source-lines.js';
import { createElement } from './create-element.js';

export interface TooltipEvidence {
  readonly label?: string;
  readonly text: string;
  readonly ranges?: readonly TextRange[];
}

/** `title` and `detail` are other names of `name` and `path`. */
export interface TooltipDetails {
  readonly name?: string;
  readonly title?: string;
  readonly nameRanges?: readonly TextRange[];
  readonly path?: string;
  readonly detail?: string;
  readonly pathRanges?: readonly TextRange[];
  readonly evidence?: TooltipEvidence | null;
  readonly shortcut?: string;
}

export function titleOf({ name, title }: TooltipDetails): string {
  return (name || title || '').trim();
}

/** Replaces the tooltip's content and answers the element that holds the title. */
export function renderTooltip(tooltip: HTMLElement, details: TooltipDetails): HTMLElement {
  const name = titleOf(details);
  const path = (details.path || details.detail || '').trim();
  const shortcut = details.shortcut?.trim();

  const title = part('div', 'title', highlighted(name, details.nameRanges));
  const content = [
    shortcut ? part('div', 'row', [title, part('span', 'shortcut', [shortcut])]) : title,
  ];
  if (path && path !== name) {
    content.push(part('div', 'detail', highlighted(path, details.pathRanges)));
  }
  if (details.evidence?.text.trim()) {
    const { label = '', text, ranges } = details.evidence;
    const labelPart = label.trim() ? [part('span', 'evidence-label', [label.trim()])] : [];
    const textPart = part('span', 'evidence-text', highlighted(text, ranges));
    content.push(part('div', 'evidence', [...labelPart, textPart]));
  }
  tooltip.replaceChildren(...content);
  return title;
}

function part(
  tag: 'div' | 'span' | 'mark',
  name: string,
  content: readonly (Node | string)[],
): HTMLElement {
  return createElement(tag, `ui-tooltip-${name}`, {}, content);
}

function highlighted(text: string, ranges: readonly TextRange[] = []): (Node | string)[] {
  const content: (Node | string)[] = [];
  let end = 0;
  for (const { from, to } of mergedRanges(ranges, text.length)) {
    content.push(text.slice(end, from), part('mark', 'search-match', [text.slice(from, to)]));
    end = to;
  }
  return [...content, text.slice(end)];
}

function mergedRanges(ranges: readonly TextRange[], length: number): readonly TextRange[] {
  const within = (offset: number, start: number) =>
    Math.max(start, Math.min(Math.trunc(offset), length));
  const sorted = ranges
    .filter(({ from, to }) => Number.isFinite(from) && Number.isFinite(to))
    .map(({ from, to }) => ({ from: within(from, 0), to: within(to, within(from, 0)) }))
    .filter(({ from, to }) => to > from)
    .sort((a, b) => a.from - b.from || a.to - b.to);
  const merged: { from: number; to: number }[] = [];
  for (const range of sorted) {
    const last = merged.at(-1);
    if (last && range.from <= last.to) last.to = Math.max(last.to, range.to);
    else merged.push({ ...range });
  }
  return merged;
}
