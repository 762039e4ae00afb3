import { rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import type { Random } from '../../../testing/random.js';
import { runGitCommand } from '../git-command.js';
import { gitOnFullDisk } from './full-disk.js';

type Git = typeof runGitCommand;

const killed = () =>
  Object.assign(new Error('killed'), { signal: 'SIGKILL', stdout: '', stderr: '' });

/** Git while another program holds one of its locks. */
function withLock(name: string): Git {
  return async (cwd, args, options) => {
    const lock = path.join(cwd, '.git', name);
    const isTaken = await writeFile(lock, '', { flag: 'wx' }).then(
      () => true,
      () => false,
    );
    try {
      return await runGitCommand(cwd, args, options);
    } finally {
      if (isTaken) await rm(lock);
    }
  };
}

const killedBefore: Git = () => Promise.reject(killed());

const killedAfter: Git = async (...command) => {
  await runGitCommand(...command);
  throw killed();
};

/** What goes wrong in a workflow, by the number of the Git command that it meets. */
interface Trouble {
  readonly fault: number;
  readonly interruption: number;
  /** As a host does that finds a password. */
  readonly refusesPush: boolean;
}

/**
 * Git as a busy machine has it: a command fails, and somebody else does something between two of
 * them. Commands run one by one, so that a seed always gives the same run.
 */
export function createFaultyGit(
  random: Random,
  { fault, interruption, refusesPush }: Trouble,
  interrupt: () => Promise<void>,
): Git {
  let last: Promise<unknown> = Promise.resolve();
  let count = 0;
  const run: Git = async (...command) => {
    count += 1;
    if (count === interruption) await interrupt();
    if (refusesPush && command[1].includes('push')) return killedBefore(...command);
    if (count !== fault) return runGitCommand(...command);
    const git = random.pick([
      killedBefore,
      killedAfter,
      gitOnFullDisk(random.below(4)),
      withLock('index.lock'),
      withLock('refs/heads/main.lock'),
    ]);
    return git(...command);
  };
  return (...command) => {
    const result = last.then(() => run(...command));
    last = result.catch(() => undefined);
    return result;
  };
}
