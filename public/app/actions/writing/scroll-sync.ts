// In Source mode the rendered document and its source show the same lines: whichever the writer
// scrolls leads the other.
import type { SourceEditorScroll } from '../../../../src/types/source-editor.js';
import { sortedLines } from '../../../line-selection.js';
import { lineAsTyped } from '../../core/current-document.js';
import { elements } from '../../core/elements.js';
import { state } from '../../core/state.js';
import { hideChartTooltips } from '../../document/content.js';
import { highlightInLiveBlocks } from '../../document/find-marks.js';
import { focusActiveDocumentSurface } from '../../document/focus.js';
import { lineOfFragment } from '../../document/fragment.js';
import {
  placeOfSelection,
  scheduleSelectionPopoverPosition,
} from '../../document/line-selection.js';
import { updateOutlineFromContentScroll } from '../../document/outline.js';
import { currentPreviewVisibleLine, showEnd, showLine } from '../../document/place.js';
import { positionLiveToolbar } from '../../editing/live-toolbar.js';

/** By path, where the writer was in Live mode. */
const liveLines = new Map<string, number>();

/**
 * How long the scrolling that the page caused itself may take to arrive: the editor measures first.
 * Counted in frames, since on a busy machine these come late, and it with them.
 */
const ECHO_FRAMES = 5;
/** The cursor on the last line leaves a few pixels below it. */
const END_MARGIN = 8;

let echoFrame = 0;
/** With what the preview began when it was last scrolled. */
let previewLine: number | null = null;

function lead(source: 'source' | 'preview'): void {
  state.scrollSyncSource = source;
  cancelAnimationFrame(echoFrame);
  const awaitEcho = (frames: number) => {
    if (frames === 0) state.scrollSyncSource = null;
    else echoFrame = requestAnimationFrame(() => awaitEcho(frames - 1));
  };
  awaitEcho(ECHO_FRAMES);
}

export function handleSourceEditorScroll(metrics: SourceEditorScroll): void {
  const { visibleLine, scrollTop, scrollHeight, clientHeight } = metrics;
  scheduleSelectionPopoverPosition();
  positionLiveToolbar();
  if (state.mode === 'live') {
    hideChartTooltips();
    if (visibleLine !== null) liveLines.set(state.editorPath, visibleLine);
    requestAnimationFrame(updateOutlineFromContentScroll);
    requestAnimationFrame(highlightInLiveBlocks);
  }
  if (state.mode !== 'source' || state.scrollSyncSource === 'preview') return;
  lead('source');
  // Both end together, so that who writes at the end sees it in the preview.
  const isAtEnd = scrollTop > 0 && scrollTop + clientHeight > scrollHeight - END_MARGIN;
  if (isAtEnd) showEnd();
  else if (visibleLine !== null) showLine(visibleLine);
}

export function syncSourceScrollFromPreview(): void {
  if (state.mode !== 'source') return;
  const isEcho = state.scrollSyncSource === 'source';
  // One event reports all that was scrolled before it.
  if (isEcho) state.scrollSyncSource = null;
  requestAnimationFrame(() => {
    const line = currentPreviewVisibleLine();
    // Pictures that come in above move the preview, but not the reader.
    const isElsewhere = line !== previewLine;
    previewLine = line;
    if (line === null || isEcho || !isElsewhere || state.mode !== 'source') return;
    scrollSourceEditorToSourceLine(line);
  });
}

function scrollSourceEditorToSourceLine(line: number, keepsCursor = false): void {
  lead('preview');
  previewLine = line;
  state.sourceEditor?.scrollToLine(line, { keepsCursor });
}

/** Whoever was led to a line of the rendered document reads on there, or writes. */
export function goOnAtLine(renderedLine: number): void {
  const { sourceEditor } = state;
  // An editor that is at its top by then would go back to where it was.
  focusActiveDocumentSurface();
  if (sourceEditor && !elements.sourceEditorPane.hidden) {
    const line = lineAsTyped(renderedLine);
    scrollSourceEditorToSourceLine(line);
    // The last lines of the preview do not reach its top.
    previewLine = currentPreviewVisibleLine();
    sourceEditor.bringCursorIntoSight(line);
  }
}

/** A newer text leaves each side where it was: neither leads the other. */
export function restInNewerText(): void {
  if (state.mode !== 'source') return;
  lead('preview');
  previewLine = currentPreviewVisibleLine();
}

/** What the preview showed to a writer who came to look at it. */
let previewOfWriter: string | null = null;

const previewPlace = () => `${currentPreviewVisibleLine()} ${state.currentDocument?.path}`;

/**
 * Keeps the line that the reader is at while the mode changes, first of all a selected one. The function
 * that comes back shows it in what is new then.
 */
export function keepReadingLine(): () => void {
  const { documentContent, sourceEditorPane } = elements;
  const { mode } = state;
  const isPreviewThere = !documentContent.hidden;
  const isEditorThere = !sourceEditorPane.hidden;
  const [selected] = placeOfSelection() ? sortedLines(state.selectedLines) : [];
  const visible = isEditorThere ? state.sourceEditor?.visibleLine() : currentPreviewVisibleLine();
  const line = selected ?? visible;
  // Whoever has only looked at the preview goes on at the cursor, unless a selected line leads elsewhere.
  const isWriterThere =
    !selected &&
    (isEditorThere ? state.sourceEditor?.isCursorInSight() : previewOfWriter === previewPlace());
  return () => {
    if (!line) return;
    // Beside the editor the preview has less room than before.
    if ((!isPreviewThere || selected) && !documentContent.hidden) showLine(line);
    previewOfWriter = isWriterThere && sourceEditorPane.hidden ? previewPlace() : null;
    // Live mode gives the lines other heights.
    const isOtherEditor = !isEditorThere || mode !== state.mode;
    if (isOtherEditor && !sourceEditorPane.hidden) {
      scrollSourceEditorToSourceLine(line, isWriterThere);
    }
  };
}

/** Shows in the editor what the document was opened for, or else where its writer left it. */
export function showPlaceInEditor(hash: string): void {
  const { mode, selectedLines, editorPath } = state;
  if (elements.sourceEditorPane.hidden) return;
  const [selected] = sortedLines(selectedLines);
  const place =
    mode === 'source'
      ? currentPreviewVisibleLine()
      : (selected ?? lineOfFragment(hash) ?? liveLines.get(editorPath));
  scrollSourceEditorToSourceLine(place ?? 1);
  // What is typed next goes where its writer looks.
  state.sourceEditor?.bringCursorIntoSight();
}
