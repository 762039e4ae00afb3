import type { SnapshotCommandRunner } from '../git-immutable-snapshot.js';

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

async function apply(
  { repoRoot, patchPath, commandRunner }: PatchContext,
  ...options: readonly string[]
): Promise<void> {
  const args = ['apply', '--binary', '--whitespace=nowarn', ...options, patchPath];
  await commandRunner(repoRoot, args);
}

/** Rejects when the patch does not fit the worktree's files. */
export async function checkPatch(patch: PatchContext): Promise<void> {
  await apply(patch, '--check');
}

/** Applies a patch to the worktree's files alone; "--reverse" takes it back. */
export async function applyPatch(
  patch: PatchContext,
  ...mode: readonly '--reverse'[]
): Promise<void> {
  // Git reads the attributes, which may ask for a filter, only once: their own files come first.
  await apply(patch, ...mode, '--include=*.gitattributes');
  await apply(patch, ...mode, '--exclude=*.gitattributes');
}
