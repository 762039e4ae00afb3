import { beforeAll, expect, test } from 'vitest';
import { showWholePage } from '../../testing/whole-page.js';
import type * as KeptKeys from './kept-keys.js';

let keptKeys: typeof KeptKeys;

beforeAll(async () => {
  await showWholePage();
  keptKeys = await import('./kept-keys.js');
});

test.each(['abc', 'acb', 'bac', 'bca', 'cab', 'cba'])(
  'keys are back with their writer when all is closed that opened one from the other, as %s',
  (order) => {
    const writer = document.querySelector<HTMLElement>('#document-content');
    writer?.focus();
    const surfaces = new Map(
      ['a', 'b', 'c'].map((name) => {
        const surface = document.createElement('div');
        document.body.append(surface);
        keptKeys.borrowFocus(surface);
        surface.append(document.createElement('input'));
        surface.querySelector('input')?.focus();
        // Whatever is asked to open once more is open already.
        keptKeys.borrowFocus(surface);
        return [name, surface];
      }),
    );
    for (const name of order) {
      const surface = surfaces.get(name);
      if (!surface) continue;
      surface.hidden = true;
      surface.replaceChildren();
      keptKeys.returnFocus(surface);
    }
    expect(document.activeElement).toBe(writer);
  },
);
