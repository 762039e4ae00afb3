import { execFile, type ExecFileOptionsWithStringEncoding } from 'node:child_process';
import { stat } from 'node:fs/promises';
import { promisify } from 'node:util';

// Windows looks for a program in the working folder first, and that is a repository: a "git.exe" in it
// must not run instead of Git.
if (process.platform === 'win32') process.env['NoDefaultCurrentDirectoryInExePath'] = '1';

/** How an outside program ended; callers decide by this instead of reading its output. */
export const EXTERNAL_COMMAND_STATES = Object.freeze({
  OK: 'ok',
  UNAVAILABLE: 'unavailable',
  PERMISSION_DENIED: 'permission_denied',
  UNSUPPORTED: 'unsupported',
  INVALID_CONTEXT: 'invalid_context',
  AUTHENTICATION_REQUIRED: 'authentication_required',
  NETWORK_UNAVAILABLE: 'network_unavailable',
  INTERRUPTED: 'interrupted',
  INVALID_OUTPUT: 'invalid_output',
  FAILED: 'failed',
} as const);

export type ExternalCommandState =
  (typeof EXTERNAL_COMMAND_STATES)[keyof typeof EXTERNAL_COMMAND_STATES];

export interface ExternalCommandResult {
  readonly stdout: string;
  readonly stderr: string;
}

export interface ExternalCommandFailure extends Error {
  /** The exit status, or the system's error name when the program could not run. */
  readonly code?: number | string | null;
  readonly signal?: string | null;
  readonly stdout: string;
  readonly stderr: string;
  readonly externalCommand: string;
  readonly externalCommandArgs: readonly string[];
  readonly externalCommandCwd: string;
  readonly externalCommandState: ExternalCommandState;
}

interface ExternalCommandOptions extends Partial<ExecFileOptionsWithStringEncoding> {
  readonly cwd?: string;
  /** What the program reads from its standard input. */
  readonly input?: string | undefined;
}

/** A program ran, but printed what its caller cannot use. */
export class ExternalCommandOutputError extends Error {
  override readonly name = 'ExternalCommandOutputError';
  readonly code = 'EXTERNAL_COMMAND_INVALID_OUTPUT';
  readonly externalCommandState = EXTERNAL_COMMAND_STATES.INVALID_OUTPUT;
  readonly args: readonly string[];

  constructor(
    readonly command: string,
    args: readonly string[] = [],
    readonly detail = 'unexpected output',
    options: ErrorOptions = {},
  ) {
    const commandLine = [command, ...args].filter(Boolean).join(' ') || 'External command';
    super(`${commandLine} returned ${detail}.`, options);
    this.args = [...args];
  }
}

/** The first list with a phrase in a failed command's output names its state. */
const OUTPUT_STATES: readonly (readonly [ExternalCommandState, RegExp])[] = [
  [
    // macOS always has a `git`: until the developer tools are installed, it only asks for them.
    EXTERNAL_COMMAND_STATES.UNAVAILABLE,
    /no developer tools were found|invalid active developer path/i,
  ],
  [
    EXTERNAL_COMMAND_STATES.AUTHENTICATION_REQUIRED,
    /authentication failed|could not read username|terminal prompts disabled|permission denied \(publickey\)|not logged in|not authenticated/i,
  ],
  [
    EXTERNAL_COMMAND_STATES.NETWORK_UNAVAILABLE,
    /could not resolve host|failed to connect|connection (?:timed out|refused|reset)|network is unreachable|operation (?:timed out|too slow)|unable to access.+(?:ssl|tls|proxy)/i,
  ],
  [
    EXTERNAL_COMMAND_STATES.UNSUPPORTED,
    /unknown (?:switch|option|subcommand)|unrecognized option|unsupported (?:option|command)|is not a git command|^usage: git /im,
  ],
  [
    EXTERNAL_COMMAND_STATES.INVALID_CONTEXT,
    /not a git repository|not a git work tree|must be run in a work tree/i,
  ],
  [
    EXTERNAL_COMMAND_STATES.PERMISSION_DENIED,
    /permission denied|operation not permitted|detected dubious ownership|unsafe repository/i,
  ],
];

function property(error: unknown, name: string): unknown {
  return error instanceof Object ? Reflect.get(error, name) : undefined;
}

/** A text that a failure of any kind carries under a name, or an empty one. */
export function textProperty(error: unknown, name: string): string {
  const value = property(error, name);
  return typeof value === 'string' ? value : '';
}

/** Everything a failed command said, for messages and for phrases that no state covers. */
export function externalCommandOutput(error: unknown): string {
  return ['stderr', 'stdout', 'message']
    .map((name) => textProperty(error, name))
    .filter(Boolean)
    .join('\n');
}

export function externalCommandState(error: unknown): ExternalCommandState {
  if (!error) return EXTERNAL_COMMAND_STATES.OK;
  const known = property(error, 'externalCommandState');
  const carried = Object.values(EXTERNAL_COMMAND_STATES).find((state) => state === known);
  return carried ?? classifyFailure(error);
}

/** A missing file fails with the code of a missing program. */
function isAboutFile(error: unknown): boolean {
  const systemCall = textProperty(error, 'syscall');
  return systemCall !== '' && !systemCall.startsWith('spawn');
}

function classifyFailure(error: unknown): ExternalCommandState {
  switch (textProperty(error, 'code').toUpperCase()) {
    case 'ENOENT':
      return isAboutFile(error)
        ? EXTERNAL_COMMAND_STATES.FAILED
        : EXTERNAL_COMMAND_STATES.UNAVAILABLE;
    case 'EACCES':
    case 'EPERM':
      return EXTERNAL_COMMAND_STATES.PERMISSION_DENIED;
    case 'ABORT_ERR':
    case 'ECANCELED':
    case 'ETIMEDOUT':
      return EXTERNAL_COMMAND_STATES.INTERRUPTED;
  }
  if (property(error, 'signal')) return EXTERNAL_COMMAND_STATES.INTERRUPTED;
  const output = externalCommandOutput(error);
  const match = OUTPUT_STATES.find(([, phrases]) => phrases.test(output));
  return match?.[0] ?? EXTERNAL_COMMAND_STATES.FAILED;
}

/** The status of a program that ran and failed; a program that could not start has none. */
export function externalCommandExitCode(error: unknown): number | undefined {
  const code = property(error, 'code');
  return typeof code === 'number' && Number.isInteger(code) ? code : undefined;
}

export function isExternalCommandExit(error: unknown, ...codes: readonly number[]): boolean {
  const exitCode = externalCommandExitCode(error);
  return exitCode !== undefined && codes.includes(exitCode);
}

/** A missing folder and a missing program both fail to start with ENOENT. */
async function unusableFolderState(cwd: string): Promise<ExternalCommandState | undefined> {
  try {
    await stat(cwd);
    return undefined;
  } catch (error) {
    if (textProperty(error, 'code') === 'ENOENT') return EXTERNAL_COMMAND_STATES.INVALID_CONTEXT;
    const state = classifyFailure(error);
    return state === EXTERNAL_COMMAND_STATES.PERMISSION_DENIED ? state : undefined;
  }
}

/** Completes the failure of a program with what ran, where, and how it ended. */
export async function externalCommandFailure(
  cause: unknown,
  command: string,
  args: readonly string[],
  cwd: string,
): Promise<ExternalCommandFailure> {
  const error = cause instanceof Error ? cause : new Error(String(cause));
  const folderState =
    cwd && property(error, 'code') === 'ENOENT' ? await unusableFolderState(cwd) : undefined;
  return Object.assign(error, {
    stdout: textProperty(error, 'stdout'),
    stderr: textProperty(error, 'stderr'),
    externalCommand: command,
    externalCommandArgs: [...args],
    externalCommandCwd: cwd,
    externalCommandState: folderState ?? classifyFailure(error),
  });
}

const execute = promisify(execFile);

/**
 * Runs a program without a shell; rejects with an `ExternalCommandFailure`. Git, which starts others, is
 * run by `runGitCommand`.
 */
export async function runExternalCommand(
  command: string,
  args: readonly string[] = [],
  { cwd = '', input, ...options }: ExternalCommandOptions = {},
): Promise<ExternalCommandResult> {
  try {
    const running = execute(command, args, { encoding: 'utf8', ...options, ...(cwd && { cwd }) });
    // A program that ends without reading everything tells the reason by its status.
    running.child.stdin?.on('error', () => undefined);
    if (input !== undefined) running.child.stdin?.end(input);
    return await running;
  } catch (error) {
    throw await externalCommandFailure(error, command, args, cwd);
  }
}
