import { expect, test } from 'vitest';
import { createTranslator } from '../../../public/i18n.js';
import { renderFlowDiagram } from './flow-diagram.js';
import { MDX_MESSAGES } from './messages.js';

function render(body: string, attributes = {}): string {
  return renderFlowDiagram(body, attributes, createTranslator(MDX_MESSAGES));
}

/** The boxes with their labels, the edges from one box to the next, and the size of the figure. */
function drawing(body: string) {
  const html = render(body);
  const boxes = html.matchAll(/<rect x="([\d.]+)" y="([\d.]+)".*?<\/text>/g);
  return {
    boxes: Array.from(boxes, ([box, x, y]) => [
      Array.from(box.matchAll(/<tspan[^>]*>([^<]*)/g), ([, line]) => line).join('/'),
      Number(x),
      Number(y),
    ]),
    edges: html.match(/class="mdx-flow-edge"/g)?.length ?? 0,
    size: /viewBox="0 0 (\d+ \d+)"/.exec(html)?.[1],
  };
}

test('a diagram is a figure of boxes joined by curves', () => {
  const body = JSON.stringify({
    nodes: [
      { id: 'a', label: 'A & B', type: 'Start', note: 'First' },
      { key: 'b', kind: 'question' },
    ],
    links: [{ source: 'a', to: 'b', title: 'then' }, { from: 'a', to: 'x' }, 5],
  });
  expect(render(body, { title: 'Flow', note: 'Draft' })).toBe(
    '<figure class="mdx-component mdx-flow-diagram" data-mdx-component="FlowDiagram">' +
      '<figcaption>Flow</figcaption><div class="mdx-flow-scroll">' +
      '<svg viewBox="0 0 760 258" role="img" aria-label="Flow">' +
      '<defs><marker id="mdx-flow-arrow" viewBox="0 0 10 10" refX="9" refY="5" markerWidth="6" markerHeight="6" orient="auto-start-reverse">' +
      '<path d="M 0 0 L 10 5 L 0 10 z"/></marker></defs>' +
      '<path class="mdx-flow-edge" d="M 380.0 92.0 C 380.0 129.0, 380.0 129.0, 380.0 166.0"/>' +
      '<text class="mdx-flow-edge-label" x="380.0" y="122.0" text-anchor="middle">then</text>' +
      '<g class="mdx-flow-node is-start"><title>First</title>' +
      '<rect x="280.0" y="28.0" width="200" height="64" rx="8"/>' +
      '<text text-anchor="middle"><tspan x="380.0" y="65.0">A &amp; B</tspan></text></g>' +
      '<g class="mdx-flow-node is-decision">' +
      '<rect x="280.0" y="166.0" width="200" height="64" rx="8"/>' +
      '<text text-anchor="middle"><tspan x="380.0" y="203.0">b</tspan></text></g>' +
      '</svg></div><p class="mdx-flow-note">Draft</p></figure>',
  );
  expect(render('id\na')).toContain('aria-label="Flow diagram"');
});

test.each([
  [
    'rows name what follows',
    'id,next\n01,"02, 03,x"\n02,\n03,',
    {
      edges: 2,
      boxes: [
        ['01', 280, 28],
        ['02', 163, 166],
        ['03', 397, 166],
      ],
    },
  ],
  [
    'a row without an id shows its position',
    'key,next\na,b\nb,',
    {
      edges: 1,
      boxes: [
        ['1', 280, 28],
        ['2', 280, 166],
      ],
    },
  ],
  [
    'texts as nodes',
    '{"nodes": ["A", "B"]}',
    {
      edges: 0,
      boxes: [
        ['1', 163, 28],
        ['2', 397, 28],
      ],
    },
  ],
  [
    'a node stands below the longest path to it',
    'id,next\na,"b,c"\nb,\nc,b',
    {
      boxes: [
        ['a', 280, 28],
        ['b', 280, 304],
        ['c', 280, 166],
      ],
    },
  ],
  [
    'a cycle follows an empty level',
    'id,next\na,b\nb,a',
    {
      size: '760 396',
      boxes: [
        ['a', 280, 166],
        ['b', 280, 304],
      ],
    },
  ],
  [
    'wide levels widen the figure',
    'id,next\na,"b,c,d,e"\nb,\nc,\nd,\ne,',
    {
      size: '958 258',
      boxes: [
        ['a', 379, 28],
        ['b', 28, 166],
        ['c', 262, 166],
        ['d', 496, 166],
        ['e', 730, 166],
      ],
    },
  ],
  [
    'nodes that share an id share a box and count once',
    'id,label,next\na,A,"b,c"\na,A2,\nc,C,d\nd,D,b\nb,B,e\ne,E,',
    {
      edges: 5,
      boxes: [
        ['A', 397, 28],
        ['A2', 397, 28],
        ['C', 280, 166],
        ['D', 280, 304],
        ['B', 280, 442],
        ['E', 280, 580],
      ],
    },
  ],
])('%s', (_, body, expected) => {
  expect(drawing(body)).toMatchObject(expected);
});

test.each([
  ['x'.repeat(30), ['x'.repeat(24), 'x'.repeat(6)]],
  ['x'.repeat(80), ['x'.repeat(24), 'x'.repeat(24), `${'x'.repeat(11)}...`]],
  ['图'.repeat(30), ['图'.repeat(14), '图'.repeat(14), '图图']],
])('the label %s breaks into lines', (label, lines) => {
  expect(drawing(`id,label\na,${label}`).boxes).toEqual([[lines.join('/'), 280, 28]]);
});

test.each(['{"nodes": [null]}', '{"nodes": [{}], "edges": 5}', '{"nodes": [{}], "links": [null]}'])(
  'the graph %s is refused',
  (body) => {
    expect(() => render(body)).toThrow('must be a list of objects');
  },
);
