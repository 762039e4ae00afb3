import type { MarkdownRenderOptions } from '../../types/documents.js';
import type { SourceLineRange } from '../../types/source-lines.js';
import { escapeAttribute } from '../html-escape.js';
import type { MarkdownTranslator } from './messages.js';

/** What the gutters of one render share, since most of a document's markup is their buttons. */
interface GutterMarkup {
  readonly translate: MarkdownTranslator;
  readonly label: string;
  /** A one-line button, cut wherever the number of its line stands. */
  readonly lineButton: readonly string[];
}

/** What the rules of one render share. */
export interface RenderEnvironment {
  readonly options: MarkdownRenderOptions;
  /** Lines of the front matter, which the parser never sees. */
  readonly lineOffset: number;
  readonly translate: MarkdownTranslator;
  readonly gutter: GutterMarkup;
  /** For each open list, whether it got a wrapper. */
  readonly listWrapStack: boolean[];
  /** The heading ids given out, each with the last number that was added to it. */
  readonly headingIds: Map<string, number>;
}

/** A parsed block: its span of lines, 0-based and end-exclusive, without the front matter. */
export interface SourceSpan {
  readonly map: readonly [first: number, end: number] | null;
}

type SourceLineLayout = 'list' | 'table' | 'code' | 'diagram';

/** Lines and ranges come in the order of the document. */
interface SourceBlockOptions {
  readonly lineLayout?: SourceLineLayout;
  /** One button each; none at all for an empty list. Every line of the block when absent. */
  readonly lines?: readonly number[];
  /** One button each, in place of lines. */
  readonly ranges?: readonly SourceLineRange[];
}

export function sourceRangeOf(span: SourceSpan, env: RenderEnvironment): SourceLineRange | null {
  if (!span.map) return null;
  const [first, end] = span.map;
  return { start: first + env.lineOffset + 1, end: end + env.lineOffset };
}

function lineRange(line: number): SourceLineRange {
  return { start: line, end: line };
}

function gutterRanges(
  block: SourceLineRange,
  { lines, ranges = [] }: SourceBlockOptions,
): readonly SourceLineRange[] {
  if (ranges.length > 0) return ranges;
  if (lines) return lines.filter((line, index) => line !== lines[index - 1]).map(lineRange);
  return Array.from({ length: block.end - block.start + 1 }, (_, index) =>
    lineRange(block.start + index),
  );
}

export function gutterMarkup(translate: MarkdownTranslator): GutterMarkup {
  const title = escapeAttribute(translate('sourceLine.select'));
  const button = `<button type="button" class="source-line-button" data-source-line="{line}" title="${title}" aria-label="${title}">{line}</button>`;
  return {
    translate,
    label: escapeAttribute(translate('sourceLine.gutter')),
    lineButton: button.split('{line}'),
  };
}

function rangeText({ start, end }: SourceLineRange): string {
  return start === end ? String(start) : `${start}-${end}`;
}

function gutterButton({ start, end }: SourceLineRange, gutter: GutterMarkup): string {
  if (end === start) return gutter.lineButton.join(String(start));
  const label = escapeAttribute(gutter.translate('sourceLine.selectRange', { start, end }));
  return `<button type="button" class="source-line-button" data-source-line="${start}" data-source-end="${end}" title="${label}" aria-label="${label}">${start}–${end}</button>`;
}

/** It holds nothing but buttons, since the editor cuts it off at its first closing tag. */
export function lineGutter(
  ranges: readonly SourceLineRange[],
  layout: string,
  gutter: GutterMarkup,
): string {
  const attribute = layout && ` data-source-line-layout="${layout}"`;
  const buttons = ranges.map((range) => gutterButton(range, gutter)).join('');
  return `<div class="source-line-gutter"${attribute} aria-label="${gutter.label}">${buttons}</div>`;
}

/** Opens the wrapper that every top-level block stands in: its lines and a button for each of them. */
export function sourceBlockOpen(
  span: SourceSpan,
  env: RenderEnvironment,
  options: SourceBlockOptions = {},
): string {
  const blockRange = sourceRangeOf(span, env);
  if (!blockRange) return '';
  const ranges = gutterRanges(blockRange, options);
  const start = (ranges[0] ?? blockRange).start;
  const end = (ranges.at(-1) ?? blockRange).end;
  const layout = options.lineLayout ?? '';
  const block = `<div class="source-block" data-source-start="${start}" data-source-end="${end}"`;
  const content = '<div class="source-block-content">';
  if (!env.options.withoutLineButtons) {
    return `${block}>${lineGutter(ranges, layout, env.gutter)}${content}`;
  }
  const lines =
    ranges.length === 1 ? '' : ` data-source-lines="${ranges.map(rangeText).join(' ')}"`;
  return `${block}${lines}${layout && ` data-source-line-layout="${layout}"`}>${content}`;
}

export function sourceBlockClose(): string {
  return '</div></div>';
}
