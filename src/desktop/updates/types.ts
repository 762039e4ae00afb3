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
