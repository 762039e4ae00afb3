import type { ViewUpdate } from '@codemirror/view';
import { createTranslator } from '../../../../public/i18n.js';
import { isForInputMethod } from '../../../../public/input-method.js';
import { closestElement } from '../closest-element.js';
import { sourceAt } from '../copied-source.js';
import { positionFloatingControl } from '../floating-control.js';
import {
  type LiveComponentInteraction,
  type LiveComponentSelection,
  type LiveInteractionOptions,
  livePreviewEnterEffect,
} from '../live-context.js';
import { besidePreviews, previewsAt } from '../previews/live-previews.js';
import { type AttributeUpdates, updateMdxLiteComponentAttributes } from './component-attributes.js';
import { SOURCE_EDITOR_COMPONENT_MESSAGES } from './live-component-messages.js';
import { createLiveMdxToolbar } from './live-component-toolbar.js';

const PREVIEW = '.cm-live-block-preview-mdx';
const TOOLBAR = '.cm-live-component-toolbar';
const TOOLBAR_GAP = 10;
const NATIVE_CONTROL = 'button, a, input, select, textarea, [role="button"]';

/** Whether a press is meant for what the page brings to life inside of a component. */
export function liveMdxTargetIsEmbeddedViewControl(target: EventTarget | null): boolean {
  const controls = [
    '[data-dataset-granularity]',
    '[data-table-search]',
    '[data-table-freeze]',
    '[data-table-copy]',
  ];
  return closestElement(target, controls.join()) !== null;
}

function startLineOf(preview: HTMLElement): number {
  return Number(preview.dataset['liveBlockStart'] ?? NaN);
}

/** Selecting the components of Live mode, and their toolbar. */
export function createLiveMdxComponentInteraction({
  getView,
  getMode,
  isEditable,
  locale,
  onSelect,
}: LiveInteractionOptions<LiveComponentSelection>): LiveComponentInteraction {
  const translate = createTranslator(SOURCE_EDITOR_COMPONENT_MESSAGES, locale);
  let selection: LiveComponentSelection | null = null;
  let refreshHandle = 0;

  function refresh(): void {
    cancelAnimationFrame(refreshHandle);
    refreshHandle = 0;
    const view = getView();
    view?.dom.toggleAttribute('data-live-component-selected', selection !== null);
    for (const preview of view?.dom.querySelectorAll<HTMLElement>(PREVIEW) ?? []) {
      const isSelected = startLineOf(preview) === selection?.startLine;
      preview.classList.toggle('is-selected', isSelected);
      const toolbar = preview.querySelector<HTMLElement>(TOOLBAR);
      const card = preview.querySelector('.cm-live-block-preview-card');
      if (!toolbar || !card) continue;
      toolbar.hidden = !isSelected || !isEditable();
      if (toolbar.hidden) continue;
      const placement = { placement: 'table-top', offset: TOOLBAR_GAP } as const;
      positionFloatingControl(toolbar, card.getBoundingClientRect(), placement);
    }
  }

  function scheduleRefresh(): void {
    refreshHandle ||= requestAnimationFrame(refresh);
  }

  function clearSelection(): void {
    if (!selection) return;
    selection = null;
    refresh();
  }

  /** The lines of a preview that may be edited. */
  function editableBlock(preview: HTMLElement) {
    const view = getView();
    if (!view || getMode() !== 'live' || !isEditable()) return null;
    const { doc } = view.state;
    const [start, end] = [startLineOf(preview), Number(preview.dataset['liveBlockEnd'] ?? NaN)];
    if (!Number.isInteger(start) || !Number.isInteger(end) || start < 1 || end > doc.lines) {
      return null;
    }
    return { view, firstLine: doc.line(start), to: doc.line(end).to };
  }

  /** Undo leads back to the cursor, and what is typed after Escape stands there. */
  function bringCursorTo(preview: HTMLElement): void {
    const block = editableBlock(preview);
    if (!block) return;
    const { view, firstLine } = block;
    const anchor = besidePreviews(view.state, firstLine.from);
    if (anchor !== null) view.dispatch({ selection: { anchor } });
  }

  function applyAttributes(preview: HTMLElement, updates: AttributeUpdates): boolean {
    const block = editableBlock(preview);
    if (!block) return false;
    const { view, to } = block;
    const { from } = block.firstLine;
    const source = view.state.sliceDoc(from, to);
    const insert = updateMdxLiteComponentAttributes(source, updates);
    if (insert === source) return false;
    // An event of its own kind is a step of its own for undo.
    view.dispatch({ changes: { from, to, insert }, userEvent: 'component' });
    // The control that was used is gone, and with it the focus.
    view.focus();
    scheduleRefresh();
    return true;
  }

  function editSource(preview: HTMLElement): boolean {
    const block = editableBlock(preview);
    if (!block) return false;
    clearSelection();
    const { view, firstLine } = block;
    view.dispatch({
      selection: { anchor: firstLine.to },
      effects: livePreviewEnterEffect.of(true),
      scrollIntoView: true,
    });
    view.focus();
    return true;
  }

  return {
    mount(container, block) {
      if (block.type !== 'mdx') return;
      container.dataset['liveMdxComponent'] = block.component;
      if (!container.querySelector(TOOLBAR)) {
        container.append(
          createLiveMdxToolbar(block, translate, {
            apply: (updates) => applyAttributes(container, updates),
            editSource: () => editSource(container),
            close() {
              clearSelection();
              // The button that was pressed is gone, and with it the focus.
              getView()?.focus();
            },
          }),
        );
      }
      scheduleRefresh();
    },

    handleUpdate({ changes, startState, state }: ViewUpdate) {
      const isCursorMoved = !startState.selection.map(changes).eq(state.selection);
      if (!selection || (changes.empty && !isCursorMoved)) return;
      const start = changes.mapPos(startState.doc.line(selection.startLine).from, 1);
      const isShown = previewsAt(state, start).some(
        ({ type, from }) => type === 'mdx' && from === start,
      );
      // Who moves the cursor goes back to the text.
      selection =
        isShown && !isCursorMoved
          ? { ...selection, startLine: state.doc.lineAt(start).number }
          : null;
      scheduleRefresh();
    },

    handlePointerDown(event) {
      if (getMode() !== 'live') return;
      const preview = closestElement(event.target, PREVIEW);
      if (!preview) {
        clearSelection();
        return;
      }
      const startLine = startLineOf(preview);
      const isOther = startLine !== selection?.startLine;
      if (liveMdxTargetIsEmbeddedViewControl(event.target)) {
        if (isOther) clearSelection();
        return;
      }
      if (closestElement(event.target, TOOLBAR)) return;
      if (!Number.isInteger(startLine) || !isEditable()) return;

      if (isOther) bringCursorTo(preview);
      selection = { startLine, component: preview.dataset['liveMdxComponent'] ?? '' };
      if (isOther) onSelect(selection);
      if (!closestElement(event.target, NATIVE_CONTROL)) {
        event.preventDefault();
        getView()?.focus();
      }
      refresh();
    },

    handleDocumentPointerDown({ target }) {
      const isInside = target instanceof Node && getView()?.dom.contains(target);
      if (!selection || isInside) return false;
      clearSelection();
      return true;
    },

    handleKeyDown(event) {
      if (!selection || getMode() !== 'live' || event.key !== 'Escape' || isForInputMethod(event)) {
        return false;
      }
      event.preventDefault();
      event.stopPropagation();
      clearSelection();
      return true;
    },

    selectedSource() {
      const view = getView();
      if (!selection || !view) return null;
      return sourceAt(view.state, view.state.doc.line(selection.startLine).from);
    },

    refreshPositions: scheduleRefresh,
    hasSelection: () => selection !== null,
    clearSelection,

    destroy() {
      cancelAnimationFrame(refreshHandle);
      selection = null;
    },
  };
}
