/** The nearest element around an event's target that matches, the target included. */
export function closestElement(
  target: EventTarget | null | undefined,
  selector: string,
): HTMLElement | null {
  if (!(target instanceof Node)) return null;
  const element = target instanceof Element ? target : target.parentElement;
  return element?.closest<HTMLElement>(selector) ?? null;
}
