import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { attachChartTooltips, type ChartTooltips } from './chart-tooltip.js';
import { element } from './testing/element.js';

const hitTarget = (index: number, x: number) =>
  `<rect class="mdx-chart-x-hit-target" id="column-${index}" x="${x - 20}" y="0" width="40" height="200"
    data-chart-x-index="${index}" data-chart-x-position="${x}" data-chart-tooltip="Column ${index}"/>`;
const point = (index: number, x: number, tooltip: string) =>
  `<circle id="point-${index}" cx="${x}" cy="100" r="5" tabindex="0" data-chart-mark="true"
    data-chart-x-index="${index}" data-chart-tooltip="${tooltip}"/>`;
const chart = `
  <figure class="mdx-chart" style="margin:0">
    <svg width="400" height="200" viewBox="0 0 400 200">
      <line class="mdx-chart-active-guide" x1="0" x2="0" y1="0" y2="200"/>
      ${hitTarget(3, 60)}${hitTarget(4, 340)}
      ${point(3, 60, ' May \\n\\nSales: 12 k€\nCost: 8 k€ ')}${point(4, 340, 'June')}
      <circle id="lonely" cx="200" cy="100" r="5" data-chart-mark="true" data-chart-x-index="9"
        data-chart-tooltip="Lonely"/>
    </svg>
  </figure>`;

let tooltips: ChartTooltips[];

const activeIds = () =>
  [...document.querySelectorAll('[data-chart-mark].is-active')].map((mark) => mark.id);
const guide = () => {
  const line = element('.mdx-chart-active-guide');
  return line.classList.contains('is-active') ? line.getAttribute('x1') : null;
};

beforeEach(async () => {
  await page.viewport(400, 300);
  document.body.style.margin = '0';
  document.body.innerHTML = `
    <style>.chart-tooltip { position: fixed; max-width: 280px; white-space: pre-line; font: 12px monospace }</style>
    <div id="preview">${chart}<button>Next</button></div><div id="editor">${chart}</div>`;
  tooltips = [attachChartTooltips(element('#preview')), attachChartTooltips(element('#editor'))];
});

afterEach(() => {
  for (const handle of tooltips) handle.destroy();
  document.body.replaceChildren();
});

test('the pointer shows the readings and marks their column until it leaves the charts', async () => {
  const tooltip = element('.chart-tooltip');
  expect(document.querySelectorAll('.chart-tooltip')).toHaveLength(1);

  await userEvent.hover(element('#point-3'));
  expect(tooltip.textContent).toBe('May\nSales: 12 k€\nCost: 8 k€');
  expect([activeIds(), guide()]).toEqual([['point-3'], '60']);
  const box = tooltip.getBoundingClientRect();
  expect(box.left).toBeCloseTo(74, 0);
  expect(box.top + box.height / 2).toBeCloseTo(100, 0);

  await userEvent.hover(element('#column-4'), { position: { x: 20, y: 3 } });
  expect([activeIds(), guide()]).toEqual([['point-4'], '340']);
  expect(tooltip.getBoundingClientRect().right).toBeCloseTo(326, 0);
  expect(tooltip.getBoundingClientRect().top).toBeCloseTo(10, 0);

  await userEvent.hover(element('#lonely'));
  expect([activeIds(), guide()]).toEqual([['lonely'], null]);

  await userEvent.hover(element('button'));
  expect([tooltip.hidden, tooltip.textContent]).toEqual([true, '']);
  expect([activeIds(), element('.mdx-chart').className]).toEqual([[], 'mdx-chart']);
});

test('keyboard focus shows the readings beside the mark', () => {
  const tooltip = element('.chart-tooltip');
  element('#point-3').focus();
  expect(tooltip.hidden).toBe(false);
  expect(tooltip.getBoundingClientRect().left).toBeCloseTo(74, 0);
  element('button').focus();
  expect(tooltip.hidden).toBe(true);

  tooltips[0]?.destroy();
  element('#point-3').focus();
  expect(tooltip.hidden).toBe(true);
});
