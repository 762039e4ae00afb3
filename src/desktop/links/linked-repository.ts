// The local folder of a repository that a link names, mostly by its place on the code host.
import { externalCommandState } from '../../server/external-command.js';
import { canonicalPath, listGitWorktrees } from '../../server/repository/git-worktrees.js';
import { findRepoRoot } from '../../server/repository/paths.js';
import { findGithubRepositoryRoot } from '../../server/repository/repositories.js';
import { state } from '../state.js';
import { desktopLanguage, desktopText } from '../texts/current-text.js';
import { repositorySelectionErrorMessage } from '../texts/repository-errors.js';
import type { ApplicationMessageKey } from '../texts/translators.js';
import { ask, askForFolder } from '../window/dialogs.js';
import {
  type DeepLinkFailureReason,
  fillEmptyWindow,
  type RequestFailure,
} from './request-ends.js';

interface LinkedRepository {
  readonly repository: string;
  /** The id of the one worktree that is meant. */
  readonly worktree?: string;
}

export type LinkedRepositoryChoice =
  | { readonly status: 'selected'; readonly repoRoot: string }
  | RequestFailure;

/** Where the app knows repositories, the likeliest first. */
export function desktopRepositoryCandidates(): readonly string[] {
  const { activeServer, desktopRepositoryState } = state;
  const { repoRoot = '', openRepoRoots } = desktopRepositoryState;
  const active = activeServer ? [activeServer.repoRoot, activeServer.repositoryRoot] : [];
  return [...new Set([...active, repoRoot, ...openRepoRoots])].filter(Boolean);
}

/** The first root that a known repository gives; empty when none does. */
async function findKnownRoot(look: (candidate: string) => Promise<string>): Promise<string> {
  for (const candidate of desktopRepositoryCandidates()) {
    const root = await look(candidate).catch((error: unknown) => {
      // Nobody has to look for a repository because Git is missing.
      if (externalCommandState(error) === 'unavailable') throw error;
      // One that cannot be read must not hide those after it.
      return '';
    });
    if (root) return root;
  }
  return '';
}

/** Finds it where the app knows it, or has the user show it. */
export async function locateLinkedRepository(
  request: LinkedRepository,
): Promise<LinkedRepositoryChoice> {
  const { repository, worktree = '' } = request;
  const repoRoot = await findKnownRoot((candidate) =>
    findGithubRepositoryRoot(repository, [candidate], { worktree }),
  );
  return repoRoot ? { status: 'selected', repoRoot } : requestDeepLinkRepository(request);
}

/**
 * Git runs programs that a repository's own settings name, so it does nothing in an unknown folder
 * before the user has agreed: not even look for the repository around it.
 */
export async function admitLinkedFolder(folder: string): Promise<LinkedRepositoryChoice> {
  const root = await canonicalPath(folder);
  const knownRoot = await findKnownRoot(async (candidate) => {
    const worktrees = await listGitWorktrees(candidate);
    return worktrees.some((entry) => entry.available && entry.root === root) ? root : '';
  });
  if (knownRoot) return { status: 'selected', repoRoot: knownRoot };
  await fillEmptyWindow();
  const choice = await ask({
    type: 'warning',
    message: desktopText('link.unknownFolder'),
    detail: desktopText('link.unknownFolderDetail', { folder: root }),
    buttons: [desktopText('link.openFolder'), desktopText('dialog.cancel')],
    defaultId: 1,
    cancelId: 1,
  });
  return choice === 0
    ? { status: 'selected', repoRoot: root }
    : { status: 'cancelled', detail: 'unknown folder not opened' };
}

/** Offers the first button, and the second for those who want to stop. */
async function offer(
  key: ApplicationMessageKey,
  message: string,
  detail: string,
): Promise<boolean> {
  const choice = await ask({
    type: 'warning',
    message,
    detail,
    buttons: [desktopText(key), desktopText('dialog.cancel')],
    defaultId: 0,
    cancelId: 1,
  });
  return choice === 0;
}

interface Mismatch {
  readonly failureReason: DeepLinkFailureReason;
  readonly message: string;
  readonly detail: string;
}

/** The root to open for a folder that the user chose, or what is wrong with it. */
async function checkChoice(
  folder: string,
  { repository, worktree }: LinkedRepository,
): Promise<string | Mismatch> {
  try {
    const root = await findRepoRoot(folder);
    if (!(await findGithubRepositoryRoot(repository, [root]))) {
      return {
        failureReason: 'repository_identity_mismatch',
        message: desktopText('share.repositoryMismatch'),
        detail: desktopText('share.repositorySelectionMismatch', { repository }),
      };
    }
    if (!worktree) return root;
    return (
      (await findGithubRepositoryRoot(repository, [root], { worktree })) || {
        failureReason: 'worktree_not_found',
        message: desktopText('share.worktreeMissingFromRepository'),
        detail: desktopText('share.worktreeUnknown', { repository, worktree }),
      }
    );
  } catch (error) {
    return {
      failureReason: 'repository_selection_invalid',
      message: desktopText('share.invalidRepository'),
      detail: repositorySelectionErrorMessage(folder, error, { language: desktopLanguage() }),
    };
  }
}

export async function requestDeepLinkRepository(
  request: LinkedRepository,
): Promise<LinkedRepositoryChoice> {
  const { repository, worktree } = request;
  await fillEmptyWindow();
  const wantsToChoose = worktree
    ? await offer(
        'dialog.chooseLocalRepository',
        desktopText('share.worktreeNotFound'),
        desktopText('share.worktreeUnknown', { repository, worktree }),
      )
    : await offer(
        'dialog.chooseLocalRepository',
        desktopText('share.repositoryNotAdded'),
        desktopText('share.repositoryUnknown', { repository }),
      );
  if (!wantsToChoose) return { status: 'cancelled', detail: 'repository selection cancelled' };

  while (!state.isRepositoryTransitioning) {
    const folder = await askForFolder(desktopText('share.chooseRepositoryTitle'));
    if (!folder) return { status: 'cancelled', detail: 'repository picker cancelled' };
    const choice = await checkChoice(folder, request);
    if (typeof choice === 'string') return { status: 'selected', repoRoot: choice };
    const { message, detail, failureReason } = choice;
    if (!(await offer('dialog.retrySelection', message, detail))) {
      return { status: 'error', failureReason, detail };
    }
  }
  return {
    status: 'error',
    failureReason: 'repository_open_failed',
    detail: 'repository transition already in progress',
  };
}
