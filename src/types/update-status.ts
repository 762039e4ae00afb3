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
  readonly message?: string;
  readonly detail?: string;
  /** Said again to a page that was just loaded: it is no news for its reader. */
  readonly repeated?: true;
}
