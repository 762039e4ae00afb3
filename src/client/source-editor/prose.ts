import { ensureSyntaxTree, syntaxTree } from '@codemirror/language';
import type { EditorState, Text } from '@codemirror/state';

const CODE = new Set(['FencedCode', 'CodeBlock', 'InlineCode']);

/** Longer than a document takes to be read up to the cursor, short enough to wait for. */
const PARSE_MS = 100;

function isInFrontmatter(doc: Text, position: number): boolean {
  if (doc.line(1).text.trim() !== '---') return false;
  const last = doc.lineAt(position).number;
  for (let line = 2; line < last; line += 1) if (doc.line(line).text.trim() === '---') return false;
  return true;
}

function isInCode(state: EditorState, position: number): boolean {
  const tree = ensureSyntaxTree(state, position, PARSE_MS) ?? syntaxTree(state);
  for (let node = tree.resolveInner(position, -1); node.parent; node = node.parent) {
    const isInside = node.name !== 'InlineCode' || position < node.to;
    if (CODE.has(node.name) && isInside) return true;
  }
  return false;
}

/** Whether Markdown means something at a place: not in code, and not in the frontmatter. */
export function isProse(state: EditorState, position: number): boolean {
  return !isInFrontmatter(state.doc, position) && !isInCode(state, position);
}
