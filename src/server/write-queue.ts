import { isInsideFolder } from './repository/paths.js';

interface Turn {
  /** Absolute paths, of files or of folders with all that is in them. */
  readonly paths: readonly string[];
  /** Never rejects. */
  readonly end: Promise<unknown>;
}

function overlaps({ paths }: Turn, wanted: readonly string[]): boolean {
  return wanted.some((path) =>
    paths.some((other) => isInsideFolder(path, other) || isInsideFolder(other, path)),
  );
}

export function createQueue() {
  const turns = new Set<Turn>();
  return async function queue<Result>(
    paths: string | readonly string[],
    work: () => Promise<Result>,
  ): Promise<Result> {
    const wanted = [paths].flat();
    const earlier = [...turns].filter((turn) => overlaps(turn, wanted));
    const result = Promise.all(earlier.map((turn) => turn.end)).then(work);
    const ignore = () => undefined;
    const turn = { paths: wanted, end: result.then(ignore, ignore) };
    turns.add(turn);
    try {
      return await result;
    } finally {
      turns.delete(turn);
    }
  };
}

/**
 * Runs `write` after every earlier write to the same paths, to a folder above them or to anything in
 * them. So saves of a document take turns, and a merge that moves files into place asks for the whole
 * worktree. A write names all its paths at once: if it queued again, it would wait for itself. It
 * must not ask the remote or run a hook, since people wait for their saves.
 */
export const queueWrite = createQueue();

/**
 * Runs one Git operation of a worktree after another: a sync beside a merge would commit half of it.
 * They may take long, and saves do not wait for them. Around `queueWrite`, never inside.
 */
export const queueGitOperation = createQueue();
