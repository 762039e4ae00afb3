import type { DatasetQueryMeta, DatasetQueryPayload } from '../src/types/datasets.js';
import { createElement } from './create-element.js';
import { createTranslator, messageCatalog, type MessageValues } from './i18n.js';

const DATASET_SELECTOR = '[data-mdx-dataset-view]';
const BUTTON_SELECTOR = 'button[data-dataset-granularity]';
const GRANULARITIES = new Set(['day', 'week', 'month', 'quarter']);

const DATASET_MESSAGES = messageCatalog({
  loading: ['Loading dataset…', '正在加载数据集……'],
  error: ['Failed to load dataset.', '数据集加载失败。'],
  rows: ['{matched} of {total} source rows', '命中 {matched}／{total} 条源数据'],
  through: ['data through {date}', '数据更新至 {date}'],
  range: ['{from} to {to}', '{from} 至 {to}'],
  missing: [
    '{count} expected source periods are missing; missing periods were not filled with zero.',
    '缺少 {count} 个预期源数据周期；缺失周期未按 0 填充。',
  ],
  partial: ['{count} displayed periods are partial.', '当前有 {count} 个不完整周期。'],
  omittedBoundary: [
    'Incomplete boundary periods omitted: {count}.',
    '已省略 {count} 个不完整的边界周期。',
  ],
});

type MessageKey = keyof typeof DATASET_MESSAGES.en;

function localized(locale: string | undefined, key: MessageKey, values?: MessageValues): string {
  return createTranslator(DATASET_MESSAGES, locale)(key, values);
}

export interface DatasetViewContext {
  readonly repo?: string;
  readonly file?: string;
  readonly locale?: string;
}

/** The server's answer; a failed one holds only the error. */
interface DatasetAnswer {
  readonly html?: string;
  readonly meta?: Partial<DatasetQueryPayload['meta']>;
  readonly error?: string;
}

/** Tells a view apart from others on the page and in later renderings of the document. */
export function datasetSelectionKey(view: Element, context: DatasetViewContext = {}): string {
  const line =
    view.closest('[data-source-start]')?.getAttribute('data-source-start') ??
    view.closest('[data-live-block-start]')?.getAttribute('data-live-block-start') ??
    '0';
  const request = view.getAttribute('data-dataset-request') ?? '';
  return [context.repo ?? '', context.file ?? '', line, request].join('|');
}

export function datasetWarningMessages(
  meta: Partial<DatasetQueryMeta> = {},
  locale?: string,
): readonly string[] {
  const counts: readonly [MessageKey, number | undefined][] = [
    ['missing', meta.missingPeriodCount ?? meta.missingDateCount],
    ['partial', meta.partialPeriodCount],
    ['omittedBoundary', meta.omittedBoundaryPeriodCount],
  ];
  return counts.flatMap(([key, count = 0]) =>
    count > 0 ? [localized(locale, key, { count })] : [],
  );
}

/** Removes the buttons of intervals that the data does not offer. */
export function constrainGranularityButtons(view: Element, available: readonly string[]): void {
  for (const button of granularityButtons(view)) {
    if (!available.includes(button.dataset['datasetGranularity'] ?? '')) button.remove();
  }
}

function granularityButtons(view: Element): NodeListOf<HTMLButtonElement> {
  return view.querySelectorAll(BUTTON_SELECTOR);
}

function markActiveGranularity(view: Element, granularity: string): void {
  for (const button of granularityButtons(view)) {
    const isActive = button.dataset['datasetGranularity'] === granularity;
    button.classList.toggle('is-active', isActive);
    button.ariaPressed = String(isActive);
  }
}

/** Buttons lose the focus when they are disabled. */
const focusedButtons = new WeakMap<Element, HTMLElement>();

function setBusy(view: Element, isBusy: boolean): void {
  view.classList.toggle('is-loading', isBusy);
  view.ariaBusy = String(isBusy);
  for (const button of granularityButtons(view)) {
    if (isBusy && button === document.activeElement) focusedButtons.set(view, button);
    button.disabled = isBusy;
  }
  if (isBusy) return;
  if (document.activeElement === document.body) {
    focusedButtons.get(view)?.focus({ preventScroll: true });
  }
  focusedButtons.delete(view);
}

function resultOf(view: Element): HTMLElement | null {
  return view.querySelector<HTMLElement>('[data-dataset-result]');
}

function paragraph(className: string, text: string): HTMLElement {
  return createElement('p', className, {}, [text]);
}

function setLoading(view: Element, granularity: string, locale?: string): void {
  setBusy(view, true);
  markActiveGranularity(view, granularity);
  const result = resultOf(view);
  // An earlier chart or table stays until the next one is there.
  if (result?.querySelector('.mdx-component')) return;
  result?.replaceChildren(paragraph('mdx-dataset-loading', localized(locale, 'loading')));
}

function renderError(view: Element, message: string): void {
  setBusy(view, false);
  resultOf(view)?.replaceChildren(paragraph('mdx-component-error', message));
}

function renderMeta(meta: NonNullable<DatasetAnswer['meta']>, locale?: string): HTMLElement {
  const { from, to, sourceRows, totalRows, dataThrough } = meta;
  const details = [
    meta.datasetTitle || meta.datasetId || meta.sourcePath,
    from && to && localized(locale, 'range', { from, to }),
    sourceRows !== undefined &&
      totalRows !== undefined &&
      localized(locale, 'rows', { matched: sourceRows, total: totalRows }),
    dataThrough && localized(locale, 'through', { date: dataThrough }),
  ];
  const warnings = datasetWarningMessages(meta, locale);
  return createElement('div', 'mdx-dataset-meta', {}, [
    paragraph('mdx-dataset-meta-details', details.filter(Boolean).join(' · ')),
    ...(warnings.length > 0 ? [paragraph('mdx-dataset-warning', warnings.join(' '))] : []),
  ]);
}

/** What stands around the rows of a table. */
const TABLE_FRAMES = '.mdx-data-table, .table-card, .table-scroll';

/**
 * Puts other parts in the place of those that are shown. The frames of a table stay in the page, with
 * all that somebody typed, focused or scrolled there.
 */
function exchangeParts(shown: Element, next: Element): void {
  const parts = [...shown.children];
  const newParts = [...next.children];
  for (const part of parts.slice(newParts.length)) part.remove();
  for (const [index, newPart] of newParts.entries()) {
    const part = parts[index];
    if (!part) shown.append(newPart);
    else if (part.matches(TABLE_FRAMES) && newPart.matches(TABLE_FRAMES)) {
      for (const { name, value } of newPart.attributes) part.setAttribute(name, value);
      exchangeParts(part, newPart);
    } else if (!part.isEqualNode(newPart)) {
      const { scrollLeft } = part;
      part.replaceWith(newPart);
      newPart.scrollLeft = scrollLeft;
    }
  }
}

function showAnswer(
  view: Element,
  result: HTMLElement,
  { html = '', meta = {} }: DatasetAnswer,
  locale?: string,
): void {
  const next = document.createElement('div');
  next.innerHTML = html;
  next.append(renderMeta(meta, locale));
  exchangeParts(result, next);
  setBusy(view, false);
  markActiveGranularity(view, meta.granularity ?? '');
  const controls = view.querySelector<HTMLElement>('.mdx-dataset-controls');
  if (controls) controls.hidden = false;
}

function offeredGranularities({ meta }: DatasetAnswer): readonly string[] {
  const offered = new Set(meta?.availableGranularities);
  return [...offered].filter((granularity) => GRANULARITIES.has(granularity));
}

/** The request is passed on as the document's renderer wrote it. */
function requestOf(view: Element): object | null {
  try {
    const text = decodeURIComponent(view.getAttribute('data-dataset-request') ?? '');
    const request: unknown = JSON.parse(text);
    return typeof request === 'object' && !Array.isArray(request) ? request : null;
  } catch {
    return null;
  }
}

async function postQuery(
  { repo, file, locale }: DatasetViewContext,
  query: object,
): Promise<DatasetAnswer> {
  const keys = new URLSearchParams(
    Object.entries({ repo, file, locale }).flatMap(([key, value]) => (value ? [[key, value]] : [])),
  );
  const response = await fetch(`/api/dataset-query?${keys}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(query),
  });
  const answer: DatasetAnswer | null = await response.json().catch(() => null);
  if (!response.ok) throw new Error(answer?.error || localized(locale, 'error'));
  return answer ?? {};
}

interface DatasetViewsOptions {
  readonly getContext?: (view: Element) => DatasetViewContext;
  /** Intervals that readers chose, by view; shared between several roots and renderings. */
  readonly selections?: Map<string, string>;
  readonly onRendered?: (result: HTMLElement, answer: DatasetAnswer) => void;
}

export interface DatasetViews {
  hydrate(scope?: Element): void;
  /** Asks for all data again, after it was written. */
  refresh(): void;
  destroy(): void;
}

/** Fills the dataset views inside the root, also those that are added later. */
export function attachDatasetViews(
  root: HTMLElement,
  {
    getContext = () => ({}),
    selections = new Map(),
    onRendered = () => {},
  }: DatasetViewsOptions = {},
): DatasetViews {
  /** Number of each view's latest query; the answers of earlier ones are dropped. */
  const latestQueries = new WeakMap<Element, number>();
  /** What each view shows, also when it stands in other lines since. */
  const shownGranularities = new WeakMap<Element, string>();

  function hydrate(scope: Element = root): void {
    const views = [...scope.querySelectorAll<HTMLElement>(DATASET_SELECTOR)];
    if (scope instanceof HTMLElement && scope.matches(DATASET_SELECTOR)) views.unshift(scope);
    for (const view of views) {
      if (view.dataset['datasetHydrated'] === 'true') continue;
      view.dataset['datasetHydrated'] = 'true';
      const remembered =
        shownGranularities.get(view) ?? selections.get(datasetSelectionKey(view, getContext(view)));
      startQuery(view, view.dataset['datasetDefaultGranularity'] || 'auto', remembered);
    }
  }

  function startQuery(view: Element, granularity: string, desired?: string): void {
    const request = requestOf(view);
    if (request) void runDatasetQuery(view, request, granularity, desired);
    else renderError(view, localized(getContext(view).locale, 'error'));
  }

  async function runDatasetQuery(
    view: Element,
    request: object,
    granularity: string,
    desired?: string,
  ): Promise<void> {
    const query = (latestQueries.get(view) ?? 0) + 1;
    latestQueries.set(view, query);
    const isCurrent = () => latestQueries.get(view) === query && view.isConnected;
    const context = getContext(view);
    setLoading(view, desired ?? granularity, context.locale);
    try {
      const answer = await postQuery(context, { ...request, granularity });
      if (!isCurrent()) return;
      const available = offeredGranularities(answer);
      const shown = answer.meta?.granularity ?? '';
      if (!available.includes(shown)) throw new Error(localized(context.locale, 'error'));
      constrainGranularityButtons(view, available);
      if (desired && desired !== shown && available.includes(desired)) {
        await runDatasetQuery(view, request, desired);
        return;
      }
      const result = resultOf(view);
      if (!result) return;
      showAnswer(view, result, answer, context.locale);
      selections.set(datasetSelectionKey(view, context), shown);
      shownGranularities.set(view, shown);
      onRendered(result, answer);
    } catch (error) {
      if (!isCurrent()) return;
      const message = error instanceof Error ? error.message : '';
      renderError(view, message || localized(context.locale, 'error'));
    }
  }

  function onClick(event: MouseEvent): void {
    const target = event.target instanceof Element ? event.target : null;
    const button = target?.closest<HTMLElement>(BUTTON_SELECTOR);
    const view = button?.closest(DATASET_SELECTOR);
    const granularity = button?.dataset['datasetGranularity'];
    if (!view || !granularity || !root.contains(view)) return;
    event.preventDefault();
    event.stopPropagation();
    selections.set(datasetSelectionKey(view, getContext(view)), granularity);
    startQuery(view, granularity);
  }

  const additions = new MutationObserver((mutations) => {
    for (const { addedNodes } of mutations) {
      for (const node of addedNodes) if (node instanceof Element) hydrate(node);
    }
  });
  additions.observe(root, { childList: true, subtree: true });
  root.addEventListener('click', onClick);

  return {
    hydrate,
    refresh() {
      for (const view of root.querySelectorAll<HTMLElement>(DATASET_SELECTOR)) {
        delete view.dataset['datasetHydrated'];
      }
      hydrate();
    },
    destroy() {
      additions.disconnect();
      root.removeEventListener('click', onClick);
    },
  };
}
