import type { GitStatusPayload } from '../../../src/types/git.js';
import type {
  FileTreePayload,
  RepositoryListPayload,
  WorktreeListPayload,
} from '../../../src/types/repository-payloads.js';
import { normalizeFrontmatterFilters } from '../../frontmatter-filters.js';
import { hasGitChangesChanged } from '../../git-sync-ui.js';
import { shareRuns } from '../../share-runs.js';
import { hasTreeChanged } from '../../tree-refresh.js';
import { applyRepositoryStatus } from '../core/edit-right.js';
import { untilNothingIsPressed } from '../core/pressed.js';
import { apiUrl, requestJson } from '../core/requests.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { renderGitChangeToolbar } from '../git/change-toolbar.js';
import { showRecoveryNotes } from '../git/failure-panel.js';
import {
  applyEditCapability,
  renderBranchStatus,
  renderRepositoryHeader,
} from '../repository/status.js';
import { currentWorktree, renderWorktreeSwitcher } from '../repository/worktrees.js';
import { restoreAgentContextItemsForScopeChange } from '../sidebar/agent-context.js';
import {
  dropFrontmatterFacets,
  nextAvailableFrontmatterKey,
  renderActiveFrontmatterFilters,
  renderFrontmatterFilterAvailability,
} from '../sidebar/frontmatter-filters.js';
import { renderTree } from '../sidebar/tree.js';
import { pruneMissingSidebarFavorites } from './favorites.js';
import { enforceCurrentRepoEditCapability } from './set-mode.js';

const GIT_STATUS_REFRESH_DELAY_MS = 800;

/** When the tree was asked for that the page shows: a later question may have its answer before. */
let shownTreeAskedAt = 0;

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
  renderBranchStatus();
  applyEditCapability();
}

/** Git can take longer to answer than the page to ask again. */
export const loadWorktrees = shareRuns(async (): Promise<void> => {
  const answer = await requestJson<WorktreeListPayload>(apiUrl('/api/worktrees'), {
    cache: 'no-store',
  });
  if (answer.ok) {
    const { worktrees, currentWorktreeId, canSwitch } = answer.data;
    state.worktrees = worktrees;
    state.currentWorktreeId = currentWorktreeId || state.currentWorktreeId;
    state.canSwitchWorktrees = canSwitch;
    const current = currentWorktree();
    if (current) applyRepositoryStatus({ ...current, canEdit: true });
  } else {
    state.worktrees = [];
  }
  renderWorktreeSwitcher();
  restoreAgentContextItemsForScopeChange();
});

export function refreshWorktreesOnWindowFocus(): void {
  loadWorktrees().catch(() => undefined);
}

/** Takes over the tree, and draws it again only when it changed or the caller knows that it did. */
export async function loadTree({
  force = false,
}: { readonly force?: boolean } = {}): Promise<void> {
  const askedAt = performance.now();
  const answer = await requestJson<FileTreePayload>(apiUrl('/api/tree'));
  // To read a long answer takes a while, and to show it too: keys come in between.
  await new Promise((resolve) => setTimeout(resolve));
  if (!force) await untilNothingIsPressed();
  if (!answer.ok) throw new Error(`Unable to load repository tree: ${answer.error}`);
  const { tree } = answer.data;
  if (!Array.isArray(tree)) throw new Error('Repository tree response is invalid');
  if (askedAt < shownTreeAskedAt) return;
  shownTreeAskedAt = askedAt;
  const hasFewerFavorites = await pruneMissingSidebarFavorites(tree, answer.data.branch);
  const keys = answer.data.frontmatterAllowedKeys;
  const isSame = keys.join('\n') === state.frontmatterAllowedKeys.join('\n');
  if (!force && isSame && !hasTreeChanged(state.tree, tree)) {
    if (hasFewerFavorites && state.sidebarTab === 'favorites') renderTree();
    return;
  }
  state.tree = tree;
  state.frontmatterAllowedKeys = keys;
  state.frontmatterFilters = normalizeFrontmatterFilters(state.frontmatterFilters, keys);
  state.frontmatterActiveKey = nextAvailableFrontmatterKey();
  renderFrontmatterFilterAvailability();
  renderActiveFrontmatterFilters();
  renderTree();
  dropFrontmatterFacets();
}

async function fetchGitStatus(): Promise<GitStatusPayload | null> {
  try {
    const answer = await requestJson<GitStatusPayload>(apiUrl('/api/git-status'), {
      cache: 'no-store',
    });
    return answer.ok ? answer.data : null;
  } catch {
    return null;
  }
}

export const loadGitStatus = shareRuns(async (): Promise<void> => {
  const status = state.canEdit ? await fetchGitStatus() : null;
  await untilNothingIsPressed();
  const previousChanges = state.gitChanges;
  // Without an answer the changes still wait: nobody shall think that they were published.
  if (status) {
    applyRepositoryStatus(status);
    enforceCurrentRepoEditCapability();
    void showRecoveryNotes(status.recovery);
    state.gitChanges = status.changes;
  }
  renderGitChangeToolbar();
  if (hasGitChangesChanged(previousChanges, state.gitChanges)) renderTree();
});

/** For a document that was saved; several saves in a row are asked about once. */
export function scheduleGitStatusRefresh(): void {
  if (state.gitStatusTimer !== null) clearTimeout(state.gitStatusTimer);
  state.gitStatusTimer = window.setTimeout(() => {
    state.gitStatusTimer = null;
    void loadGitStatus();
  }, GIT_STATUS_REFRESH_DELAY_MS);
}
