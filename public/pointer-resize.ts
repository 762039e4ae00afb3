interface HorizontalPointerResizeOptions {
  /** The handle that is dragged. */
  readonly resizer: HTMLElement | null;
  /** Carries `activeClass` while the handle is dragged. */
  readonly classTarget?: Element | null;
  readonly activeClass?: string;
  /** Takes the pointer's position in window coordinates, from the press on. */
  readonly onResize?: (clientX: number) => void;
}

export function attachHorizontalPointerResize({
  resizer,
  classTarget,
  activeClass = 'is-resizing',
  onResize,
}: HorizontalPointerResizeOptions): { destroy(): void } {
  if (!resizer || !onResize) return { destroy() {} };

  const startDrag = (press: PointerEvent) => {
    if (press.button !== 0) return;
    press.preventDefault();
    classTarget?.classList.add(activeClass);
    resizer.setPointerCapture(press.pointerId);
    onResize(press.clientX);

    const drag = new AbortController();
    const { signal } = drag;
    const endDrag = ({ pointerId }: PointerEvent) => {
      if (resizer.hasPointerCapture(pointerId)) resizer.releasePointerCapture(pointerId);
      classTarget?.classList.remove(activeClass);
      drag.abort();
    };
    resizer.addEventListener('pointermove', (move) => onResize(move.clientX), { signal });
    resizer.addEventListener('pointerup', endDrag, { signal });
    resizer.addEventListener('pointercancel', endDrag, { signal });
  };

  resizer.addEventListener('pointerdown', startDrag);
  return { destroy: () => resizer.removeEventListener('pointerdown', startDrag) };
}
