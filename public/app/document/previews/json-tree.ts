import { createElement } from '../../../create-element.js';
import { jsonAsWritten, WrittenNumber } from '../../../json-value.js';
import { fillAsNeeded } from './late-content.js';
import { openablePart } from './openable-part.js';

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
  const text = createElement('span', `json-tree-value is-${type}`, {}, [jsonAsWritten(value)]);
  return createElement('div', `json-tree-node is-${type}`, {}, [
    createElement('div', 'json-tree-row', {}, [...keyElements(key), text]),
  ]);
}

/**
 * A parsed JSON value as a tree that opens; only its first level stands open at first. The place is
 * where the value stands in the file.
 */
export function jsonTreeNode(
  value: unknown,
  place = '',
  key: string | null = null,
  depth = 0,
): HTMLElement {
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
  const content = createElement('div', 'json-tree-children');
  const make = () =>
    fillAsNeeded(content, () => {
      const [name, entry] = entries[content.childElementCount] ?? [];
      if (name === undefined) return undefined;
      return jsonTreeNode(entry, `${place}\0${name}`, name, depth + 1);
    });
  const className = `json-tree-node is-${type}`;
  return openablePart({ className, place, summary, content, isOpen: depth === 0, make });
}
