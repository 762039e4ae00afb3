import { escapeText } from '../html-escape.js';
import { MAX_ITEMS, restNote } from './bounds.js';
import { BOX_HEIGHT, BOX_WIDTH, layoutFlowDiagram, type FlowLayout } from './flow-layout.js';
import { extractFlowDiagram, type FlowEdge, type FlowNode } from './flow-model.js';
import { textElement } from './markup.js';
import type { MdxTranslator } from './messages.js';
import { coordinate, svgElement } from './svg-element.js';
import type { MdxLiteAttributes } from './syntax.js';

const LINE_HEIGHT = 15;
const MAX_LABEL_WIDTH = 14;
const MAX_LABEL_LINES = 3;
const CUT_LINE_LENGTH = 11;

const ARROW_MARKER = svgElement(
  'marker',
  {
    id: 'mdx-flow-arrow',
    viewBox: '0 0 10 10',
    refX: 9,
    refY: 5,
    markerWidth: 6,
    markerHeight: 6,
    orient: 'auto-start-reverse',
  },
  svgElement('path', { d: 'M 0 0 L 10 5 L 0 10 z' }),
);

/** Breaks between any two characters; a character beyond ASCII is taken as nearly twice as wide. */
function wrapFlowText(label: string): string[] {
  const lines: string[][] = [];
  let width = Number.POSITIVE_INFINITY;
  for (const character of label) {
    const characterWidth = (character.codePointAt(0) ?? 0) > 127 ? 1 : 0.56;
    if (width + characterWidth > MAX_LABEL_WIDTH) {
      lines.push([]);
      width = 0;
    }
    lines.at(-1)?.push(character);
    width += characterWidth;
  }
  return lines.slice(0, MAX_LABEL_LINES).map((line, index) => {
    const cut = index === MAX_LABEL_LINES - 1 && lines.length > MAX_LABEL_LINES;
    return cut ? `${line.slice(0, CUT_LINE_LENGTH).join('')}...` : line.join('');
  });
}

function renderFlowEdge({ from, to, label }: FlowEdge, { positions }: FlowLayout): string {
  const [source, target] = [positions.get(from), positions.get(to)];
  if (!source || !target) return '';
  const start = { x: source.x + BOX_WIDTH / 2, y: source.y + BOX_HEIGHT };
  const end = { x: target.x + BOX_WIDTH / 2, y: target.y };
  const middle = (start.y + end.y) / 2;
  const point = (x: number, y: number): string => `${coordinate(x)} ${coordinate(y)}`;
  const curve = [point(start.x, middle), point(end.x, middle), point(end.x, end.y)].join(', ');
  const path = svgElement('path', {
    class: 'mdx-flow-edge',
    d: `M ${point(start.x, start.y)} C ${curve}`,
  });
  if (label === '') return path;
  const text = svgElement(
    'text',
    {
      class: 'mdx-flow-edge-label',
      x: coordinate((start.x + end.x) / 2),
      y: coordinate(middle - 7),
      'text-anchor': 'middle',
    },
    escapeText(label),
  );
  return path + text;
}

function renderFlowNode({ id, label, type, note }: FlowNode, { positions }: FlowLayout): string {
  const box = positions.get(id);
  if (!box) return '';
  const lines = wrapFlowText(label);
  const firstLine = box.y + BOX_HEIGHT / 2 - ((lines.length - 1) * LINE_HEIGHT) / 2 + 5;
  const spans = lines.map((line, index) => {
    const y = coordinate(firstLine + index * LINE_HEIGHT);
    return svgElement('tspan', { x: coordinate(box.x + BOX_WIDTH / 2), y }, escapeText(line));
  });
  return svgElement(
    'g',
    { class: `mdx-flow-node is-${type}` },
    textElement('title', '', note),
    svgElement('rect', {
      x: coordinate(box.x),
      y: coordinate(box.y),
      width: BOX_WIDTH,
      height: BOX_HEIGHT,
      rx: 8,
    }),
    svgElement('text', { 'text-anchor': 'middle' }, ...spans),
  );
}

export function renderFlowDiagram(
  body: string,
  attributes: MdxLiteAttributes,
  translate: MdxTranslator,
): string {
  const model = extractFlowDiagram(body);
  if (model.nodes.length === 0) throw new Error('FlowDiagram requires nodes.');
  const nodes = model.nodes.slice(0, MAX_ITEMS);
  const ids = new Set(nodes.map(({ id }) => id));
  const edges = model.edges
    .slice(0, MAX_ITEMS)
    .filter(({ from, to }) => ids.has(from) && ids.has(to));
  const layout = layoutFlowDiagram({ nodes, edges });
  const svg = svgElement(
    'svg',
    {
      viewBox: `0 0 ${layout.width} ${layout.height}`,
      role: 'img',
      'aria-label': attributes.title || translate('flow.ariaLabel'),
    },
    svgElement('defs', {}, ARROW_MARKER),
    edges.map((edge) => renderFlowEdge(edge, layout)).join(''),
    nodes.map((node) => renderFlowNode(node, layout)).join(''),
  );
  return (
    '<figure class="mdx-component mdx-flow-diagram" data-mdx-component="FlowDiagram">' +
    textElement('figcaption', '', attributes.title) +
    `<div class="mdx-flow-scroll">${svg}</div>` +
    textElement('p', 'mdx-flow-note', attributes.note) +
    restNote(Math.max(model.nodes.length, model.edges.length) > MAX_ITEMS, translate) +
    '</figure>'
  );
}
