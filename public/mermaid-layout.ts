import type { MermaidDirection, MermaidFlowchartInfo } from '../src/types/mermaid.js';

const FLOWCHART_HEADER =
  /^([ \t]*)(flowchart-elk|flowchart|graph)(?:[ \t]+(TB|TD|BT|LR|RL))?(?=[ \t]*(?:;|$))/im;
const FRONTMATTER = /^\s*---[ \t]*\r?\n((?:.*\r?\n)*?)---[ \t]*(?:\r?\n|$)/;
const DIRECTIVE = /%%\{[^]*?\}%%/;

function normalizeDirection(value = ''): MermaidDirection {
  const direction = value.toUpperCase();
  return direction === 'BT' || direction === 'LR' || direction === 'RL' ? direction : 'TB';
}

function choosesLayout(source: string): boolean {
  const frontmatter = FRONTMATTER.exec(source)?.[1] ?? '';
  const directive = DIRECTIVE.exec(source)?.[0] ?? '';
  return (
    /(?:^|[ \t])layout[ \t]*:/im.test(frontmatter) ||
    // Directives are mostly written as JSON, with quoted names.
    /(?:layout|defaultRenderer)["']?\s*:/i.test(directive)
  );
}

export function mermaidFlowchartSourceInfo(
  source: string | null | undefined,
): MermaidFlowchartInfo | null {
  const text = source ?? '';
  const header = FLOWCHART_HEADER.exec(text);
  if (!header) return null;
  const [line, indent = '', keyword = '', direction] = header;
  return {
    keyword: keyword.toLowerCase(),
    direction: normalizeDirection(direction),
    explicitDirection: direction !== undefined,
    explicitLayout: /-elk$/i.test(keyword) || choosesLayout(text),
    start: header.index,
    end: header.index + line.length,
    indent,
  };
}

export function mermaidSourceWithFlowchartDirection(source: string, direction: string): string {
  const info = mermaidFlowchartSourceInfo(source);
  if (!info) return source;
  const keyword = info.keyword === 'flowchart-elk' ? 'flowchart' : info.keyword;
  const header = `${info.indent}${keyword} ${normalizeDirection(direction)}`;
  return source.slice(0, info.start) + header + source.slice(info.end);
}

export const MERMAID_SMART_LAYOUT_NODE_THRESHOLD = 7;
export const MERMAID_SMART_LAYOUT_EDGE_THRESHOLD = 8;
export const MERMAID_SMART_LAYOUT_MAX_NODES = 80;
export const MERMAID_SMART_LAYOUT_MAX_EDGES = 160;

export const MIN_VIEWPORT_HEIGHT = 240;
export const MAX_VIEWPORT_HEIGHT = 560;
/** Of both sides together. */
export const VIEWPORT_PADDING = 36;

/** Reads best in a document's column. */
const IDEAL_ASPECT_RATIO = 1.6;

/** Size of a drawing in SVG user units, and how much it holds. */
export interface MermaidSvgMetrics {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  readonly aspectRatio: number;
  readonly nodeCount: number;
  readonly edgeCount: number;
  readonly clusterCount: number;
  /** Pairs of nodes that overlap; infinite when not every node could be measured. */
  readonly overlapCount?: number;
}

type MermaidLayoutFamily = 'source' | 'layered' | 'network';

/** Another arrangement of a flowchart that is worth rendering. */
export interface MermaidLayoutOption {
  readonly id: string;
  readonly layout: string;
  readonly direction: MermaidDirection;
  readonly family: MermaidLayoutFamily;
  readonly purpose: string;
  /** Whether it wins whenever it renders cleanly. */
  readonly readingPriority: boolean;
}

const TOP_TO_BOTTOM: MermaidLayoutOption = {
  id: 'dagre-tb',
  layout: 'dagre',
  direction: 'TB',
  family: 'layered',
  purpose: 'overview',
  readingPriority: true,
};

/** How an arrangement appears in the document. A higher score reads better. */
export interface MermaidLayoutPresentation {
  readonly score: number;
  readonly scale: number;
  readonly fontSize: number;
  readonly viewportHeight: number;
}

export interface MermaidArrangement {
  readonly svg: string;
  readonly id?: string;
  readonly family?: MermaidLayoutFamily;
  readonly readingPriority?: boolean;
  readonly metrics?: MermaidSvgMetrics;
}

export interface MermaidLayoutCandidate extends MermaidArrangement {
  readonly id: string;
  readonly metrics: MermaidSvgMetrics;
  readonly presentation: MermaidLayoutPresentation;
}

export interface MermaidLayoutSelection {
  readonly original: MermaidLayoutCandidate;
  readonly selected: MermaidLayoutCandidate;
  readonly improved: boolean;
  readonly candidates: readonly MermaidLayoutCandidate[];
}

/** Scans the text: a diagram can be large, and its metrics are read before it is shown. */
export function mermaidSvgMetrics(svg: string): MermaidSvgMetrics {
  const root = /<svg\b[^>]*>/i.exec(svg)?.[0] ?? '';
  const viewBox = /\sviewBox=(?:"([^"]*)"|'([^']*)')/i.exec(root);
  const numbers = (viewBox?.[1] ?? viewBox?.[2] ?? '')
    .trim()
    .split(/[\s,]+/)
    .map(Number);
  const [x = 0, y = 0, width = 0, height = 0] =
    numbers.length === 4 && numbers.every(Number.isFinite) ? numbers : [];
  const classes = Array.from(svg.matchAll(/\sclass=(?:"([^"]*)"|'([^']*)')/g), (match) =>
    (match[1] ?? match[2] ?? '').split(/\s+/),
  );
  const count = (name: string) => classes.filter((names) => names.includes(name)).length;
  return {
    x: width > 0 ? x : 0,
    y: height > 0 ? y : 0,
    width,
    height,
    aspectRatio: width > 0 && height > 0 ? width / height : 0,
    nodeCount: count('node'),
    edgeCount: count('flowchart-link'),
    clusterCount: count('cluster'),
  };
}

export function mermaidShouldExploreSmartLayouts(
  info: MermaidFlowchartInfo | null,
  { nodeCount = 0, edgeCount = 0, aspectRatio = 0 }: Partial<MermaidSvgMetrics> = {},
): boolean {
  if (!info || info.explicitLayout) return false;
  if (nodeCount <= 0 || nodeCount > MERMAID_SMART_LAYOUT_MAX_NODES) return false;
  if (edgeCount > MERMAID_SMART_LAYOUT_MAX_EDGES) return false;
  return (
    nodeCount >= MERMAID_SMART_LAYOUT_NODE_THRESHOLD ||
    edgeCount >= MERMAID_SMART_LAYOUT_EDGE_THRESHOLD ||
    aspectRatio >= 2.8 ||
    (aspectRatio > 0 && aspectRatio <= 0.36)
  );
}

export function mermaidSmartLayoutCandidateOptions(
  info: MermaidFlowchartInfo | null,
  metrics: Partial<MermaidSvgMetrics> = {},
): readonly MermaidLayoutOption[] {
  const runsSideways = info?.direction === 'LR' || info?.direction === 'RL';
  return runsSideways && mermaidShouldExploreSmartLayouts(info, metrics) ? [TOP_TO_BOTTOM] : [];
}

interface MermaidPresentationOptions {
  readonly viewportWidth?: number;
  readonly padding?: number;
  readonly minHeight?: number;
  readonly maxHeight?: number;
  readonly fontSize?: number;
  readonly family?: MermaidLayoutFamily | undefined;
}

export function mermaidLayoutPresentation(
  { width = 0, height = 0, overlapCount = 0 }: Partial<MermaidSvgMetrics>,
  {
    viewportWidth = 1000,
    padding = VIEWPORT_PADDING,
    minHeight = MIN_VIEWPORT_HEIGHT,
    maxHeight = MAX_VIEWPORT_HEIGHT,
    fontSize = 14,
    family = 'source',
  }: MermaidPresentationOptions = {},
): MermaidLayoutPresentation {
  if (!(width > 0 && height > 0) || overlapCount > 0) {
    return { score: -Infinity, scale: 0, fontSize: 0, viewportHeight: minHeight };
  }
  const availableWidth = Math.max(1, viewportWidth - padding);
  const fittedHeight = (availableWidth * height) / width + padding;
  const viewportHeight = Math.max(minHeight, Math.min(fittedHeight, maxHeight));
  const availableHeight = Math.max(1, viewportHeight - padding);
  const scale = Math.min(availableWidth / width, availableHeight / height);
  const displayedFontSize = Math.min(fontSize, fontSize * scale);
  const aspectDistance = Math.abs(Math.log(width / height / IDEAL_ASPECT_RATIO));
  return {
    score: 10 * displayedFontSize - 1.5 * aspectDistance - familyPenalty(family),
    scale,
    fontSize: displayedFontSize,
    viewportHeight: Math.round(viewportHeight),
  };
}

function familyPenalty(family: MermaidLayoutFamily): number {
  switch (family) {
    case 'network':
      return 0.6;
    case 'source':
      return -0.15;
    case 'layered':
      return 0;
  }
}

/** Decides whether another arrangement reads materially better than the diagram as written. */
export function selectMermaidSmartLayout(
  original: MermaidArrangement,
  arrangements: readonly MermaidArrangement[],
  { viewportWidth = 1000 }: { readonly viewportWidth?: number } = {},
): MermaidLayoutSelection | null {
  if (!original.svg) return null;
  const present = (arrangement: MermaidArrangement): MermaidLayoutCandidate => {
    const { svg, id = 'source', family, metrics = mermaidSvgMetrics(svg) } = arrangement;
    const presentation = mermaidLayoutPresentation(metrics, { viewportWidth, family });
    return { ...arrangement, id, metrics, presentation };
  };
  const source = present({ ...original, family: 'source' });
  const others = arrangements
    .filter(({ svg }) => svg)
    .map(present)
    .filter(({ metrics }) => holdsTheSame(metrics, source.metrics));
  const candidates = [source, ...others];

  const winner = bestCandidate(source, candidates);
  const improved = winner.id !== source.id && readsBetter(winner, source);
  return { original: source, selected: improved ? winner : source, improved, candidates };
}

function holdsTheSame(a: MermaidSvgMetrics, b: MermaidSvgMetrics): boolean {
  return (
    a.nodeCount === b.nodeCount && a.edgeCount === b.edgeCount && a.clusterCount === b.clusterCount
  );
}

function bestCandidate(
  source: MermaidLayoutCandidate,
  candidates: readonly MermaidLayoutCandidate[],
): MermaidLayoutCandidate {
  const preferred = candidates.find(
    ({ readingPriority, presentation }) => readingPriority && Number.isFinite(presentation.score),
  );
  const better = (best: MermaidLayoutCandidate, next: MermaidLayoutCandidate) =>
    next.presentation.score > best.presentation.score ? next : best;
  return preferred ?? candidates.reduce(better, source);
}

function readsBetter(winner: MermaidLayoutCandidate, source: MermaidLayoutCandidate): boolean {
  const now = source.presentation;
  const gain = winner.presentation.fontSize - now.fontSize;
  return (
    winner.readingPriority === true ||
    gain >= 0.75 ||
    winner.presentation.scale / now.scale >= 1.12 ||
    (now.fontSize < 9 && gain >= 0.4)
  );
}

export interface MermaidNodeBounds {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** Counts the pairs of nodes that overlap by more than a hair. */
export function mermaidNodeOverlapCount(
  nodeBounds: ReadonlyMap<string, MermaidNodeBounds> | Readonly<Record<string, MermaidNodeBounds>>,
  nodeIds?: Iterable<string>,
): number {
  const ids = nodeIds && new Set(nodeIds);
  const entries = nodeBounds instanceof Map ? [...nodeBounds] : Object.entries(nodeBounds);
  const boxes = entries
    .filter(([id, { x, y, width, height }]) => {
      const isMeasured = Number.isFinite(x) && Number.isFinite(y) && width > 0 && height > 0;
      return isMeasured && (!ids || ids.has(id));
    })
    .map(([, box]) => box);
  const overlaps = (a: MermaidNodeBounds, b: MermaidNodeBounds) =>
    reachesInto(a.x, a.width, b.x) &&
    reachesInto(b.x, b.width, a.x) &&
    reachesInto(a.y, a.height, b.y) &&
    reachesInto(b.y, b.height, a.y);
  return boxes.reduce(
    (count, box, index) =>
      count + boxes.slice(index + 1).filter((other) => overlaps(box, other)).length,
    0,
  );
}

function reachesInto(start: number, size: number, otherStart: number): boolean {
  return start + size > otherStart + 0.5;
}
