import type { FlowDiagramModel, FlowEdge, FlowNode } from './flow-model.js';

export const BOX_WIDTH = 200;
export const BOX_HEIGHT = 64;
const GAP_X = 34;
const GAP_Y = 74;
const MARGIN = 28;
const MIN_WIDTH = 760;

/** The top left corner of a node's box. */
interface FlowPosition {
  readonly x: number;
  readonly y: number;
}

export interface FlowLayout {
  readonly width: number;
  readonly height: number;
  /** By node id. */
  readonly positions: ReadonlyMap<string, FlowPosition>;
}

/**
 * A node's level is the length of the longest path to it. Nodes on a cycle, or behind one, have no
 * such path: they follow the others, one level each.
 */
function computeFlowLevels(
  nodes: readonly FlowNode[],
  edges: readonly FlowEdge[],
): ReadonlyMap<string, number> {
  const levels = new Map(nodes.map(({ id }) => [id, 0]));
  const incoming = new Map(levels);
  const successors = new Map<string, string[]>(nodes.map(({ id }) => [id, []]));
  for (const { from, to } of edges) {
    successors.get(from)?.push(to);
    incoming.set(to, (incoming.get(to) ?? 0) + 1);
  }

  const queue = [...incoming.keys()].filter((id) => incoming.get(id) === 0);
  // The queue grows while it is read.
  for (const id of queue) {
    const level = levels.get(id) ?? 0;
    for (const successor of successors.get(id) ?? []) {
      levels.set(successor, Math.max(levels.get(successor) ?? 0, level + 1));
      const left = (incoming.get(successor) ?? 0) - 1;
      incoming.set(successor, left);
      if (left === 0) queue.push(successor);
    }
  }

  const placed = new Set(queue);
  let last = 0;
  for (const level of levels.values()) last = Math.max(last, level);
  for (const id of levels.keys()) {
    if (placed.has(id)) continue;
    last += 1;
    levels.set(id, last);
  }
  return levels;
}

const spanOf = (count: number, size: number, gap: number): number =>
  count * size + (count - 1) * gap;

/** Places the nodes level by level, each level centred. */
export function layoutFlowDiagram({ nodes, edges }: FlowDiagramModel): FlowLayout {
  const levels = computeFlowLevels(nodes, edges);
  const rows: FlowNode[][] = [];
  for (const node of nodes) {
    const level = levels.get(node.id) ?? 0;
    while (rows.length <= level) rows.push([]);
    rows[level]?.push(node);
  }

  let columns = 1;
  for (const row of rows) columns = Math.max(columns, row.length);
  const width = Math.max(MIN_WIDTH, 2 * MARGIN + spanOf(columns, BOX_WIDTH, GAP_X));
  const positions = new Map<string, FlowPosition>();
  for (const [level, row] of rows.entries()) {
    const left = (width - spanOf(row.length, BOX_WIDTH, GAP_X)) / 2;
    for (const [index, { id }] of row.entries()) {
      positions.set(id, {
        x: left + index * (BOX_WIDTH + GAP_X),
        y: MARGIN + level * (BOX_HEIGHT + GAP_Y),
      });
    }
  }
  return { width, height: 2 * MARGIN + spanOf(rows.length, BOX_HEIGHT, GAP_Y), positions };
}
