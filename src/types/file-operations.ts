export interface DirectoryCreationResult {
  readonly path: string;
  /** The empty file that makes Git record the folder. */
  readonly markerPath: string;
  readonly name: string;
}
