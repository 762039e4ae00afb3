// Many people click everything twice. The second press is meant for what the first one hit, also where
// something has opened over it or closed since.
import { loanAt } from '../core/kept-keys.js';

const DOUBLE_CLICK_MS = 500;
/** A hand trembles. */
const DOUBLE_CLICK_DISTANCE = 5;

let firstPress: MouseEvent | undefined;
let pressedCover: object | string | undefined;

/** What else stands over the text; the button of the outline makes way for it. */
const TOOLS = '.live-edit-toolbar, .selection-popover, .document-search, .document-outline-toggle';

/** What a press hits over the page; one question may follow another in the same place. */
function coverOf({ target }: MouseEvent): object | string | undefined {
  const isTool = target instanceof Element && target.closest(TOOLS) !== null;
  return isTool ? 'tool' : loanAt(target);
}

function isSecond({ type, detail, timeStamp, clientX, clientY }: MouseEvent): boolean {
  // Only mouse events are counted by the browser.
  if (type !== 'pointerdown') return detail > 1;
  if (!firstPress || timeStamp - firstPress.timeStamp > DOUBLE_CLICK_MS) return false;
  const distance = Math.hypot(clientX - firstPress.clientX, clientY - firstPress.clientY);
  return distance < DOUBLE_CLICK_DISTANCE;
}

/** Lets no double click begin in one place and end in another; hears presses and clicks before all others. */
export function endDoubleClick(event: MouseEvent): void {
  const cover = coverOf(event);
  if (!isSecond(event)) {
    if (event.type !== 'click') [firstPress, pressedCover] = [event, cover];
    return;
  }
  if (cover === pressedCover) return;
  event.preventDefault();
  event.stopPropagation();
}
