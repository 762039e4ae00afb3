import type { RepositoryListPayload } from '../../../src/types/repository-payloads.js';
import { elements } from '../core/elements.js';
import { apiUrl, requestJson } from '../core/requests.js';
import { startValues, t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { setCurrentFile } from '../actions/open-document.js';
import {
  applyEditCapability,
  applyRepositoryStatus,
  renderBranchStatus,
} from '../core/edit-right.js';

/** Asks the server which repository it serves. */
export async function loadRepositories(): Promise<void> {
  const answer = await requestJson<RepositoryListPayload>(
    apiUrl('/api/repos'),
    {},
    t('error.repositoryList'),
  );
  if (!answer.ok) throw new Error(answer.error);
  state.repositories = answer.data.repositories;
  const repository =
    state.repositories.find(({ id }) => id === state.currentRepo) ?? state.repositories[0];
  if (!repository) throw new Error(t('error.noRepository'));

  state.currentRepo = repository.id;
  renderRepositoryHeader(repository);
  applyRepositoryStatus(repository);
  if (!startValues.searchParams.has('file') && repository.defaultFile) {
    setCurrentFile(repository.defaultFile);
  }
  renderBranchStatus();
  applyEditCapability();
}

export function renderRepositoryHeader({
  id,
  name,
}: {
  readonly id: string;
  readonly name: string;
}): void {
  elements.repositoryTitle.textContent = (name || id || state.currentRepo || 'Corvane').trim();
}
