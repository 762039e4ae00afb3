import { expect, test } from 'vitest';
import { datasetWarningMessages } from './dataset-view.js';

test('warnings name what is missing, partial and left out', () => {
  const meta = { missingPeriodCount: 2, partialPeriodCount: 1, omittedBoundaryPeriodCount: 3 };
  expect(datasetWarningMessages(meta)).toEqual([
    '2 expected source periods are missing; missing periods were not filled with zero.',
    '1 displayed periods are partial.',
    'Incomplete boundary periods omitted: 3.',
  ]);
  expect(datasetWarningMessages({ missingPeriodCount: 0, missingDateCount: 5 })).toEqual([]);
  expect(datasetWarningMessages({ missingDateCount: 5 }, 'zh-CN')).toEqual([
    '缺少 5 个预期源数据周期；缺失周期未按 0 填充。',
  ]);
});
