/** A box in window coordinates; either its size or its far edges are given. */
interface TooltipRect {
  readonly left: number;
  readonly top: number;
  readonly right?: number;
  readonly bottom?: number;
  readonly width?: number;
  readonly height?: number;
}

interface UiTooltipPositionOptions {
  readonly anchorRect: TooltipRect;
  readonly tooltipRect: TooltipRect;
  /** What an expansion lays over the anchor: its title, without the tooltip's padding. */
  readonly contentRect?: TooltipRect | null;
  readonly boundsRect: TooltipRect;
  readonly placement?: string | undefined;
  readonly gap?: number;
  readonly padding?: number;
  readonly contentInset?: number;
}

function sizeOf({ left, top, right = left, bottom = top, width, height }: TooltipRect) {
  return { width: width ?? right - left, height: height ?? bottom - top };
}

/** Where the tooltip goes, measured from the corner of its bounds. */
export function uiTooltipPosition({
  anchorRect,
  tooltipRect,
  contentRect,
  boundsRect,
  placement = 'bottom',
  gap = 8,
  padding = 8,
  contentInset = 10,
}: UiTooltipPositionOptions): { readonly left: number; readonly top: number } {
  const anchor = sizeOf(anchorRect);
  const tooltip = sizeOf(tooltipRect);
  const bounds = sizeOf(boundsRect);
  const isExpansion = placement === 'expansion';
  let left = anchorRect.left - boundsRect.left;
  let top = anchorRect.top - boundsRect.top;

  if (isExpansion) {
    left -= contentRect ? contentRect.left - tooltipRect.left : contentInset;
    top -= contentRect ? contentRect.top - tooltipRect.top : (tooltip.height - anchor.height) / 2;
  } else {
    if (!placement.endsWith('-start')) left += (anchor.width - tooltip.width) / 2;
    const below = top + anchor.height + gap;
    const above = top - tooltip.height - gap;
    const fitsBelow = below + tooltip.height <= bounds.height - padding;
    const fitsAbove = above >= padding;
    const goesAbove = placement.startsWith('top')
      ? fitsAbove || !fitsBelow
      : fitsAbove && !fitsBelow;
    top = goesAbove ? above : below;
  }

  const leftmost = isExpansion ? 0 : padding;
  const rightmost = Math.max(leftmost, bounds.width - tooltip.width - padding);
  const lowest = Math.max(padding, bounds.height - tooltip.height - padding);
  return {
    left: Math.round(Math.max(leftmost, Math.min(left, rightmost))),
    top: Math.round(Math.max(padding, Math.min(top, lowest))),
  };
}
