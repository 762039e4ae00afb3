import type { SnapshotCommandRunner } from './git-immutable-snapshot.js';

interface PatchContext {
  readonly repoRoot: string;
  readonly patchPath: string;
  readonly commandRunner: SnapshotCommandRunner;
}

/** Writes what changes from one commit to another, pictures included, to a file. */
export async function writePatch(
  { repoRoot, patchPath, commandRunner }: PatchContext,
  from: string,
  to: string,
): Promise<void> {
  // Unlike "diff", "diff-tree" heeds none of the user's settings for diffs, such as colours.
  const options = ['--binary', '--full-index', '--no-ext-diff', '--no-textconv'];
  await commandRunner(repoRoot, ['diff-tree', ...options, `--output=${patchPath}`, from, to, '--']);
}

/** Applies a patch to the worktree's files alone; "--check" only tries, "--reverse" takes it back. */
export async function applyPatch(
  { repoRoot, patchPath, commandRunner }: PatchContext,
  ...mode: readonly ('--check' | '--reverse')[]
): Promise<void> {
  const args = ['apply', ...mode, '--binary', '--whitespace=nowarn', patchPath];
  await commandRunner(repoRoot, args);
}
