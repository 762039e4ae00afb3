import type { ViewMode } from '../src/types/preferences.js';
import { withLineFeeds } from './document-changes.js';
import { stretchBetween } from './hunks.js';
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
