import path from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { RepositoryChange } from '../../../types/git.js';
import { entryStatus, isSameEntry } from '../../repository/entry-types.js';
import { worktreeGitFolder } from '../../repository/head-files.js';
import { addAll, allBut, isReadable } from '../git-add-all.js';
import { KEEP_LOGS } from '../git-branch.js';
import { type GitRunner, literalPath } from '../git-command.js';
import { copyIndex } from '../git-index.js';
import { pathsWithOrigins } from '../git-selection.js';
import { normalizeGitPath } from '../git-status.js';
import { refusal, runStep } from '../git-step.js';
import { pathsFromFile, withTextFile } from '../git-text-file.js';
import { withTemporaryFolder } from '../temporary-folder.js';
import { commitMessageForContext, UTF8_MESSAGES } from './git-commit-message.js';
import { assertNoGitOperationInProgress } from './git-preflight.js';
import type { WorktreeCapture } from './git-sync-guard.js';
import { gitSyncTranslator } from './git-sync-messages.js';
import { type SyncPreparation, unselectedChanges } from './git-sync-preparation.js';
import { assertHeadUnmoved, type SyncRun } from './git-sync-run.js';
import { SYNC_LOG_ACTION } from './waiting-commits.js';

async function stageEverything(run: SyncRun, { leftOut, worktree }: SyncPreparation) {
  // A submodule that the user moved is taken along, but not what was taken out of the index alone.
  const waiting = worktree.changes.filter(({ rawStatus }) => !rawStatus.endsWith(' '));
  const selected = new Set(waiting.map((change) => change.path));
  const paths = allBut(leftOut.filter((file) => !selected.has(file)));
  await withTextFile(paths.join('\0'), (file) =>
    runStep(run, 'add', run.gitRunner, [...addAll(run.repo.root), ...pathsFromFile(file)]),
  );
}

/** Git refuses paths that it finds neither on disk nor in its index: what is staged stays out. */
async function stageSelected(run: SyncRun, { worktree: { changes } }: SyncPreparation) {
  const selected = new Set(run.files);
  const waiting = changes.filter(
    (change) => selected.has(change.path) && !change.rawStatus.endsWith(' '),
  );
  // The path of a deleted file also names everything in a folder that has taken its place.
  const isReplaced = ({ path: file, status }: RepositoryChange) =>
    status === 'deleted' && entryStatus(path.join(run.repo.root, file))?.isDirectory() === true;
  const replaced = waiting.filter(isReplaced).map((change) => change.path);
  if (replaced.length > 0) {
    const remove = ['update-index', '--force-remove', '--', ...replaced];
    await runStep(run, 'add', run.gitRunner, remove);
  }
  const paths = waiting
    .filter((change) => !isReplaced(change))
    .flatMap(({ path: file, oldPath, rawStatus }) =>
      oldPath !== undefined && rawStatus.endsWith('R') ? [file, oldPath] : [file],
    );
  if (paths.length === 0) return;
  await withTextFile(paths.map(literalPath).join('\0'), (file) =>
    runStep(run, 'add', run.gitRunner, [...addAll(run.repo.root), ...pathsFromFile(file)]),
  );
}

/** A file in which an index differs from a commit, with both versions as "update-index" reads them. */
interface StagedFile {
  readonly path: string;
  readonly before: string;
  readonly after: string;
  readonly isDeleted: boolean;
  readonly isInConflict: boolean;
}

async function stagedFiles(
  run: SyncRun,
  git: GitRunner,
  since: readonly string[] = [],
): Promise<readonly StagedFile[]> {
  const options = ['--raw', '--no-renames', '--no-abbrev', '--ignore-submodules=none', '-z'];
  const args = ['diff', '--cached', ...options, ...since, '--'];
  const fields = (await runStep(run, 'diff staged', git, args)).stdout.split('\0');
  return fields.flatMap((field, index) => {
    const file = fields[index + 1];
    if (!field.startsWith(':') || index % 2 === 1 || file === undefined) return [];
    const [mode = '', newMode = '', id = '', newId = '', status] = field.slice(1).split(' ');
    return [
      {
        path: file,
        before: `${mode} ${id}\t${file}\0`,
        after: `${newMode} ${newId}\t${file}\0`,
        isDeleted: newMode === '000000',
        isInConflict: status === 'U',
      },
    ];
  });
}

const versionsBefore = (files: readonly StagedFile[]) => files.map((file) => file.before);

/** Makes an index hold these versions of files. */
async function stageVersions(
  run: SyncRun,
  versions: readonly string[],
  environment: Readonly<Record<string, string>> = {},
): Promise<void> {
  if (versions.length === 0) return;
  const args = ['update-index', '-z', '--index-info'];
  await run.commandRunner(run.repo.root, args, { environment, input: versions.join('') });
}

/** Answers false where the selected files are as in the last commit. */
async function commitStaged(
  run: SyncRun,
  { worktree }: SyncPreparation,
  isEverything: boolean,
  indexPath: string,
): Promise<boolean> {
  const environment = { GIT_INDEX_FILE: indexPath, GIT_REFLOG_ACTION: SYNC_LOG_ACTION };
  const git: GitRunner = (cwd, args) => run.commandRunner(cwd, args, { environment });
  const selected = new Set(pathsWithOrigins(run.files, worktree.changes));
  const present = new Set(
    worktree.changes.filter(({ status }) => status !== 'deleted').map((change) => change.path),
  );
  const spellings = new Map(Array.from(selected, (name) => [name.toLowerCase(), name]));
  const placeOf = (name: string) => path.join(run.repo.root, name);
  const isSelected = (file: StagedFile) => {
    const name = normalizeGitPath(file.path);
    // Who gave a file another name meanwhile did not choose to take it from everybody.
    if (selected.has(name)) return !(file.isDeleted && present.has(name));
    // Where the disk ignores letter case, Git adds a new file to the folder by the name that it has for that.
    const spelling = spellings.get(name.toLowerCase());
    return (
      !file.isDeleted && spelling !== undefined && isSameEntry(placeOf(name), placeOf(spelling))
    );
  };
  const staged = await stagedFiles(run, git);
  const others = staged.filter((file) => !isSelected(file));
  // What came since the selection, such as a private file under another name, would seem to be somebody's
  // choice in the next sync. Conflicts, and files taken out of the index alone, are not of the sync's making.
  const ownMaking = others.filter(
    ({ path: file, isInConflict, isDeleted }) =>
      !isInConflict && !(isDeleted && entryStatus(path.join(run.repo.root, file))),
  );
  if (isEverything) await stageVersions(run, versionsBefore(ownMaking));
  await stageVersions(run, versionsBefore(others), environment);
  const [tree] = await Promise.all([
    runStep(run, 'commit', git, ['write-tree']),
    assertHeadUnmoved(run, worktree.head),
  ]);
  if (others.length === staged.length) return false;

  const { subject, body } = commitMessageForContext(run);
  const settings = [...KEEP_LOGS, ...UTF8_MESSAGES];
  await withTextFile(`${subject}\n\n${body}\n`, (messageFile) =>
    runStep(run, 'commit', git, [...settings, 'commit', '--quiet', '-F', messageFile]),
  );
  // Hooks may put texts in order before they are committed.
  const corrected = await stagedFiles(run, git, [tree.stdout.trim()]);
  await stageVersions(
    run,
    corrected.map((file) => file.after),
  );
  return true;
}

type IndexEntries = ReadonlyMap<string, string>;

/** What the user's index holds of each file, as "update-index" reads it. */
async function readIndex(run: SyncRun): Promise<IndexEntries> {
  const { stdout } = await runStep(run, 'add', run.gitRunner, ['ls-files', '--stage', '-z']);
  const entries = stdout.matchAll(/[^\t]*\t([^\0]*)\0/g);
  return new Map(Array.from(entries, ([entry, file = '']) => [file, entry]));
}

/**
 * Takes back what a sync staged, unless somebody has staged it anew. The next one would take a new file for
 * added by hand, and publish it though it is ignored by then.
 */
async function unstage(
  run: SyncRun,
  { head, changes }: WorktreeCapture,
  found: IndexEntries,
  staged: IndexEntries,
): Promise<void> {
  const now = await readIndex(run);
  if ((await run.guard.currentHead()) !== head) return;
  // As in the commit, a new file may be staged under a name in other letter case.
  const names = new Map(Array.from(staged.keys(), (name) => [name.toLowerCase(), name]));
  const versions = changes.flatMap(({ path: listed, rawStatus }) => {
    const isKnown = found.has(listed) || staged.has(listed);
    const file = isKnown ? listed : (names.get(listed.toLowerCase()) ?? listed);
    const [before, after] = [found.get(file), staged.get(file)];
    const isOwn = before !== after && after === now.get(file);
    // There is no such line for a file that somebody only intends to add.
    if (!isOwn || rawStatus === ' A' || !isReadable(file)) return [];
    // With no mode Git takes a file out.
    return before ?? after?.replace(/^\d+/, '0') ?? [];
  });
  await stageVersions(run, versions);
}

/**
 * Commits the selected files, and leaves out whatever else is staged, also while the hooks run. Answers
 * false where Git listed them only for the line ends with which an agent saved them.
 */
export async function commitSelection(
  run: SyncRun,
  preparation: SyncPreparation,
): Promise<boolean> {
  const { worktree } = preparation;
  const [found] = await Promise.all([
    readIndex(run),
    // After a merge other files may be private than those that were looked for.
    assertHeadUnmoved(run, worktree.head),
    // Somebody may have begun one since the preflight, and the marks of its conflicts stand there.
    assertNoGitOperationInProgress(run, run.gitRunner),
  ]);
  const isEverything = unselectedChanges(run, worktree.changes).length === 0;
  await (isEverything ? stageEverything : stageSelected)(run, preparation);

  const staged = await readIndex(run);
  const isCommitted = await withTemporaryFolder(async (folder) => {
    const indexPath = path.join(folder, 'index');
    await copyIndex(path.join(worktreeGitFolder(run.repo.root), 'index'), indexPath);
    return commitStaged(run, preparation, isEverything, indexPath);
  }).catch(async (error: unknown) => {
    await unstage(run, worktree, found, staged).catch(() => undefined);
    throw error;
  });
  // The index stays as it is now: each further sync would find what was staged in it, and fail, too.
  if (isCommitted || isDeepStrictEqual(staged, found)) return isCommitted;
  throw refusal('diff staged', gitSyncTranslator(run)('error.noStagedChanges'));
}
