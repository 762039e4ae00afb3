import type {
  MermaidFlowchartGraph,
  MermaidRenderOptions,
  MermaidRenderResult,
} from '../src/types/mermaid.js';
import {
  VIEWPORT_PADDING,
  mermaidLayoutPresentation,
  mermaidSmartLayoutCandidateOptions,
  mermaidSvgMetrics,
  selectMermaidSmartLayout,
  type MermaidArrangement,
} from './mermaid-layout.js';
import { annotateMermaidGraph, measureMermaidCandidate } from './mermaid-measures.js';
import {
  clampMermaidViewState,
  initialMermaidViewState,
  MAX_SCALE,
  mermaidViewportHeight,
  type MermaidViewState,
  MIN_SCALE,
  mermaidViewStateAfterAction,
} from './mermaid-view-state.js';

export {
  clampMermaidViewState,
  initialMermaidViewState,
  mermaidViewportHeight,
  mermaidViewStateAfterAction,
};

const DIAGRAM_SELECTOR = '[data-mermaid-diagram]';

/** Nodes, their groups and classes with a fill from the source; an entity's rows differ in theirs. */
const FILLED_SHAPES = ':is(.node, .cluster, .label-container) > :not(g)[style*="fill:"]';

type RenderMermaid = (
  source: string,
  options: MermaidRenderOptions,
) => Promise<MermaidRenderResult>;

let pendingRenderer: Promise<{ readonly renderMermaidDiagram: RenderMermaid }> | undefined;

/** The renderer is many times as large as the rest of the page, so the first diagram loads it. */
async function renderWithBundledMermaid(
  source: string,
  options: MermaidRenderOptions,
): Promise<MermaidRenderResult> {
  const address = new URL('mermaid-renderer.bundle.js', import.meta.url).href;
  pendingRenderer ??= import(/* @vite-ignore */ address);
  const { renderMermaidDiagram } = await pendingRenderer.catch((error: unknown) => {
    // The next diagram asks for it again.
    pendingRenderer = undefined;
    throw error;
  });
  return renderMermaidDiagram(source, options);
}

/** A diagram as written, and the arrangement of it that reads best. */
interface MermaidRenderedLayout {
  readonly original: MermaidArrangement;
  readonly overview: MermaidArrangement;
  readonly improved: boolean;
  readonly graph: MermaidFlowchartGraph | null;
  readonly theme: string;
}

/** What a view knows of one diagram. */
interface DiagramRecord {
  view: MermaidViewState;
  layout: MermaidRenderedLayout | null;
  /** Number of the latest request to render; the answers of earlier ones are dropped. */
  request: number;
  width: number;
}

function part(diagram: Element, name: string): HTMLElement | null {
  return diagram.querySelector<HTMLElement>(`[data-mermaid-${name}]`);
}

function updateMermaidViewportLayout(diagram: HTMLElement, diagramWidth = 0): void {
  const viewport = part(diagram, 'viewport');
  const drawing = part(diagram, 'canvas')?.querySelector('svg');
  if (!viewport || !drawing?.hasAttribute('viewBox')) return;
  const { width, height } = drawing.viewBox.baseVal;
  const available = diagramWidth || widthOf(viewport) || widthOf(diagram);
  const viewportHeight = mermaidViewportHeight({
    // A small drawing is not enlarged.
    viewportWidth: Math.min(available, width + VIEWPORT_PADDING),
    viewBoxWidth: width,
    viewBoxHeight: height,
  });
  diagram.style.setProperty('--mermaid-viewport-height', `${viewportHeight}px`);
}

function widthOf(element: Element | null): number {
  return element?.getBoundingClientRect().width ?? 0;
}

function applyMermaidRenderedLayout(diagram: HTMLElement, { view, layout }: DiagramRecord): void {
  const canvas = part(diagram, 'canvas');
  if (!canvas || !layout) return;
  const { id = 'source', svg } =
    view.smartLayout && layout.improved ? layout.overview : layout.original;
  canvas.innerHTML = svg;
  canvas.dataset['mermaidLayoutId'] = id;
  canvas.dataset['mermaidTheme'] = layout.theme;
  diagram.dataset['mermaidLayout'] = id;
  annotateMermaidGraph(canvas, layout.graph);
  keepLabelsReadable(canvas);
  updateMermaidViewportLayout(diagram);
}

/** Whoever fills a node seldom thinks of its words, which are light in the dark theme: they go by the fill. */
function keepLabelsReadable(canvas: Element): void {
  for (const shape of canvas.querySelectorAll(FILLED_SHAPES)) {
    const { fill } = getComputedStyle(shape);
    const [red = 0, green = 0, blue, opacity = 1] = fill.match(/[\d.]+/g)?.map(Number) ?? [];
    if (blue === undefined || opacity < 0.5) continue;
    const color = red * 0.3 + green * 0.59 + blue * 0.11 > 140 ? 'black' : 'white';
    const labels = shape.closest('.node, .cluster')?.querySelectorAll<HTMLElement>('.nodeLabel');
    for (const { style } of labels ?? []) style.color ||= color;
  }
}

function updateMermaidView(
  diagram: HTMLElement,
  { scale, x, y, sourceVisible, smartLayout }: MermaidViewState,
  isImproved: boolean,
): void {
  const canvas = part(diagram, 'canvas');
  const viewport = part(diagram, 'viewport');
  const sourceView = part(diagram, 'source-view');
  const zoomValue = part(diagram, 'zoom-value');
  if (canvas) canvas.style.transform = `translate(${x}px, ${y}px) scale(${scale})`;
  if (viewport) viewport.hidden = sourceVisible;
  if (sourceView) sourceView.hidden = !sourceVisible;
  if (zoomValue) zoomValue.textContent = `${Math.round(scale * 100)}%`;
  diagram.classList.toggle('is-mermaid-source-visible', sourceVisible);
  diagram.classList.toggle('is-mermaid-pannable', !sourceVisible && scale > 1);

  for (const button of diagram.querySelectorAll<HTMLButtonElement>('button[data-mermaid-action]')) {
    switch (button.dataset['mermaidAction'] ?? '') {
      case 'fit':
        button.disabled = sourceVisible;
        break;
      case 'zoom-out':
        button.disabled = sourceVisible || scale <= MIN_SCALE;
        break;
      case 'zoom-in':
        button.disabled = sourceVisible || scale >= MAX_SCALE;
        break;
      case 'smart-layout':
        button.disabled = sourceVisible;
        button.hidden = !isImproved;
        button.ariaPressed = String(isImproved && smartLayout);
        break;
      case 'source':
        nameSourceButton(button, sourceVisible);
        break;
    }
  }
}

function nameSourceButton(button: HTMLButtonElement, sourceVisible: boolean): void {
  const label = sourceVisible
    ? button.dataset['mermaidDiagramLabel'] || 'Show diagram'
    : button.dataset['mermaidSourceLabel'] || 'Show Mermaid source';
  button.ariaLabel = label;
  button.ariaPressed = String(sourceVisible);
  button.dataset['uiTooltip'] = label;
}

export interface MermaidDiagrams {
  /** Renders the diagrams of a scope that are not rendered yet; `force` renders all of them. */
  hydrate(scope?: Element, options?: { readonly force?: boolean }): void;
  rerender(scope?: Element): void;
  destroy(): void;
}

interface MermaidDiagramsOptions {
  readonly getTheme?: (diagram: Element) => string;
  readonly render?: RenderMermaid;
}

/** Brings the diagrams inside the root to life, also those that are added later. */
export function attachMermaidDiagrams(
  root: HTMLElement,
  { getTheme = () => 'light', render = renderWithBundledMermaid }: MermaidDiagramsOptions = {},
): MermaidDiagrams {
  const records = new WeakMap<Element, DiagramRecord>();
  /** In the order in which they came. */
  const waiting = new Set<HTMLElement>();
  const onScreen = new Set<Element>();
  let isDrawing = false;
  let drag: {
    readonly diagram: HTMLElement;
    readonly pointerId: number;
    readonly startX: number;
    readonly startY: number;
  } | null = null;

  function recordOf(diagram: Element): DiagramRecord {
    let record = records.get(diagram);
    if (!record) {
      record = { view: initialMermaidViewState(), layout: null, request: 0, width: 0 };
      records.set(diagram, record);
    }
    return record;
  }

  function refresh(diagram: HTMLElement): void {
    const { view, layout } = recordOf(diagram);
    updateMermaidView(diagram, view, layout?.improved ?? false);
  }

  function hydrate(scope: Element = root, { force = false } = {}): void {
    const diagrams = [...scope.querySelectorAll<HTMLElement>(DIAGRAM_SELECTOR)];
    if (scope instanceof HTMLElement && scope.matches(DIAGRAM_SELECTOR)) diagrams.unshift(scope);
    for (const diagram of diagrams) {
      if (!force && diagram.dataset['mermaidHydrated'] === 'true') continue;
      diagram.dataset['mermaidHydrated'] = 'true';
      sizes.observe(diagram);
      updateMermaidView(diagram, recordOf(diagram).view, false);
      announceDrawing(diagram);
      waiting.add(diagram);
      visibility.observe(diagram);
    }
    void drawWaiting();
  }

  function announceDrawing(diagram: HTMLElement): void {
    const status = part(diagram, 'status');
    recordOf(diagram).request += 1;
    diagram.dataset['mermaidState'] = 'loading';
    part(diagram, 'canvas')?.setAttribute('aria-busy', 'true');
    if (!status) return;
    status.hidden = false;
    status.textContent = diagram.dataset['mermaidLoadingMessage'] || 'Rendering diagram…';
  }

  /** Draws one diagram after the other, those that the reader sees first. */
  async function drawWaiting(): Promise<void> {
    if (isDrawing) return;
    isDrawing = true;
    while (waiting.size > 0) {
      const diagrams = [...waiting];
      const diagram = diagrams.find((each) => onScreen.has(each)) ?? diagrams[0];
      if (!diagram) break;
      waiting.delete(diagram);
      visibility.unobserve(diagram);
      onScreen.delete(diagram);
      if (diagram.isConnected) await hydrateDiagram(diagram);
      // Its document has gone; should it come back, it begins anew.
      else delete diagram.dataset['mermaidHydrated'];
    }
    isDrawing = false;
  }

  async function hydrateDiagram(diagram: HTMLElement): Promise<void> {
    const canvas = part(diagram, 'canvas');
    const status = part(diagram, 'status');
    if (!canvas || !status) return;
    const record = recordOf(diagram);
    const { request } = record;
    const isCurrent = () => record.request === request && diagram.isConnected;
    try {
      const layout = await renderLayout(diagram, isCurrent);
      if (!layout || !isCurrent()) return;
      record.layout = layout;
      applyMermaidRenderedLayout(diagram, record);
      refresh(diagram);
      status.hidden = true;
      diagram.dataset['mermaidState'] = 'ready';
    } catch {
      if (!isCurrent()) return;
      if (!canvas.querySelector('svg')) canvas.replaceChildren();
      status.textContent =
        diagram.dataset['mermaidErrorMessage'] || 'Diagram could not be rendered.';
      diagram.dataset['mermaidState'] = 'error';
    }
    canvas.ariaBusy = 'false';
  }

  /** Answers nothing when another request has overtaken this one. */
  async function renderLayout(
    diagram: HTMLElement,
    isCurrent: () => boolean,
  ): Promise<MermaidRenderedLayout | null> {
    const source = part(diagram, 'source')?.textContent ?? '';
    const theme = getTheme(diagram);
    const { svg, graph, flowchart } = await render(source, { theme, includeGraph: true });
    if (!isCurrent()) return null;

    const original = { id: 'source', svg, metrics: mermaidSvgMetrics(svg) };
    const viewportWidth = widthOf(part(diagram, 'viewport')) || widthOf(diagram) || 1000;
    const fits = mermaidLayoutPresentation(original.metrics, { viewportWidth }).scale >= 1;
    const options = fits ? [] : mermaidSmartLayoutCandidateOptions(flowchart, original.metrics);
    const alternatives: MermaidArrangement[] = [];
    for (const option of options) {
      const { layout, direction } = option;
      // The diagram as written does not depend on an alternative that fails.
      const result = await render(source, { theme, layout, direction, includeGraph: false }).catch(
        () => null,
      );
      if (!isCurrent()) return null;
      if (!result) continue;
      const metrics = measureMermaidCandidate(result.svg, graph);
      alternatives.push({ ...option, svg: result.svg, metrics });
    }
    if (alternatives.length === 0) {
      return { original, overview: original, improved: false, graph, theme };
    }

    const selection = selectMermaidSmartLayout(
      { ...original, metrics: measureMermaidCandidate(svg, graph) },
      alternatives,
      { viewportWidth },
    );
    return {
      original,
      overview: selection?.selected ?? original,
      improved: selection?.improved ?? false,
      graph,
      theme,
    };
  }

  function diagramAround(element: Element | null | undefined): HTMLElement | null {
    const diagram = element?.closest<HTMLElement>(DIAGRAM_SELECTOR) ?? null;
    return root.contains(diagram) ? diagram : null;
  }

  function onClick(event: MouseEvent): void {
    const target = event.target instanceof Element ? event.target : null;
    const button = target?.closest<HTMLElement>('[data-mermaid-action]');
    const diagram = diagramAround(button);
    if (!button || !diagram) return;
    event.preventDefault();
    event.stopPropagation();
    const action = button.dataset['mermaidAction'] ?? '';
    const record = recordOf(diagram);
    record.view = mermaidViewStateAfterAction(record.view, action);
    if (action === 'smart-layout') applyMermaidRenderedLayout(diagram, record);
    refresh(diagram);
  }

  function onPointerDown(event: PointerEvent): void {
    const target = event.target instanceof Element ? event.target : null;
    const viewport = target?.closest<HTMLElement>('[data-mermaid-viewport]');
    const diagram = diagramAround(viewport);
    if (!viewport || !diagram || event.button !== 0) return;
    if (drag && drag.pointerId !== event.pointerId) return;
    const { scale, x, y, sourceVisible } = recordOf(diagram).view;
    if (sourceVisible || scale <= 1) return;
    event.stopPropagation();
    viewport.setPointerCapture(event.pointerId);
    diagram.classList.add('is-mermaid-dragging');
    drag = {
      diagram,
      pointerId: event.pointerId,
      startX: event.clientX - x,
      startY: event.clientY - y,
    };
  }

  /** Who moves a diagram selects no text. Others hear the press: in the editor it takes the keys. */
  function onMouseDown(event: MouseEvent): void {
    if (drag) event.preventDefault();
  }

  function onPointerMove(event: PointerEvent): void {
    if (drag?.pointerId !== event.pointerId) return;
    const { diagram, startX, startY } = drag;
    const record = recordOf(diagram);
    const moved = { ...record.view, x: event.clientX - startX, y: event.clientY - startY };
    const size = part(diagram, 'viewport')?.getBoundingClientRect() ?? {};
    record.view = clampMermaidViewState(moved, size);
    refresh(diagram);
  }

  function onPointerEnd({ pointerId }: PointerEvent): void {
    if (drag?.pointerId !== pointerId) return;
    const viewport = part(drag.diagram, 'viewport');
    drag.diagram.classList.remove('is-mermaid-dragging');
    if (viewport?.hasPointerCapture(pointerId)) viewport.releasePointerCapture(pointerId);
    drag = null;
  }

  const additions = new MutationObserver((mutations) => {
    for (const { addedNodes } of mutations) {
      for (const node of addedNodes) if (node instanceof Element) hydrate(node);
    }
  });
  const visibility = new IntersectionObserver((entries) => {
    for (const { target, isIntersecting } of entries) {
      if (isIntersecting) onScreen.add(target);
      else onScreen.delete(target);
    }
  });
  const sizes = new ResizeObserver((entries) => {
    for (const { target, contentRect } of entries) {
      const record = recordOf(target);
      const width = Math.round(contentRect.width);
      if (width <= 0 || width === record.width || !(target instanceof HTMLElement)) continue;
      record.width = width;
      updateMermaidViewportLayout(target, width);
    }
  });
  const listeners = new AbortController();
  const { signal } = listeners;
  additions.observe(root, { childList: true, subtree: true });
  root.addEventListener('click', onClick, { signal });
  root.addEventListener('pointerdown', onPointerDown, { signal });
  root.addEventListener('mousedown', onMouseDown, { signal });
  root.addEventListener('pointermove', onPointerMove, { signal });
  root.addEventListener('pointerup', onPointerEnd, { signal });
  root.addEventListener('pointercancel', onPointerEnd, { signal });

  return {
    hydrate,
    rerender: (scope) => hydrate(scope, { force: true }),
    destroy() {
      listeners.abort();
      additions.disconnect();
      sizes.disconnect();
      visibility.disconnect();
    },
  };
}
