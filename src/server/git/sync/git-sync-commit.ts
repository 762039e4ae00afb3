import path from 'node:path';
import { entryStatus } from '../../repository/entry-types.js';
import { literalPath } from '../git-command.js';
import { commitMessageForContext, UTF8_MESSAGES } from './git-commit-message.js';
import { type ChangedFile, changedFiles } from '../git-difference.js';
import { pathsWithOrigins } from '../git-selection.js';
import { normalizeGitPath } from '../git-status.js';
import { refusal, runStep } from '../git-step.js';
import { gitSyncTranslator } from './git-sync-messages.js';
import { type SyncPreparation, unselectedChanges } from './git-sync-preparation.js';
import { assertHeadUnmoved, type SyncRun } from './git-sync-run.js';
import { pathsFromFile, withTextFile } from '../git-text-file.js';

async function stageEverything(run: SyncRun, { innerRepositories }: SyncPreparation) {
  const selected = new Set(run.files);
  // Not even a submodule that the user did not change.
  const exclusions = innerRepositories
    .filter((folder) => !selected.has(folder))
    .map((folder) => `:(exclude,literal)${folder}`);
  await runStep(run, 'add', run.gitRunner, ['add', '-A', '--', ...exclusions]);
}

/** Git refuses paths that it finds neither on disk nor in its index: what is staged stays out. */
async function stageSelected(run: SyncRun, { worktree: { changes } }: SyncPreparation) {
  const selected = new Set(run.files);
  const paths = changes
    .filter((change) => selected.has(change.path) && !change.rawStatus.endsWith(' '))
    .flatMap(({ path: file, oldPath, rawStatus }) =>
      oldPath !== undefined && rawStatus.endsWith('R') ? [file, oldPath] : [file],
    );
  if (paths.length === 0) return;
  await withTextFile(paths.map(literalPath).join('\0'), (file) =>
    runStep(run, 'add', run.gitRunner, ['add', '-A', ...pathsFromFile(file)]),
  );
}

async function stagedFiles(run: SyncRun): Promise<ChangedFile[]> {
  const options = ['--name-status', '--no-renames', '--ignore-submodules=none', '-z'];
  const args = ['diff', '--cached', ...options];
  return changedFiles((await runStep(run, 'diff staged', run.gitRunner, args)).stdout);
}

/**
 * Git takes the files named to a commit from the disk, not from the index. A file that was only
 * taken out of the index would be committed again, with what may never be published.
 */
function committablePaths({ repo }: SyncRun, files: readonly ChangedFile[]): string[] {
  const isOnDisk = (file: string) => entryStatus(path.join(repo.root, file)) !== null;
  return files
    .filter((file) => file.change !== 'removed' || !isOnDisk(file.path))
    .map((file) => file.path);
}

/** Commits the selected files, and leaves out whatever else was staged. */
export async function commitSelection(run: SyncRun, preparation: SyncPreparation): Promise<void> {
  const { worktree } = preparation;
  const isEverything = unselectedChanges(run, worktree.changes).length === 0;
  await (isEverything ? stageEverything : stageSelected)(run, preparation);

  const selected = new Set(pathsWithOrigins(run.files, worktree.changes));
  const [staged] = await Promise.all([stagedFiles(run), assertHeadUnmoved(run, worktree.head)]);
  const ours = staged.filter((file) => selected.has(normalizeGitPath(file.path)));
  const paths = ours.length === staged.length ? null : committablePaths(run, ours);
  if (ours.length === 0 || paths?.length === 0) {
    throw refusal('diff staged', gitSyncTranslator(run)('error.noStagedChanges'));
  }

  const { subject, body } = commitMessageForContext(run);
  await withTextFile(`${subject}\n\n${body}\n`, async (messageFile) => {
    const commit = [...UTF8_MESSAGES, 'commit', '--quiet', '-F', messageFile];
    if (!paths) return runStep(run, 'commit', run.gitRunner, commit);
    return withTextFile(paths.map(literalPath).join('\0'), (file) =>
      runStep(run, 'commit', run.gitRunner, [...commit, ...pathsFromFile(file)]),
    );
  });
}
