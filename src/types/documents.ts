import type { OpenableFileKind } from './files.js';
import type { FrontmatterDocumentProfile } from './frontmatter.js';
import type { SourceLine } from './source-lines.js';

/** What a document is rendered for. */
export interface MarkdownRenderOptions {
  /** Repository-relative path of the document; without it relative links stay as written. */
  readonly currentFile?: string | undefined;
  /** Id of the repository, for the addresses that links become. */
  readonly currentRepo?: string | undefined;
  readonly locale?: string | null | undefined;
  /** Changes the address under which the page loads a file of the repository. */
  readonly assetAddress?: (address: string) => string;
  /** Blocks only say their lines, for a page that makes the buttons of those it shows. */
  readonly withoutLineButtons?: boolean;
}

/** Tells whether a document is still the one that the page shows; sent by polls and by the watch stream. */
export interface DocumentStatus<Kind extends OpenableFileKind = OpenableFileKind> {
  readonly repo: string;
  /** Empty while HEAD is detached. */
  readonly branch: string;
  /** The file can be edited, and this caller may do it. */
  readonly canEdit: boolean;
  readonly editable: boolean;
  readonly kind: Kind;
  readonly path: string;
  readonly mtimeMs: number;
  /** Changes with the content; only ever compared. */
  readonly sourceHash: string;
  /** Changes with the datasets that the document uses; empty without any. */
  readonly dependencyHash: string;
}

/** Where a document went whose file is missing under its name. */
export interface MovedDocumentPayload {
  /** Null when it was deleted, or Git does not know. */
  readonly document: DocumentStatus | null;
}

interface OpenedFile<Kind extends OpenableFileKind> extends DocumentStatus<Kind> {
  readonly detached: boolean;
  readonly worktreeId: string;
  /** Lower-case, with its dot; empty when there is none. */
  readonly extension: string;
  readonly title: string;
  readonly size: number;
  readonly githubUrl: string | null;
  readonly sourceLines: readonly SourceLine[];
  readonly frontmatterProfile: FrontmatterDocumentProfile;
}

/** Words that were saved here are missing in the file, which holds an earlier text again. */
export interface TakenBack {
  /** The text that has them. */
  readonly source: string;
  readonly sourceHash: string;
  /** The text that the words were written into; others may have written on since. */
  readonly earlier: string;
}

/** The same as a document that can be shown. */
interface TakenBackDocument extends TakenBack {
  readonly html: string;
  readonly sourceLines: readonly SourceLine[];
}

/** What only a caller gets who may edit the document. */
export interface DocumentSource {
  readonly source: string;
  readonly repoRoot: string;
  readonly absolutePath: string;
  readonly changeBaselineAvailable: boolean;
  /** The text at HEAD, empty for a file that HEAD does not hold. */
  readonly changeBaselineSource?: string;
  readonly takenBack?: TakenBackDocument;
}

export interface MarkdownDocumentPayload extends OpenedFile<'markdown'>, Partial<DocumentSource> {
  readonly html: string;
}

type TextFileKind = 'csv' | 'json' | 'ndjson' | 'yaml' | 'text' | 'code';

export interface TextPreview {
  /** Empty when the file is too large to be shown. */
  readonly text: string;
  readonly textTruncated: boolean;
  readonly textLimitBytes: number;
  /** Why a JSON file is shown as it is written. */
  readonly parseError?: string;
}

export interface TextFilePayload extends OpenedFile<TextFileKind>, TextPreview {}

/** A file that the page shows from its bytes, or only names. */
export type OtherFilePayload = OpenedFile<Exclude<OpenableFileKind, 'markdown' | TextFileKind>>;

/** An opened file; `kind` tells the three forms apart. */
export type DocumentPayload = MarkdownDocumentPayload | TextFilePayload | OtherFilePayload;

export interface DocumentWriteRequest {
  /** The whole new text. */
  readonly source: string;
  /**
   * The `sourceHash` of the text that the writer had read. A file that holds another text by now is
   * left alone, and the refusal ("document_changed") brings that text, and `takenBack` where that is so.
   * Without it the last save wins.
   */
  readonly baseHash?: string;
  /** Where the file has gone, its writer wants it back, with its folder. */
  readonly bringsBack?: boolean;
}

export interface DocumentWritePayload {
  readonly path: string;
  readonly mtimeMs: number;
  readonly sourceHash: string;
}

export interface ImageAssetPayload {
  readonly path: string;
  /** Relative to the document. */
  readonly src: string;
  /** The element to insert into the document. */
  readonly tag: string;
  readonly mimeType: string;
  readonly bytes: number;
}

export interface LinkTargetPayload {
  readonly repo: string;
  readonly path: string;
  readonly title: string;
  readonly href: string;
  /** The whole link in Markdown. */
  readonly markdown: string;
}

export interface LinkTitlePayload {
  readonly url: string;
  /** Empty when the page has none or cannot be reached. */
  readonly title: string;
}
