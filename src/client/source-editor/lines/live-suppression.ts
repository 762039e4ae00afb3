import { StateField } from '@codemirror/state';
import { livePreviewEnterEffect, livePreviewExitEffect } from '../live-context.js';

/** Whether the cursor line hides its Markdown as all other lines do, after a step of the editor. */
export function nextLiveEditingSuppression(
  isSuppressed: boolean,
  {
    docChanged = false,
    enterEditing = false,
    exitEditing = false,
  }: {
    readonly docChanged?: boolean;
    readonly enterEditing?: boolean;
    readonly exitEditing?: boolean;
  },
): boolean {
  return exitEditing || (isSuppressed && !enterEditing && !docChanged);
}

/** While it is on, Live mode treats no line as the one that is being edited. */
export const liveEditingSuppression = StateField.define<boolean>({
  create: () => false,
  update: (isSuppressed, { docChanged, effects }) =>
    nextLiveEditingSuppression(isSuppressed, {
      docChanged,
      enterEditing: effects.some((effect) => effect.is(livePreviewEnterEffect)),
      exitEditing: effects.some((effect) => effect.is(livePreviewExitEffect)),
    }),
});
