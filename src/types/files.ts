export type NamedFileKind =
  | 'markdown'
  | 'image'
  | 'pdf'
  | 'csv'
  | 'json'
  | 'ndjson'
  | 'yaml'
  | 'text'
  | 'html'
  | 'code';

export type OpenableFileKind = NamedFileKind | 'unsupported' | 'symlink' | 'submodule';

/** What the workbench may do with a file. */
export interface FileTypeInfo<Kind extends string = OpenableFileKind> {
  readonly kind: Kind;
  /** Lower-case, with its dot; empty when there is none. */
  readonly extension: string;
  readonly editable: boolean;
  /** Its content may be shown as text. */
  readonly text: boolean;
  /** The page shows it from its bytes. */
  readonly raw: boolean;
}
