import { type ListPlacement, reorderDocumentTabs } from '../../document-tabs.js';
import { elements } from '../core/elements.js';
import { state } from '../core/state.js';
import { hideUiTooltip } from '../core/tooltips.js';
import { applyDocumentTabState } from './tab-state.js';

const DRAG_THRESHOLD_PX = 6;
const EDGE_ZONE_PX = 28;
const EDGE_SCROLL_PX = 18;

const { documentTabs } = elements;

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

function beginDrag({ target, button, pointerId, clientX: startX }: PointerEvent): void {
  if (button !== 0 || !(target instanceof Element) || target.closest('.document-tab-close')) return;
  const tabId = target.closest<HTMLElement>('.document-tab')?.dataset['documentTabId'];
  if (tabId) state.documentTabPointerDrag = { tabId, pointerId, startX, active: false };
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

/** Lets the tabs be moved along the strip; the browser ends the pointer's capture with the press. */
export function attachTabDrag(): void {
  documentTabs.addEventListener('pointerdown', beginDrag);
  documentTabs.addEventListener('pointermove', moveDrag);
  documentTabs.addEventListener('pointerup', finishDrag);
  documentTabs.addEventListener('pointercancel', endDrag);
}
