import { expect, test } from 'vitest';
import { formatAxisTick, formatNumber, ticks, valueRange } from './chart-scale.js';

test.each([
  [[3, 7, 12], '0 2.5 5 7.5 10 12.5 15'],
  [[-4, 10], '-7.5 -5 -2.5 0 2.5 5 7.5 10 12.5'],
  [[-5, -12], '-15 -12.5 -10 -7.5 -5 -2.5 0'],
  [[0, 0], '0 0.2 0.4 0.6 0.8 1'],
  [[42], '0 10 20 30 40 50'],
  [[], '0 0.2 0.4 0.6 0.8 1 1.2'],
  [[0.9], '0 0.2 0.4 0.6 0.8 1'],
  [[1.1], '0 0.25 0.5 0.75 1 1.25'],
  [[-0.3, 0.3], '-0.4 -0.3 -0.2 -0.1 0 0.1 0.2 0.3 0.4'],
  [[1e22], '0 2e+21 4e+21 6e+21 8e+21 1e+22 1.2e+22'],
  [[-1.7e308, 1.7e308], ''],
])('the axis for %j', (values, labels) => {
  const range = valueRange(values);
  expect(
    ticks(range)
      .map((tick) => formatAxisTick(tick, range.step))
      .join(' '),
  ).toBe(labels);
});

test.each([
  [99.96, '100'],
  [1234.5, '1235'],
  [-100.5, '-100'],
  [3.06, '3.1'],
  [0.034, '0.03'],
  [-0.04, '-0.04'],
  [-0, '0'],
])('the value %d is labelled %s', (value, label) => {
  expect(formatNumber(value)).toBe(label);
});
