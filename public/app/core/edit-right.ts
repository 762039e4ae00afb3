import type { DocumentPayload, DocumentStatus } from '../../../src/types/documents.js';
import type { PublicRepository } from '../../../src/types/repository-payloads.js';
import { state } from './state.js';

/** What any answer may tell about the branch and the right to edit. */
interface RepositoryStatus {
  readonly branch?: string;
  readonly detached?: boolean;
  readonly canEdit?: boolean;
}

export function repositoryById(id: string): PublicRepository | null {
  return state.repositories.find((repository) => repository.id === id) ?? null;
}

export function canEditCurrentRepo(): boolean {
  return state.canEdit && state.currentRepoCanEdit;
}

export function isMarkdownDocument(documentData = state.currentDocument): boolean {
  return !documentData || documentData.kind === 'markdown';
}

export function canEditDocumentData(documentData: DocumentPayload | null): boolean {
  return documentData !== null && documentData.editable && isMarkdownDocument(documentData);
}

export function canEditCurrentDocument(): boolean {
  return canEditDocumentData(state.currentDocument) && canEditCurrentRepo();
}

export function applyRepositoryStatus({ branch, detached, canEdit }: RepositoryStatus): void {
  state.currentRepoBranch = branch ?? state.currentRepoBranch;
  state.currentRepoDetached = detached === true || state.currentRepoBranch === '';
  state.currentRepoCanEdit = canEdit ?? state.canEdit;
}

/** Like any status, except that a file which nobody can edit says nothing about the repository. */
export function applyDocumentStatus({ editable, canEdit, ...status }: DocumentStatus): void {
  applyRepositoryStatus({ ...status, canEdit: editable ? canEdit : state.currentRepoCanEdit });
}
