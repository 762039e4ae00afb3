/** A small dataset's manifest: orders by date, in the file sales.csv. */
export const SALES_MANIFEST = {
  schemaVersion: 1,
  id: 'sales',
  data: 'sales.csv',
  grain: ['date'],
  primaryKey: ['date'],
  time: { field: 'date', sourceGranularity: 'day' },
  fields: [
    { name: 'date', type: 'date', required: true },
    { name: 'orders', type: 'integer', rollup: 'sum' },
  ],
} as const;
