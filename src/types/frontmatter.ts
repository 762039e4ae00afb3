export type FrontmatterFieldType = 'boolean' | 'enum' | 'date' | 'text';

/** A front matter field that a document may have. */
export interface FrontmatterFieldDescriptor {
  readonly key: string;
  readonly type: FrontmatterFieldType;
  readonly values: readonly string[];
  /** What the document's path says about it, or an empty text. */
  readonly inferredValue: string;
  readonly required: boolean;
  readonly suggested: boolean;
}

/** The fields that the repository's rules suggest for one document. */
export interface FrontmatterDocumentProfile {
  /** The repository has rules. */
  readonly enabled: boolean;
  readonly fields: readonly FrontmatterFieldDescriptor[];
}
