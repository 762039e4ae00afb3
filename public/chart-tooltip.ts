import { createElement } from './create-element.js';

const POINTER_GAP = 14;
const WINDOW_MARGIN = 10;

export interface ChartTooltips {
  hide(): void;
  destroy(): void;
}

interface ChartActiveColumn {
  readonly chart: Element;
  readonly index: string;
  readonly marks: readonly Element[];
  readonly guide: Element | null;
}

/** A chart that is drawn again is a new element, so its marks are collected only once. */
const marksOfCharts = new WeakMap<Element, ReadonlyMap<string, readonly Element[]>>();

function columnMarks(chart: Element, index: string): readonly Element[] {
  let columns = marksOfCharts.get(chart);
  if (!columns) {
    columns = marksByColumn(chart);
    marksOfCharts.set(chart, columns);
  }
  return columns.get(index) ?? [];
}

function marksByColumn(chart: Element): ReadonlyMap<string, readonly Element[]> {
  const columns = new Map<string, Element[]>();
  for (const mark of chart.querySelectorAll('[data-chart-mark][data-chart-x-index]')) {
    const index = mark.getAttribute('data-chart-x-index') ?? '';
    const marks = columns.get(index);
    if (marks) marks.push(mark);
    else columns.set(index, [mark]);
  }
  return columns;
}

function ownPosition(element: Element | null): string | null {
  const position = element?.getAttribute('data-chart-x-position');
  return position && Number.isFinite(Number(position)) ? position : null;
}

function columnPosition(chart: Element, index: string, target: Element): string | null {
  const column = `.mdx-chart-x-hit-target[data-chart-x-index="${CSS.escape(index)}"]`;
  return ownPosition(target) ?? ownPosition(chart.querySelector(column));
}

function activateColumn(chart: Element, index: string, target: Element): ChartActiveColumn {
  const marks = columnMarks(chart, index);
  const guide = chart.querySelector('line.mdx-chart-active-guide');
  const position = columnPosition(chart, index, target);
  chart.classList.add('has-active-column');
  for (const mark of marks) mark.classList.add('is-active');
  if (guide && position !== null) {
    guide.setAttribute('x1', position);
    guide.setAttribute('x2', position);
    guide.classList.add('is-active');
  }
  return { chart, index, marks, guide };
}

function clearColumn({ chart, marks, guide }: ChartActiveColumn): void {
  chart.classList.remove('has-active-column');
  for (const mark of marks) mark.classList.remove('is-active');
  guide?.classList.remove('is-active');
}

/** The renderer joins the lines by a written "\n", since attributes hold one line. */
function tooltipText(target: Element): string {
  const lines = (target.getAttribute('data-chart-tooltip') ?? '').split(/\\n|\n/);
  return lines
    .map((line) => line.trim())
    .filter(Boolean)
    .join('\n');
}

function sharedTooltip(root: Element): HTMLElement {
  const existing = root.querySelector<HTMLElement>('.chart-tooltip');
  if (existing) return existing;
  const tooltip = createElement('div', 'chart-tooltip', { role: 'tooltip', hidden: true });
  root.append(tooltip);
  return tooltip;
}

function placeBeside(tooltip: HTMLElement, x: number, y: number): void {
  // Measured at the left edge: at its last place the window's end could squeeze it.
  tooltip.style.left = '0';
  const { width, height } = tooltip.getBoundingClientRect();
  const right = x + POINTER_GAP;
  const fits = right + width + WINDOW_MARGIN <= window.innerWidth;
  const lowest = window.innerHeight - height - WINDOW_MARGIN;
  tooltip.style.left = `${fits ? right : x - width - POINTER_GAP}px`;
  tooltip.style.top = `${Math.max(WINDOW_MARGIN, Math.min(y - height / 2, lowest))}px`;
}

/** Shows the readings of the charts inside the container, and marks the column they belong to. */
export function attachChartTooltips(
  container: HTMLElement,
  { root = document.body }: { readonly root?: Element } = {},
): ChartTooltips {
  const tooltip = sharedTooltip(root);
  const listeners = new AbortController();
  const { signal } = listeners;
  let active: ChartActiveColumn | null = null;

  function hide(): void {
    if (active) clearColumn(active);
    active = null;
    tooltip.hidden = true;
    tooltip.textContent = '';
  }

  function followColumn(target: Element): void {
    const chart = target.closest('.mdx-chart');
    const index = target.getAttribute('data-chart-x-index');
    if (active && active.chart === chart && active.index === index) return;
    if (active) clearColumn(active);
    active = chart && index !== null ? activateColumn(chart, index, target) : null;
  }

  function show(target: Element, x: number, y: number): void {
    const text = tooltipText(target);
    if (!text) {
      hide();
      return;
    }
    tooltip.textContent = text;
    tooltip.hidden = false;
    followColumn(target);
    placeBeside(tooltip, x, y);
  }

  function chartTarget({ target }: Event): Element | null {
    const found = target instanceof Element ? target.closest('[data-chart-tooltip]') : null;
    return container.contains(found) ? found : null;
  }

  container.addEventListener(
    'pointermove',
    (event) => {
      const target = chartTarget(event);
      if (target) show(target, event.clientX, event.clientY);
      else hide();
    },
    { signal },
  );
  container.addEventListener(
    'focusin',
    (event) => {
      const target = chartTarget(event);
      if (!target) return;
      const { left, top, width, height } = target.getBoundingClientRect();
      show(target, left + width / 2, top + height / 2);
    },
    { signal },
  );
  container.addEventListener('pointerleave', hide, { signal });
  container.addEventListener('focusout', hide, { signal });

  return {
    hide,
    destroy() {
      listeners.abort();
      hide();
    },
  };
}
