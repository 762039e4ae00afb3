import { expect, test } from 'vitest';
import { flowchartGraph } from './flowchart-graph.js';

test('labels become plain text, and what has no name gets one', () => {
  const vertices = new Map([
    ['A', { text: ['Read <b>the</b>', 'file<BR />now'] }],
    ['B', { text: ' <i></i> ' }],
    ['C', {}],
  ]);
  const edges = [{ id: 'L_A_B_0', start: 'A', end: 'B', text: 'if<br>found' }, {}];
  expect(flowchartGraph({ getVertices: () => vertices, getEdges: () => edges })).toEqual({
    nodes: [
      { id: 'A', label: 'Read the file · now' },
      { id: 'B', label: 'B' },
      { id: 'C', label: 'C' },
    ],
    edges: [
      { id: 'L_A_B_0', start: 'A', end: 'B', label: 'if · found' },
      { id: 'edge-1', start: '', end: '', label: '' },
    ],
  });
});

test.each([{}, { getVertices: () => ({}), getEdges: () => [] }])(
  'another model has no graph',
  (model) => {
    expect(flowchartGraph(model)).toBe(null);
  },
);
