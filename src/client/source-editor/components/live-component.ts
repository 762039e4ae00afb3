import type { ViewUpdate } from '@codemirror/view';
import { createTranslator } from '../../../../public/i18n.js';
import { isForInputMethod } from '../../../../public/input-method.js';
import { closestElement } from '../closest-element.js';
import { sourceAt } from '../copied-source.js';
import { positionFloatingControl } from '../floating-control.js';
import { giveKeys, pressedSource, returnKeys } from '../key-owner.js';
import {
  type LiveComponentInteraction,
  type LiveComponentSelection,
  type LiveInteractionOptions,
  livePreviewEnterEffect,
} from '../live-context.js';
import { minimalDocumentChange } from '../text-changes.js';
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
  documentRoot,
  onSelect,
}: LiveInteractionOptions<LiveComponentSelection>): LiveComponentInteraction {
  const translate = createTranslator(SOURCE_EDITOR_COMPONENT_MESSAGES, locale);
  let refreshHandle = 0;

  /** The first line of the selected component. */
  function selectedLine(): number | null {
    const view = getView();
    const source = view && pressedSource(view.state);
    return view && source?.kind === 'component' ? view.state.doc.lineAt(source.from).number : null;
  }

  function refresh(): void {
    cancelAnimationFrame(refreshHandle);
    refreshHandle = 0;
    const view = getView();
    const line = selectedLine();
    for (const preview of view?.dom.querySelectorAll<HTMLElement>(PREVIEW) ?? []) {
      const isSelected = startLineOf(preview) === line;
      preview.classList.toggle('is-selected', isSelected);
      const toolbar = preview.querySelector<HTMLElement>(TOOLBAR);
      const card = preview.querySelector('.cm-live-block-preview-card');
      if (!toolbar || !card) continue;
      toolbar.hidden = !isSelected || !isEditable();
      // A tool that was used has the focus, and would take it along.
      if (toolbar.hidden && toolbar.contains(documentRoot.activeElement)) view?.focus();
      if (toolbar.hidden) continue;
      const placement = { placement: 'table-top', offset: TOOLBAR_GAP } as const;
      positionFloatingControl(toolbar, card.getBoundingClientRect(), placement);
    }
  }

  function scheduleRefresh(): void {
    refreshHandle ||= requestAnimationFrame(refresh);
  }

  function clearSelection(): void {
    const view = getView();
    if (view && selectedLine() !== null) returnKeys(view);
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

  function applyAttributes(preview: HTMLElement, updates: AttributeUpdates): boolean {
    const block = editableBlock(preview);
    if (!block) return false;
    const { view, to } = block;
    const { from } = block.firstLine;
    const source = view.state.sliceDoc(from, to);
    const rewritten = updateMdxLiteComponentAttributes(source, updates);
    if (rewritten === source) return false;
    const change = minimalDocumentChange(source, rewritten);
    const changes = { from: from + change.from, to: from + change.to, insert: change.insert };
    // An event of its own kind is a step of its own for undo.
    view.dispatch({ changes, userEvent: 'component' });
    // The control that was used is gone, and with it the focus.
    view.focus();
    scheduleRefresh();
    return true;
  }

  function editSource(preview: HTMLElement): boolean {
    const block = editableBlock(preview);
    if (!block) return false;
    const { view, firstLine } = block;
    view.dispatch({
      selection: { anchor: firstLine.to },
      effects: livePreviewEnterEffect.of(true),
      scrollIntoView: true,
    });
    view.focus();
    return true;
  }

  const isInEditor = ({ target }: Event): boolean =>
    target instanceof Node && getView()?.dom.contains(target) === true;

  return {
    mount(container, block) {
      if (block.type !== 'mdx') return;
      container.dataset['liveMdxComponent'] = block.component;
      if (!container.querySelector(TOOLBAR)) {
        container.append(
          createLiveMdxToolbar(block, translate, {
            apply: (updates) => applyAttributes(container, updates),
            editSource: () => editSource(container),
            close: clearSelection,
          }),
        );
      }
      scheduleRefresh();
    },

    handleUpdate({ docChanged, startState, state }: ViewUpdate) {
      if (docChanged) scheduleRefresh();
      else if (pressedSource(startState) !== pressedSource(state)) refresh();
    },

    handlePointerDown(event) {
      const view = getView();
      const preview = closestElement(event.target, PREVIEW);
      const isTool = closestElement(event.target, TOOLBAR) !== null;
      if (!view || !preview || isTool || getMode() !== 'live') return;
      const startLine = startLineOf(preview);
      const isOther = startLine !== selectedLine();
      if (liveMdxTargetIsEmbeddedViewControl(event.target)) {
        if (isOther) clearSelection();
        return;
      }
      if (!Number.isInteger(startLine) || !isEditable()) return;

      if (isOther) {
        const place = view.state.doc.line(startLine).from;
        giveKeys(view, { kind: 'component', place, ...sourceAt(view.state, place) });
        onSelect({ startLine, component: preview.dataset['liveMdxComponent'] ?? '' });
      }
      if (closestElement(event.target, NATIVE_CONTROL)) return;
      event.preventDefault();
      view.focus();
    },

    handleDocumentPointerDown(event) {
      if (selectedLine() === null || isInEditor(event)) return false;
      clearSelection();
      return true;
    },

    handleKeyDown(event) {
      const isUndo = (event.ctrlKey || event.metaKey) && /^[zy]$/i.test(event.key);
      // It may lead elsewhere, where the tool that has the focus would take it along.
      if (isUndo && closestElement(event.target, TOOLBAR)) getView()?.focus();
      if (selectedLine() === null || event.key !== 'Escape' || isForInputMethod(event))
        return false;
      // Whoever types elsewhere means that.
      const isField = closestElement(event.target, 'input, textarea') !== null;
      if (isField && !isInEditor(event)) return false;
      event.preventDefault();
      event.stopPropagation();
      clearSelection();
      return true;
    },

    refreshPositions: scheduleRefresh,
    hasSelection: () => selectedLine() !== null,
    clearSelection,

    destroy: () => cancelAnimationFrame(refreshHandle),
  };
}
