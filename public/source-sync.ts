import type { ViewMode } from '../src/types/preferences.js';
import { hunksBetween, stretchBetween, withLineFeeds } from './document-changes.js';
import { createTranslator, type LanguageTag } from './i18n.js';
import { WORKBENCH_MESSAGES } from './workbench-locales.js';

/** How the editor's text stands to the file; "external" means that the file changed on disk. */
type SourceSyncState = 'idle' | 'syncing' | 'external' | 'error';

/** Whether a reported change is only the echo of what the page saved itself. */
export function shouldIgnoreWatchedChange({
  currentMode,
  watchedHash,
  lastWrittenHash,
}: {
  readonly currentMode: ViewMode;
  readonly watchedHash: string;
  readonly lastWrittenHash: string;
}): boolean {
  return currentMode !== 'preview' && watchedHash !== '' && watchedHash === lastWrittenHash;
}

/** Saving needs no words as long as it works. */
export function syncLabelForState(state: SourceSyncState, locale: LanguageTag = 'zh-CN'): string {
  return state === 'error' ? createTranslator(WORKBENCH_MESSAGES, locale)('sourceSync.error') : '';
}

/**
 * An edited text, which has line feeds only, with the line breaks of its file: lines that stayed keep
 * their own, new ones get the usual one.
 */
export function withLineBreaksOf(file: string, text: string): string {
  const usual = /\r\n?|\n/.exec(file)?.[0] ?? '\n';
  if (!file.includes('\r')) return text;
  const before = file.match(/[^\r\n]*(\r\n?|\n)|[^\r\n]+$/g) ?? [];
  const after = text.match(/[^\n]*\n|[^\n]+$/g) ?? [];
  const { beforeStart, beforeEnd, afterEnd } = stretchBetween(before.map(withLineFeeds), after);
  return [
    ...before.slice(0, beforeStart),
    ...after.slice(beforeStart, afterEnd).map((line) => line.replace('\n', usual)),
    ...before.slice(beforeEnd),
  ].join('');
}

interface JoinedTexts {
  readonly text: string;
  /** Whether it has everything that the two changed. */
  readonly isWhole: boolean;
}

/**
 * What two people made of one text, as a single text again. Where both changed the same lines, or lines
 * with none between them, the own ones stay: Git joins no more than that either.
 */
export function joinTexts(earlier: string, own: string, others: string): JoinedTexts {
  const [before = [], lines = [], otherLines = []] = [earlier, own, others].map((text) =>
    withLineFeeds(text).split('\n'),
  );
  const ownHunks = hunksBetween(before, lines);
  let isWhole = true;
  // From the last to the first, so that the places of the others hold.
  for (const hunk of hunksBetween(before, otherLines).reverse()) {
    const { beforeStart, beforeEnd } = hunk;
    const isApart = ownHunks.every(
      (change) => change.beforeEnd < beforeStart || beforeEnd < change.beforeStart,
    );
    if (!isApart) {
      isWhole = false;
      continue;
    }
    const previous = ownHunks.findLast((change) => change.beforeEnd < beforeStart);
    const moved = previous ? previous.afterEnd - previous.beforeEnd : 0;
    const inserted = otherLines.slice(hunk.afterStart, hunk.afterEnd);
    lines.splice(beforeStart + moved, beforeEnd - beforeStart, ...inserted);
  }
  return { text: lines.join('\n'), isWhole };
}

/** The line of the preview that stands for a source line. */
export function sourceLineForPreviewSync(
  sourceLine: number | null,
  availableLines: readonly number[],
): number | null {
  if (sourceLine === null || !Number.isInteger(sourceLine)) return null;
  const lines = availableLines.filter(Number.isInteger).sort((one, other) => one - other);
  return lines.findLast((line) => line <= sourceLine) ?? lines[0] ?? null;
}

/** The source line at the top of the preview. */
export function sourceLineFromPreviewScroll({
  contentTop,
  lineRects,
}: {
  readonly contentTop: number;
  readonly lineRects: readonly { readonly line: number; readonly top: number }[];
}): number | null {
  const rects = lineRects
    .filter(({ line, top }) => Number.isInteger(line) && Number.isFinite(top))
    .sort((one, other) => one.top - other.top);
  return (rects.find(({ top }) => top >= contentTop) ?? rects.at(-1))?.line ?? null;
}
