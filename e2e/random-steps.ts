import type { Page } from 'playwright';

/** What a hand does in the editor. */
export interface Step {
  readonly name: string;
  /** A key that may write where the cursor is. */
  readonly isTyped?: boolean;
  /** Undo, and a text that is dragged, may change any place. */
  readonly isAnywhere?: boolean;
  readonly run: (page: Page) => Promise<void>;
}

const KEYS = String.raw`
  a B Space | \ - # * [ > 1 . / < Enter Enter Backspace Backspace Delete Delete Tab Shift+Tab Escape
  ArrowUp ArrowDown ArrowLeft ArrowRight Home End PageDown PageUp Control+Home Control+End
  Shift+ArrowUp Shift+ArrowDown Shift+ArrowLeft Shift+End Control+Backspace Control+Delete
  Alt+ArrowUp Alt+ArrowDown Shift+Enter Control+/ Control+c Control+x Control+v Control+v
  Control+z Control+y ${'`'}
`
  .trim()
  .split(/\s+/);

export type Random = () => number;

/** Numbers from 0 to 1 that are the same for the same seed. */
export function randomFrom(seed: number): Random {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let value = Math.imul(state ^ (state >>> 15), 1 | state);
    value = (value + Math.imul(value ^ (value >>> 7), 61 | value)) ^ value;
    return ((value ^ (value >>> 14)) >>> 0) / 2 ** 32;
  };
}

function pressToolbarButton(random: Random): Step {
  const index = random();
  return {
    name: `toolbar button ${index}`,
    async run(page) {
      const middle = await page.evaluate((place) => {
        const buttons = Array.from(document.querySelectorAll('.live-edit-toolbar button')).filter(
          (button) => button.checkVisibility(),
        );
        const box = buttons[Math.floor(place * buttons.length)]?.getBoundingClientRect();
        return box && { x: box.x + box.width / 2, y: box.y + box.height / 2 };
      }, index);
      if (middle) await page.mouse.click(middle.x, middle.y);
    },
  };
}

export function randomStep(random: Random): Step {
  const point = () => [Math.round(150 + random() * 800), Math.round(random() * 800)] as const;
  const kind = random();
  if (kind < 0.2) {
    const [x, y] = point();
    const clickCount = Math.max(1, Math.ceil(random() * 6 - 3));
    return {
      name: `click ${x},${y} ${clickCount}`,
      run: (page) => page.mouse.click(x, y, { clickCount }),
    };
  }
  if (kind < 0.25) {
    const [[x, y], [toX, toY]] = [point(), point()];
    return {
      name: `drag ${x},${y} to ${toX},${toY}`,
      isAnywhere: true,
      async run({ mouse }) {
        await mouse.move(x, y);
        await mouse.down();
        await mouse.move(toX, toY, { steps: 3 });
        await mouse.up();
      },
    };
  }
  if (kind < 0.32) return pressToolbarButton(random);
  if (kind < 0.35) {
    const distance = Math.round((random() - 0.4) * 1500);
    return { name: `scroll ${distance}`, run: (page) => page.mouse.wheel(0, distance) };
  }
  const key = KEYS[Math.floor(random() * KEYS.length)] ?? 'a';
  const isAnywhere = /^Control\+[zy]$/.test(key);
  return {
    name: key,
    isAnywhere,
    isTyped: !isAnywhere,
    run: ({ keyboard }) => keyboard.press(key),
  };
}
