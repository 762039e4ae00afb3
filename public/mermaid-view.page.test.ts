import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { renderMermaidDiagram } from '../src/client/mermaid-renderer.js';
import { renderMermaidShell } from '../src/content/markdown/mermaid-shell.js';
import { attachMermaidDiagrams, type MermaidDiagrams } from './mermaid-view.js';
import { element } from './testing/element.js';

const SIDEWAYS = `flowchart LR\n${Array.from({ length: 9 }, (_, n) => `n${n} --> n${n + 1}`).join('\n')}`;

let theme = 'light';
let diagrams: MermaidDiagrams;

const button = (action: string) => element(`[data-mermaid-action=${action}]`);
const state = () => element('figure').dataset['mermaidState'];
const layout = () => element('figure').dataset['mermaidLayout'];

async function show(source: string): Promise<void> {
  element('#root').innerHTML = renderMermaidShell(source);
  await expect.poll(state).toMatch(/ready|error/);
}

beforeEach(async () => {
  await page.viewport(1000, 700);
  theme = 'light';
  document.body.innerHTML = `
    <style>
      body, figure { margin: 0 }
      [hidden] { display: none !important }
      .mermaid-diagram-viewport { height: var(--mermaid-viewport-height); overflow: hidden }
      .mermaid-diagram-canvas svg { max-width: 100%; max-height: 100% }
    </style>
    <div id="root"></div>`;
  diagrams = attachMermaidDiagrams(element('#root'), {
    getTheme: () => theme,
    render: renderMermaidDiagram,
  });
});

afterEach(() => {
  diagrams.destroy();
  document.body.replaceChildren();
});

test('a long flowchart is first shown from top to bottom, and as written on request', async () => {
  await show(SIDEWAYS);
  expect([state(), layout()]).toEqual(['ready', 'dagre-tb']);
  expect(element('[data-mermaid-status]').hidden).toBe(true);
  expect(element('.mermaid-diagram-canvas').ariaBusy).toBe('false');
  expect(element('figure').style.getPropertyValue('--mermaid-viewport-height')).toBe('560px');
  expect(element('g.node[data-id=n9]').textContent).toBe('n9');
  const smart = button('smart-layout');
  expect([smart.hidden, smart.ariaPressed]).toEqual([false, 'true']);

  await userEvent.click(button('zoom-in'));
  await userEvent.click(smart);
  expect([layout(), smart.ariaPressed]).toEqual(['source', 'false']);
  expect(element('.mermaid-diagram-zoom').textContent).toBe('100%');
  expect(element('figure').style.getPropertyValue('--mermaid-viewport-height')).toBe('240px');
  await userEvent.click(smart);
  expect([layout(), smart.ariaPressed]).toEqual(['dagre-tb', 'true']);
});

test('the source takes the place of the diagram', async () => {
  await show('flowchart TD\nA --> B');
  expect(button('smart-layout').hidden).toBe(true);
  const source = button('source');
  await userEvent.click(source);
  expect(element('[data-mermaid-viewport]').hidden).toBe(true);
  expect(element('[data-mermaid-source-view]').hidden).toBe(false);
  expect([source.ariaLabel, source.dataset['uiTooltip'], source.ariaPressed]).toEqual([
    'Show diagram',
    'Show diagram',
    'true',
  ]);
  const enabled = Array.from(document.querySelectorAll('button:enabled:not([hidden])'));
  expect(enabled).toEqual([source]);
  await userEvent.click(source);
  expect(source.ariaLabel).toBe('Show Mermaid source');
  expect(element('[data-mermaid-viewport]').hidden).toBe(false);
});

test('only an enlarged diagram can be dragged, up to its edges', async () => {
  await show('flowchart TD\nA --> B');
  const viewport = element('[data-mermaid-viewport]');
  const canvas = element('[data-mermaid-canvas]');
  const drag = () =>
    userEvent.dragAndDrop(viewport, viewport, {
      sourcePosition: { x: 100, y: 100 },
      targetPosition: { x: 900, y: 130 },
    });
  await drag();
  expect(canvas.style.transform).toBe('translate(0px, 0px) scale(1)');
  for (let step = 0; step < 4; step += 1) await userEvent.click(button('zoom-in'));
  expect(element('figure').className).toContain('is-mermaid-pannable');
  const hearMenu = vi.fn();
  document.body.addEventListener('pointerdown', hearMenu, { once: true });
  await userEvent.click(viewport, { button: 'right' });
  expect(hearMenu).toHaveBeenCalledOnce();
  const hearPress = vi.fn();
  element('#root').addEventListener('mousedown', hearPress);
  await drag();
  // An editor around it gives it the keys.
  expect(hearPress).toHaveBeenCalledOnce();
  const [x = 0, y = 0, scale] = canvas.style.transform.match(/[\d.]+/g)?.map(Number) ?? [];
  expect(x).toBeCloseTo(500, 0);
  expect(y).toBeCloseTo(30, 0);
  expect(scale).toBe(2);
  expect(element('figure').className).not.toContain('is-mermaid-dragging');
});

test('words can be read on every fill, and keep a colour of their own', async () => {
  theme = 'dark';
  await show(`flowchart TD
    subgraph G
      pale --> navy --> own --> none --> plain
    end
    style G fill:#f0f4ff
    style pale fill:#e1f5fe
    style navy fill:#1a237e
    style own fill:#c8e6c9,color:#1b5e20
    style none fill:none`);
  const labels = Array.from(document.querySelectorAll('.nodeLabel'));
  const colors = labels.map((label) => [label.textContent, getComputedStyle(label).color]);
  const [black, white, themeColor] = ['rgb(0, 0, 0)', 'rgb(255, 255, 255)', 'rgb(238, 240, 243)'];
  expect(Object.fromEntries(colors)).toEqual({
    G: black,
    pale: black,
    navy: white,
    own: 'rgb(27, 94, 32)',
    none: themeColor,
    plain: themeColor,
  });
});

describe('rendering again', () => {
  test('takes the new theme and keeps the zoom', async () => {
    await show('flowchart TD\nA --> B');
    await userEvent.click(button('zoom-in'));
    const drawing = element('.mermaid-diagram-canvas svg');
    diagrams.hydrate();
    expect(state()).toBe('ready');
    theme = 'dark';
    diagrams.rerender();
    diagrams.rerender();
    expect(state()).toBe('loading');
    await expect.poll(state).toBe('ready');
    expect(drawing.isConnected).toBe(false);
    expect(element('.mermaid-diagram-canvas').innerHTML).toContain('#191b1e');
    expect(element('.mermaid-diagram-zoom').textContent).toBe('125%');
  });

  test('leaves the last drawing in place when it fails', async () => {
    await show('flowchart TD\nA --> B');
    element('[data-mermaid-source]').textContent = 'flowchart LR\nA -->';
    element('figure').dataset['mermaidErrorMessage'] = '';
    diagrams.rerender();
    await expect.poll(state).toBe('error');
    expect(element('[data-mermaid-status]').textContent).toBe('Diagram could not be rendered.');
    expect(document.querySelector('.mermaid-diagram-canvas svg')).not.toBe(null);
  });
});

test('a diagram that cannot be read says so', async () => {
  await show('flowchart LR\nA -->');
  expect(state()).toBe('error');
  expect(element('[data-mermaid-status]').textContent).toMatch(/Open the source to inspect it/);
  expect(element('[data-mermaid-canvas]').childElementCount).toBe(0);
});

test('diagrams on the screen are drawn first, and those whose document has gone never', async () => {
  diagrams.destroy();
  const drawn: string[] = [];
  diagrams = attachMermaidDiagrams(element('#root'), {
    render: async (source, options) => {
      drawn.push(source);
      await new Promise((resolve) => setTimeout(resolve, 50));
      return renderMermaidDiagram(source, options);
    },
  });
  const sources = ['pie\n"a": 1', 'pie\n"b": 1', 'pie\n"c": 1', 'pie\n"d": 1'];
  element('#root').innerHTML = sources
    .map((source) => `<div style="height: 2000px">${renderMermaidShell(source)}</div>`)
    .join('');
  window.scrollTo(0, 4000);
  element('#root').lastElementChild?.remove();
  await expect.poll(() => drawn).toHaveLength(3);
  expect(drawn).toEqual([sources[0], sources[2], sources[1]]);
});

test('a small diagram stays as written, in a frame of its own height', async () => {
  await show('flowchart LR\n a --> b --> c --> d --> e --> f --> g');
  expect(layout()).toBe('source');
  expect(button('smart-layout').hidden).toBe(true);
  expect(element('figure').style.getPropertyValue('--mermaid-viewport-height')).toBe('240px');
});
