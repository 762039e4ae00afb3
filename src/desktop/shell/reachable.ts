import type { Box } from './types.js';

const TITLE_BAR_HEIGHT = 30;
/** So much of a title bar has to be seen that its user can take hold of it. */
const HOLD = { width: 100, height: 20 };

/** Whether a window that opens there can be moved. Any can while no screen is known. */
export function canBeHeld({ x, y, width }: Box, screens: readonly Box[]): boolean {
  if (screens.length === 0) return true;
  return screens.some((screen) => {
    const right = Math.min(x + width, screen.x + screen.width);
    const bottom = Math.min(y + TITLE_BAR_HEIGHT, screen.y + screen.height);
    return (
      right - Math.max(x, screen.x) >= HOLD.width && bottom - Math.max(y, screen.y) >= HOLD.height
    );
  });
}
