import { expect, test } from 'vitest';
import { uiTooltipPosition } from './ui-tooltip-position.js';

const box = (left: number, top: number, width: number, height: number) => ({
  left,
  top,
  width,
  height,
});

test.each([
  ['bottom', box(100, 50, 40, 20), { left: 60, top: 78 }],
  ['bottom-start', box(100, 50, 40, 20), { left: 100, top: 78 }],
  ['bottom-end', box(100, 50, 40, 20), { left: 60, top: 78 }],
  ['bottom', box(100, 580, 40, 20), { left: 60, top: 542 }],
  ['bottom', box(0, 50, 40, 20), { left: 8, top: 78 }],
  ['bottom', box(780, 50, 40, 20), { left: 672, top: 78 }],
  ['top', box(100, 50, 40, 20), { left: 60, top: 12 }],
  ['top-start', box(100, 40, 40, 20), { left: 100, top: 68 }],
  ['expansion', box(0, 50, 40, 20), { left: 0, top: 45 }],
])('%s of %j', (placement, anchorRect, position) => {
  const options = { anchorRect, tooltipRect: box(0, 0, 120, 30), placement };
  expect(uiTooltipPosition({ ...options, boundsRect: box(0, 0, 800, 600) })).toEqual(position);
  const moved = { ...anchorRect, left: anchorRect.left + 5, top: anchorRect.top + 7 };
  expect(
    uiTooltipPosition({ ...options, anchorRect: moved, boundsRect: box(5, 7, 800, 600) }),
  ).toEqual(position);
});
