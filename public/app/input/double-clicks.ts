// Many people click everything twice. The second press is meant for what the first one hit, also where a
// dialog or menu has opened over it or closed since.
import { elements } from '../core/elements.js';

const { appDialog, fileActionMenu, gitSyncPanel, repositoryPanel } = elements;
const COVERS = [appDialog, fileActionMenu, gitSyncPanel, repositoryPanel];

const DOUBLE_CLICK_MS = 500;
/** A hand trembles. */
const DOUBLE_CLICK_DISTANCE = 5;

let firstPress: MouseEvent | undefined;
let pressedCover: HTMLElement | undefined;

function isSecond({ type, detail, timeStamp, clientX, clientY }: MouseEvent): boolean {
  // Only mouse events are counted by the browser.
  if (type !== 'pointerdown') return detail > 1;
  if (!firstPress || timeStamp - firstPress.timeStamp > DOUBLE_CLICK_MS) return false;
  const distance = Math.hypot(clientX - firstPress.clientX, clientY - firstPress.clientY);
  return distance < DOUBLE_CLICK_DISTANCE;
}

/** Lets no double click begin in one place and end in another; hears presses and clicks before all others. */
export function endDoubleClick(event: MouseEvent): void {
  const { target, type } = event;
  const cover = COVERS.find((each) => target instanceof Node && each.contains(target));
  if (!isSecond(event)) {
    if (type !== 'click') [firstPress, pressedCover] = [event, cover];
    return;
  }
  if (cover === pressedCover) return;
  event.preventDefault();
  event.stopPropagation();
}
