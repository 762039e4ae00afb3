interface PointerResizeOptions<Position> {
  /** The handle that is dragged. */
  readonly resizer: HTMLElement | null;
  /** Carries `activeClass` while the handle is dragged. */
  readonly classTarget?: Element | null;
  readonly activeClass?: string;
  /** Takes the pointer's position in window coordinates, from the press on. */
  readonly onResize?: (position: Position) => void;
}

/** For a handle between panes that lie side by side. */
export function attachHorizontalPointerResize({
  onResize,
  ...options
}: PointerResizeOptions<number>): { destroy(): void } {
  if (!onResize) return { destroy() {} };
  return attachPointerResize({ ...options, onResize: ({ clientX }) => onResize(clientX) });
}

export function attachPointerResize({
  resizer,
  classTarget,
  activeClass = 'is-resizing',
  onResize,
}: PointerResizeOptions<Pick<PointerEvent, 'clientX' | 'clientY'>>): { destroy(): void } {
  if (!resizer || !onResize) return { destroy() {} };

  const startDrag = (press: PointerEvent) => {
    if (press.button !== 0) return;
    press.preventDefault();
    classTarget?.classList.add(activeClass);
    resizer.setPointerCapture(press.pointerId);
    onResize(press);

    const drag = new AbortController();
    const { signal } = drag;
    const endDrag = ({ pointerId }: PointerEvent) => {
      if (resizer.hasPointerCapture(pointerId)) resizer.releasePointerCapture(pointerId);
      classTarget?.classList.remove(activeClass);
      drag.abort();
    };
    resizer.addEventListener('pointermove', onResize, { signal });
    resizer.addEventListener('pointerup', endDrag, { signal });
    resizer.addEventListener('pointercancel', endDrag, { signal });
  };

  resizer.addEventListener('pointerdown', startDrag);
  return { destroy: () => resizer.removeEventListener('pointerdown', startDrag) };
}
