import { afterEach, expect, test } from 'vitest';
import { positionFloatingControl } from './floating-control.js';

afterEach(() => document.body.replaceChildren());

test('a control stands at its anchor, inside the viewport, for as long as that is in sight', () => {
  const control = document.createElement('div');
  control.style.cssText = 'position: fixed; width: 100px; height: 20px';
  control.hidden = true;
  document.body.append(control);
  const { innerWidth, innerHeight } = window;

  for (const [x, y, placement, left, top] of [
    [200, 200, 'table-top', 150, 166],
    [200, 200, 'edge', 150, 190],
    [20, 30, 'table-top', 8, 344],
    [20, 10, 'edge', 8, 8],
    [innerWidth, innerHeight - 5, 'edge', innerWidth - 108, innerHeight - 28],
  ] as const) {
    positionFloatingControl(control, new DOMRect(x - 50, y, 100, 300), { placement, offset: 14 });
    const box = control.getBoundingClientRect();
    expect([box.left, box.top]).toEqual([left, top]);
  }

  control.style.width = '9000px';
  positionFloatingControl(control, new DOMRect(50, 50, 10, 10), { placement: 'edge' });
  expect(control.getBoundingClientRect().left).toBe(8);

  positionFloatingControl(control, new DOMRect(50, -20, 10, 10), { placement: 'edge' });
  expect(control.hidden).toBe(true);
});
