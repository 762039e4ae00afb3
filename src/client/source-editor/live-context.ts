import { Facet, StateEffect } from '@codemirror/state';
import type { EditorView, ViewUpdate } from '@codemirror/view';
import type { MarkdownRenderOptions } from '../../types/documents.js';
import type { LivePreviewBlock } from './previews/live-blocks.js';

/** The cursor line shows its Markdown again. */
export const livePreviewEnterEffect = StateEffect.define<true>();

/** The cursor line is drawn like every other line. */
export const livePreviewExitEffect = StateEffect.define<true>();

/** What an interaction with previews asks of its editor. */
export interface LiveInteractionOptions<Selection> {
  /** Null while the editor is being made. */
  readonly getView: () => EditorView | null;
  readonly getMode: () => string;
  readonly isEditable: () => boolean;
  readonly locale: string | null | undefined;
  readonly documentRoot: Document;
  readonly onSelect: (selection: Selection) => void;
}

/** Editing inside previews. While one has a selection, the editor lets no typed text through. */
interface LiveInteraction {
  /** Brings a new preview to life. */
  mount(container: HTMLElement, block: LivePreviewBlock): void;
  /** Told of every update before anybody else, so that a selection stays with its block. */
  handleUpdate(update: ViewUpdate): void;
  handlePointerDown(event: PointerEvent): void;
  /** True when the key was meant for the interaction. */
  handleKeyDown(event: KeyboardEvent): boolean;
  refreshPositions(): void;
  hasSelection(): boolean;
  destroy(): void;
}

/** A rectangle of table cells, by the table's first line. Row 0 is the header. */
export interface LiveTableSelection {
  readonly startLine: number;
  readonly anchorRow: number;
  readonly anchorColumn: number;
  readonly focusRow: number;
  readonly focusColumn: number;
}

export interface LiveTableInteraction extends LiveInteraction {
  handlePointerMove(event: PointerEvent): void;
  handlePointerUp(event: PointerEvent): void;
  handlePointerCancel(event: PointerEvent): void;
  handleDocumentPointerUp(event: PointerEvent): void;
  handleDocumentPointerCancel(event: PointerEvent): void;
  /** Whether selected cells are what is copied, cut or pasted over. */
  handleClipboard(event: ClipboardEvent): boolean;
  handleTextWithoutKey(event: InputEvent): void;
  /** An open cell is committed, or cancelled with `commit` false. */
  clearSelection(options?: { readonly commit?: boolean }): void;
  /** Writes the open cell's text and opens the cell that is `move` cells further. */
  commitEditor(options?: { readonly move?: number }): boolean;
  cancelEditor(): boolean;
  /** Writes what was typed so far, and leaves the cell open for more. */
  saveEditor(): void;
}

export interface LiveComponentSelection {
  readonly startLine: number;
  /** Empty when the preview does not name its component. */
  readonly component: string;
}

export interface LiveComponentInteraction extends LiveInteraction {
  /** A press anywhere in the page. */
  handleDocumentPointerDown(event: PointerEvent): boolean;
  clearSelection(): void;
}

// Previews find what they need in the editor's state: the modules behind it know the previews.

export const liveRenderOptions = Facet.define<MarkdownRenderOptions, MarkdownRenderOptions>({
  combine: ([options = {}]) => options,
});

export const liveTableInteraction = Facet.define<LiveTableInteraction, LiveTableInteraction | null>(
  { combine: ([interaction = null]) => interaction },
);

export const liveComponentInteraction = Facet.define<
  LiveComponentInteraction,
  LiveComponentInteraction | null
>({ combine: ([interaction = null]) => interaction });
