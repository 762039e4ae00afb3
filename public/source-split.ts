const MIN_PREVIEW_RATIO = 25;
const MAX_PREVIEW_RATIO = 75;

/** The preview's share of the height in Source mode, in percent. */
export const SOURCE_PREVIEW_DEFAULT_RATIO = 45;

/** Neither the preview nor the editor becomes too low to work in. */
export function clampSourcePreviewRatio(ratio: number): number {
  return Math.min(Math.max(ratio, MIN_PREVIEW_RATIO), MAX_PREVIEW_RATIO);
}

/** A stored share: a number in the desktop preferences, a text in the page's storage. */
export function sourcePreviewRatioFromStorageValue(value: unknown): number {
  const ratio = typeof value === 'string' ? Number.parseFloat(value) : value;
  const isRatio = typeof ratio === 'number' && Number.isFinite(ratio);
  return isRatio ? clampSourcePreviewRatio(ratio) : SOURCE_PREVIEW_DEFAULT_RATIO;
}
