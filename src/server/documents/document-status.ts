import type { Stats } from 'node:fs';
import { datasetReferencesFromMarkdown } from '../../content/mdx-lite/dataset-references.js';
import type { DocumentStatus, TakenBack } from '../../types/documents.js';
import type { RepositoryInfo } from '../../types/repository.js';
import { datasetDependencyFingerprint } from '../datasets/datasets.js';
import { sha256 } from '../hashes.js';
import { type OpenablePath, resolveOpenablePath } from '../repository/paths.js';
import { readSettledDocumentText } from './document-text.js';
import { findTakenBack } from './saved-words.js';

export interface DocumentStatusOptions {
  /** The caller may edit. */
  readonly canEdit?: boolean;
}

/** A file as it was found on disk, and what it tells about its freshness. */
export interface OpenedDocument {
  readonly document: OpenablePath;
  /** The text of a Markdown document; empty for any other file. */
  readonly source: string;
  readonly status: DocumentStatus;
  readonly takenBack: TakenBack | null;
}

/** The hash of a document that can be edited. */
export function hashSource(source: string): string {
  return sha256(source);
}

/** Stands for the content of a file whose text is not read. */
function fileFingerprint({ size, mtimeMs }: Pick<Stats, 'size' | 'mtimeMs'>): string {
  return sha256(`${size}:${mtimeMs}`);
}

export async function openDocument(
  repo: RepositoryInfo,
  file: string,
  { canEdit = true }: DocumentStatusOptions = {},
): Promise<OpenedDocument> {
  const document = await resolveOpenablePath(repo.root, file);
  const { absolutePath, relativePath, kind, fileStat } = document;
  const { text: source, isExact } =
    kind === 'markdown'
      ? await readSettledDocumentText(absolutePath)
      : { text: '', isExact: false };
  const editable = document.editable && isExact;
  const takenBack = editable ? await findTakenBack(repo.root, absolutePath, source) : null;
  if (takenBack === 'outdated') return openDocument(repo, file, { canEdit });
  const status: DocumentStatus = {
    repo: repo.id,
    branch: repo.branch,
    canEdit: canEdit && editable,
    editable,
    kind,
    path: relativePath,
    mtimeMs: fileStat.mtimeMs,
    sourceHash: editable ? hashSource(source) : fileFingerprint(fileStat),
    dependencyHash: await datasetDependencyFingerprint({
      repoRoot: repo.root,
      documentPath: relativePath,
      datasetPaths: datasetReferencesFromMarkdown(source),
    }),
  };
  return { document, source, status, takenBack };
}

/** Cheap enough to be asked every two seconds: nothing is rendered. */
export async function documentStatusPayload(
  repo: RepositoryInfo,
  file: string,
  options?: DocumentStatusOptions,
): Promise<DocumentStatus> {
  return (await openDocument(repo, file, options)).status;
}
