import type { MermaidFlowchartGraph } from '../src/types/mermaid.js';
import {
  type MermaidNodeBounds,
  mermaidNodeOverlapCount,
  mermaidSvgMetrics,
  type MermaidSvgMetrics,
} from './mermaid-layout.js';

/** Names the drawn nodes by their ids in the source. */
export function annotateMermaidGraph(svg: Element, graph: MermaidFlowchartGraph | null): void {
  const nodes = graph?.nodes ?? [];
  const ids = new Set(nodes.map(({ id }) => id));
  for (const group of svg.querySelectorAll<SVGGElement>('g.node')) {
    if (ids.has(group.dataset['id'] ?? '')) continue;
    const named = /-flowchart-(.+)-\d+$/.exec(group.id)?.[1] ?? '';
    const id = ids.has(named)
      ? named
      : nodes.find((node, index) => group.id.endsWith(`-flowchart-${node.id}-${index}`))?.id;
    if (id !== undefined) group.dataset['id'] = id;
  }
}

/** Draws an arrangement out of sight, to find nodes that lie over each other. */
export function measureMermaidCandidate(
  svg: string,
  graph: MermaidFlowchartGraph | null,
): MermaidSvgMetrics {
  const metrics = mermaidSvgMetrics(svg);
  const { width, height } = metrics;
  const surface = document.createElement('div');
  surface.innerHTML = svg;
  surface.style.cssText = `position: fixed; left: -100000px; top: 0; width: ${width}px;
    height: ${height}px; visibility: hidden; pointer-events: none`;
  const drawing = surface.querySelector('svg');
  if (!drawing || width <= 0 || height <= 0) return { ...metrics, overlapCount: Infinity };
  drawing.style.cssText = `width: ${width}px; height: ${height}px; max-width: none`;
  annotateMermaidGraph(drawing, graph);

  document.body.append(surface);
  const bounds = mermaidNodeBounds(drawing, metrics);
  surface.remove();
  const isComplete = bounds.size === (graph?.nodes.length ?? 0);
  return { ...metrics, overlapCount: isComplete ? mermaidNodeOverlapCount(bounds) : Infinity };
}

/** Where the named nodes lie, in SVG user units. */
function mermaidNodeBounds(
  drawing: SVGSVGElement,
  { x, y, width, height }: MermaidSvgMetrics,
): ReadonlyMap<string, MermaidNodeBounds> {
  const bounds = new Map<string, MermaidNodeBounds>();
  const frame = drawing.getBoundingClientRect();
  if (frame.width <= 0 || frame.height <= 0) return bounds;
  const scaleX = width / frame.width;
  const scaleY = height / frame.height;
  for (const group of drawing.querySelectorAll<SVGGElement>('g.node[data-id]')) {
    const box = group.getBoundingClientRect();
    bounds.set(group.dataset['id'] ?? '', {
      x: (box.left - frame.left) * scaleX + x,
      y: (box.top - frame.top) * scaleY + y,
      width: box.width * scaleX,
      height: box.height * scaleY,
    });
  }
  return bounds;
}
