function focusableIn(item: Element | undefined, className = ''): HTMLElement | null {
  if (item instanceof HTMLButtonElement) return item;
  return item?.querySelector<HTMLElement>(className ? `.${className}` : 'button') ?? null;
}

/**
 * Replaces a list's elements, which an attribute tells apart. Where the keyboard was in the list it
 * stays on the same element, or goes to the active one when that is gone.
 */
export function redrawList(list: Element, attribute: string, children: readonly Element[]): void {
  const focused = list.contains(document.activeElement) ? document.activeElement : null;
  const key = focused?.closest(`[${attribute}]`)?.getAttribute(attribute);
  list.replaceChildren(...children);
  if (!focused) return;
  const items = [...list.querySelectorAll(`[${attribute}]`)];
  const same = items.find((item) => item.getAttribute(attribute) === key);
  const target =
    focusableIn(same, focused.classList[0]) ??
    focusableIn(items.find((item) => item.matches('.is-active')));
  target?.focus({ preventScroll: true });
}
