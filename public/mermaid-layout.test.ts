import { describe, expect, test } from 'vitest';
import {
  mermaidFlowchartSourceInfo,
  mermaidLayoutPresentation,
  mermaidNodeOverlapCount,
  mermaidShouldExploreSmartLayouts,
  mermaidSmartLayoutCandidateOptions,
  mermaidSourceWithFlowchartDirection,
  mermaidSvgMetrics,
  selectMermaidSmartLayout,
  type MermaidArrangement,
} from './mermaid-layout.js';

describe('the flowchart header', () => {
  test.each([
    ['GRAPH td\nA-->B', 'graph', 'TB', true],
    ['flowchart\nA', 'flowchart', 'TB', false],
    ['---\ntitle: x\n---\n%% note\n  flowchart  lr ; A-->B', 'flowchart', 'LR', true],
    ['graph RL\r\nA', 'graph', 'RL', true],
  ])('%j', (source, keyword, direction, explicitDirection) => {
    expect(mermaidFlowchartSourceInfo(source)).toMatchObject({
      keyword,
      direction,
      explicitDirection,
      explicitLayout: false,
    });
  });

  test.each(['sequenceDiagram\nA->>B: graph', 'graph LR A-->B', 'flowcharts\nA', ''])(
    '%j has none',
    (source) => {
      expect(mermaidFlowchartSourceInfo(source)).toBe(null);
      expect(mermaidSourceWithFlowchartDirection(source, 'LR')).toBe(source);
    },
  );

  test.each([
    ['flowchart-elk LR\nA', true],
    [' ---\r\nconfig:\r\n  layout : elk\r\n--- \r\nflowchart LR\r\nA', true],
    ['---\ntitle: my-layout: x\n---\nflowchart LR\nA["layout: x"]', false],
    ['%%{init: {flowchart: {\n defaultRenderer: elk}}}%%\nflowchart LR\nA', true],
    ['%%{init: {"flowchart": {"defaultRenderer": "elk"}}}%%\nflowchart LR\nA', true],
    ['%%{init: {"theme": "dark"}}%%\nflowchart LR\nA --> B["layout: x"]', false],
  ])('%j chooses its own layout: %j', (source, explicitLayout) => {
    expect(mermaidFlowchartSourceInfo(source)?.explicitLayout).toBe(explicitLayout);
  });

  test('takes another direction, and the rest stays as written', () => {
    const rest = ' ; A-->B\nC-->D\n graph LR';
    expect(mermaidSourceWithFlowchartDirection(`%% x\n  Graph  LR${rest}`, 'td')).toBe(
      `%% x\n  graph TB${rest}`,
    );
    expect(mermaidSourceWithFlowchartDirection(`flowchart-elk${rest}`, 'RL')).toBe(
      `flowchart RL${rest}`,
    );
  });
});

test('metrics come from the view box and the exact class names', () => {
  const svg = `<svg id="a" viewBox='-8, -4 200 100'><g class="nodes"><g class="node default"/>
    <g class='default node'/></g><path class="edge flowchart-link"/><g class="cluster"/></svg>`;
  expect(mermaidSvgMetrics(svg)).toEqual({
    x: -8,
    y: -4,
    width: 200,
    height: 100,
    aspectRatio: 2,
    nodeCount: 2,
    edgeCount: 1,
    clusterCount: 1,
  });
  const unusable = mermaidSvgMetrics('<svg><svg viewBox="0 0 9 9"/></svg>');
  expect(unusable).toMatchObject({ width: 0, height: 0, aspectRatio: 0 });
  expect(mermaidSvgMetrics('<svg viewBox="0 0 100"/>')).toEqual(unusable);
  expect(mermaidLayoutPresentation(unusable).score).toBe(-Infinity);
});

describe('another arrangement', () => {
  const sideways = mermaidFlowchartSourceInfo('flowchart LR');

  test.each([
    [{ nodeCount: 7, edgeCount: 0, aspectRatio: 1.5 }, true],
    [{ nodeCount: 6, edgeCount: 7, aspectRatio: 2 }, false],
    [{ nodeCount: 6, edgeCount: 8, aspectRatio: 2 }, true],
    [{ nodeCount: 2, edgeCount: 1, aspectRatio: 2.8 }, true],
    [{ nodeCount: 2, edgeCount: 1, aspectRatio: 0.36 }, true],
    [{ nodeCount: 2, edgeCount: 1, aspectRatio: 0 }, false],
    [{ nodeCount: 0, edgeCount: 9, aspectRatio: 3 }, false],
    [{ nodeCount: 81, edgeCount: 80, aspectRatio: 3 }, false],
    [{ nodeCount: 80, edgeCount: 161, aspectRatio: 3 }, false],
  ])('%j is worth a try: %j', (metrics, expected) => {
    expect(mermaidShouldExploreSmartLayouts(sideways, metrics)).toBe(expected);
  });

  test('is top to bottom, and only for flowcharts that run sideways', () => {
    const ids = (source: string) =>
      mermaidSmartLayoutCandidateOptions(mermaidFlowchartSourceInfo(source), { nodeCount: 9 }).map(
        ({ id }) => id,
      );
    expect(ids('graph RL')).toEqual(['dagre-tb']);
    expect([ids('graph TD'), ids('graph'), ids('flowchart-elk LR'), ids('pie')]).toEqual([
      [],
      [],
      [],
      [],
    ]);
  });
});

test('a wide diagram is shown small in the lowest viewport', () => {
  const wide = { width: 2000, height: 100 };
  const presentation = mermaidLayoutPresentation(wide);
  expect(presentation.viewportHeight).toBe(240);
  expect(presentation.scale).toBeCloseTo(0.482, 3);
  expect(presentation.fontSize).toBeCloseTo(6.748, 3);
  expect(presentation.score).toBeCloseTo(63.84, 2);
  expect(mermaidLayoutPresentation(wide, { family: 'layered' }).score).toBeCloseTo(63.69, 2);
});

describe('the choice between arrangements', () => {
  const drawing = (width: number, height: number, nodes = 1): string =>
    `<svg viewBox="0 0 ${width} ${height}">${'<g class="node"/>'.repeat(nodes)}</svg>`;
  const original = { svg: drawing(2000, 400) };
  const choose = (candidate: MermaidArrangement, source: MermaidArrangement = original) => {
    const selection = selectMermaidSmartLayout(source, [candidate]);
    return selection && [selection.selected.id, selection.improved, selection.candidates.length];
  };

  test('one with reading priority wins whenever it renders cleanly', () => {
    const svg = drawing(300, 3000);
    const preferred = { id: 'tall', readingPriority: true, svg };
    expect(choose(preferred)).toEqual(['tall', true, 2]);
    const metrics = { ...mermaidSvgMetrics(svg), overlapCount: Infinity };
    expect(choose({ ...preferred, metrics })).toEqual(['source', false, 2]);
    expect(choose({ ...preferred, svg: drawing(300, 3000, 2) })).toEqual(['source', false, 1]);
  });

  // The scale follows from the width: 964 px are available.
  test.each([
    [1000, 1000 / 1.11, false],
    [1000, 950, false],
    [1500, 1500 / 1.13, true],
    [1600, 1520, true],
    [1600, 1560, false],
  ])('a width of %d against %d reads better: %j', (width, otherWidth, improved) => {
    const candidate = { id: 'other', svg: drawing(otherWidth, 300) };
    expect(choose(candidate, { svg: drawing(width, 300) })?.[1]).toBe(improved);
  });

  test('there is none without a drawing', () => {
    expect(choose(original, { svg: '' })).toBe(null);
  });
});

test('nodes overlap when they share more than half a unit both ways', () => {
  const box = (x: number, y: number) => ({ x, y, width: 10, height: 10 });
  const bounds = { a: box(0, 0), b: box(9.5, 0), c: box(9, 9), d: box(50, 50), e: box(NaN, 0) };
  expect(mermaidNodeOverlapCount(bounds)).toBe(2);
  expect(mermaidNodeOverlapCount(new Map(Object.entries(bounds)))).toBe(2);
  expect(mermaidNodeOverlapCount(bounds, ['a', 'b', 'd'])).toBe(0);
});
