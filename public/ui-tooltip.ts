/*
 * Runs one shared tooltip element for several regions of a page. Events on `eventRoot` are
 * resolved to a target, which is a source, its item and a key; `schedule` then waits or shows at
 * once, and `show` renders, positions and links the tooltip to the item. At most one target is
 * pending and one visible, and `hide` resets both. Escape and scrolling each leave a block behind
 * that `mayShow` consults when a tooltip is scheduled and again when its timer fires. The
 * listeners stay until `destroy` is called.
 */
import { renderTooltip, titleOf, type TooltipDetails } from './ui-tooltip-content.js';
import { uiTooltipPosition } from './ui-tooltip-position.js';

export { uiTooltipPosition };

const DEFAULT_DELAY = 400;
const DEFAULT_QUICK_DELAY = 80;
const DEFAULT_WARM_DURATION = 1200;

/** What makes an expansion look like the label that it continues. */
const EXPANSION_TYPOGRAPHY_PROPERTIES = [
  'font-family',
  'font-size',
  'font-style',
  'font-stretch',
  'font-variant',
  'font-weight',
  'line-height',
  'letter-spacing',
  'word-spacing',
];

/** The tooltips of one region of the page. Delays are in milliseconds. */
export interface TooltipSource {
  readonly name: string;
  readonly container: Element | null;
  /**
   * Gets the innermost element of an event and returns the item around it, or null. An item
   * outside `container` is ignored.
   */
  itemFromTarget(target: Element): HTMLElement | null;
  /**
   * Called for the content and, when `key` is missing, also each time an event is resolved, so it
   * should be cheap. An empty title means no tooltip.
   */
  details(item: HTMLElement): TooltipDetails;
  /**
   * Identifies the item within its source. Without it the title is the identity, so items with
   * equal titles count as the same one.
   */
  key?(item: HTMLElement): string;
  /**
   * The element to place the tooltip against, and whose font an expansion copies; the item itself
   * when this gives null.
   */
  anchorElement?(item: HTMLElement): Element | null;
  /**
   * The element that receives `aria-describedby`; the item itself when this gives null.
   */
  describedElement?(item: HTMLElement): Element | null;
  shouldShow?(item: HTMLElement): boolean;
  /** "bottom" or "top", perhaps with "-start", or "expansion": laid over a label that is cut off. */
  readonly placement?: string | ((item: HTMLElement) => string);
  readonly variant?: string;
  readonly delay?: number;
  readonly quickDelay?: number;
  /**
   * Falls back to 0, not to the default pointer delay, so keyboard users do not wait.
   */
  readonly focusDelay?: number;
}

interface TooltipTarget {
  readonly source: TooltipSource;
  readonly item: HTMLElement;
  readonly key: string;
}

interface UiTooltipOptions {
  readonly tooltip: HTMLElement | null;
  /** The tooltip stays inside this element and is positioned from its corner. */
  readonly boundsElement: HTMLElement;
  /**
   * Listeners for pointer, focus, keys and scrolling go here, so it has to contain the items.
   */
  readonly eventRoot?: HTMLElement;
  readonly sources?: readonly TooltipSource[];
  readonly isBlocked?: (source: TooltipSource, item: HTMLElement) => boolean;
  readonly defaultDelay?: number;
  readonly quickDelay?: number;
  /** How long after a tooltip the next one comes quickly. */
  readonly warmDuration?: number;
  readonly windowTarget?: Window;
  readonly setTimer?: (callback: () => void, delay: number) => number;
  readonly clearTimer?: (timer: number) => void;
  readonly now?: () => number;
  readonly styleFromElement?: (element: Element) => CSSStyleDeclaration;
}

export interface UiTooltip {
  hide(options?: { readonly preserveDismissedKey?: boolean }): void;
  /** Shows the tooltip of an item as if the item had received the focus. */
  showFor(sourceName: string, item: HTMLElement | null): void;
  destroy(): void;
}

/**
 * Compares widths only, so text that is cut off at the bottom does not count. A missing element
 * does not overflow.
 */
export function elementIsOverflowing(element: Element | null): boolean {
  return element !== null && element.scrollWidth > element.clientWidth;
}

/** Shows the tooltips of all sources in one element. The first source that finds an item wins. */
export function createUiTooltip({
  tooltip,
  boundsElement,
  eventRoot = boundsElement,
  sources = [],
  isBlocked = () => false,
  defaultDelay = DEFAULT_DELAY,
  quickDelay = DEFAULT_QUICK_DELAY,
  warmDuration = DEFAULT_WARM_DURATION,
  windowTarget = window,
  setTimer = (callback, delay) => windowTarget.setTimeout(callback, delay),
  clearTimer = (timer) => windowTarget.clearTimeout(timer),
  now = Date.now,
  styleFromElement = (element) => windowTarget.getComputedStyle(element),
}: UiTooltipOptions): UiTooltip {
  // Id of the last timer set. It is not reset after firing, so clearing it again has to be
  // harmless.
  let timer = 0;
  let pending: TooltipTarget | null = null;
  let visible: TooltipTarget | null = null;
  let described: Element | null = null;
  /** Escape keeps this item's tooltip away until the pointer or the focus leaves the item. */
  let dismissedKey: string | null = null;
  /** A scroll moves items under a resting pointer, which has not pointed at them. */
  let isScrollBlocked = false;
  // Where the pointer was last seen over an item or an expansion, used to tell a real move from an
  // event at the same spot.
  let pointer: { readonly x: number; readonly y: number } | null = null;
  // True from an event inside an expansion until the next one outside it.
  let isOverExpansion = false;
  let warmUntil = 0;

  // Turns an event target into a source, item and key. Sources are asked in order and their
  // containers may be nested, so an inner region whose container lies within another is reached
  // only when the earlier source finds no item.
  function resolve(element: EventTarget | null): TooltipTarget | null {
    if (!(element instanceof Element)) return null;
    for (const source of sources) {
      const item = source.container?.contains(element) ? source.itemFromTarget(element) : null;
      // `closest` and similar lookups can climb out of the container, so the item is checked as
      // well.
      if (!item || !source.container?.contains(item)) continue;
      return { source, item, key: targetKey(source, item) };
    }
    return null;
  }

  // Holds all the conditions for showing. They can change during the delay, for instance when a
  // dialog opens or the item is removed, which is why `show` asks again.
  function mayShow({ source, item, key }: TooltipTarget): boolean {
    return (
      key !== dismissedKey &&
      !isScrollBlocked &&
      !isBlocked(source, item) &&
      item.isConnected &&
      (source.shouldShow?.(item) ?? true)
    );
  }

  function cancelPending(): void {
    clearTimer(timer);
    pending = null;
  }

  // Clears the state even when there is no tooltip element. By default it also forgets an Escape;
  // callers that hide because of that Escape, or whose event is not about leaving the item, pass
  // `preserveDismissedKey`.
  function hide({ preserveDismissedKey = false } = {}): void {
    cancelPending();
    visible = null;
    isOverExpansion = false;
    if (!preserveDismissedKey) dismissedKey = null;
    if (!tooltip) return;
    tooltip.hidden = true;
    tooltip.ariaHidden = 'true';
    describe(null);
  }

  // Moves the tooltip's id from the element described before to the new one, so that no more than
  // one element refers to it through this controller.
  function describe(element: Element | null): void {
    if (!tooltip) return;
    if (described) setDescribedBy(described, tooltip.id, false);
    if (element) setDescribedBy(element, tooltip.id, true);
    described = element;
  }

  function schedule(target: TooltipTarget, reason: 'pointer' | 'focus'): void {
    // Turning to another item ends the dismissal of the earlier one.
    if (dismissedKey !== target.key) dismissedKey = null;
    if (!mayShow(target)) {
      hide({ preserveDismissedKey: true });
      return;
    }
    // Without this, each further event on the same item would restart its delay.
    if (isCurrent(target)) return;
    cancelPending();
    const delay = delayOf(target.source, reason);
    // Shows synchronously rather than with a zero timer, so the tooltip is there when a focus
    // event or `showFor` returns.
    if (delay <= 0) {
      show(target);
      return;
    }
    pending = target;
    timer = setTimer(() => show(target), delay);
  }

  function isCurrent({ key }: TooltipTarget): boolean {
    return key === visible?.key || key === pending?.key;
  }

  // While warm, a source's own quick delay comes before the general one. With the defaults, a
  // pointer waits 80 milliseconds when warm and 400 otherwise.
  function delayOf(source: TooltipSource, reason: 'pointer' | 'focus'): number {
    if (reason === 'focus') return source.focusDelay ?? 0;
    return now() < warmUntil ? (source.quickDelay ?? quickDelay) : (source.delay ?? defaultDelay);
  }

  function show(target: TooltipTarget): void {
    cancelPending();
    if (!tooltip || !mayShow(target)) {
      hide({ preserveDismissedKey: true });
      return;
    }
    // From here the content is fetched afresh, since it may have changed during the delay.
    const { source, item } = target;
    const details = source.details(item);
    if (!titleOf(details)) {
      hide();
      return;
    }
    const placement =
      typeof source.placement === 'function' ? source.placement(item) : source.placement;
    const anchor = source.anchorElement?.(item) ?? item;
    const titleElement = renderTooltip(tooltip, details);
    tooltip.dataset['variant'] = variantOf(placement, source.variant);
    tooltip.dataset['source'] = source.name;
    // An expansion covers its label, so pointer events have to pass through to what lies below.
    // Other tooltips can be entered by the pointer.
    tooltip.style.pointerEvents = placement === 'expansion' ? 'none' : '';
    // Passing null removes the typography of an earlier expansion from the shared element.
    setTypography(tooltip, titleElement, placement === 'expansion' ? styleOf(anchor) : null);

    // The tooltip has to be displayed before it is measured, as an element that is not displayed
    // has an empty rectangle. Resetting the corner keeps the previous position from influencing
    // its size.
    tooltip.style.left = '0';
    tooltip.style.top = '0';
    tooltip.hidden = false;
    tooltip.ariaHidden = 'false';
    const { left, top } = uiTooltipPosition({
      anchorRect: anchor.getBoundingClientRect(),
      tooltipRect: tooltip.getBoundingClientRect(),
      contentRect: titleElement.getBoundingClientRect(),
      boundsRect: boundsElement.getBoundingClientRect(),
      placement,
    });
    tooltip.style.left = `${left}px`;
    tooltip.style.top = `${top}px`;

    visible = target;
    describe(source.describedElement?.(item) ?? item);
    // Counted from the showing, not from the hiding: shown at 450 with 1200 to go, the quick delay
    // applies before 1650.
    warmUntil = now() + warmDuration;
  }

  // A failing style lookup costs only the matching font; the tooltip still appears.
  function styleOf(anchor: Element): CSSStyleDeclaration | null {
    try {
      return styleFromElement(anchor);
    } catch {
      return null;
    }
  }

  // An expansion receives no pointer events of its own, so the pointer's place is compared with
  // its rectangle, edges included.
  function isInsideExpansion({ clientX, clientY }: PointerEvent): boolean {
    if (!visible || tooltip?.dataset['variant'] !== 'expansion') return false;
    const { left, right, top, bottom } = tooltip.getBoundingClientRect();
    return clientX >= left && clientX <= right && clientY >= top && clientY <= bottom;
  }

  /** The item that a pointer event is about; none while the pointer is on the tooltip itself. */
  function pointedTarget(event: PointerEvent): TooltipTarget | null {
    if (event.target instanceof Node && tooltip?.contains(event.target)) return null;
    if (isInsideExpansion(event)) {
      pointer = { x: event.clientX, y: event.clientY };
      isOverExpansion = true;
      return null;
    }
    const target = resolve(event.target);
    // An expansion can reach beyond its region, where no item's events would end it.
    if (!target && isOverExpansion) hide({ preserveDismissedKey: true });
    isOverExpansion = false;
    return target;
  }

  // Forgets the dismissal only if it belongs to the item being left.
  function leave({ key }: TooltipTarget): void {
    if (dismissedKey === key) dismissedKey = null;
    hide({ preserveDismissedKey: true });
  }

  function onPointerOver(event: PointerEvent): void {
    const target = pointedTarget(event);
    // Moving between children of one item also fires this event; the same key on both sides means
    // that nothing was entered.
    if (!target || resolve(event.relatedTarget)?.key === target.key) return;
    pointer = { x: event.clientX, y: event.clientY };
    isScrollBlocked = false;
    schedule(target, 'pointer');
  }

  function onPointerMove(event: PointerEvent): void {
    const target = pointedTarget(event);
    if (!target) return;
    // With no earlier position this is true, so a first move counts as movement.
    const hasMoved = pointer?.x !== event.clientX || pointer.y !== event.clientY;
    pointer = { x: event.clientX, y: event.clientY };
    if (isScrollBlocked && !hasMoved) return;
    isScrollBlocked = false;
    if (!isCurrent(target)) schedule(target, 'pointer');
  }

  function onPointerOut(event: PointerEvent): void {
    const target = pointedTarget(event);
    const next = event.relatedTarget instanceof Node ? event.relatedTarget : null;
    // `contains(null)` is false, so leaving the window ends the tooltip too. Moving onto the
    // tooltip does not, which lets the pointer reach its content.
    if (target && !target.item.contains(next) && !tooltip?.contains(next)) leave(target);
  }

  // Reacts to focus that the browser would mark visibly, on the item or on something inside it.
  function onFocusIn(event: FocusEvent): void {
    const target = resolve(event.target);
    // A click moves the focus too, and has just closed the tooltip.
    if (!target || !target.item.matches(':focus-visible, :has(:focus-visible)')) return;
    isScrollBlocked = false;
    schedule(target, 'focus');
  }

  function onFocusOut(event: FocusEvent): void {
    const target = resolve(event.target);
    const next = event.relatedTarget instanceof Node ? event.relatedTarget : null;
    if (target && !target.item.contains(next)) leave(target);
  }

  function onKeyDown(event: KeyboardEvent): void {
    // Escape during the delay dismisses the item that is still waiting.
    const current = visible ?? pending;
    if (event.key !== 'Escape' || !current) return;
    dismissedKey = current.key;
    hide({ preserveDismissedKey: true });
  }

  // Only scrolling in or inside a source's container matters, since that is what moves its items.
  function onScroll({ target }: Event): void {
    if (!(target instanceof Node)) return;
    if (!sources.some(({ container }) => container?.contains(target))) return;
    isScrollBlocked = true;
    hide();
  }

  // Going back from the tooltip to its item keeps it open; going anywhere else closes it.
  function onTooltipLeave({ relatedTarget }: PointerEvent): void {
    const next = relatedTarget instanceof Node ? relatedTarget : null;
    if (!visible?.item.contains(next)) hide();
  }

  const listeners = new AbortController();
  const { signal } = listeners;
  eventRoot.addEventListener('pointerover', onPointerOver, { signal });
  eventRoot.addEventListener('pointermove', onPointerMove, { signal });
  eventRoot.addEventListener('pointerout', onPointerOut, { signal });
  // A press goes through the expansion to the label, so the tooltip closes here without stopping
  // the click.
  eventRoot.addEventListener(
    'pointerdown',
    (event) => {
      if (isInsideExpansion(event)) hide();
    },
    { signal },
  );
  eventRoot.addEventListener('focusin', onFocusIn, { signal });
  eventRoot.addEventListener('focusout', onFocusOut, { signal });
  eventRoot.addEventListener('keydown', onKeyDown, { signal });
  // Scroll events of elements do not bubble, so capturing is needed to see them from the root.
  eventRoot.addEventListener('scroll', onScroll, { signal, capture: true });
  tooltip?.addEventListener('pointerleave', onTooltipLeave, { signal });
  windowTarget.addEventListener('resize', () => hide(), { signal });

  return {
    hide,
    showFor(sourceName, item) {
      const source = sources.find(({ name }) => name === sourceName);
      if (!source || !item) {
        hide();
        return;
      }
      // An explicit request lifts the blocks left by scrolling and Escape; `isBlocked` and
      // `shouldShow` still apply.
      isScrollBlocked = false;
      dismissedKey = null;
      schedule({ source, item, key: targetKey(source, item) }, 'focus');
    },
    destroy() {
      // One abort removes every listener. Hiding afterwards also cancels a running timer and takes
      // the id off the described element.
      listeners.abort();
      hide();
    },
  };
}

function targetKey(source: TooltipSource, item: HTMLElement): string {
  // The source's name in front keeps equal keys from different sources apart.
  return `${source.name}:${source.key ? source.key(item) : titleOf(source.details(item))}`;
}

/**
 * An expansion ignores the source's own variant because `isInsideExpansion` relies on this value.
 * Otherwise "bottom-start" gives 'action', and a placement that starts with neither "bottom" nor
 * "top" gives 'content'.
 */
function variantOf(placement = 'bottom', variant?: string): string {
  if (placement === 'expansion') return 'expansion';
  return variant ?? (/^(?:bottom|top)/.test(placement) ? 'action' : 'content');
}

/**
 * Edits the attribute as a set of ids, so descriptions from elsewhere survive: "help" becomes
 * "help tooltip" and later "help" again. An empty list removes the attribute.
 */
function setDescribedBy(element: Element, id: string, isDescribed: boolean): void {
  const ids = new Set(element.getAttribute('aria-describedby')?.split(/\s+/).filter(Boolean));
  if (isDescribed) ids.add(id);
  else ids.delete(id);
  if (ids.size > 0) element.setAttribute('aria-describedby', [...ids].join(' '));
  else element.removeAttribute('aria-describedby');
}

function setTypography(
  tooltip: HTMLElement,
  title: HTMLElement,
  style: CSSStyleDeclaration | null,
): void {
  for (const property of EXPANSION_TYPOGRAPHY_PROPERTIES) {
    // Setting an empty value removes the inline property, so the stylesheet applies again.
    tooltip.style.setProperty(property, style?.getPropertyValue(property) ?? '');
  }
  // Set on the title itself as well, so that a weight given to titles by a stylesheet does not win
  // over the label's.
  title.style.fontWeight = style?.fontWeight ?? '';
  if (style) tooltip.dataset['expansionTypography'] = 'true';
  else delete tooltip.dataset['expansionTypography'];
}
