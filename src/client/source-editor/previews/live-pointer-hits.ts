import type { Line } from '@codemirror/state';
import type { EditorView } from '@codemirror/view';
import type {
  LiveFrontmatterField,
  LiveHit,
  LiveMarkdownLink,
} from '../../../types/source-editor.js';
import { closestElement } from '../closest-element.js';
import {
  liveFrontmatterFieldAtPosition,
  liveFrontmatterFieldForLine,
  liveMarkdownLinkAtPosition,
  liveMarkdownLinksForLine,
} from '../lines/live-lines.js';

interface PressedLine extends LiveHit {
  readonly text: string;
  /** The pointer's offset in the line; null when it points elsewhere. */
  readonly offset: number | null;
}

function pressedLine(event: MouseEvent, view: EditorView, selector: string): PressedLine | null {
  // Other buttons ask for the menu of words, which may be selected.
  if (event.button !== 0) return null;
  const element = closestElement(event.target, selector);
  if (!element) return null;
  const { doc } = view.state;
  const position = view.posAtCoords({ x: event.clientX, y: event.clientY });
  const number = Number(element.dataset['liveLine']);
  let line: Line | null = position === null ? null : doc.lineAt(position);
  if (number >= 1 && number <= doc.lines) line = doc.line(number);
  if (!line) return null;
  const isOnLine = position !== null && line.from <= position && position <= line.to;
  return {
    element,
    line: line.number,
    text: line.text,
    offset: isOnLine ? position - line.from : null,
  };
}

/** The rendered link under a press. */
export function liveMarkdownLinkFromMouseEvent(
  event: MouseEvent,
  view: EditorView,
): (LiveMarkdownLink & LiveHit) | null {
  const pressed = pressedLine(event, view, '.cm-live-link-text[data-live-link="true"]');
  if (!pressed) return null;
  const { element, line, text, offset } = pressed;
  const { liveLinkFrom, liveLinkTo } = element.dataset;
  const link =
    (offset === null ? null : liveMarkdownLinkAtPosition(text, offset)) ??
    liveMarkdownLinksForLine(text).find(
      ({ from, to }) => from === Number(liveLinkFrom) && to === Number(liveLinkTo),
    );
  return link ? { ...link, line, element } : null;
}

/** The frontmatter field under a press. */
export function liveFrontmatterFieldFromMouseEvent(
  event: MouseEvent,
  view: EditorView,
): (LiveFrontmatterField & LiveHit) | null {
  const pressed = pressedLine(event, view, '.cm-live-frontmatter-token[data-live-frontmatter-key]');
  if (!pressed) return null;
  const { element, line, text, offset } = pressed;
  const field =
    (offset === null ? null : liveFrontmatterFieldAtPosition(text, offset)) ??
    liveFrontmatterFieldForLine(text);
  const isPressed = field?.key === element.dataset['liveFrontmatterKey'];
  return field && isPressed ? { ...field, line, element } : null;
}
