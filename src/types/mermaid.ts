export type MermaidDirection = 'TB' | 'BT' | 'LR' | 'RL';

/** The line that makes a Mermaid source a flowchart. */
export interface MermaidFlowchartInfo {
  /** "flowchart", "flowchart-elk" or "graph". */
  readonly keyword: string;
  readonly direction: MermaidDirection;
  readonly explicitDirection: boolean;
  /** Whether the source chooses its layout engine itself. */
  readonly explicitLayout: boolean;
  /** Offsets of the line's start, indentation included, and of the end of keyword and direction. */
  readonly start: number;
  readonly end: number;
  readonly indent: string;
}

export interface MermaidFlowchartGraph {
  readonly nodes: readonly { readonly id: string; readonly label: string }[];
  readonly edges: readonly {
    readonly id: string;
    readonly start: string;
    readonly end: string;
    readonly label: string;
  }[];
}

export interface MermaidRenderOptions {
  readonly theme?: string;
  /** Name of a layout engine; a source that chooses one itself keeps its own. */
  readonly layout?: string;
  readonly direction?: MermaidDirection;
  readonly includeGraph?: boolean;
}

export interface MermaidRenderResult {
  readonly svg: string;
  readonly diagramType: 'flowchart' | null;
  /** The header as written, before another direction was asked for. */
  readonly flowchart: MermaidFlowchartInfo | null;
  readonly graph: MermaidFlowchartGraph | null;
  /** The layout engine asked for, "source" when there was none. */
  readonly layout: string;
  readonly direction: MermaidDirection | null;
}
