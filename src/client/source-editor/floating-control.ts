const VIEWPORT_MARGIN = 8;

interface FloatingControlOptions {
  /** Above the anchor's box, or centred on its top edge. */
  readonly placement: 'table-top' | 'edge';
  /** The gap to an anchor below. */
  readonly offset?: number;
}

/** The control is kept inside the viewport; where it is too large, its start stays in sight. */
function insideViewport(start: number, size: number, viewportSize: number): number {
  return Math.round(
    Math.max(VIEWPORT_MARGIN, Math.min(start, viewportSize - size - VIEWPORT_MARGIN)),
  );
}

/** Shows a fixed-position control and places it against an anchor's box. */
export function positionFloatingControl(
  control: HTMLElement,
  anchor: DOMRect,
  { placement, offset = 0 }: FloatingControlOptions,
): void {
  control.hidden = false;
  const { width, height } = control.getBoundingClientRect();
  const left = anchor.left + (anchor.width - width) / 2;
  const top = placement === 'edge' ? anchor.top - height / 2 : anchor.top - height - offset;
  control.style.left = `${insideViewport(left, width, window.innerWidth)}px`;
  control.style.top = `${insideViewport(top, height, window.innerHeight)}px`;
}
