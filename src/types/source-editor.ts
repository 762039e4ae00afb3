import type { MarkdownRenderOptions } from './documents.js';
import type { TextRange } from './source-lines.js';

/** What a press on a rendered link in Live mode reports. Offsets count from the start of the line. */
export interface LiveMarkdownLink extends TextRange {
  readonly textFrom: number;
  readonly textTo: number;
  readonly destinationFrom: number;
  readonly destinationTo: number;
  readonly text: string;
  readonly href: string;
}

/** A "key: value" line of the frontmatter. Offsets count from the start of the line. */
export interface LiveFrontmatterField extends TextRange {
  readonly keyFrom: number;
  readonly keyTo: number;
  readonly valueFrom: number;
  readonly valueTo: number;
  readonly key: string;
  readonly value: string;
}

/** Where something lies that was pressed in Live mode. */
export interface LiveHit {
  readonly line: number;
  readonly element: HTMLElement;
}

interface LivePress {
  readonly event: MouseEvent;
}

export type LiveLinkClick = LiveMarkdownLink & LiveHit & LivePress;
export type LiveFrontmatterClick = LiveFrontmatterField & LiveHit & LivePress;

export interface LiveImageClick extends LivePress {
  /** The first line of the image's block. */
  readonly line: number;
  readonly image: HTMLElement;
}

/** What the image toolbar does to the line of an image. */
export type ImageLineAction = 'align-left' | 'align-center' | 'shrink' | 'grow' | 'caption';

export interface SourceEditorScroll {
  readonly scrollTop: number;
  readonly scrollHeight: number;
  readonly clientHeight: number;
  /** The line at the top of the visible area. */
  readonly visibleLine: number | null;
}

/** A command of the list that "/" opens at the start of a line. */
export interface SlashCommand {
  /** The word behind the "/". */
  readonly label: string;
  readonly detail: 'Markdown' | 'MDX-lite';
  readonly locale: string;
  readonly title: string;
  readonly description: string;
  /** The page asks for what is inserted. */
  readonly custom?: 'link' | 'doclink';
  /** The inserted text only means something in an ".mdx" document. */
  readonly requiresMdx?: boolean;
}

interface SlashCommandContext {
  readonly documentPath: string;
}

/** What the page inserts for a command of its own; without an offset the cursor goes to the end. */
export type SlashCommandAnswer =
  | string
  | { readonly text?: string; readonly cursorOffset?: number }
  | null
  | undefined;

export interface SourceEditorOptions {
  readonly parent?: HTMLElement;
  readonly doc?: string;
  /** What the text is called by those who hear the page. */
  readonly label?: string;
  readonly locale?: string | null | undefined;
  /** Used where `locale` is absent. */
  readonly language?: string | null | undefined;
  readonly theme?: string | undefined;

  /** The open document's path, empty when none is open: tells one document from another. */
  readonly getDocumentPath?: () => string;
  readonly getRenderOptions?: () => MarkdownRenderOptions;

  /** Told of every change of the text that did not come through `setValue`. */
  readonly onChange?: (text: string) => void;
  readonly onFocusChange?: (focused: boolean) => void;
  readonly onScroll?: (metrics: SourceEditorScroll) => void;
  readonly onLineSelect?: (lineNumber: number, event: MouseEvent) => void;
  readonly onBlankClick?: (event: MouseEvent) => void;
  readonly onImageClick?: (click: LiveImageClick) => void;
  readonly onLinkClick?: (link: LiveLinkClick) => void;
  /** With the answer false the press only places the cursor. */
  readonly onFrontmatterClick?: (field: LiveFrontmatterClick) => boolean | void;
  /** A table cell or a component was selected, so its own toolbar takes over. */
  readonly onContextToolbarSelect?: () => void;

  /** Answers the text to insert for a pasted image, empty for nothing. */
  readonly onPasteImage?: (file: File) => Promise<string> | string;
  /** Answers the text to insert for a pasted address, empty for nothing. */
  readonly onPasteText?: (
    text: string,
    context: { readonly selectedText: string },
  ) => Promise<string> | string;
  readonly onSlashCommand?: (
    command: SlashCommand,
    context: SlashCommandContext,
  ) => Promise<SlashCommandAnswer> | SlashCommandAnswer;
  /** Answers false when the command must not run. */
  readonly onBeforeSlashCommand?: (
    command: SlashCommand,
    context: SlashCommandContext,
  ) => Promise<boolean> | boolean;
}

/** A key, what was pasted, or the letters that came of a key or an input method. */
export type EarlyInput = KeyboardEvent | ClipboardEvent | string;

/** The editor of one page, which shows one document after the other. Lines count from 1. */
export interface SourceEditor {
  getValue(): string;
  /** Sets what unpublished changes are measured against. */
  setDocumentChangeBaseline(baseline?: {
    readonly source?: string | undefined;
    readonly available?: boolean;
    readonly showDeletions?: boolean;
  }): void;
  setShowDeletedChanges(showDeletions: boolean): void;
  /**
   * Replaces the text without telling `onChange`: by another document, or with `preserveSelection`
   * by a newer text of the same one.
   */
  setValue(
    value: string,
    options?: { readonly preserveSelection?: boolean; readonly highlightChanges?: boolean },
  ): void;
  /** The document has another path from here on: undo and an open table cell stay. */
  keepDocument(): void;
  focus(): void;
  hasFocus(): boolean;
  selectedText(): string;
  /**
   * Where the writer goes on: at the cursor, or behind what has the keys in its place. Null where nobody has
   * put the cursor anywhere.
   */
  writersRange(): TextRange | null;
  selectText(range: TextRange): void;
  /** Writes what was typed before the document was there. */
  replay(inputs: readonly EarlyInput[]): void;
  findMatches(query: string): TextRange[];
  setSearchMatches(
    matches: readonly TextRange[],
    activeIndex: number,
    options?: { readonly reveal?: boolean },
  ): void;
  clearSearchMatches(): void;
  /** "source" and "live" edit; any other mode is for an editor that is out of sight. */
  setMode(mode: string): void;
  setEditable(editable: boolean): void;
  setTheme(theme: string): void;
  /** With `keepsCursor` the line is as far up as the cursor allows that is to stay in sight. */
  scrollToLine(lineNumber: number, options?: { readonly keepsCursor?: boolean }): void;
  visibleLine(): number | null;
  /** The function that comes back leads to what is in sight now. */
  keepPlace(): () => void;
  isCursorInSight(): boolean;
  /**
   * Keys must not change what nobody sees: puts a cursor elsewhere into the first visible words. To a line that
   * was asked for it always goes.
   */
  bringCursorIntoSight(wantedLine?: number): void;
  setSelectedLines(lines: readonly number[]): void;
  /** Ends the selection of table cells or of a component; an open cell is committed. */
  clearLiveContextSelection(): void;
  /** After a press on an image, a link or a field its toolbar has the keys, until this gives them back. */
  returnKeys(): void;
  /** Takes what was typed in an open table cell into the text. The cell stays open for more. */
  saveOpenCell(): void;
  replaceLine(
    lineNumber: number,
    text: string,
    options?: { readonly preserveSelection?: boolean },
  ): boolean;
  lineRect(
    lineNumber: number,
  ): { readonly left: number; readonly top: number; readonly height: number } | null;
  imageElement(lineNumber: number): HTMLElement | null;
  linkElement(lineNumber: number, from: number, to: number): HTMLElement | null;
  frontmatterFieldElement(lineNumber: number, key: string): HTMLElement | null;
  replaceDocument(value: string): true;
  deleteLine(lineNumber: number): boolean;
  destroy(): void;
}
