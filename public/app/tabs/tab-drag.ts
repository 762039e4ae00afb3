import { type ListPlacement, reorderDocumentTabs } from '../../document-tabs.js';
import { elements } from '../core/elements.js';
import { state } from '../core/state.js';
import { hideUiTooltip } from '../core/tooltips.js';
import { applyDocumentTabState } from './tab-state.js';

const DRAG_THRESHOLD_PX = 6;
const EDGE_ZONE_PX = 28;
const EDGE_SCROLL_PX = 18;

const { documentTabs } = elements;

/** A press on a tab, which becomes a drag once the pointer has moved. */
export interface TabPointerDrag {
  readonly tabId: string;
  readonly pointerId: number;
  readonly startX: number;
  readonly active: boolean;
}

function tabElements(): HTMLElement[] {
  return [...documentTabs.querySelectorAll<HTMLElement>('.document-tab')];
}

function clearDropMarkers(): void {
  for (const tab of tabElements()) tab.classList.remove('is-drop-before', 'is-drop-after');
}

function endDrag(): void {
  state.documentTabPointerDrag = null;
  clearDropMarkers();
  for (const tab of tabElements()) tab.classList.remove('is-dragging');
}

function updateDropTarget(x: number, draggedTabId: string): void {
  clearDropMarkers();
  const target = tabElements().find((tab) => {
    const { left, right } = tab.getBoundingClientRect();
    return x >= left && x <= right;
  });
  if (target && target.dataset['documentTabId'] !== draggedTabId) {
    const { left, width } = target.getBoundingClientRect();
    const placement: ListPlacement = x < left + width / 2 ? 'before' : 'after';
    target.classList.add(`is-drop-${placement}`);
  }
  const strip = documentTabs.getBoundingClientRect();
  if (x <= strip.left + EDGE_ZONE_PX) documentTabs.scrollLeft -= EDGE_SCROLL_PX;
  else if (x >= strip.right - EDGE_ZONE_PX) documentTabs.scrollLeft += EDGE_SCROLL_PX;
}

function moveDrag(event: PointerEvent): void {
  const drag = state.documentTabPointerDrag;
  if (drag?.pointerId !== event.pointerId) return;
  if (event.buttons === 0) {
    // Released where no tab could hear of it.
    endDrag();
    return;
  }
  if (!drag.active) {
    if (Math.abs(event.clientX - drag.startX) < DRAG_THRESHOLD_PX) return;
    state.documentTabPointerDrag = { ...drag, active: true };
    hideUiTooltip();
  }
  // By its id: the strip may have been drawn anew since the press.
  const dragged = tabElements().find(({ dataset }) => dataset['documentTabId'] === drag.tabId);
  dragged?.setPointerCapture(event.pointerId);
  dragged?.classList.add('is-dragging');
  event.preventDefault();
  updateDropTarget(event.clientX, drag.tabId);
}

function finishDrag(event: PointerEvent): void {
  const drag = state.documentTabPointerDrag;
  if (drag?.pointerId !== event.pointerId) return;
  const target = tabElements().find((tab) => tab.matches('.is-drop-before, .is-drop-after'));
  const targetTabId = target?.dataset['documentTabId'];
  const placement = target?.matches('.is-drop-after') ? 'after' : 'before';
  endDrag();
  if (!drag.active) return;
  event.preventDefault();
  if (!targetTabId) return;
  const { documentTabs: tabs, activeTabId } = state;
  const reordered = reorderDocumentTabs({ tabs, sourceTabId: drag.tabId, targetTabId, placement });
  applyDocumentTabState({ tabs: reordered, activeTabId }, { render: true, persist: true });
}

/** Lets a tab be moved along the strip; the browser ends the pointer's capture with the press. */
export function attachTabDrag(element: HTMLElement, tabId: string): void {
  element.addEventListener('pointerdown', (event) => {
    const isClose = event.target instanceof Element && event.target.closest('.document-tab-close');
    if (event.button !== 0 || isClose) return;
    const { pointerId, clientX: startX } = event;
    state.documentTabPointerDrag = { tabId, pointerId, startX, active: false };
  });
  element.addEventListener('pointermove', moveDrag);
  element.addEventListener('pointerup', finishDrag);
  element.addEventListener('pointercancel', endDrag);
}
