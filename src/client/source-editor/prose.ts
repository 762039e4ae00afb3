import { ensureSyntaxTree, syntaxTree } from '@codemirror/language';
import type { EditorState } from '@codemirror/state';

const OTHER_THAN_PROSE = new Set(['FencedCode', 'CodeBlock', 'InlineCode', 'Frontmatter']);

/** Longer than a document takes to be read up to the cursor, short enough to wait for. */
const PARSE_MS = 100;

/** Whether Markdown means something at a place: not in code, and not in the frontmatter. */
export function isProse(state: EditorState, position: number): boolean {
  const tree = ensureSyntaxTree(state, position, PARSE_MS) ?? syntaxTree(state);
  for (let node = tree.resolveInner(position, -1); node.parent; node = node.parent) {
    const isInside = node.name !== 'InlineCode' || position < node.to;
    if (OTHER_THAN_PROSE.has(node.name) && isInside) return false;
  }
  return true;
}
