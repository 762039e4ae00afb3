// Many people click everything twice. The second press is meant for what the first one hit, also where a
// dialog or menu has opened over it or closed since.
import { elements } from '../core/elements.js';

const { appDialog, fileActionMenu, gitSyncPanel, repositoryPanel } = elements;
const COVERS = [appDialog, fileActionMenu, gitSyncPanel, repositoryPanel];

let pressedCover: HTMLElement | undefined;

/** Lets no double click begin in one place and end in another; hears presses and clicks before all others. */
export function endDoubleClick(event: MouseEvent): void {
  const { target, type, detail } = event;
  const cover = COVERS.find((each) => target instanceof Node && each.contains(target));
  if (type === 'mousedown' && detail < 2) pressedCover = cover;
  if (detail < 2 || cover === pressedCover) return;
  event.preventDefault();
  event.stopPropagation();
}
