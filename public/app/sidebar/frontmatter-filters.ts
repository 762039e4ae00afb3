import type { FrontmatterFacetsPayload } from '../../../src/types/repository-payloads.js';
import { createElement } from '../../create-element.js';
import { normalizeFrontmatterFilters } from '../../frontmatter-filters.js';
import { sidebarControlsForView } from '../../sidebar-navigation.js';
import { recordTelemetryFeature } from '../../telemetry.js';
import type { WorkbenchMessageKey } from '../../workbench-locales.js';
import { elements } from '../core/elements.js';
import { borrowFocus, returnFocus } from '../core/kept-keys.js';
import { untilNothingIsPressed } from '../core/pressed.js';
import { apiUrl, requestJson } from '../core/requests.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { frontmatterFilterCountBucket } from '../core/usage-buckets.js';
import { positionFrontmatterFilterPopover } from './filter-popover-place.js';
import { renderTree } from './tree.js';

const {
  frontmatterActiveFilters,
  frontmatterFilterPopover: popover,
  frontmatterFilterToggle: toggle,
} = elements;

function hasFilterControls(): boolean {
  return sidebarControlsForView(state.sidebarTab) === 'search-and-filter';
}

/** The active key, or the first that has no filter yet; empty when all have one. */
export function nextAvailableFrontmatterKey(): string {
  const taken = new Set(state.frontmatterFilters.map(({ key }) => key));
  const free = state.frontmatterAllowedKeys.filter((key) => !taken.has(key));
  return free.find((key) => key === state.frontmatterActiveKey) ?? free[0] ?? '';
}

export function hideFrontmatterFilterPopover(): void {
  popover.hidden = true;
  toggle.setAttribute('aria-expanded', 'false');
  returnFocus(popover);
}

/** Shows the filter button where the repository offers filters. The tree is drawn by the caller. */
export function renderFrontmatterFilterAvailability(): void {
  const isOffered = state.frontmatterAllowedKeys.length > 0;
  const isVisible = isOffered && hasFilterControls();
  toggle.hidden = !isVisible;
  toggle.disabled = !isVisible;
  if (!isVisible) hideFrontmatterFilterPopover();
  if (!isOffered) {
    state.frontmatterFilters = [];
    renderActiveFrontmatterFilters();
  }
}

export function renderActiveFrontmatterFilters(): void {
  const { frontmatterFilters: filters } = state;
  frontmatterActiveFilters.hidden = filters.length === 0 || !hasFilterControls();
  const chips = filters.map(({ key, value }) =>
    createElement('span', 'frontmatter-filter-chip', {}, [
      createElement('span', '', {}, [`${key}:`]),
      createElement('strong', '', {}, [value]),
      createElement(
        'button',
        '',
        {
          type: 'button',
          'aria-label': t('filter.remove', { key }),
          'data-remove-frontmatter-key': key,
        },
        ['×'],
      ),
    ]),
  );
  frontmatterActiveFilters.replaceChildren(...chips);
}

function choice(className: string, data: string, text: string, count: number): HTMLElement {
  return createElement('button', className, { type: 'button', [data]: text }, [
    createElement('span', '', {}, [text]),
    createElement('span', 'frontmatter-filter-count', {}, [String(count)]),
  ]);
}

function message(key: WorkbenchMessageKey): HTMLElement {
  return createElement('p', 'frontmatter-filter-empty', {}, [t(key)]);
}

function valuesOf(key: string) {
  const { frontmatterFacets: facets } = state;
  return facets && Object.hasOwn(facets, key) ? (facets[key] ?? []) : [];
}

function renderFrontmatterFilterKeys(activeKey: string): HTMLElement {
  const keys = state.frontmatterAllowedKeys.map((key) => {
    const active = key === activeKey ? ' is-active' : '';
    const className = `frontmatter-filter-option${active}`;
    return choice(className, 'data-frontmatter-key', key, valuesOf(key).length);
  });
  return createElement('div', 'frontmatter-filter-keys', {}, keys);
}

function renderFrontmatterFilterValues(activeKey: string): HTMLElement {
  const values = valuesOf(activeKey).map(({ value, count }) =>
    choice('frontmatter-filter-value', 'data-frontmatter-value', value, count),
  );
  const empty = message(activeKey === '' ? 'filter.allAdded' : 'filter.noValues');
  return createElement(
    'div',
    'frontmatter-filter-values',
    {},
    values.length > 0 ? values : [empty],
  );
}

function popoverContent(): readonly HTMLElement[] {
  if (state.frontmatterFacetsLoading) return [message('filter.loading')];
  state.frontmatterActiveKey = nextAvailableFrontmatterKey();
  const { frontmatterActiveKey: activeKey } = state;
  return [
    createElement('header', 'frontmatter-filter-header', {}, [
      createElement('strong', '', {}, [t('filter.add')]),
      createElement('span', '', {}, [t('filter.and')]),
    ]),
    createElement('div', 'frontmatter-filter-grid', {}, [
      renderFrontmatterFilterKeys(activeKey),
      renderFrontmatterFilterValues(activeKey),
    ]),
  ];
}

const popoverButtons = () => [...popover.querySelectorAll('button')];

/** The key or value that a button stands for. */
const choiceOf = ({ dataset }: HTMLElement) => String(Object.entries(dataset));

function renderFrontmatterFilterPopover(): void {
  // What is asked for again stays as it is until the answer comes.
  const isReloading = state.frontmatterFacetsLoading && popoverButtons().length > 0;
  if (popover.hidden || isReloading) return;
  const focused = popoverButtons().find((button) => button === document.activeElement);
  popover.replaceChildren(...popoverContent());
  positionFrontmatterFilterPopover();
  if (!focused) return;
  const sameChoice = popoverButtons().find((button) => choiceOf(button) === choiceOf(focused));
  (sameChoice ?? toggle).focus();
}

export async function toggleFrontmatterFilterPopover(): Promise<void> {
  if (!popover.hidden) {
    hideFrontmatterFilterPopover();
    return;
  }
  borrowFocus(popover, toggle);
  popover.hidden = false;
  popover.replaceChildren();
  toggle.setAttribute('aria-expanded', 'true');
  const loading = ensureFrontmatterFacets();
  renderFrontmatterFilterPopover();
  await loading;
}

/** Counts the changes of the documents, so that an answer from before one is asked for anew. */
let documentChanges = 0;

async function loadFrontmatterFacets(): Promise<void> {
  const changesBefore = documentChanges;
  const answer = await requestJson<FrontmatterFacetsPayload>(apiUrl('/api/frontmatter-facets'));
  if (!answer.ok) throw new Error('Unable to load frontmatter facets');
  await untilNothingIsPressed();
  const { allowedKeys, facets, files } = answer.data;
  state.frontmatterAllowedKeys = allowedKeys;
  state.frontmatterFilters = normalizeFrontmatterFilters(state.frontmatterFilters, allowedKeys);
  const isOutdated = changesBefore !== documentChanges;
  state.frontmatterFacets = isOutdated ? null : facets;
  state.frontmatterFiles = files;
  renderFrontmatterFilterAvailability();
  renderActiveFrontmatterFilters();
  renderTree();
  if (isOutdated) await loadFrontmatterFacets();
}

/** Asks for what the documents can be filtered by, once it is wanted. Rejects when that fails. */
export async function ensureFrontmatterFacets(): Promise<void> {
  if (state.frontmatterAllowedKeys.length === 0 || state.frontmatterFacetsLoading) return;
  if (state.frontmatterFacets) return;
  state.frontmatterFacetsLoading = true;
  renderFrontmatterFilterPopover();
  try {
    await loadFrontmatterFacets();
  } finally {
    state.frontmatterFacetsLoading = false;
    renderFrontmatterFilterPopover();
  }
}

/** The documents have changed: what they can be filtered by is asked for anew, where it is in use. */
export function dropFrontmatterFacets(): void {
  documentChanges += 1;
  state.frontmatterFacets = null;
  const isInUse = state.frontmatterFilters.length > 0 || state.filter !== '' || !popover.hidden;
  if (!isInUse) return;
  // Names and titles are searched all the same; the next search asks again.
  ensureFrontmatterFacets().catch(() => undefined);
}

function chooseValue(value: string): void {
  const { frontmatterActiveKey: key, frontmatterFilters: filters } = state;
  if (key === '') return;
  const others = filters.filter((filter) => filter.key !== key);
  state.frontmatterFilters = normalizeFrontmatterFilters(
    [...others, { key, value }],
    state.frontmatterAllowedKeys,
  );
  recordTelemetryFeature('navigation.frontmatter_filter', {
    action: 'apply',
    filter_count_bucket: frontmatterFilterCountBucket(state.frontmatterFilters.length),
  });
  state.frontmatterActiveKey = nextAvailableFrontmatterKey();
  hideFrontmatterFilterPopover();
  renderActiveFrontmatterFilters();
  renderTree();
}

function buttonOf({ target }: Event): HTMLElement | null {
  return target instanceof Element ? target.closest('button') : null;
}

export function handleFrontmatterFilterPopoverClick(event: MouseEvent): void {
  const { frontmatterKey, frontmatterValue } = buttonOf(event)?.dataset ?? {};
  if (frontmatterValue !== undefined) chooseValue(frontmatterValue);
  if (frontmatterKey === undefined) return;
  state.frontmatterActiveKey = frontmatterKey;
  renderFrontmatterFilterPopover();
}

export function handleActiveFrontmatterFilterClick(event: MouseEvent): void {
  const key = buttonOf(event)?.dataset['removeFrontmatterKey'];
  if (key === undefined) return;
  recordTelemetryFeature('navigation.frontmatter_filter', {
    action: 'clear',
    filter_count_bucket: frontmatterFilterCountBucket(state.frontmatterFilters.length),
  });
  state.frontmatterFilters = state.frontmatterFilters.filter((filter) => filter.key !== key);
  renderActiveFrontmatterFilters();
  renderFrontmatterFilterPopover();
  renderTree();
  // The pressed button has gone.
  if (document.activeElement === document.body) toggle.focus();
}
