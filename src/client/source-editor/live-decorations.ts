import type { Extension } from '@codemirror/state';
import type { EditorView } from '@codemirror/view';
import type { LiveFrontmatterField, LiveHit, LiveMarkdownLink } from '../../types/source-editor.js';

/** Draws the document's Markdown; `liveEditingSuppression` stands before it in the Live slot. */
export const liveMarkdown: Extension = [];

/** The rendered link under a press. */
export function liveMarkdownLinkFromMouseEvent(
  _event: MouseEvent,
  _view: EditorView,
): (LiveMarkdownLink & LiveHit) | null {
  return null;
}

/** The frontmatter field under a press. */
export function liveFrontmatterFieldFromMouseEvent(
  _event: MouseEvent,
  _view: EditorView,
): (LiveFrontmatterField & LiveHit) | null {
  return null;
}
