import { existsSync } from 'node:fs';
import path from 'node:path';
import { vi } from 'vitest';

/** A browser with one page, and what a person has before it. It ends with the running test. */
export interface DrivenBrowser {
  readonly open: (address: string) => Promise<void>;
  /** What an expression is worth in the page, as text. */
  readonly read: (expression: string) => Promise<string>;
  readonly pressAt: (x: number, y: number) => Promise<void>;
  /** One key after the other. */
  readonly type: (text: string) => Promise<void>;
  readonly typeWithControl: (key: string) => Promise<void>;
}

/** Where a command is installed; empty when it is not. */
export function findCommand(name: string): string {
  const folders = (process.env['PATH'] ?? '').split(path.delimiter);
  return folders.map((folder) => path.join(folder, name)).find(existsSync) ?? '';
}

/** Runs in the page: the middle of an element, once that is to be seen and nothing lies over it. */
function pressablePlace(selector: string): string {
  const element = document.querySelector(selector);
  if (!element || element.matches(':disabled')) return '';
  const { left, top, width, height } = element.getBoundingClientRect();
  const [x, y] = [Math.round(left + width / 2), Math.round(top + height / 2)];
  return element.contains(document.elementFromPoint(x, y)) ? `${x} ${y}` : '';
}

export async function press({ read, pressAt }: DrivenBrowser, selector: string): Promise<void> {
  const findPlace = () => read(`(${pressablePlace.toString()})(${JSON.stringify(selector)})`);
  const place = await vi.waitUntil(findPlace, { timeout: 60_000, interval: 100 });
  const [x = 0, y = 0] = place.split(' ').map(Number);
  await pressAt(x, y);
}
