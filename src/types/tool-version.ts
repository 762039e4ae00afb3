import type { BuildInfo } from './build-info.js';

/** Whether the program's own files changed since it started. */
export interface ToolVersionStatus {
  readonly fingerprint: string;
  readonly startupFingerprint: string;
  readonly stale: boolean;
}

export interface ToolVersionMonitor {
  readonly startupFingerprint: string;
  checkForUpdate(options?: { readonly force?: boolean }): Promise<ToolVersionStatus>;
}

export interface ToolStatusPayload {
  /** Empty when nobody watches the program's files. */
  readonly toolFingerprint: string;
  readonly startupFingerprint: string;
  readonly stale: boolean;
}

/** How a server introduces itself to launchers and to the page that waits for a restart. */
export interface HealthPayload extends Pick<ToolStatusPayload, 'toolFingerprint' | 'stale'> {
  readonly app: string;
  readonly repoRoot: string;
  readonly initialFile: string;
  readonly buildInfo: BuildInfo;
}
