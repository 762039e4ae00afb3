import type {
  LiveInteractionOptions,
  LiveTableInteraction,
  LiveTableSelection,
} from './live-context.js';

/** Editing the tables of Live mode in place. */
export function createLiveTableInteraction(
  _options: LiveInteractionOptions<LiveTableSelection>,
): LiveTableInteraction {
  return {
    mount: () => undefined,
    handleUpdate: () => undefined,
    handlePointerDown: () => undefined,
    handlePointerMove: () => undefined,
    handlePointerUp: () => undefined,
    handlePointerCancel: () => undefined,
    handleDocumentPointerUp: () => undefined,
    handleDocumentPointerCancel: () => undefined,
    handleKeyDown: () => false,
    refreshPositions: () => undefined,
    hasSelection: () => false,
    clearSelection: () => undefined,
    commitEditor: () => false,
    cancelEditor: () => false,
    destroy: () => undefined,
  };
}
