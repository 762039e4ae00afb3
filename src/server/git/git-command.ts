import { realpathSync } from 'node:fs';
import { dirname } from 'node:path';
import {
  externalCommandFailure,
  type ExternalCommandResult,
  isExternalCommandExit,
} from '../external-command.js';
import { executeTalking } from '../talking-command.js';

/** Runs Git in a folder; rejects with an `ExternalCommandFailure`. */
export type GitRunner = (cwd: string, args: readonly string[]) => Promise<ExternalCommandResult>;

/** The same, with variables and input of its own for one command: so Git works on another index. */
export type GitCommandRunner = typeof runGitCommand;

export interface GitOptions {
  readonly gitRunner?: GitRunner | undefined;
}

interface GitCommandOptions {
  /** Variables for this one command, such as a private index. */
  readonly environment?: Readonly<Record<string, string>>;
  /** What Git reads from its standard input: a command line holds only so many paths. */
  readonly input?: string;
  /** How its input and output are read; UTF-8 unless given. */
  readonly encoding?: BufferEncoding;
  /** Also finds a repository around the folder, which is otherwise the repository or in none. */
  readonly searchParents?: boolean;
}

/** One changed picture or a folder of thousands of new files prints far more than Node's 1 MiB. */
const OUTPUT_LIMIT = 256 * 1024 * 1024;

/** How long the commands may say nothing that ask the remote, sign, or run hooks that check a lot. */
const SILENCE_LIMITS_MS = new Map([
  ['commit', 600_000],
  ['commit-tree', 600_000],
  ['hook', 600_000],
  ['switch', 600_000],
  ['fetch', 120_000],
  ['ls-remote', 120_000],
  ['push', 600_000],
]);

/** What Git is to do: settings may stand before it, and files or branches of such names behind it. */
function commandOf(args: readonly string[]): string {
  return args.find((arg, index) => !arg.startsWith('-') && args[index - 1] !== '-c') ?? '';
}

/** A parent process (a Git hook or alias) leaves these behind; they beat the folder Git runs in. */
const INHERITED_REPOSITORY_VARIABLES = [
  'GIT_DIR',
  'GIT_WORK_TREE',
  'GIT_COMMON_DIR',
  'GIT_INDEX_FILE',
  'GIT_OBJECT_DIRECTORY',
  'GIT_PREFIX',
];

function gitEnvironment(additions: Readonly<Record<string, string>> = {}): NodeJS.ProcessEnv {
  const inherited = { ...process.env };
  for (const name of INHERITED_REPOSITORY_VARIABLES) delete inherited[name];
  return {
    ...inherited,
    // Failures are recognised by Git's English phrases.
    LANGUAGE: 'en',
    // Without these a login or a key is asked for in a terminal that nobody sees.
    GIT_TERMINAL_PROMPT: '0',
    GPG_TTY: '',
    // A status poll must not hold the index lock against the user's own Git commands.
    GIT_OPTIONAL_LOCKS: '0',
    ...additions,
  };
}

/**
 * A worktree that lost its ".git" may lie in another repository, whose files nobody chose to publish.
 * Git compares real paths.
 */
function ceiling(folder: string): Readonly<Record<string, string>> {
  try {
    return { GIT_CEILING_DIRECTORIES: dirname(realpathSync(folder)) };
  } catch {
    // Git cannot start there.
    return {};
  }
}

/** The variables with which Git runs in a folder. */
export function gitEnvironmentIn(folder: string): NodeJS.ProcessEnv {
  return gitEnvironment(ceiling(folder));
}

/** The one way this program runs Git. */
export async function runGitCommand(
  cwd: string,
  args: readonly string[],
  { environment = {}, input, encoding = 'utf8', searchParents = false }: GitCommandOptions = {},
): Promise<ExternalCommandResult> {
  try {
    return await executeTalking('git', args, {
      cwd,
      env: { ...(searchParents ? gitEnvironment() : gitEnvironmentIn(cwd)), ...environment },
      input,
      encoding,
      outputLimit: OUTPUT_LIMIT,
      silenceLimitMs: SILENCE_LIMITS_MS.get(commandOf(args)),
    });
  } catch (error) {
    throw await externalCommandFailure(error, 'git', args, cwd);
  }
}

/** Asks Git what it answers by its exit status: 1 means no. */
export async function gitConfirms(
  gitRunner: GitRunner,
  cwd: string,
  args: readonly string[],
): Promise<boolean> {
  try {
    await gitRunner(cwd, args);
    return true;
  } catch (error) {
    if (isExternalCommandExit(error, 1)) return false;
    throw error;
  }
}

/** A path argument that names just this path: a plain `[s].md` also matches `s.md`. */
export function literalPath(path: string): string {
  return `:(literal)${path}`;
}
