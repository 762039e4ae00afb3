import { restNote } from './bounds.js';
import { layoutChart } from './chart-layout.js';
import { renderLegend } from './chart-legend.js';
import { renderChartMarks } from './chart-marks.js';
import { PLOT } from './chart-measures.js';
import { buildChartModel, type ChartModel } from './chart-model.js';
import { renderChartActiveGuide, renderChartTooltipRegions } from './chart-tooltips.js';
import { renderGrid, renderRightAxis, renderUnit } from './chart-value-axis.js';
import { renderXAxis } from './chart-x-axis.js';
import { textElement } from './markup.js';
import type { MdxTranslator } from './messages.js';
import type { Row } from './rows.js';
import { coordinate, svgElement } from './svg-element.js';
import type { MdxLiteAttributes } from './syntax.js';

/** Later parts lie over earlier ones; the tooltip's regions catch the pointer above them all. */
function chartSvg(model: ChartModel, translate: MdxTranslator): string {
  const layout = layoutChart(model, translate);
  const { plotRight, axes, edges } = layout;
  const { baseline } = axes.left;
  const size = [edges.left, edges.top, edges.right - edges.left, edges.bottom - edges.top];
  return svgElement(
    'svg',
    { viewBox: size.join(' '), role: 'img', 'aria-label': model.title },
    renderLegend(layout.legend),
    renderGrid(axes.left, plotRight),
    renderRightAxis(axes.right, plotRight),
    renderChartActiveGuide(),
    svgElement('line', {
      class: 'mdx-chart-axis-line',
      x1: PLOT.left,
      y1: coordinate(baseline),
      x2: plotRight,
      y2: coordinate(baseline),
    }),
    renderUnit(axes.left, 'left', plotRight),
    renderUnit(axes.right, 'right', plotRight),
    renderChartMarks(model, layout),
    renderXAxis(layout.xAxis, baseline),
    renderChartTooltipRegions(layout),
  );
}

export function renderChartRows(
  rows: readonly Row[],
  attributes: MdxLiteAttributes,
  translate: MdxTranslator,
): string {
  const model = buildChartModel(rows, attributes);
  return (
    '<figure class="mdx-component mdx-chart" data-mdx-component="Chart">' +
    textElement('figcaption', '', attributes.title) +
    chartSvg(model, translate) +
    textElement('p', 'mdx-chart-note', attributes.note) +
    restNote(!model.isWhole, translate) +
    '</figure>'
  );
}
