import { expect, test } from 'vitest';
import {
  clampMermaidViewState,
  initialMermaidViewState,
  mermaidViewportHeight,
  mermaidViewStateAfterAction,
} from './mermaid-view-state.js';

const initial = initialMermaidViewState();

test('zooming stays between 0.75 and 3, and recentres what is not enlarged', () => {
  const scales = (action: string) => {
    let view = { ...initial, scale: 1 };
    return Array.from(
      { length: 9 },
      () => (view = mermaidViewStateAfterAction(view, action)).scale,
    );
  };
  expect(scales('zoom-in')).toEqual([1.25, 1.5, 1.75, 2, 2.25, 2.5, 2.75, 3, 3]);
  expect(scales('zoom-out').slice(0, 2)).toEqual([0.75, 0.75]);

  const moved = { ...initial, scale: 1.5, x: 20, y: -5 };
  expect(mermaidViewStateAfterAction(moved, 'zoom-in')).toEqual({ ...moved, scale: 1.75 });
  expect(mermaidViewStateAfterAction(moved, 'zoom-out')).toEqual({ ...moved, scale: 1.25 });
  expect(mermaidViewStateAfterAction({ ...moved, scale: 1.25 }, 'zoom-out')).toEqual(initial);
});

test('the other actions', () => {
  const view = { ...initial, scale: 2, x: 20, y: -5, sourceVisible: true };
  expect(mermaidViewStateAfterAction(view, 'fit')).toEqual(initial);
  expect(mermaidViewStateAfterAction(view, 'source')).toEqual({ ...view, sourceVisible: false });
  expect(mermaidViewStateAfterAction({ scale: 2, x: 5 }, 'smart-layout')).toEqual({
    ...initial,
    smartLayout: false,
  });
  expect(mermaidViewStateAfterAction(view, 'print')).toEqual(view);
});

test('the diagram cannot be moved away from the edges of its viewport', () => {
  const size = { width: 600, height: 400 };
  const far = { ...initial, scale: 2, x: 900, y: -900 };
  expect(clampMermaidViewState(far, size)).toMatchObject({ x: 300, y: -200 });
  expect(clampMermaidViewState({ ...far, x: -10, y: 20 }, size)).toMatchObject({ x: -10, y: 20 });
  expect(clampMermaidViewState({ ...far, scale: 1 }, size)).toMatchObject({ x: 0, y: 0 });
});

test.each([
  [1000, 2000, 100, 240],
  [1000, 1000, 500, 518],
  [1000, 400, 600, 560],
  [0, 400, 600, 360],
  [1000, NaN, 600, 360],
])('at %d px, a diagram of %d by %d is %d px high', (viewportWidth, width, height, expected) => {
  const options = { viewportWidth, viewBoxWidth: width, viewBoxHeight: height };
  expect(mermaidViewportHeight(options)).toBe(expected);
});
