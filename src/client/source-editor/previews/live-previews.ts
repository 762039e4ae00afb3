import {
  type ChangeSet,
  type EditorState,
  type Extension,
  StateField,
  type Text,
} from '@codemirror/state';
import { Decoration, type DecorationSet, EditorView } from '@codemirror/view';
import { firstWhere } from '../../../../public/first-where.js';
import type { TextRange } from '../../../types/source-lines.js';
import { editedSelection } from '../lines/edited-selection.js';
import { liveEditingSuppression } from '../lines/live-suppression.js';
import {
  liveComponentInteraction,
  liveRenderOptions,
  liveTableInteraction,
} from '../live-context.js';
import { stretchOfChanges } from '../text-changes.js';
import { LiveBlockPreviewWidget } from './block-preview-widget.js';
import {
  endsCode,
  isPreviewBlock,
  keepsLiveSections,
  type LineChange,
  type LivePreviewBlock,
  type LiveSection,
  liveSections,
  previewBlocks,
  updatedLiveSections,
} from './live-blocks.js';

interface LivePreviews {
  readonly sections: readonly LiveSection[];
  /** The blocks that are shown as previews; the others are being edited as text. */
  readonly shown: readonly LivePreviewBlock[];
  readonly decorations: DecorationSet;
}

/** The lines from the first to the last change, those included that a change only touches. */
function changedLines(changes: ChangeSet, before: Text, after: Text): LineChange {
  const { beforeStart, beforeEnd, afterEnd } = stretchOfChanges(changes);
  return {
    fromLine: before.lineAt(beforeStart).number,
    oldEnd: before.lineAt(beforeEnd).number,
    newEnd: after.lineAt(afterEnd).number,
  };
}

function sectionsAfter(
  sections: readonly LiveSection[],
  doc: Text,
  change: LineChange,
): readonly LiveSection[] {
  const { text } = doc.line(change.fromLine);
  // Taking all lines from a long text takes longer than all the rest of a key press.
  if (keepsLiveSections(sections, text, change)) return sections;
  return updatedLiveSections(sections, doc.toJSON(), change);
}

/** Both ends of every selected range; none while no line is being edited. */
export function editedPositions(state: EditorState): readonly number[] {
  if (state.field(liveEditingSuppression, false)) return [];
  const { ranges } = state.field(editedSelection, false) ?? state.selection;
  return ranges.flatMap(({ anchor, head }) => [anchor, head]);
}

const editedLines = (state: EditorState): readonly number[] =>
  editedPositions(state).map((position) => state.doc.lineAt(position).number);

function isCovered(previews: DecorationSet, position: number): boolean {
  let isInPreview = false;
  previews.between(position, position, () => {
    isInPreview = true;
    return false;
  });
  return isInPreview;
}

/**
 * The blocks that have their previews now. Of the tables, only one that is just being written has none,
 * up to the line below it, where its next row will stand: `before` are the previews until now. Who moves
 * a table writes none.
 */
function shownBlocks(
  state: EditorState,
  sections: readonly LiveSection[],
  before: Omit<LivePreviews, 'sections'> | null,
): LivePreviewBlock[] {
  const { doc } = state;
  const edited = editedLines(state);
  return previewBlocks(sections, edited).filter(({ type, startLine, endLine, source }) => {
    if (type !== 'table' || before === null) return true;
    const isWritten = edited.some((line) => startLine <= line && line <= endLine + 1);
    return (
      !isWritten ||
      isCovered(before.decorations, doc.line(endLine).from) ||
      before.shown.some((block) => block.source === source)
    );
  });
}

function decorate(state: EditorState, shown: readonly LivePreviewBlock[]): DecorationSet {
  const { doc } = state;
  const renderOptions = state.facet(liveRenderOptions);
  const table = state.facet(liveTableInteraction);
  const component = state.facet(liveComponentInteraction);
  return Decoration.set(
    shown.map((block) => {
      const widget = new LiveBlockPreviewWidget(block, renderOptions, table, component);
      const { from } = doc.line(block.startLine);
      return Decoration.replace({ widget, block: true }).range(from, doc.line(block.endLine).to);
    }),
  );
}

function isSameList<Item>(one: readonly Item[], other: readonly Item[]): boolean {
  if (one === other) return true;
  return one.length === other.length && one.every((item, index) => item === other[index]);
}

/** Tables, diagrams, images and components as they look in the rendered document. */
export const livePreviews = StateField.define<LivePreviews>({
  create(state) {
    const sections = liveSections(state.doc.toJSON());
    const shown = shownBlocks(state, sections, null);
    return { sections, shown, decorations: decorate(state, shown) };
  },
  update(previews, transaction) {
    const { startState, state, docChanged, changes } = transaction;
    const change = docChanged ? changedLines(changes, startState.doc, state.doc) : null;
    const sections = change
      ? sectionsAfter(previews.sections, state.doc, change)
      : previews.sections;
    const moved = previews.decorations.map(changes);
    const isOtherText = change?.fromLine === 1 && change.oldEnd === startState.doc.lines;
    // Who writes on in a line changes nothing about the others, of which a long text has thousands.
    const isSameLine =
      sections === previews.sections &&
      !isOtherText &&
      isSameList(editedLines(startState), editedLines(state));
    const shown = isSameLine
      ? previews.shown
      : shownBlocks(state, sections, isOtherText ? null : { ...previews, decorations: moved });
    const isSame =
      isSameList(shown, previews.shown) &&
      startState.facet(liveRenderOptions) === state.facet(liveRenderOptions);
    if (isSame && sections === previews.sections && !docChanged) return previews;
    return { sections, shown, decorations: isSame ? moved : decorate(state, shown) };
  },
  provide: (field) => EditorView.decorations.from(field, ({ decorations }) => decorations),
});

export interface PreviewRange extends TextRange {
  readonly type: LivePreviewBlock['type'];
}

/** The previews that a stretch of the text touches, also at their edges. */
export function previewsAt(state: EditorState, from: number, to = from): readonly PreviewRange[] {
  const { doc } = state;
  const [first, last] = [doc.lineAt(from).number, doc.lineAt(to).number];
  const { shown = [] } = state.field(livePreviews, false) ?? {};
  return shown
    .filter(({ startLine, endLine }) => startLine <= last && first <= endLine)
    .map(({ type, startLine, endLine }) => ({
      type,
      from: doc.line(startLine).from,
      to: doc.line(endLine).to,
    }));
}

/** A place, or the nearest one beside the preview that covers it; null where a document has no other. */
export function besidePreviews(state: EditorState, position: number): number | null {
  const [preview] = previewsAt(state, position);
  if (!preview) return position;
  const beside = [preview.to + 1, preview.from - 1].find(
    (place) => place >= 0 && place <= state.doc.length && previewsAt(state, place).length === 0,
  );
  return beside ?? null;
}

/** What a line belongs to that takes several lines, or has a preview; undefined for a text. */
export function sectionAt(state: EditorState, line: number): LiveSection | undefined {
  const { sections = [] } = state.field(livePreviews, false) ?? {};
  const section = sections[firstWhere(sections, ({ endLine }) => endLine >= line)];
  return section && section.startLine <= line ? section : undefined;
}

/** The block of a line that has a preview, also while it is shown as text. */
export function previewBlockAt(state: EditorState, line: number): LivePreviewBlock | undefined {
  const section = sectionAt(state, line);
  return section && isPreviewBlock(section) ? section : undefined;
}

/** The block that a line ends, so that what is written behind it would break it; null for a text. */
export function blockEndingAt(state: EditorState, line: number): LiveSection | null {
  const section = sectionAt(state, line);
  if (section?.endLine !== line) return null;
  if (isPreviewBlock(section)) return section;
  const [opening, { text }] = [state.doc.line(section.startLine), state.doc.line(line)];
  const isClosed =
    section.type === 'frontmatter' ? text.trim() === '---' : endsCode(text, opening.text);
  return isClosed && section.startLine < line ? section : null;
}

/** Previews learn their line numbers from where they stand, so that none is drawn anew for a move. */
export const previewLineNumbers: Extension = EditorView.updateListener.of(
  ({ view, state: { doc }, docChanged, viewportChanged }) => {
    if (!docChanged && !viewportChanged) return;
    for (const preview of view.contentDOM.querySelectorAll<HTMLElement>('.cm-live-block-preview')) {
      const { number } = doc.lineAt(view.posAtDOM(preview));
      const { liveBlockStart, liveBlockEnd } = preview.dataset;
      const lines = Number(liveBlockEnd) - Number(liveBlockStart);
      preview.dataset['liveBlockStart'] = String(number);
      preview.dataset['liveBlockEnd'] = String(number + lines);
    }
  },
);
