import type {
  LiveComponentInteraction,
  LiveComponentSelection,
  LiveInteractionOptions,
} from './live-context.js';

/** Selecting the components of Live mode, and their toolbar. */
export function createLiveMdxComponentInteraction(
  _options: LiveInteractionOptions<LiveComponentSelection>,
): LiveComponentInteraction {
  return {
    mount: () => undefined,
    handleUpdate: () => undefined,
    handlePointerDown: () => undefined,
    handleDocumentPointerDown: () => false,
    handleKeyDown: () => false,
    refreshPositions: () => undefined,
    hasSelection: () => false,
    clearSelection: () => undefined,
    destroy: () => undefined,
  };
}
