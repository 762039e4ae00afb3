export type Distribution = 'source' | 'official';
export type ReleaseTrack = 'source' | 'public' | 'internal';

export interface BuildInfo {
  readonly version: string;
  readonly commit: string;
  /** ISO 8601. */
  readonly builtAt: string;
  readonly buildId: string;
  readonly dev: boolean;
  readonly distribution: Distribution;
  readonly releaseTrack: ReleaseTrack;
  readonly usageAnalyticsDefault: boolean;
}
