import type { ListPlacement } from '../../document-tabs.js';

interface ListDragOptions {
  readonly list: HTMLElement;
  /** Tells the items apart, which may be drawn anew while one of them is dragged. */
  readonly attribute: string;
  readonly axis: 'x' | 'y';
  /** A shorter way is no drag but a click. */
  readonly thresholdPx: number;
  /** So near to its ends the list scrolls, by so much with each move. */
  readonly edgePx: number;
  readonly scrollPx: number;
  readonly canDrag: (pressed: Element) => boolean;
  /** The one of the other items beside which a drop at this place belongs. */
  readonly targetAt: (others: readonly HTMLElement[], position: number) => HTMLElement | undefined;
  readonly onStart?: (id: string) => void;
  readonly onDrop: (movedId: string, targetId: string, placement: ListPlacement) => void;
}

interface Drag {
  readonly id: string;
  readonly pointerId: number;
  readonly start: number;
  readonly isActive: boolean;
}

/** Lets a list's items be moved along it; the browser ends the pointer's capture with the press. */
export function attachListDrag(options: ListDragOptions): void {
  const { list, attribute, axis, edgePx, scrollPx } = options;
  let drag: Drag | null = null;

  const items = () => [...list.querySelectorAll<HTMLElement>(`[${attribute}]`)];
  const idOf = (item: Element | null | undefined) => item?.getAttribute(attribute) ?? '';
  const positionOf = ({ clientX, clientY }: PointerEvent) => (axis === 'x' ? clientX : clientY);
  const extentOf = (element: Element) => {
    const { left, right, top, bottom } = element.getBoundingClientRect();
    return axis === 'x' ? { start: left, end: right } : { start: top, end: bottom };
  };

  const clearMarkers = (...markers: readonly string[]) => {
    for (const item of items()) item.classList.remove(...markers);
  };
  const endDrag = () => {
    drag = null;
    clearMarkers('is-dragging', 'is-drop-before', 'is-drop-after');
  };

  const scrollAtEnds = (position: number) => {
    const { start, end } = extentOf(list);
    const step = position <= start + edgePx ? -scrollPx : position >= end - edgePx ? scrollPx : 0;
    if (step !== 0) list.scrollBy(axis === 'x' ? { left: step } : { top: step });
  };
  const markTarget = (position: number, draggedId: string) => {
    clearMarkers('is-drop-before', 'is-drop-after');
    const others = items().filter((item) => idOf(item) !== draggedId);
    const target = options.targetAt(others, position);
    if (!target) return;
    const { start, end } = extentOf(target);
    const placement: ListPlacement = position < (start + end) / 2 ? 'before' : 'after';
    target.classList.add(`is-drop-${placement}`);
  };

  list.addEventListener('pointerdown', (event) => {
    const { target, button, pointerId } = event;
    if (button !== 0 || !(target instanceof Element) || !options.canDrag(target)) return;
    const id = idOf(target.closest(`[${attribute}]`));
    if (id) drag = { id, pointerId, start: positionOf(event), isActive: false };
  });

  list.addEventListener('pointermove', (event) => {
    if (drag?.pointerId !== event.pointerId) return;
    if (event.buttons === 0) {
      // Released where no item could hear of it.
      endDrag();
      return;
    }
    const position = positionOf(event);
    if (!drag.isActive) {
      if (Math.abs(position - drag.start) < options.thresholdPx) return;
      drag = { ...drag, isActive: true };
      options.onStart?.(drag.id);
    }
    const { id } = drag;
    const dragged = items().find((item) => idOf(item) === id);
    dragged?.setPointerCapture(event.pointerId);
    dragged?.classList.add('is-dragging');
    event.preventDefault();
    scrollAtEnds(position);
    markTarget(position, id);
  });

  list.addEventListener('pointerup', (event) => {
    if (drag?.pointerId !== event.pointerId) return;
    const { id, isActive } = drag;
    const target = items().find((item) => item.matches('.is-drop-before, .is-drop-after'));
    const placement = target?.matches('.is-drop-after') ? 'after' : 'before';
    endDrag();
    if (!isActive) return;
    event.preventDefault();
    if (target) options.onDrop(id, idOf(target), placement);
  });

  list.addEventListener('pointercancel', endDrag);
}
