import path from 'node:path';
import type { ReferenceSummary } from '../../types/file-operations.js';
import { readDocumentText } from '../documents/document-text.js';
import { sha256 } from '../hashes.js';
import { readAll } from '../read-all.js';
import { listRepositoryFiles } from '../repository/file-listing.js';
import { fileTypeForPath } from '../repository/file-types.js';
import { ifAvailable } from '../repository/paths.js';
import {
  type ReferenceReplacement,
  rewriteMarkdownRepositoryReferences,
} from './markdown-references.js';

export interface ReferencePlanFile {
  readonly path: string;
  readonly source: string;
  readonly sourceHash: string;
  readonly rewrittenSource: string;
  readonly replacements: readonly ReferenceReplacement[];
}

/** The documents that refer to a file, in the order of the repository's listing. */
export interface ReferencePlan {
  readonly files: readonly ReferencePlanFile[];
}

export async function createReferencePlan({
  repoRoot,
  targetPath,
  replacementPath = '',
}: {
  readonly repoRoot: string;
  readonly targetPath: string;
  /** Where the references shall lead; without it they are only counted. */
  readonly replacementPath?: string;
}): Promise<ReferencePlan> {
  const kind = fileTypeForPath(targetPath)?.kind;
  if (kind !== 'markdown' && kind !== 'image') return { files: [] };
  const documents = (await listRepositoryFiles(repoRoot)).filter(
    (file) => file.kind === 'markdown',
  );
  const files = await readAll(documents, async (document) => {
    const source = await readSource(path.join(repoRoot, document.path));
    if (source === null) return null;
    const { rewrittenSource, replacements } = rewriteMarkdownRepositoryReferences({
      source,
      sourcePath: document.path,
      targetPath,
      replacementPath,
    });
    if (replacements.length === 0) return null;
    const sourceHash = sha256(source);
    return { path: document.path, source, sourceHash, rewrittenSource, replacements };
  });
  return { files: files.filter((file) => file !== null) };
}

/** Nothing for a document that is gone or closed, or that writing back would damage. */
async function readSource(file: string): Promise<string | null> {
  const document = await ifAvailable(readDocumentText(file), null);
  return document?.isExact ? document.text : null;
}

export function referenceSummary({ files }: ReferencePlan): ReferenceSummary {
  return {
    referenceCount: files.reduce((count, { replacements }) => count + replacements.length, 0),
    referenceFileCount: files.length,
    referenceFiles: files.map((file) => file.path),
  };
}
