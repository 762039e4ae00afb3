// What is disabled or drawn anew between its press and its click swallows the click. So whatever the
// page starts by itself waits for the hand.
import { delay } from './delay.js';

/** When the page last came back to the front, as `performance.now` tells it. */
let returnedToPageAt = Number.NEGATIVE_INFINITY;

/** The press that brings a window back comes right after the window has it. */
const PRESS_AFTER_RETURN_MS = 300;

const LOOK_INTERVAL_MS = 50;

const MAIN_BUTTON = 1;

let isPointerDown = false;

/** Firefox holds nothing for active whose press has left the keys where they were. */
export function notePointer({ buttons }: PointerEvent): void {
  isPointerDown = (buttons & MAIN_BUTTON) !== 0;
}

export function noteReturnToPage(): void {
  returnedToPageAt = performance.now();
}

function mayClickFollow(): boolean {
  const hasJustReturned = performance.now() - returnedToPageAt < PRESS_AFTER_RETURN_MS;
  return hasJustReturned || isPointerDown || document.querySelector(':active') !== null;
}

/** Whoever waits for this looks afterwards whether there is still something to do. */
export async function untilNothingIsPressed(): Promise<void> {
  while (mayClickFollow()) await delay(LOOK_INTERVAL_MS);
}
