import {
  acceptCompletion,
  autocompletion,
  completionStatus,
  startCompletion,
} from '@codemirror/autocomplete';
import { Compartment, EditorState, type Extension, Prec } from '@codemirror/state';
import { EditorView, keymap } from '@codemirror/view';
import { withLineFeeds } from '../../../public/document-changes.js';
import { findTextMatches } from '../../../public/document-search.js';
import type { SourceEditor, SourceEditorOptions } from '../../types/source-editor.js';
import { baseSetup } from './base-setup.js';
import { gapBelowImage } from './blocks/block-edges.js';
import { createLiveMdxComponentInteraction } from './components/live-component.js';
import { replayInput } from './early-input.js';
import { watchFocus } from './editor-focus.js';
import { marksGoAroundWords } from './inline/wrapped-selection.js';
import { copyItems } from './insertion/copy-items.js';
import { selectionStaysUntilDragged } from './insertion/dragged-selection.js';
import { pasteThroughPage } from './insertion/paste.js';
import { beginsCommand, slashCommandCompletionSource } from './insertion/slash-commands.js';
import { moveItem } from './items/move-item.js';
import { reorder } from './items/reorder.js';
import {
  areKeysForText,
  giveKeys,
  placeBehindOwner,
  pressedSource,
  returnKeys,
} from './key-owner.js';
import { isDocumentEdited, waitingPlaces } from './late-insertion.js';
import { liveMarkdown } from './lines/live-decorations.js';
import { liveEditingSuppression } from './lines/live-suppression.js';
import {
  liveComponentInteraction,
  livePreviewEnterEffect,
  livePreviewExitEffect,
  liveRenderOptions,
  liveTableInteraction,
} from './live-context.js';
import { changesToNewerText } from './loading/newer-text.js';
import { loadTexts } from './loading/text-loading.js';
import { afterParsing } from './markdown-syntax.js';
import { fencesEndCode } from './markers/code-lines.js';
import { markersAreKept } from './markers/marker-keys.js';
import { documentChanges, documentChangesEffect } from './page-marks/change-decorations.js';
import { mergeLight } from './page-marks/merge-light.js';
import { documentSearchEffect, searchMarks } from './page-marks/search-marks.js';
import { selectedLines, selectedLinesEffect } from './page-marks/selected-lines.js';
import { isCursorPut, placesIn } from './places.js';
import { routePointers } from './pointer-routing.js';
import { createLiveTableInteraction } from './table/live-table.js';
import { tableRowsInSight } from './table/rows.js';
import { minimalDocumentChange } from './text-changes.js';
import { editorThemeExtensions, liveMarkdownTheme, themeFromInput } from './themes.js';
import { writingRules } from './writing-rules.js';

export {
  imageLineAttributes,
  imageLineForAction,
  normalizeImageAlign,
  normalizeImageCaption,
  normalizeImageWidth,
} from './previews/image-lines.js';

const [moveIn, moveOut] = [afterParsing(moveItem('indent')), afterParsing(moveItem('outdent'))];

const tabKeys = Prec.high(keymap.of([{ key: 'Tab', run: moveIn, shift: moveOut }]));

const liveKeys = Prec.high(
  keymap.of([
    // Elsewhere these indent lines, which makes code of a paragraph.
    { key: 'Mod-]', run: (view) => moveIn(view) || true },
    { key: 'Mod-[', run: (view) => moveOut(view) || true },
    { key: 'Alt-ArrowUp', run: afterParsing(reorder('above')) },
    { key: 'Alt-ArrowDown', run: afterParsing(reorder('below')) },
    { key: 'Shift-Alt-ArrowUp', run: afterParsing(copyItems({ isCursorBelow: false })) },
    { key: 'Shift-Alt-ArrowDown', run: afterParsing(copyItems({ isCursorBelow: true })) },
    {
      key: 'Escape',
      run(view) {
        if (areKeysForText(view.state)) {
          // First: whoever has the focus sees the marks of their line.
          view.contentDOM.blur();
          view.dispatch({ effects: livePreviewExitEffect.of(true) });
        } else returnKeys(view);
        return true;
      },
    },
  ]),
);

/** A list that has only just opened takes no choice yet, and Tab would leave the text. */
const chooseCommand = (view: EditorView): boolean =>
  acceptCompletion(view) || completionStatus(view.state) !== null;

/** What was pressed would turn into text where it is in the line with the cursor. */
const showSourceToWriter = EditorView.updateListener.of(({ view, state }) => {
  const isHidden = state.field(liveEditingSuppression, false) === true;
  if (isHidden && view.hasFocus && areKeysForText(state)) {
    view.dispatch({ effects: livePreviewEnterEffect.of(true) });
  }
});

export function createSourceEditor(options: SourceEditorOptions = {}): SourceEditor {
  const { parent } = options;
  const locale = options.locale ?? options.language;
  const documentRoot = parent?.ownerDocument ?? document;
  const [themeSlot, liveSlot, editableSlot] = [
    new Compartment(),
    new Compartment(),
    new Compartment(),
  ];
  let mode = 'source';
  let theme = themeFromInput(options.theme);
  let isEditable = true;

  const isEditing = () => mode === 'source' || mode === 'live';
  /** Each worktree has its own README. */
  const nameDocument = () => {
    const { currentRepo = '' } = options.getRenderOptions?.() ?? {};
    return `${currentRepo}:${options.getDocumentPath?.() ?? ''}`;
  };

  const editorOfInteractions = {
    getView: () => view,
    getMode: () => mode,
    isEditable: () => isEditable,
    locale,
    documentRoot,
    onSelect: () => options.onContextToolbarSelect?.(),
  };
  const table = createLiveTableInteraction({ ...options, ...editorOfInteractions });
  const component = createLiveMdxComponentInteraction(editorOfInteractions);

  const liveExtensions = (): Extension =>
    mode === 'live'
      ? [
          liveRenderOptions.of(options.getRenderOptions?.() ?? {}),
          liveTableInteraction.of(table),
          liveComponentInteraction.of(component),
          writingRules,
          liveEditingSuppression,
          liveMarkdown,
          tableRowsInSight,
          liveKeys,
          markersAreKept,
          marksGoAroundWords,
          showSourceToWriter,
          liveMarkdownTheme(theme),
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
      // While its list is open, it hears keys before all others.
      autocompletion({
        override: [slashCommandCompletionSource({ ...options, locale })],
        activateOnTyping: false,
        icons: false,
      }),
      Prec.highest(keymap.of([{ key: 'Tab', run: chooseCommand }])),
      baseSetup,
      tabKeys,
      fencesEndCode,
      selectedLines,
      searchMarks,
      mergeLight,
      isCursorPut,
      documentChanges,
      themeSlot.of(editorThemeExtensions(theme)),
      liveSlot.of(liveExtensions()),
      editableSlot.of(editableExtensions()),
      isDocumentEdited.of(isEditing),
      EditorView.contentAttributes.of({ 'aria-label': options.label ?? '' }),
      waitingPlaces,
      EditorView.inputHandler.of((_view, _from, _to, text) => {
        // By the letter: an input method does not tell which key it was.
        if (beginsCommand(text) && isEditing()) setTimeout(() => startCompletion(view));
        return false;
      }),
      pasteThroughPage(options),
      selectionStaysUntilDragged,
      EditorView.updateListener.of((update) => {
        table.handleUpdate(update);
        component.handleUpdate(update);
        loading.handleUpdate(update);
        if (update.docChanged && !loading.isUnderWay()) {
          options.onChange?.(update.state.doc.toString());
        }
      }),
    ],
  });

  const lookBesideDocument = () => liveSlot.reconfigure(liveExtensions());
  const loading = loadTexts({ view, table, nameDocument, lookBesideDocument });
  const focus = watchFocus(view.dom, (focused) => options.onFocusChange?.(focused));
  const places = placesIn(view);
  const stopRouting = routePointers(view, {
    ...options,
    documentRoot,
    table,
    component,
    getMode: () => mode,
    onScroll() {
      const { scrollTop, scrollHeight, clientHeight } = view.scrollDOM;
      const visibleLine = places.visibleLine();
      options.onScroll?.({ scrollTop, scrollHeight, clientHeight, visibleLine });
    },
  });
  const lineOf = (lineNumber: number) => {
    const { doc } = view.state;
    const isLine = Number.isInteger(lineNumber) && lineNumber >= 1 && lineNumber <= doc.lines;
    return isLine ? doc.line(lineNumber) : null;
  };

  return {
    ...places,
    getValue: () => view.state.doc.toString(),
    setValue: loading.setValue,
    keepDocument: loading.keepDocument,
    setDocumentChangeBaseline({ source = '', available = false, showDeletions = false } = {}) {
      const config = { available, baselineSource: source, showDeletions, locale: locale ?? 'en' };
      view.dispatch({ effects: documentChangesEffect.of(config) });
    },
    setShowDeletedChanges(showDeletions) {
      view.dispatch({ effects: documentChangesEffect.of({ showDeletions }) });
    },

    focus() {
      // The browser tells later that the selection has left the text. Until then the view would take it to be
      // where it was, and leave the cursor where the browser puts it: at the start.
      document.dispatchEvent(new Event('selectionchange'));
      view.focus();
    },
    hasFocus: focus.hasFocus,
    selectedText() {
      const { from, to } = view.state.selection.main;
      return view.state.sliceDoc(from, to);
    },

    writersRange() {
      const { from, to } = view.state.selection.main;
      const place = placeBehindOwner(view.state);
      if (place !== null) return { from: place, to: place };
      return view.state.field(isCursorPut) ? { from, to } : null;
    },
    selectText({ from, to }) {
      view.dispatch({ selection: { anchor: from, head: to } });
    },

    replay: (inputs) => replayInput(view, inputs),

    findMatches: (query) => findTextMatches(view.state.doc.toString(), query),
    setSearchMatches(matches, activeIndex, { reveal = false } = {}) {
      const active = reveal ? matches[activeIndex] : undefined;
      view.dispatch({
        effects: [
          documentSearchEffect.of({ matches, activeIndex }),
          ...(active ? [EditorView.scrollIntoView(active.from, { y: 'center' })] : []),
        ],
      });
    },
    clearSearchMatches() {
      view.dispatch({ effects: documentSearchEffect.of({ matches: [], activeIndex: -1 }) });
    },
    setSelectedLines(lines) {
      view.dispatch({ effects: selectedLinesEffect.of(lines) });
    },
    clearLiveContextSelection() {
      // What was pressed has taken the keys by the time the page opens its toolbar.
      if (pressedSource(view.state)?.kind !== 'source') giveKeys(view, null);
    },
    returnKeys() {
      if (pressedSource(view.state)?.kind === 'source') returnKeys(view);
    },
    saveOpenCell: () => table.saveEditor(),

    setMode(nextMode) {
      if (mode === 'live' && nextMode !== 'live') {
        table.commitEditor();
        returnKeys(view);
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
    setTheme(nextTheme) {
      if (themeFromInput(nextTheme) === theme) return;
      theme = themeFromInput(nextTheme);
      view.dispatch({
        effects: [
          themeSlot.reconfigure(editorThemeExtensions(theme)),
          liveSlot.reconfigure(liveExtensions()),
        ],
      });
    },

    // Neither scrolls: the page changes lines that the user looks at, wherever the cursor is.
    replaceLine(lineNumber, text, { preserveSelection = false } = {}) {
      const line = lineOf(lineNumber);
      if (!line) return false;
      const next = withLineFeeds(text);
      const { from, to, insert } = minimalDocumentChange(line.text, next);
      view.dispatch({
        changes: [
          { from: line.from + from, to: line.from + to, insert },
          ...gapBelowImage(view.state, line, next),
        ],
        ...(!preserveSelection && { selection: { anchor: line.from + next.length } }),
        scrollIntoView: !preserveSelection,
      });
      return true;
    },
    deleteLine(lineNumber) {
      const line = lineOf(lineNumber);
      if (!line) return false;
      const to = Math.min(line.to + 1, view.state.doc.length);
      view.dispatch({ changes: { from: line.from, to } });
      return true;
    },
    replaceDocument(value) {
      view.dispatch({
        changes: [...changesToNewerText(view.state.doc.toString(), withLineFeeds(value))],
        scrollIntoView: true,
      });
      return true;
    },

    destroy() {
      loading.stop();
      table.commitEditor();
      table.destroy();
      component.destroy();
      stopRouting();
      focus.stop();
      view.destroy();
    },
  };
}
