import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { attachHorizontalPointerResize } from './pointer-resize.js';

const box = (left: number) => `position:fixed;top:0;left:${left}px;width:10px;height:100px`;

afterEach(() => document.body.replaceChildren());

test('a held pointer reports its positions, also far outside the handle', async () => {
  document.body.innerHTML = `<i id="from" style="${box(100)}"></i><i id="to" style="${box(300)}"></i>`;
  const [resizer, target] = document.querySelectorAll<HTMLElement>('i');
  if (!resizer || !target) throw new Error('The page is incomplete.');
  const positions: number[] = [];
  const classes = new Set<string>();
  const handle = attachHorizontalPointerResize({
    resizer,
    classTarget: document.body,
    activeClass: 'is-outline-resizing',
    onResize(clientX) {
      positions.push(clientX);
      classes.add(document.body.className);
    },
  });

  await userEvent.dragAndDrop(resizer, target);
  expect(positions[0]).toBeCloseTo(105, 0);
  expect(positions.at(-1)).toBeCloseTo(305, 0);
  expect([...classes]).toEqual(['is-outline-resizing']);
  expect(document.body.className).toBe('');

  positions.length = 0;
  await userEvent.hover(resizer);
  expect(positions).toEqual([]);
  handle.destroy();
  await userEvent.dragAndDrop(resizer, target);
  expect(positions).toEqual([]);
});
