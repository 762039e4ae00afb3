import type { MermaidFlowchartGraph } from '../types/mermaid.js';

/** A text of the renderer's model: some versions keep it in pieces. */
type ModelText = string | readonly string[] | null | undefined;

/** What the renderer knows of a parsed flowchart. Its package does not promise this model. */
interface FlowchartModel {
  getVertices(): ReadonlyMap<string, { readonly text?: ModelText }>;
  getEdges(): readonly {
    readonly id?: string;
    readonly start?: string;
    readonly end?: string;
    readonly text?: ModelText;
  }[];
}

function isFlowchartModel(model: object): model is FlowchartModel {
  return 'getVertices' in model && 'getEdges' in model;
}

export function flowchartGraph(model: object): MermaidFlowchartGraph | null {
  if (!isFlowchartModel(model)) return null;
  const vertices = model.getVertices();
  const edges = model.getEdges();
  if (!(vertices instanceof Map) || !Array.isArray(edges)) return null;
  return {
    nodes: Array.from(vertices, ([id, { text }]) => ({ id, label: plainLabel(text) || id })),
    edges: edges.map(({ id, start, end, text }, index) => ({
      id: id ?? `edge-${index}`,
      start: start ?? '',
      end: end ?? '',
      label: plainLabel(text),
    })),
  };
}

function plainLabel(text: ModelText): string {
  return [text ?? '']
    .flat()
    .join(' ')
    .replace(/<br\s*\/?\s*>/gi, ' · ')
    .replace(/<[^>]*>/g, '')
    .replace(/\s+/g, ' ')
    .trim();
}
