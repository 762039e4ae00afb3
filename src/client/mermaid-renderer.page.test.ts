import { describe, expect, test } from 'vitest';
import { renderMermaidDiagram, safeMermaidSvg } from './mermaid-renderer.js';

describe('rendering', () => {
  test('answers a flowchart with its graph, in the direction asked for', async () => {
    const source = ' flowchart LR\n A["use onClick={save}"] -->|"url(x)"| B --> C\n';
    const result = await renderMermaidDiagram(source, { layout: 'dagre', direction: 'TB' });
    expect(result).toMatchObject({
      diagramType: 'flowchart',
      flowchart: { direction: 'LR' },
      layout: 'dagre',
      direction: 'TB',
    });
    expect(result.graph?.nodes.map(({ id }) => id)).toEqual(['A', 'B', 'C']);
    expect(result.graph?.edges[0]).toMatchObject({ start: 'A', end: 'B', label: 'url(x)' });
    const [, , width = 0, height = 0] =
      /viewBox="([^"]*)"/.exec(result.svg)?.[1]?.split(' ').map(Number) ?? [];
    expect(height).toBeGreaterThan(width);
    expect(result.svg).toMatch(/id="[^"]*-flowchart-A-0"/);
  });

  test('keeps the layout and the direction of a source that chooses them', async () => {
    const options = { layout: 'dagre', direction: 'TB', includeGraph: false } as const;
    expect(await renderMermaidDiagram('flowchart-elk LR\n A-->B', options)).toMatchObject({
      layout: 'source',
      direction: 'LR',
      graph: null,
    });
  });

  test('answers other diagrams without flowchart facts', async () => {
    expect(await renderMermaidDiagram('sequenceDiagram\n A->>B: hi')).toMatchObject({
      diagramType: null,
      flowchart: null,
      graph: null,
      direction: null,
    });
  });

  test('runs one job after the other, also after a failed one', async () => {
    const settled: string[] = [];
    const note = (name: string, render: Promise<{ readonly svg: string }>) =>
      render.then(
        ({ svg }) => settled.push(`${name} ${svg.includes('#191b1e') ? 'dark' : 'light'}`),
        (error: unknown) => settled.push(`${name} ${String(error)}`),
      );
    await Promise.all([
      note('broken', renderMermaidDiagram('flowchart LR\n A -->')),
      note('dark', renderMermaidDiagram('flowchart LR\n A --> B', { theme: 'Dark' })),
      note('light', renderMermaidDiagram('flowchart LR\n A --> B')),
      note('blank', renderMermaidDiagram(' \n')),
      note('long', renderMermaidDiagram(` ${'x'.repeat(100_001)}`)),
    ]);
    expect(settled).toEqual([
      'blank Error: Mermaid source is empty.',
      'long Error: Mermaid source exceeds the supported size.',
      'broken Error: Mermaid source is invalid.',
      'dark dark',
      'light light',
    ]);
    expect(document.querySelector('[id*=mermaid]')).toBe(null);
  });
});

test('periods can be told apart in the dark theme', async () => {
  const source = 'timeline\n 2022 : a\n 2023 : b\n 2024 : c';
  const { svg } = await renderMermaidDiagram(source, { theme: 'dark' });
  document.body.innerHTML = svg;
  const periods = document.querySelectorAll('.timeline-node:not(.eventWrapper *) path');
  const colors = Array.from(periods, (period) => getComputedStyle(period).fill);
  document.body.replaceChildren();
  expect(new Set(colors).size).toBe(3);
});

test('what is said can be read in the dark theme, whatever theme the source names', async () => {
  const source = "%%{init: {'theme': 'neutral'}}%%\nsequenceDiagram\n A->>B: hi";
  const { svg } = await renderMermaidDiagram(source, { theme: 'dark' });
  document.body.innerHTML = svg;
  const [message] = document.querySelectorAll('.messageText');
  const color = message && getComputedStyle(message).fill;
  document.body.replaceChildren();
  expect(color).toBe('rgb(238, 240, 243)');
});

describe('a drawing', () => {
  test.each([
    '<svg><style>.a{fill:url(#x)}</style><a href="#y" style="fill:url(\'#x\')">use onClick={x} url(x) @import</a></svg>',
    '<svg><foreignObject><p title="f(x) @y">a<br><font color="red">b</font></p></foreignObject></svg>',
    '<SVG\nclass="a"><text>&lt;img src="x" onerror="y"&gt;</text></SVG>',
  ])('may refer to itself and say anything: %s', (svg) => {
    expect(safeMermaidSvg(` ${svg}\n`)).toBe(svg);
  });

  test.each([
    '<?xml version="1.0"?><svg></svg>',
    '<svgx></svgx>',
    '<svg><script></script></svg>',
    '<svg><image/></svg>',
    '<svg><foreignObject><img></foreignObject></svg>',
    '<svg><foreignObject><noscript><p title="</noscript><img src=x>"></foreignObject></svg>',
    '<svg onload="x"></svg>',
    '<svg><a title=">" onclick = x></a></svg>',
    '<svg><a xlink:href="https://example.org">x</a></svg>',
    '<svg><a href="&#106;avascript:x">x</a></svg>',
    '<svg><style>@import "x"</style></svg>',
    '<svg><style>.a{fill:url( #x)}</style></svg>',
    '<svg><path style="fill:url(data:x)"/></svg>',
    String.raw`<svg><path style="fill:\75rl(https://example.org)"/></svg>`,
    '<svg><style>.a{background:image-set("https://example.org" 1x)}</style></svg>',
    '<svg><foreignObject><form action="https://example.org"></form></foreignObject></svg>',
    '<svg><foreignObject><input></foreignObject></svg>',
    '<svg><foreignObject><video poster="https://example.org"></video></foreignObject></svg>',
    '<svg><foreignObject><table background="https://example.org"></table></foreignObject></svg>',
    '<svg><a><animate attributeName="href" to="javascript:x"/></a></svg>',
  ])('is refused: %s', (svg) => {
    expect(() => safeMermaidSvg(svg)).toThrow('Mermaid returned unsafe SVG.');
  });
});
