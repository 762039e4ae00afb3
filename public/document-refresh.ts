import type { DocumentStatus } from '../src/types/documents.js';

interface ShownDocument extends Pick<
  DocumentStatus,
  'path' | 'kind' | 'sourceHash' | 'dependencyHash'
> {
  readonly source?: string;
  readonly html?: string;
}

/** Whether a fetched document looks different from the one on the page. */
export function shouldReplaceDocumentHtml(
  current: ShownDocument | null | undefined,
  next: ShownDocument | null | undefined,
): boolean {
  if (!current || !next) return true;
  const members = ['path', 'kind', 'sourceHash', 'dependencyHash', 'source', 'html'] as const;
  return members.some((member) => current[member] !== next[member]);
}
