import { Compartment, EditorState, type Extension } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { findTextMatches } from '../../../public/document-search.js';
import type { SourceEditor, SourceEditorOptions } from '../../types/source-editor.js';
import { baseSetup } from './base-setup.js';
import { minimalDocumentChange } from './editing-aids.js';
import { createLiveMdxComponentInteraction } from './live-component.js';
import {
  liveComponentInteraction,
  type LiveInteractionOptions,
  liveRenderOptions,
  liveTableInteraction,
} from './live-context.js';
import { liveMarkdown } from './live-decorations.js';
import { createLiveTableInteraction } from './live-table.js';
import { routePointers } from './pointer-routing.js';
import {
  documentSearchEffect,
  liveEditingSuppression,
  pageMarks,
  remoteMergeHighlightEffect,
  selectedLinesEffect,
} from './state-fields.js';

export {
  imageLineAttributes,
  imageLineForAction,
  normalizeImageAlign,
  normalizeImageCaption,
  normalizeImageWidth,
} from './image-lines.js';

export function createSourceEditor(options: SourceEditorOptions = {}): SourceEditor {
  const { parent } = options;
  const locale = options.locale ?? options.language;
  const documentRoot = parent?.ownerDocument ?? document;
  const liveSlot = new Compartment();
  const editableSlot = new Compartment();
  let mode = 'source';
  let isEditable = true;
  let isLoading = false;

  const editorOfInteractions = {
    getView: () => view,
    getMode: () => mode,
    isEditable: () => isEditable,
    locale,
    documentRoot,
  } satisfies Partial<LiveInteractionOptions<never>>;
  const table = createLiveTableInteraction({
    ...editorOfInteractions,
    onSelect: () => {
      component.clearSelection();
      options.onContextToolbarSelect?.();
    },
  });
  const component = createLiveMdxComponentInteraction({
    ...editorOfInteractions,
    onSelect: () => {
      table.clearSelection();
      options.onContextToolbarSelect?.();
    },
  });

  const liveExtensions = (): Extension =>
    mode === 'live'
      ? [
          liveRenderOptions.of(options.getRenderOptions?.() ?? {}),
          liveTableInteraction.of(table),
          liveComponentInteraction.of(component),
          liveEditingSuppression,
          liveMarkdown,
        ]
      : [];
  const editableExtensions = (): Extension => [
    EditorState.readOnly.of(!isEditable),
    EditorView.editable.of(isEditable),
  ];

  const view: EditorView = new EditorView({
    ...(parent && { parent }),
    doc: options.doc ?? '',
    extensions: [
      baseSetup,
      pageMarks,
      liveSlot.of(liveExtensions()),
      editableSlot.of(editableExtensions()),
      EditorView.updateListener.of((update) => {
        table.handleUpdate(update);
        component.handleUpdate(update);
        if (update.docChanged && !isLoading) options.onChange?.(update.state.doc.toString());
      }),
    ],
  });

  const clearLiveContextSelection = () => {
    table.clearSelection();
    component.clearSelection();
  };
  const stopRouting = routePointers(view, {
    ...options,
    documentRoot,
    table,
    component,
    getMode: () => mode,
    clearLiveSelection: clearLiveContextSelection,
  });

  return {
    getValue: () => view.state.doc.toString(),
    setDocumentChangeBaseline: () => undefined,
    setShowDeletedChanges: () => undefined,

    setValue(value, { preserveSelection = false } = {}) {
      const current = view.state.doc.toString();
      const next = value.replace(/\r\n?/g, '\n');
      if (next === current) return;
      table.cancelEditor();
      table.clearSelection({ commit: false });
      component.clearSelection();
      isLoading = true;
      try {
        view.dispatch({
          changes: preserveSelection
            ? minimalDocumentChange(current, next)
            : { from: 0, to: current.length, insert: next },
          effects: remoteMergeHighlightEffect.of(null),
        });
      } finally {
        isLoading = false;
      }
    },

    focus: () => view.focus(),
    hasFocus: () => view.hasFocus,
    selectedText() {
      const { from, to } = view.state.selection.main;
      return view.state.sliceDoc(from, to);
    },

    findMatches: (query) => findTextMatches(view.state.doc.toString(), query),
    setSearchMatches(matches, activeIndex) {
      view.dispatch({ effects: documentSearchEffect.of({ matches, activeIndex }) });
    },
    clearSearchMatches() {
      view.dispatch({ effects: documentSearchEffect.of({ matches: [], activeIndex: -1 }) });
    },

    setMode(nextMode) {
      if (mode === 'live' && nextMode !== 'live') {
        table.commitEditor();
        table.clearSelection({ commit: false });
        component.clearSelection();
      }
      mode = nextMode;
      view.dispatch({ effects: liveSlot.reconfigure(liveExtensions()) });
    },
    setEditable(editable) {
      if (editable === isEditable) return;
      if (!editable) {
        table.commitEditor();
        component.clearSelection();
      }
      isEditable = editable;
      view.dispatch({ effects: editableSlot.reconfigure(editableExtensions()) });
    },
    setTheme: () => undefined,

    scrollToLine: () => undefined,
    visibleLine: () => null,
    setSelectedLines(lines) {
      view.dispatch({ effects: selectedLinesEffect.of(lines) });
    },
    clearLiveContextSelection,

    replaceLine: () => false,
    lineRect: () => null,
    imageElement: () => null,
    linkElement: () => null,
    frontmatterFieldElement: () => null,
    replaceDocument(value) {
      view.dispatch({
        changes: { from: 0, to: view.state.doc.length, insert: value },
        scrollIntoView: true,
      });
      return true;
    },
    deleteLine: () => false,

    destroy() {
      table.commitEditor();
      table.destroy();
      component.destroy();
      stopRouting();
      view.destroy();
    },
  };
}
