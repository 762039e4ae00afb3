import { elements } from '../core/elements.js';

const MARGIN = 12;
const DISTANCE = 10;
const INDENT = 16;
const WIDTH = 520;
const LEAST_HEIGHT = 140;
const MOST_HEIGHT = 320;

const bounded = (height: number) => Math.min(Math.max(height, LEAST_HEIGHT), MOST_HEIGHT);

/** Below its button, or above it where there is more room. */
export function positionFrontmatterFilterPopover(): void {
  const { frontmatterFilterPopover: popover, frontmatterFilterToggle, treeControls } = elements;
  if (popover.hidden) return;
  const button = frontmatterFilterToggle.getBoundingClientRect();
  const { innerWidth, innerHeight } = window;
  const width = Math.max(0, Math.min(WIDTH, innerWidth - 2 * MARGIN));
  const wantedLeft = treeControls.getBoundingClientRect().left + INDENT;
  const left = Math.max(MARGIN, Math.min(wantedLeft, innerWidth - width - MARGIN));
  const roomBelow = innerHeight - button.bottom - DISTANCE - MARGIN;
  const isAbove = roomBelow < LEAST_HEIGHT && button.top > roomBelow;
  const height = bounded(isAbove ? button.top - MARGIN - DISTANCE : roomBelow);
  const top = isAbove ? Math.max(MARGIN, button.top - height - DISTANCE) : button.bottom + DISTANCE;
  for (const [name, value] of Object.entries({ left, top, width, 'max-height': height })) {
    popover.style.setProperty(`--frontmatter-filter-popover-${name}`, `${Math.round(value)}px`);
  }
}
