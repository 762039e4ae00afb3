import {
  type DevelopmentHandoffReceipt,
  developmentHandoffReceiptForManifest,
  normalizeDevelopmentHandoffReceipt,
  sameDevelopmentHandoffReceipt,
} from '../development-handoff.js';
import { type LaunchUpdate, PREPARATION_FAILURE } from '../pending-update.js';
import type { UpdateManifest } from '../types.js';
import type { UpdateWay } from '../update-way.js';

export interface HandoffOptions {
  readonly getDevelopmentHandoff: () => unknown;
  readonly saveDevelopmentHandoff: (receipt: DevelopmentHandoffReceipt) => Promise<unknown>;
  readonly prepareDevelopmentHandoffUpdate: (release: {
    readonly manifest: UpdateManifest;
    readonly handoff: DevelopmentHandoffReceipt;
  }) => Promise<LaunchUpdate>;
}

/** A development build gives way to an internal one, which its receipt names in place of a version. */
export function handoffWay(options: HandoffOptions): UpdateWay {
  return {
    beforeCheck: () => Promise.resolve(),
    identify(manifest) {
      const handoff = developmentHandoffReceiptForManifest(manifest);
      return handoff && { handoff };
    },
    hasPackage: () => true,
    remember: () => Promise.resolve(),
    remembered() {
      const handoff = normalizeDevelopmentHandoffReceipt(options.getDevelopmentHandoff());
      return handoff ? { version: handoff.version, handoff } : { version: '' };
    },
    async keepChoice({ handoff }, isRepeated) {
      const isKept = sameDevelopmentHandoffReceipt(options.getDevelopmentHandoff(), handoff);
      if (handoff && (isRepeated || !isKept)) await options.saveDevelopmentHandoff(handoff);
    },
    async fetch({ manifest = {}, handoff }) {
      if (!handoff) throw new Error('The update has no receipt.');
      return options.prepareDevelopmentHandoffUpdate({ manifest, handoff });
    },
    failure: PREPARATION_FAILURE,
  };
}
