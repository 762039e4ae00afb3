import { Annotation, type EditorState, StateField } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import type { SourceEditor } from '../../types/source-editor.js';
import { giveKeys } from './key-owner.js';
import { documentLoadedEffect } from './late-insertion.js';
import { livePreviewExitEffect } from './live-context.js';
import { livePreviews, previewBlockAt } from './previews/live-previews.js';
import { rowAtLine } from './table/rows.js';
import { whatStandsAt } from './text-structure.js';

type Places = Pick<
  SourceEditor,
  | 'scrollToLine'
  | 'visibleLine'
  | 'keepPlace'
  | 'isCursorInSight'
  | 'bringCursorIntoSight'
  | 'lineRect'
  | 'imageElement'
  | 'linkElement'
  | 'frontmatterFieldElement'
>;

/** How far below its upper edge the view begins for a reader. */
const READING_OFFSET = 8;

/** More than the space above the first line, which shows with it. */
const ABOVE_DOCUMENT = 100;

/** What a text behind it would break. */
const FENCE = /^\s*(?:---|`{3}|~{3})/;

/** The cursor has gone to where somebody reads, and they may want to write elsewhere. */
const isForReader = Annotation.define<true>();

/** Whether somebody has put the cursor anywhere in the document that is open, or written there. */
export const isCursorPut = StateField.define<boolean>({
  create: () => false,
  update(isPut, transaction) {
    const { effects, selection } = transaction;
    const isOther = effects.some((effect) => effect.is(documentLoadedEffect));
    if (isOther || transaction.annotation(isForReader)) return false;
    return isPut || selection !== undefined || transaction.isUserEvent('input');
  },
});

/** The first words between two lines, else the end of a line; null where previews take all the room. */
function placeInSight(state: EditorState, first: number, last: number): number | null {
  let lineEnd: number | null = null;
  for (let number = first; number <= last; number += 1) {
    const { from } = state.doc.line(number);
    if (previewBlockAt(state, number)) continue;
    const { wordsFrom, line, isLiteral } = whatStandsAt(state, from);
    if (!isLiteral && wordsFrom < line.to) return wordsFrom;
    if (!FENCE.test(line.text)) lineEnd ??= line.to;
  }
  return lineEnd;
}

/** Where lines and rendered things of the document are on the page. */
export function placesIn(view: EditorView): Places {
  const lineAt = (lineNumber: number) => {
    const { doc } = view.state;
    return doc.line(Math.max(1, Math.min(lineNumber, doc.lines)));
  };
  const find = (selector: string) => view.dom.querySelector<HTMLElement>(selector);
  const visibleLine = () => {
    const { top, height } = view.scrollDOM.getBoundingClientRect();
    if (height === 0) return null;
    const { from } = view.lineBlockAtHeight(top + READING_OFFSET - view.documentTop);
    return view.state.doc.lineAt(from).number;
  };
  const lastVisibleLine = () => {
    const { bottom } = view.scrollDOM.getBoundingClientRect();
    const { from } = view.lineBlockAtHeight(bottom - READING_OFFSET - view.documentTop);
    return view.state.doc.lineAt(from).number;
  };
  const isCursorInSight = () => {
    const cursor = view.coordsAtPos(view.state.selection.main.head);
    const { top, bottom } = view.scrollDOM.getBoundingClientRect();
    return cursor !== null && cursor.bottom > top && cursor.top < bottom;
  };

  return {
    scrollToLine(lineNumber, { keepsCursor = false } = {}) {
      if (!Number.isInteger(lineNumber)) return;
      const { doc } = view.state;
      const { from } = lineAt(lineNumber);
      const yMargin = from === 0 ? ABOVE_DOCUMENT : 0;
      const lead = () => {
        view.dispatch({ effects: EditorView.scrollIntoView(from, { y: 'start', yMargin }) });
        if (!keepsCursor || isCursorInSight()) return;
        view.dispatch({ effects: EditorView.scrollIntoView(view.state.selection.main.head) });
      };
      lead();
      // A frame later the editor knows how high its previews are, and may have scrolled off by that.
      requestAnimationFrame(() => {
        if (view.state.doc !== doc || !view.state.field(livePreviews, false)) return;
        lead();
        view.coordsAtPos(from);
      });
    },
    visibleLine,
    keepPlace() {
      const place = view.scrollSnapshot();
      return () => view.dispatch({ effects: place });
    },
    isCursorInSight,
    bringCursorIntoSight(wantedLine) {
      const { state } = view;
      const { head } = state.selection.main;
      const { number } = state.doc.lineAt(head);
      const isAtWords = placeInSight(state, number, number) === head;
      // Asked first: it brings about what was to be scrolled.
      if (isCursorInSight() && !wantedLine && (isAtWords || state.field(isCursorPut))) {
        giveKeys(view, null);
        return;
      }
      const { number: line } = lineAt(wantedLine ?? visibleLine() ?? 1);
      const anchor = placeInSight(state, line, Math.max(line, lastVisibleLine()));
      if (anchor === null) {
        const { from: place } = state.doc.line(line);
        giveKeys(view, { kind: 'source', place, from: place, to: place });
        view.dispatch({ effects: livePreviewExitEffect.of(true) });
      } else view.dispatch({ selection: { anchor }, annotations: isForReader.of(true) });
    },
    lineRect(lineNumber) {
      if (!Number.isInteger(lineNumber)) return null;
      const row = rowAtLine(view, lineNumber);
      const start = row?.getBoundingClientRect() ?? view.coordsAtPos(lineAt(lineNumber).from);
      if (!start) return null;
      const left = find('.cm-gutters')?.getBoundingClientRect().left ?? start.left;
      return { left, top: start.top, height: Math.max(1, start.bottom - start.top) };
    },
    imageElement: (lineNumber) =>
      find(`.cm-live-block-preview[data-live-block-start="${lineNumber}"] [data-tessen-image]`),
    linkElement: (lineNumber, from, to) =>
      find(
        `.cm-live-link-text[data-live-link="true"][data-live-line="${lineNumber}"]` +
          `[data-live-link-from="${from}"][data-live-link-to="${to}"]`,
      ),
    frontmatterFieldElement: (lineNumber, key) =>
      find(
        `.cm-live-frontmatter-token[data-live-line="${lineNumber}"]` +
          `[data-live-frontmatter-key="${CSS.escape(key)}"]`,
      ),
  };
}
