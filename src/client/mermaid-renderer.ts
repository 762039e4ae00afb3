import mermaid from 'mermaid';
import {
  mermaidFlowchartSourceInfo,
  mermaidSourceWithFlowchartDirection,
} from '../../public/mermaid-layout.js';
import type {
  MermaidFlowchartGraph,
  MermaidRenderOptions,
  MermaidRenderResult,
} from '../types/mermaid.js';
import { flowchartGraph } from './flowchart-graph.js';
import { MERMAID_MAX_SOURCE_LENGTH, readableConfiguration } from './mermaid-configuration.js';
import { safeMermaidSvg } from './safe-mermaid-svg.js';

export { MERMAID_MAX_SOURCE_LENGTH, mermaidConfiguration } from './mermaid-configuration.js';
export { safeMermaidSvg };

/** Lets the page answer clicks and keys between two drawings. */
const pause = () => new Promise((resolve) => setTimeout(resolve));

let renderCount = 0;
let lastRender: Promise<unknown> = Promise.resolve();

/** Renders one diagram after the other: the renderer keeps one configuration for the page. */
export async function renderMermaidDiagram(
  source: string | null | undefined,
  options: MermaidRenderOptions = {},
): Promise<MermaidRenderResult> {
  const text = (source ?? '').trim();
  if (!text) throw new Error('Mermaid source is empty.');
  if (text.length > MERMAID_MAX_SOURCE_LENGTH) {
    throw new Error('Mermaid source exceeds the supported size.');
  }
  const render = lastRender.then(() => renderNow(text, options));
  lastRender = render.catch(() => {}).then(pause);
  return render;
}

async function renderNow(
  source: string,
  { theme, layout, direction, includeGraph = true }: MermaidRenderOptions,
): Promise<MermaidRenderResult> {
  const flowchart = mermaidFlowchartSourceInfo(source);
  const isFree = !flowchart?.explicitLayout;
  const text =
    isFree && direction ? mermaidSourceWithFlowchartDirection(source, direction) : source;
  const appliedLayout = isFree ? layout : undefined;

  mermaid.initialize(readableConfiguration(theme, appliedLayout));
  if (!(await mermaid.parse(text, { suppressErrors: true }))) {
    throw new Error('Mermaid source is invalid.');
  }
  const graph = includeGraph && flowchart ? await graphOf(text) : null;
  await pause();
  renderCount += 1;
  const id = `tessen-mermaid-${Date.now().toString(36)}-${renderCount}`;
  const { svg } = await mermaid.render(id, text);
  return {
    svg: safeMermaidSvg(svg),
    diagramType: flowchart && 'flowchart',
    flowchart,
    graph,
    layout: appliedLayout ?? 'source',
    direction: mermaidFlowchartSourceInfo(text)?.direction ?? null,
  };
}

/** The graph only helps to compare arrangements: without it the diagram is still shown. */
async function graphOf(text: string): Promise<MermaidFlowchartGraph | null> {
  try {
    const { db } = await mermaid.mermaidAPI.getDiagramFromText(text);
    return flowchartGraph(db);
  } catch {
    return null;
  }
}
