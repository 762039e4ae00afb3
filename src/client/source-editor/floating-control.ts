/** Floating controls keep this distance from the edges of what is visible. */
export const FLOATING_MARGIN = 8;

interface FloatingControlOptions {
  /** Above the anchor's box, or below where only there is room, or centred on its top edge. */
  readonly placement: 'table-top' | 'edge';
  /** The gap to an anchor below. */
  readonly offset?: number;
}

/** What can be seen of the editor around a control; without an editor, the viewport. */
export function visibleFrame(control: HTMLElement) {
  const editor = control.closest('.cm-scroller')?.getBoundingClientRect();
  return {
    left: Math.max(0, editor?.left ?? 0),
    top: Math.max(0, editor?.top ?? 0),
    right: Math.min(window.innerWidth, editor?.right ?? Infinity),
    bottom: Math.min(window.innerHeight, editor?.bottom ?? Infinity),
  };
}

/** Keeps a control between two edges; where it is too large, its start stays in sight. */
function between(from: number, to: number, start: number, size: number): number {
  return Math.round(Math.max(from + FLOATING_MARGIN, Math.min(start, to - size - FLOATING_MARGIN)));
}

/** Shows a fixed-position control at its anchor, unless the anchor was scrolled out of sight. */
export function positionFloatingControl(
  control: HTMLElement,
  anchor: DOMRect,
  { placement, offset = 0 }: FloatingControlOptions,
): void {
  const frame = visibleFrame(control);
  control.hidden =
    anchor.right <= frame.left ||
    anchor.left >= frame.right ||
    anchor.bottom <= frame.top ||
    anchor.top >= frame.bottom;
  const { width, height } = control.getBoundingClientRect();
  const left = anchor.left + (anchor.width - width) / 2;
  const above = anchor.top - height - offset;
  const below = anchor.bottom + offset;
  // Over the first row it would cover what is written there, and take the second half of a double press.
  const isBelow =
    above < frame.top + FLOATING_MARGIN && below + height <= frame.bottom - FLOATING_MARGIN;
  const top = placement === 'edge' ? anchor.top - height / 2 : isBelow ? below : above;
  control.style.left = `${between(frame.left, frame.right, left, width)}px`;
  control.style.top = `${between(frame.top, frame.bottom, top, height)}px`;
}
