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
