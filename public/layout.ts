const MIN_SIDEBAR_WIDTH = 220;
/** What a document needs to be read. */
const MIN_DOCUMENT_WIDTH = 440;
const SIDEBAR_DEFAULT_WIDTH = 320;

export const DOCUMENT_OUTLINE_MIN_WIDTH = 140;
export const DOCUMENT_OUTLINE_MAX_WIDTH = 360;
export const DOCUMENT_OUTLINE_DEFAULT_WIDTH = 176;

/** Whole pixels, since the width is read back as a whole number for the next step. */
function clampWidth(width: number, least: number, most: number): number {
  return Math.round(Math.min(Math.max(width, least), Math.max(least, most)));
}

/** At most half the window, so that the document keeps the larger part. The style sheet agrees. */
export function clampSidebarWidth(width: number, windowWidth: number): number {
  const most = Math.min(windowWidth / 2, windowWidth - MIN_DOCUMENT_WIDTH);
  return clampWidth(width, MIN_SIDEBAR_WIDTH, most);
}

export function clampDocumentOutlineWidth(width: number, bodyWidth: number): number {
  const most = Math.min(DOCUMENT_OUTLINE_MAX_WIDTH, bodyWidth / 2);
  return clampWidth(width, DOCUMENT_OUTLINE_MIN_WIDTH, most);
}

/** A stored width: a number in the desktop preferences, a text in the page's storage. */
function storedWidth(value: unknown, fallback: number): number {
  const width = typeof value === 'string' ? Number.parseInt(value, 10) : value;
  return typeof width === 'number' && width > 0 && Number.isFinite(width) ? width : fallback;
}

export function sidebarWidthFromStorageValue(value: unknown): number {
  return storedWidth(value, SIDEBAR_DEFAULT_WIDTH);
}

export function documentOutlineWidthFromStorageValue(value: unknown): number {
  return storedWidth(value, DOCUMENT_OUTLINE_DEFAULT_WIDTH);
}

/** Serves both panes that collapse. */
export function sidebarCollapsedFromStorageValue(value: unknown): boolean {
  return value === true || value === 'true';
}
