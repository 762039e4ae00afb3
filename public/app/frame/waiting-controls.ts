import { elements } from '../core/elements.js';

/**
 * Hides the controls of features that the page does not have yet, so that none pretends to work. A
 * feature takes its controls off this list when it comes.
 */
export function hideWaitingControls(): void {
  const waiting = [elements.addSelectionAgentContext, elements.agentContextWidget];
  for (const control of waiting) control.hidden = true;
}
