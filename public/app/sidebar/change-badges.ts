import type { RepositoryChange, RepositoryChangeStatus } from '../../../src/types/git.js';
import { createElement } from '../../create-element.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { setUiTooltip } from '../core/tooltips.js';

const BADGES: Readonly<Record<RepositoryChangeStatus, string>> = {
  added: '+',
  untracked: '?',
  deleted: 'D',
  renamed: 'R',
  copied: 'C',
  modified: 'M',
};

/** The changes by path, for those who draw many files at once. */
export function gitChangesByPath(): ReadonlyMap<string, RepositoryChange> {
  return new Map(state.gitChanges.toReversed().map((change) => [change.path, change]));
}

export function gitChangeBadge({ status }: RepositoryChange): HTMLElement {
  const badge = createElement('span', `git-change-badge is-${status}`, {}, [BADGES[status]]);
  setUiTooltip(badge, t(`git.${status}`));
  return badge;
}
