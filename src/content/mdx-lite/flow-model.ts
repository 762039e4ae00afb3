import { isRecord, type JsonObject, parseJsonAsWritten } from '../../../public/json-value.js';
import {
  dataBlock,
  extractRows,
  firstSet,
  listAttribute,
  presentText,
  rowOf,
  type Row,
} from './rows.js';
import { normalizeFlowType, type FlowNodeType } from './status-words.js';

export interface FlowNode {
  readonly id: string;
  readonly label: string;
  readonly type: FlowNodeType;
  readonly note: string;
  /** Ids of the nodes that follow; edges beside those that the graph lists. */
  readonly next: readonly string[];
}

export interface FlowEdge {
  readonly from: string;
  readonly to: string;
  readonly label: string;
}

export interface FlowDiagramModel {
  readonly nodes: readonly FlowNode[];
  readonly edges: readonly FlowEdge[];
}

function textOf(row: Row, ...names: readonly string[]): string {
  return firstSet(row, ...names)?.text.trim() ?? '';
}

function nodeOf(row: Row, id: string, unnamed: string): FlowNode {
  return {
    id: id.trim(),
    label: (firstSet(row, 'label', 'title', 'name')?.text ?? unnamed).trim(),
    type: normalizeFlowType(presentText(row, 'type', 'kind', 'status')),
    note: textOf(row, 'note', 'description'),
    next: listAttribute(presentText(row, 'next', 'to')),
  };
}

function edgeOf(row: Row): FlowEdge {
  return {
    from: textOf(row, 'from', 'source'),
    to: textOf(row, 'to', 'target'),
    label: textOf(row, 'label', 'title'),
  };
}

/** Keeps the nodes that have an id, and the edges that join two of them. */
function normalizeFlowDiagram(
  rawNodes: readonly FlowNode[],
  rawEdges: readonly FlowEdge[],
): FlowDiagramModel {
  const nodes = rawNodes.filter(({ id }) => id !== '');
  const ids = new Set(nodes.map(({ id }) => id));
  const following = nodes.flatMap(({ id, next }) =>
    next.map((to) => ({ from: id, to, label: '' })),
  );
  const edges = [...rawEdges, ...following].filter(({ from, to }) => ids.has(from) && ids.has(to));
  return { nodes, edges };
}

function graphOf(body: string): JsonObject | null {
  const block = dataBlock(body);
  const text = (block?.data ?? body).trim();
  if ((block && block.format !== 'json') || !/^[[{]/.test(text)) return null;
  const value = parseJsonAsWritten(text);
  return isRecord(value) && Array.isArray(value.nodes) ? value : null;
}

function membersOf(graph: JsonObject, name: string): Row[] {
  const members = graph[name] || [];
  if (!Array.isArray(members) || members.includes(null)) {
    throw new Error(`FlowDiagram ${name} must be a list of objects.`);
  }
  return members.map((member) => rowOf(member));
}

/** Reads a graph with its lists of nodes and edges, or rows that name the nodes after them. */
export function extractFlowDiagram(body: string): FlowDiagramModel {
  const graph = graphOf(body);
  if (!graph) {
    const nodes = extractRows(body).map((row, index) => {
      const position = String(index + 1);
      return nodeOf(
        row,
        firstSet(row, 'id', 'key')?.text ?? position,
        firstSet(row, 'id')?.text ?? position,
      );
    });
    return normalizeFlowDiagram(nodes, []);
  }
  const nodes = membersOf(graph, 'nodes').map((row, index) => {
    const id = firstSet(row, 'id', 'key')?.text ?? String(index + 1);
    return nodeOf(row, id, id);
  });
  return normalizeFlowDiagram(nodes, membersOf(graph, graph.edges ? 'edges' : 'links').map(edgeOf));
}
