import path from 'node:path';
import type { Environment } from '../environment.js';
import { type ExternalCommandResult, runExternalCommand } from '../server/external-command.js';

/** What the shell's start-up files print comes before the first mark, or after the last. */
const PROBE = String.raw`/usr/bin/printf '\000'; /usr/bin/printenv PATH; /usr/bin/printf '\000'`;

const LIMITS = { timeout: 5000, maxBuffer: 256 * 1024 };

interface LoginShellOptions {
  readonly environment?: Environment;
  readonly commandRunner?: (
    shell: string,
    args: readonly string[],
  ) => Promise<Pick<ExternalCommandResult, 'stdout'>>;
  readonly shellCandidates?: readonly string[];
}

function loginShells({ SHELL = '' }: Environment): readonly string[] {
  return [...new Set([...(path.isAbsolute(SHELL) ? [SHELL] : []), '/bin/zsh'])];
}

function isPathText(text: string): boolean {
  return text !== '' && !/[\0\r\n]/.test(text);
}

/** The PATH that the user's login shell has; empty when no shell tells it. */
export async function readMacLoginShellPath({
  environment = process.env,
  commandRunner = (shell, args) =>
    runExternalCommand(shell, args, {
      ...LIMITS,
      env: { ...environment },
      input: '',
      // An interactive shell ignores the polite signal, and the app waits for its end.
      killSignal: 'SIGKILL',
    }),
  shellCandidates = loginShells(environment),
}: LoginShellOptions = {}): Promise<string> {
  for (const shell of shellCandidates) {
    const output = await commandRunner(shell, ['-ilc', PROBE]).catch(() => null);
    const marked = output?.stdout.split('\0').slice(1, -1).at(-1) ?? '';
    const text = marked.replace(/\r?\n$/, '');
    if (isPathText(text)) return text;
  }
  return '';
}

interface CommandEnvironment {
  readonly status: 'skipped' | 'unchanged' | 'augmented';
  readonly path: string;
  readonly addedEntries: number;
}

/**
 * An app that macOS starts does not have the folders that the user's shell adds to the PATH, where Git
 * and its helpers often are. This adds them behind the others.
 */
export async function initializeDesktopCommandEnvironment({
  environment = process.env,
  platform = process.platform,
  loginPathReader = () => readMacLoginShellPath({ environment }),
}: {
  readonly environment?: NodeJS.ProcessEnv;
  readonly platform?: NodeJS.Platform;
  readonly loginPathReader?: () => Promise<string>;
} = {}): Promise<CommandEnvironment> {
  const { PATH: inherited = '' } = environment;
  if (platform !== 'darwin') return { status: 'skipped', path: inherited, addedEntries: 0 };
  const loginPath = await loginPathReader().catch(() => '');
  const known = new Set(inherited.split(':'));
  const entries = isPathText(loginPath) ? loginPath.split(':').filter(Boolean) : [];
  const added = [...new Set(entries)].filter((entry) => !known.has(entry));
  if (added.length === 0) return { status: 'unchanged', path: inherited, addedEntries: 0 };
  environment['PATH'] = [inherited, ...added].filter(Boolean).join(':');
  return { status: 'augmented', path: environment['PATH'], addedEntries: added.length };
}
