// What opens over the page closes with Escape, one at a time, and with a click beside it.
import { isForInputMethod } from '../../input-method.js';
import { clearLineSelection } from '../actions/select-lines.js';
import { elements } from '../core/elements.js';
import { closeFileActionMenu } from '../core/menu.js';
import { isPageCovered } from '../core/page-cover.js';
import { state } from '../core/state.js';
import { closeLiveToolbar } from '../editing/live-toolbar.js';
import { closeWorktreeSwitcher } from '../repository/worktrees.js';
import { setAgentContextPopoverOpen } from '../sidebar/agent-context.js';
import { hideFrontmatterFilterPopover } from '../sidebar/frontmatter-filters.js';

interface Surface {
  readonly isOpen: () => boolean;
  readonly close: () => void;
  /** A click in one of these does not close it. */
  readonly inside?: readonly (Element | null)[];
}

/** Escape closes the first one that is open. */
const SURFACES: readonly Surface[] = [
  {
    isOpen: () => !elements.agentContextPopover.hidden,
    close: () => setAgentContextPopoverOpen(false),
    inside: [elements.agentContextWidget, elements.addSelectionAgentContext],
  },
  {
    isOpen: () => state.openMenu !== null,
    close: closeFileActionMenu,
    inside: [elements.fileActionMenu, elements.documentActionsMore],
  },
  {
    isOpen: () => !elements.worktreeSwitcherMenu.hidden,
    close: closeWorktreeSwitcher,
    inside: [elements.worktreeSwitcher],
  },
  {
    isOpen: () => !elements.frontmatterFilterPopover.hidden,
    close: hideFrontmatterFilterPopover,
    inside: [elements.treeControls],
  },
  {
    isOpen: () => state.liveEditTarget !== null,
    close: closeLiveToolbar,
    // The toolbars themselves keep their clicks.
    get inside() {
      return [elements.appDialog, state.liveEditTarget?.element ?? null];
    },
  },
  { isOpen: () => state.selectedLines.size > 0, close: clearLineSelection },
];

export function handleDocumentKeydown(event: KeyboardEvent): void {
  // Whoever composes text gives up only that.
  if (event.key !== 'Escape' || isForInputMethod(event) || isPageCovered()) return;
  const surface = SURFACES.find(({ isOpen }) => isOpen());
  if (!surface) return;
  event.preventDefault();
  surface.close();
}

export function handleDocumentChromeClick(event: MouseEvent): void {
  // The clicked button may have gone by now, but not from the event's path.
  const path = event.composedPath();
  for (const { isOpen, close, inside } of SURFACES) {
    if (inside && isOpen() && !inside.some((element) => element && path.includes(element))) {
      close();
    }
  }
}
