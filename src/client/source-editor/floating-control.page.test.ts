import { afterEach, expect, test } from 'vitest';
import { positionFloatingControl } from './floating-control.js';

afterEach(() => document.body.replaceChildren());

test('a control stands above its anchor or on its edge, and never leaves the viewport', () => {
  const control = document.createElement('div');
  control.style.cssText = 'position: fixed; width: 100px; height: 20px';
  control.hidden = true;
  document.body.append(control);
  const right = window.innerWidth - 108;
  const bottom = window.innerHeight - 28;

  for (const [x, y, placement, left, top] of [
    [200, 200, 'table-top', 150, 166],
    [200, 200, 'edge', 150, 190],
    [20, 30, 'table-top', 8, 8],
    [5000, 5000, 'edge', right, bottom],
  ] as const) {
    positionFloatingControl(control, new DOMRect(x - 50, y, 100, 300), { placement, offset: 14 });
    const box = control.getBoundingClientRect();
    expect([box.left, box.top]).toEqual([left, top]);
  }

  control.style.width = '9000px';
  positionFloatingControl(control, new DOMRect(50, 50, 10, 10), { placement: 'edge' });
  expect(control.getBoundingClientRect().left).toBe(8);
});
