import { MAX_VIEWPORT_HEIGHT, MIN_VIEWPORT_HEIGHT, VIEWPORT_PADDING } from './mermaid-layout.js';

export const MIN_SCALE = 0.75;
export const MAX_SCALE = 3;
const SCALE_STEP = 0.25;
const DEFAULT_VIEWPORT_HEIGHT = 360;

export interface MermaidViewState {
  readonly scale: number;
  readonly x: number;
  readonly y: number;
  readonly sourceVisible: boolean;
  /** Whether the reader wants the smart arrangement when there is a better one. */
  readonly smartLayout: boolean;
}

export function initialMermaidViewState(): MermaidViewState {
  return { scale: 1, x: 0, y: 0, sourceVisible: false, smartLayout: true };
}

export function mermaidViewStateAfterAction(
  state: Partial<MermaidViewState>,
  action: string,
): MermaidViewState {
  const view = { ...initialMermaidViewState(), ...state };
  switch (action) {
    case 'fit':
      return { ...view, scale: 1, x: 0, y: 0, sourceVisible: false };
    case 'zoom-in':
      return { ...view, scale: Math.min(MAX_SCALE, roundScale(view.scale + SCALE_STEP)) };
    case 'zoom-out': {
      const scale = Math.max(MIN_SCALE, roundScale(view.scale - SCALE_STEP));
      return scale > 1 ? { ...view, scale } : { ...view, scale, x: 0, y: 0 };
    }
    case 'source':
      return { ...view, sourceVisible: !view.sourceVisible };
    case 'smart-layout':
      return { ...view, scale: 1, x: 0, y: 0, smartLayout: !view.smartLayout };
    default:
      return view;
  }
}

function roundScale(scale: number): number {
  return Math.round(scale * 100) / 100;
}

/** Keeps the enlarged diagram from leaving a gap at the viewport's edges. */
export function clampMermaidViewState(
  state: MermaidViewState,
  { width = 0, height = 0 }: { readonly width?: number; readonly height?: number },
): MermaidViewState {
  if (state.scale <= 1) return { ...state, x: 0, y: 0 };
  const within = (offset: number, size: number) => {
    const limit = (size * (state.scale - 1)) / 2;
    return Math.max(-limit, Math.min(offset, limit));
  };
  return { ...state, x: within(state.x, width), y: within(state.y, height) };
}

interface MermaidViewportOptions {
  readonly viewportWidth: number;
  readonly viewBoxWidth: number;
  readonly viewBoxHeight: number;
  readonly padding?: number;
  readonly minHeight?: number;
  readonly maxHeight?: number;
  readonly fallbackHeight?: number;
}

/** The height at which the whole diagram fits the column's width, within limits. */
export function mermaidViewportHeight({
  viewportWidth,
  viewBoxWidth,
  viewBoxHeight,
  padding = VIEWPORT_PADDING,
  minHeight = MIN_VIEWPORT_HEIGHT,
  maxHeight = MAX_VIEWPORT_HEIGHT,
  fallbackHeight = DEFAULT_VIEWPORT_HEIGHT,
}: MermaidViewportOptions): number {
  const isMeasured = [viewportWidth, viewBoxWidth, viewBoxHeight].every(
    (size) => size > 0 && Number.isFinite(size),
  );
  if (!isMeasured) return fallbackHeight;
  const availableWidth = Math.max(0, viewportWidth - padding);
  const fittedHeight = (availableWidth * viewBoxHeight) / viewBoxWidth + padding;
  return Math.round(Math.max(minHeight, Math.min(fittedHeight, maxHeight)));
}
