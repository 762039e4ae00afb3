import {
  clampDocumentOutlineWidth,
  clampSidebarWidth,
  DOCUMENT_OUTLINE_DEFAULT_WIDTH,
  DOCUMENT_OUTLINE_MAX_WIDTH,
  DOCUMENT_OUTLINE_MIN_WIDTH,
  documentOutlineWidthFromStorageValue,
  sidebarCollapsedFromStorageValue,
  sidebarWidthFromStorageValue,
} from '../../layout.js';
import { attachHorizontalPointerResize, attachPointerResize } from '../../pointer-resize.js';
import { SHORTCUTS } from '../../shortcut-commands.js';
import {
  clampSourcePreviewRatio,
  SOURCE_PREVIEW_DEFAULT_RATIO,
  sourcePreviewRatioFromStorageValue,
} from '../../source-split.js';
import { elements } from '../core/elements.js';
import { persistAppPreference, preferenceValue, storeLocally } from '../core/preferences.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { hideUiTooltip, setShortcutTooltip, shortcutTooltip } from '../core/tooltips.js';

const WIDTH_STEP = 24;
/** In percent. */
const SOURCE_SPLIT_STEP = 5;
const PREVIEW_HEIGHT = '--source-preview-height';

const {
  appShell,
  documentBody,
  documentOutlineResizer,
  documentOutlineToggle,
  documentWorkspace,
  sidebarResizer,
  sidebarToggle,
  sourceSplitter,
} = elements;

interface PersistOption {
  readonly persist?: boolean;
}

/** A value of the layout, kept by the page and by the desktop app where there is one. */
export function persistLayout(
  storageKey: string,
  preferenceKey: string,
  value: number | boolean,
): void {
  storeLocally(storageKey, String(value));
  persistAppPreference(preferenceKey, value);
}

interface PaneToggle {
  readonly toggle: HTMLElement;
  readonly resizer: HTMLElement;
  readonly isCollapsed: boolean;
  readonly label: string;
  readonly shortcut: string;
}

function updatePaneToggle({ toggle, resizer, isCollapsed, label, shortcut }: PaneToggle): void {
  toggle.setAttribute('aria-expanded', String(!isCollapsed));
  toggle.setAttribute('aria-label', shortcutTooltip(label, shortcut));
  setShortcutTooltip(toggle, label, shortcut);
  resizer.tabIndex = isCollapsed ? -1 : 0;
  hideUiTooltip();
}

export function drawSidebarCollapsed(isCollapsed: boolean): void {
  state.sidebarCollapsed = isCollapsed;
  appShell.classList.toggle('is-sidebar-collapsed', isCollapsed);
  updatePaneToggle({
    toggle: sidebarToggle,
    resizer: sidebarResizer,
    isCollapsed,
    label: t(isCollapsed ? 'action.expandSidebar' : 'action.collapseSidebar'),
    shortcut: SHORTCUTS.toggleSidebar.keys,
  });
}

export function setDocumentOutlineCollapsed(
  isCollapsed: boolean,
  { persist = true }: PersistOption = {},
): void {
  state.documentOutlineCollapsed = isCollapsed;
  documentBody.classList.toggle('is-outline-collapsed', isCollapsed);
  updatePaneToggle({
    toggle: documentOutlineToggle,
    resizer: documentOutlineResizer,
    isCollapsed,
    label: t(isCollapsed ? 'action.showOutline' : 'action.hideOutline'),
    shortcut: SHORTCUTS.toggleOutline.keys,
  });
  if (persist) {
    persistLayout('tessen-document-outline-collapsed', 'documentOutlineCollapsed', isCollapsed);
  }
}

function currentSize(element: HTMLElement, property: string, fallback: number): number {
  return Number.parseFloat(element.style.getPropertyValue(property)) || fallback;
}

function setSidebarWidth(requested: number, { persist = true }: PersistOption = {}): void {
  const width = clampSidebarWidth(requested, window.innerWidth);
  appShell.style.setProperty('--sidebar-width', `${width}px`);
  sidebarResizer.setAttribute('aria-valuenow', String(width));
  hideUiTooltip();
  if (persist) persistLayout('tessen-sidebar-width', 'sidebarWidth', width);
}

export function setDocumentOutlineWidth(
  requested: number,
  { persist = true }: PersistOption = {},
): void {
  const available = documentBody.clientWidth || window.innerWidth;
  const width = clampDocumentOutlineWidth(requested, available);
  documentBody.style.setProperty('--document-outline-width', `${width}px`);
  documentOutlineResizer.setAttribute('aria-valuenow', String(width));
  documentOutlineResizer.setAttribute('aria-valuemin', String(DOCUMENT_OUTLINE_MIN_WIDTH));
  documentOutlineResizer.setAttribute('aria-valuemax', String(DOCUMENT_OUTLINE_MAX_WIDTH));
  hideUiTooltip();
  if (persist) persistLayout('tessen-document-outline-width', 'documentOutlineWidth', width);
}

export function currentDocumentOutlineWidth(): number {
  return currentSize(documentBody, '--document-outline-width', DOCUMENT_OUTLINE_DEFAULT_WIDTH);
}

/** How much of the height the preview has in Source mode, in percent. */
function setSourceSplitRatio(requested: number, { persist = true }: PersistOption = {}): void {
  const ratio = clampSourcePreviewRatio(requested);
  documentWorkspace.style.setProperty(PREVIEW_HEIGHT, `${ratio}%`);
  sourceSplitter.setAttribute('aria-valuenow', String(Math.round(ratio)));
  if (persist) persistLayout('tessen-source-preview-ratio', 'sourcePreviewRatio', ratio);
}

function splitSourceAt({ clientY }: { readonly clientY: number }): void {
  const { top, height } = documentWorkspace.getBoundingClientRect();
  if (height > 0) setSourceSplitRatio((100 * (clientY - top)) / height);
}

/** Arrow keys on a focused separator move it. */
function stepWithKeys(
  separator: HTMLElement,
  [back, forward]: readonly [string, string],
  step: (direction: -1 | 1) => void,
): void {
  separator.addEventListener('keydown', (event) => {
    if (event.key !== back && event.key !== forward) return;
    event.preventDefault();
    step(event.key === back ? -1 : 1);
  });
}

export function attachPaneResizing(): void {
  attachHorizontalPointerResize({
    resizer: sidebarResizer,
    classTarget: appShell,
    onResize: (clientX) => setSidebarWidth(clientX),
  });
  attachHorizontalPointerResize({
    resizer: documentOutlineResizer,
    classTarget: documentBody,
    activeClass: 'is-outline-resizing',
    onResize: (clientX) =>
      setDocumentOutlineWidth(clientX - documentBody.getBoundingClientRect().left),
  });
  attachPointerResize({
    resizer: sourceSplitter,
    classTarget: documentWorkspace,
    onResize: splitSourceAt,
  });
  stepWithKeys(sidebarResizer, ['ArrowLeft', 'ArrowRight'], (direction) => {
    setSidebarWidth(elements.workspaceSidebar.offsetWidth + direction * WIDTH_STEP);
  });
  stepWithKeys(documentOutlineResizer, ['ArrowLeft', 'ArrowRight'], (direction) => {
    setDocumentOutlineWidth(elements.documentOutline.offsetWidth + direction * WIDTH_STEP);
  });
  stepWithKeys(sourceSplitter, ['ArrowUp', 'ArrowDown'], (direction) => {
    const ratio = currentSize(documentWorkspace, PREVIEW_HEIGHT, SOURCE_PREVIEW_DEFAULT_RATIO);
    setSourceSplitRatio(ratio + direction * SOURCE_SPLIT_STEP);
  });
}

/** Puts the panes where the user left them, before anything is loaded into them. */
export function restoreLayout(): void {
  const stored = (preferenceKey: string, name: string) =>
    preferenceValue(preferenceKey, `tessen-${name}`);
  const quietly = { persist: false };
  const sidebarWidth = stored('sidebarWidth', 'sidebar-width');
  // Without one the sidebar makes room for the document in a small window.
  if (sidebarWidth !== null) setSidebarWidth(sidebarWidthFromStorageValue(sidebarWidth), quietly);
  drawSidebarCollapsed(
    sidebarCollapsedFromStorageValue(stored('sidebarCollapsed', 'sidebar-collapsed')),
  );
  setDocumentOutlineWidth(
    documentOutlineWidthFromStorageValue(stored('documentOutlineWidth', 'document-outline-width')),
    quietly,
  );
  setDocumentOutlineCollapsed(
    sidebarCollapsedFromStorageValue(
      stored('documentOutlineCollapsed', 'document-outline-collapsed'),
    ),
    quietly,
  );
  setSourceSplitRatio(
    sourcePreviewRatioFromStorageValue(stored('sourcePreviewRatio', 'source-preview-ratio')),
    quietly,
  );
}
