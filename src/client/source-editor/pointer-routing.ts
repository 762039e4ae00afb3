import type { EditorView } from '@codemirror/view';
import type { SourceEditorOptions } from '../../types/source-editor.js';
import { closestElement } from './closest-element.js';
import { copySource, sourceAt } from './copied-source.js';
import { lineNumberFromGutterEvent } from './gutter-press.js';
import { giveKeys, pressedSource, returnKeys } from './key-owner.js';
import type { LiveComponentInteraction, LiveTableInteraction } from './live-context.js';
import {
  liveFrontmatterFieldFromMouseEvent,
  liveMarkdownLinkFromMouseEvent,
} from './previews/live-pointer-hits.js';

interface PressOptions extends Pick<
  SourceEditorOptions,
  'onLineSelect' | 'onBlankClick' | 'onImageClick' | 'onLinkClick' | 'onFrontmatterClick'
> {
  readonly getMode: () => string;
}

interface RoutingOptions extends PressOptions {
  readonly documentRoot: Document;
  readonly table: LiveTableInteraction;
  readonly component: LiveComponentInteraction;
  readonly onScroll: () => void;
}

/** Whether a press in Live mode hit no more than text or the space around it. */
export function isLiveBlankClick({ target }: Event): boolean {
  if (closestElement(target, '.live-edit-toolbar, .cm-live-block-preview-mdx')) return false;
  const line = closestElement(target, '.cm-line');
  if (line) return line === target;
  return closestElement(target, '.cm-content, .cm-scroller') !== null;
}

function takePress(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

/** Brings a press before the text, where the editor takes none, to the line beside it. */
function pressLineBeside(event: MouseEvent, view: EditorView, clientX: number): void {
  const { button, buttons, detail, shiftKey, ctrlKey, altKey, metaKey, clientY } = event;
  const beside = view.dom.ownerDocument.elementFromPoint(clientX, clientY);
  const target = closestElement(beside, '.cm-live-block-preview') ?? view.contentDOM;
  const keys = { shiftKey, ctrlKey, altKey, metaKey };
  const place = { button, buttons, detail, clientX, clientY };
  target.dispatchEvent(
    new MouseEvent(event.type, { ...keys, ...place, bubbles: true, cancelable: true }),
  );
}

/** Further than a hand trembles during a press. */
const DRAG_DISTANCE = 4;

/** Whoever presses a link and moves on selects its words. */
function selectOnDrag(event: MouseEvent, view: EditorView): void {
  const page = view.dom.ownerDocument;
  const pressing = new AbortController();
  // Before the editor, which then hears the same move.
  const before = { capture: true, signal: pressing.signal } as const;
  const follow = ({ clientX, clientY }: MouseEvent) => {
    if (Math.hypot(clientX - event.clientX, clientY - event.clientY) < DRAG_DISTANCE) return;
    pressing.abort();
    pressLineBeside(event, view, event.clientX);
  };
  page.addEventListener('mousemove', follow, before);
  page.addEventListener('mouseup', () => pressing.abort(), before);
}

function handleMouseDown(event: MouseEvent, view: EditorView, options: PressOptions): void {
  const lineNumber = lineNumberFromGutterEvent(event, view);
  if (lineNumber !== null) {
    event.preventDefault();
    returnKeys(view);
    options.onLineSelect?.(lineNumber, event);
    return;
  }
  // A press beside the text would take the focus away from it.
  if (event.target === view.scrollDOM) {
    event.preventDefault();
    const textStart = view.contentDOM.getBoundingClientRect().left + 1;
    // Further right there is only the scroll bar.
    if (event.clientX < textStart) {
      pressLineBeside(event, view, textStart);
      return;
    }
  }
  if (options.getMode() === 'live') handleLivePress(event, view, options);
}

function handleLivePress(event: MouseEvent, view: EditorView, options: PressOptions): void {
  const { target, button } = event;
  const isForButton = closestElement(target, '.cm-live-block-preview button') !== null;
  // These have heard of the press before.
  const withOwnPresses = '.cm-live-block-preview-mdx, .cm-live-table-cell-editor';
  if (!isForButton && closestElement(target, withOwnPresses)) return;
  const isForMenu = button !== 0 && closestElement(target, '.cm-live-block-preview') !== null;
  if (isForButton || isForMenu) {
    // Both leave the keys where they are.
    event.preventDefault();
    return;
  }
  if (target instanceof Node && takeLivePress(event, view, options)) {
    const place = view.posAtDOM(target);
    giveKeys(view, { kind: 'source', place, ...sourceAt(view.state, place) });
    view.focus();
    return;
  }
  giveKeys(view, null);
  if (isLiveBlankClick(event)) options.onBlankClick?.(event);
}

/** Whether a press is for something else than the text, which then has the keys too. */
function takeLivePress(event: MouseEvent, view: EditorView, options: PressOptions): boolean {
  if (closestElement(event.target, '.cm-live-block-preview-table')) {
    event.preventDefault();
    return true;
  }

  const link = liveMarkdownLinkFromMouseEvent(event, view);
  if (link) {
    takePress(event);
    options.onLinkClick?.({ ...link, event });
    selectOnDrag(event, view);
    return true;
  }

  const field = liveFrontmatterFieldFromMouseEvent(event, view);
  if (field) {
    if (options.onFrontmatterClick?.({ ...field, event }) === false) return false;
    takePress(event);
    return true;
  }

  const image = closestElement(event.target, '[data-tessen-image]');
  const preview = closestElement(event.target, '.cm-live-block-preview');
  const line = Number(preview?.dataset['liveBlockStart'] ?? NaN);
  if (image && Number.isInteger(line)) {
    takePress(event);
    options.onImageClick?.({ line, image, event });
    return true;
  }
  // Beside an image the editor puts its cursor.
  return preview !== null && !preview.matches('.cm-live-block-preview-image');
}

/**
 * Brings presses and keys to those who may want them, each before the editor's own handling. A press
 * that selects a component or a cell is prevented as a pointer event, so no mouse press follows it.
 */
export function routePointers(view: EditorView, options: RoutingOptions): () => void {
  const { table, component, documentRoot } = options;
  const root = view.dom;
  const page = documentRoot.defaultView ?? window;
  const routing = new AbortController();
  const { signal } = routing;
  const before = { capture: true, signal } as const;

  root.addEventListener('pointerdown', (event) => component.handlePointerDown(event), before);
  root.addEventListener('pointerdown', (event) => table.handlePointerDown(event), before);
  root.addEventListener('pointermove', (event) => table.handlePointerMove(event), before);
  root.addEventListener('pointerup', (event) => table.handlePointerUp(event), before);
  root.addEventListener('pointercancel', (event) => table.handlePointerCancel(event), before);

  documentRoot.addEventListener(
    'pointerup',
    (event) => table.handleDocumentPointerUp(event),
    before,
  );
  documentRoot.addEventListener(
    'pointercancel',
    (event) => table.handleDocumentPointerCancel(event),
    before,
  );
  documentRoot.addEventListener(
    'pointerdown',
    (event) => component.handleDocumentPointerDown(event),
    before,
  );
  documentRoot.addEventListener('keydown', (event) => component.handleKeyDown(event), before);

  root.addEventListener('keydown', (event) => table.handleKeyDown(event), before);
  root.addEventListener('beforeinput', (event) => table.handleTextWithoutKey(event), before);
  const exchange = (event: ClipboardEvent) => {
    if (table.handleClipboard(event) || event.type === 'paste') return;
    copySource(event, view, pressedSource(view.state));
  };
  for (const type of ['copy', 'cut', 'paste'] as const) {
    root.addEventListener(type, exchange, before);
  }
  root.addEventListener('mousedown', (event) => handleMouseDown(event, view, options), before);

  const refreshPositions = () => {
    table.refreshPositions();
    component.refreshPositions();
  };
  view.scrollDOM.addEventListener(
    'scroll',
    () => {
      refreshPositions();
      options.onScroll();
    },
    { signal },
  );
  page.addEventListener('resize', refreshPositions, { signal });

  return () => routing.abort();
}
