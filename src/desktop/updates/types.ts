/** The newest release of a channel, as the feed tells it: whoever reads a member checks it first. */
export interface UpdateManifest {
  readonly releaseTrack?: unknown;
  readonly channel?: unknown;
  readonly platform?: unknown;
  readonly version?: unknown;
  readonly buildId?: unknown;
  readonly commit?: unknown;
  readonly files?: unknown;
}

/** How it stands with the update, as the user is told. */
export interface UpdateStatus {
  readonly state:
    | 'idle'
    | 'checking'
    | 'available'
    | 'downloading'
    | 'downloaded'
    | 'current'
    | 'error';
  readonly version?: string;
  /** Only with an error: whether the user had asked for the step that failed. */
  readonly manual?: boolean;
  readonly message: string;
  readonly detail?: string;
}
