import { WrittenNumber } from '../../../ndjson.js';
import { createElement } from '../../core/create-element.js';
import { fillAsNeeded, makeContent, makeLater } from './late-content.js';

/** The browser can lay out only so many elements inside each other. What lies deeper is shown as text. */
const DEEPEST_LEVEL = 100;

type JsonValueType = 'array' | 'null' | 'object' | 'string' | 'number' | 'boolean';

function jsonValueType(value: unknown): JsonValueType {
  if (value === null) return 'null';
  if (Array.isArray(value)) return 'array';
  if (value instanceof WrittenNumber) return 'number';
  const type = typeof value;
  return type === 'string' || type === 'number' || type === 'boolean' ? type : 'object';
}

function keyElements(key: string | null): Node[] {
  return key === null ? [] : [createElement('span', 'json-tree-key', {}, [`${key}: `])];
}

function textNode(value: unknown, type: JsonValueType, key: string | null): HTMLElement {
  const text = createElement('span', `json-tree-value is-${type}`, {}, [JSON.stringify(value)]);
  return createElement('div', `json-tree-node is-${type}`, {}, [
    createElement('div', 'json-tree-row', {}, [...keyElements(key), text]),
  ]);
}

/** A parsed JSON value as a tree that opens; only its first level stands open. */
export function jsonTreeNode(value: unknown, key: string | null = null, depth = 0): HTMLElement {
  const type = jsonValueType(value);
  const isPrimitive = typeof value !== 'object' || value === null || value instanceof WrittenNumber;
  if (isPrimitive || depth === DEEPEST_LEVEL) return textNode(value, type, key);

  const entries = Object.entries(value);
  const summary = createElement('summary', 'json-tree-summary', {}, [
    ...keyElements(key),
    createElement('span', 'json-tree-meta', {}, [
      `${type === 'array' ? 'Array' : 'Object'}(${entries.length})`,
    ]),
  ]);
  const children = createElement('div', 'json-tree-children');
  const details = createElement('details', `json-tree-node is-${type}`, { open: depth === 0 }, [
    summary,
    children,
  ]);
  makeLater(children, () => {
    fillAsNeeded(children, entries.length, (index) => {
      const [name, entry] = entries[index] ?? [];
      return jsonTreeNode(entry, name, depth + 1);
    });
  });
  if (depth === 0) makeContent(children);
  else details.addEventListener('toggle', () => makeContent(children), { once: true });
  return details;
}
