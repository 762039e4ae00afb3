/*
 * Decides which fields the output rows hold for a chart or a table, and completes the attributes
 * the component is rendered with. Names given by the author come first; without them the
 * manifest's rolled-up fields are used. The names and the attributes are built together, so that
 * the component asks for the same fields the rows contain. Author names are not compared with the
 * manifest here.
 */
import type { DatasetComponent } from '../../types/datasets.js';
import type { DatasetManifest } from '../dataset-manifest.js';
import { chartFieldLists } from '../mdx-lite/chart-model.js';
import type { MdxLiteRowAttributes } from '../mdx-lite/render.js';
import { listAttribute } from '../mdx-lite/rows.js';
import type { MdxLiteAttributes } from '../mdx-lite/syntax.js';
import { isNumericType } from './manifest-fields.js';
import { datasetQueryError } from './query-error.js';

interface ComponentFields {
  /** What every output row holds, in this order. */
  readonly names: readonly string[];
  /** What the component is rendered with. */
  readonly attributes: MdxLiteRowAttributes;
}

/** A component may name the period of a row in the place of the time field. */
export const PERIOD = 'period';

export function componentFields(
  component: DatasetComponent,
  attributes: MdxLiteAttributes,
  manifest: DatasetManifest,
): ComponentFields {
  return component === 'Chart'
    ? chartFields(attributes, manifest)
    : tableFields(attributes, manifest);
}

function chartFields(
  attributes: MdxLiteAttributes,
  { fields, time }: DatasetManifest,
): ComponentFields {
  // A missing or blank x falls back to the time field.
  const x = attributes.x?.trim() || time.field;
  if (x !== time.field && x !== PERIOD) {
    throw datasetQueryError(`Dataset charts must use x="${time.field}" or x="${PERIOD}".`);
  }
  // The time field and "period" are dropped from the series, since x already stands at the head of
  // the names.
  const named = Object.values(chartFieldLists(attributes))
    .flat()
    .filter((name) => name !== time.field && name !== PERIOD);
  const charted = fields.filter(({ rollup, type }) => rollup && isNumericType(type));
  const series = named.length > 0 ? unique(named) : charted.map(({ name }) => name);
  if (series.length === 0) {
    throw datasetQueryError('Dataset Chart requires at least one numeric series field.');
  }
  const names = [x, ...series];
  // A field amount with the label "Amount" yields amountLabel="Amount"; fields without a label add
  // nothing.
  const labels = fields
    .filter(({ name, label }) => label && names.includes(name))
    .map(({ name, label }) => [`${name}Label`, label]);
  // Order matters: the author's attributes come after the manifest labels and override them, while
  // the trimmed x comes last. The series is filled in only if the author named none, for example
  // as "amount,count".
  return {
    names,
    attributes: {
      ...Object.fromEntries(labels),
      ...attributes,
      x,
      ...(named.length === 0 && { series: series.join(',') }),
    },
  };
}

function tableFields(
  attributes: MdxLiteAttributes,
  { fields, time }: DatasetManifest,
): ComponentFields {
  const columns = unique(listAttribute(attributes.columns));
  // Unlike a chart, a table also takes rolled-up fields that are not numeric. The time field is
  // left out because it is put first below.
  const rolledUp = fields.filter(({ name, rollup }) => rollup && name !== time.field);
  const names = columns.length > 0 ? columns : [time.field, ...rolledUp.map(({ name }) => name)];
  const labels = new Map(fields.map(({ name, label }) => [name, label]));
  // The columns are written back without duplicates, matching the row fields. A column with no
  // label, or an empty one, is headed by its name.
  return {
    names,
    attributes: {
      ...attributes,
      columns: names.join(','),
      columnLabels: Object.fromEntries(names.map((name) => [name, labels.get(name) || name])),
    },
  };
}

/**
 * A Set keeps the order of first appearance, so b, a, b becomes b, a.
 */
function unique(names: readonly string[]): string[] {
  return [...new Set(names)];
}
