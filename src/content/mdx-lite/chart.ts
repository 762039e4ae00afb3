import {
  renderChartActiveGuide,
  renderChartTooltipRegions,
  renderGrid,
  renderLegend,
  renderRightAxis,
  renderUnit,
  renderXAxis,
} from './chart-axes.js';
import { HEIGHT, layoutChart, PLOT, WIDTH } from './chart-layout.js';
import { renderChartMarks } from './chart-marks.js';
import { buildChartModel, type ChartModel } from './chart-model.js';
import { restNote } from './bounds.js';
import { textElement } from './markup.js';
import type { MdxTranslator } from './messages.js';
import type { Row } from './rows.js';
import { coordinate, svgElement } from './svg-element.js';
import type { MdxLiteAttributes } from './syntax.js';

/** Later parts lie over earlier ones; the tooltip's regions catch the pointer above them all. */
function chartSvg(model: ChartModel, translate: MdxTranslator): string {
  const layout = layoutChart(model);
  const baseline = coordinate(layout.axes.left.baseline);
  const dualAxis = model.type === 'combo-dual-axis';
  const unit = (side: 'left' | 'right', name: string): string =>
    name && renderUnit(side, translate('chart.unit', { unit: name }));
  return svgElement(
    'svg',
    { viewBox: `0 0 ${WIDTH} ${HEIGHT}`, role: 'img', 'aria-label': model.title },
    renderLegend(model),
    renderGrid(layout),
    dualAxis ? renderRightAxis(layout) : '',
    renderChartActiveGuide(),
    svgElement('line', {
      class: 'mdx-chart-axis-line',
      x1: PLOT.left,
      y1: baseline,
      x2: layout.plotRight,
      y2: baseline,
    }),
    unit('left', model.unit),
    dualAxis ? unit('right', model.rightUnit) : '',
    renderChartMarks(model, layout),
    renderXAxis(model, layout),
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
    restNote(model.labels.length < rows.length, translate) +
    '</figure>'
  );
}
