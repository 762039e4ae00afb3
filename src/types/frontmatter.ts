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

export type FrontmatterValue = string | boolean | readonly string[];

/** The values of one document that the repository's rules ask for, by key. */
export type FrontmatterMetadata = Readonly<Record<string, FrontmatterValue>>;

/** Keeps the documents that have the value under the key. */
export interface FrontmatterFilter {
  readonly key: string;
  readonly value: string;
}

export interface FrontmatterFacetValue {
  readonly value: string;
  readonly count: number;
}

/** What the documents of a repository can be filtered by. */
export interface FrontmatterFacets {
  readonly allowedKeys: readonly string[];
  /** By the path of the document. */
  readonly files: Readonly<Record<string, FrontmatterMetadata>>;
  /** By key, the most frequent values first. */
  readonly facets: Readonly<Record<string, readonly FrontmatterFacetValue[]>>;
}
