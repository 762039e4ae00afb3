import { homedir } from 'node:os';
import path from 'node:path';
import { createTranslator, type LanguageTag, messageCatalog } from '../../public/i18n.js';
import {
  ExternalCommandOutputError,
  type ExternalCommandResult,
  type ExternalCommandState,
  externalCommandState,
  runExternalCommand,
  textProperty,
} from '../server/external-command.js';
import { runGitCommand } from '../server/git/git-command.js';

export const GIT_ENVIRONMENT_MESSAGES = messageCatalog({
  'git.command': ['Git command', 'Git 命令'],
  'git.identity': ['Git identity', 'Git 身份'],
  'github.login': ['GitHub login', 'GitHub 登录'],
  'desktop.git.missing.win32': [
    'Git was not detected. Install Git for Windows and make sure git is available on PATH.',
    '未检测到 Git。请安装 Git for Windows，并确认 git 位于 PATH 中。',
  ],
  'desktop.git.missing.darwin': [
    'Git was not detected. Install Xcode Command Line Tools, or make sure git is available on PATH.',
    '未检测到 Git。请安装 Xcode Command Line Tools，或确认 git 位于 PATH 中。',
  ],
  'desktop.git.missing.other': [
    'Git was not detected. Install Git, or make sure git is available on PATH.',
    '未检测到 Git。请安装 Git，或确认 git 位于 PATH 中。',
  ],
  'desktop.git.permission': [
    'Git was detected, but Corvane does not have permission to run it. Check the Git command permissions.',
    '已检测到 Git，但 Corvane 没有运行它的权限。请检查 Git 命令的权限。',
  ],
  'desktop.git.interrupted': [
    'The Git version check was interrupted. Try again.',
    'Git 版本检查被中断，请重试。',
  ],
  'desktop.git.invalidOutput': [
    'The Git command returned an unrecognized version, so Corvane cannot verify the environment.',
    'Git 命令返回了无法识别的版本，Corvane 无法确认环境。',
  ],
  'desktop.git.checkFailed': [
    'Git is present, but the environment check did not complete.',
    '已找到 Git，但环境检查未能完成。',
  ],
  'identity.waitForGit': [
    'Git must be detected before Corvane can check user.name and user.email.',
    '需要先检测到 Git，Corvane 才能检查 user.name 和 user.email。',
  ],
  'identity.missing': [
    'Git user.name / user.email is not configured. Before syncing commits, run git config --global user.name and git config --global user.email.',
    '尚未配置 Git user.name / user.email。同步提交前，请运行 git config --global user.name 和 git config --global user.email。',
  ],
  'github.loggedIn': ['GitHub CLI is logged in.', 'GitHub CLI 已登录。'],
  'github.cliMissing': [
    'GitHub CLI was not detected. Corvane can still open local repositories; syncing to GitHub will use local Git credentials.',
    '未检测到 GitHub CLI。Corvane 仍可打开本地仓库；同步到 GitHub 时会使用本地 Git 凭据。',
  ],
  'github.notLoggedIn': [
    'GitHub CLI is not logged in. To sync to GitHub, run gh auth login or configure Git credentials.',
    'GitHub CLI 尚未登录。如需同步到 GitHub，请运行 gh auth login 或配置 Git 凭据。',
  ],
  'github.noAnswer': [
    'GitHub did not answer in time, so Corvane could not check the login.',
    'GitHub 未及时响应，Corvane 无法检查登录状态。',
  ],
});

type GitMessageKey = keyof typeof GIT_ENVIRONMENT_MESSAGES.en;

/** One thing that the workbench needs of the machine, and how it stands with it. */
export interface EnvironmentCheck {
  readonly id: 'git-command' | 'git-identity' | 'github-login';
  readonly label: string;
  readonly status: 'ok' | 'warn' | 'error';
  /** How the outside program failed, where that matters. */
  readonly state?: ExternalCommandState;
  readonly message: string;
}

type CommandRunner = (command: string, args: readonly string[]) => Promise<ExternalCommandResult>;

export interface EnvironmentCheckOptions {
  readonly gitVersionRunner?: () => Promise<ExternalCommandResult>;
  readonly gitConfigRunner?: (key: string) => Promise<ExternalCommandResult>;
  readonly ghAuthRunner?: () => Promise<ExternalCommandResult>;
  readonly platform?: NodeJS.Platform;
  readonly language?: LanguageTag;
}

/** It asks GitHub, which may be out of reach. */
const GH_TIME_LIMIT_MS = 5000;

/** An app that is started from the desktop may lack these folders on its PATH. */
function ghCandidates(): readonly string[] {
  const home = process.env['HOME'];
  return [
    '/opt/homebrew/bin/gh',
    '/usr/local/bin/gh',
    ...(home ? [path.join(home, '.local', 'bin', 'gh')] : []),
  ];
}

interface FallbackCommand {
  readonly command: string;
  readonly args: readonly string[];
  readonly candidateCommands?: readonly string[];
  readonly commandRunner?: CommandRunner;
}

/** Tries the next place only when the program is missing at this one. */
export async function runCommandWithFallback({
  command,
  args,
  candidateCommands = [],
  commandRunner = runExternalCommand,
}: FallbackCommand): Promise<ExternalCommandResult> {
  let firstFailure: unknown;
  for (const candidate of new Set([command, ...candidateCommands])) {
    try {
      return await commandRunner(candidate, args);
    } catch (error) {
      if (textProperty(error, 'code') !== 'ENOENT') throw error;
      firstFailure ??= error;
    }
  }
  throw firstFailure;
}

export function runGhAuthStatus(
  options: Partial<FallbackCommand> = {},
): Promise<ExternalCommandResult> {
  return runCommandWithFallback({
    command: 'gh',
    args: ['auth', 'status'],
    candidateCommands: ghCandidates(),
    commandRunner: (command, args) =>
      runExternalCommand(command, args, { timeout: GH_TIME_LIMIT_MS }),
    ...options,
  });
}

const GIT_VERSION_OUTPUT = /^git version \d+(?:\.\d+){1,3}(?:[.+-]\S+)?(?:\s|$)/i;

/** The line that tells whether somebody is logged in, among the hints around it. */
function loginSummary(output: string): string {
  const lines = output
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);
  return (
    lines.find((line) => /logged in/i.test(line)) ??
    lines.find((line) => /not logged|not authenticated|authentication/i.test(line)) ??
    lines[0] ??
    ''
  );
}

/** What a failure of Git itself says to the user; any other means that it is there. */
const GIT_FAILURE_KEYS: { readonly [State in ExternalCommandState]?: GitMessageKey } = {
  permission_denied: 'desktop.git.permission',
  interrupted: 'desktop.git.interrupted',
  invalid_output: 'desktop.git.invalidOutput',
};

function gitFailureKey(state: ExternalCommandState, platform: NodeJS.Platform): GitMessageKey {
  if (state !== 'unavailable') return GIT_FAILURE_KEYS[state] ?? 'desktop.git.checkFailed';
  const hasAdvice = platform === 'win32' || platform === 'darwin';
  return `desktop.git.missing.${hasAdvice ? platform : 'other'}`;
}

async function checkGitCommand({
  gitVersionRunner = () => runGitCommand(homedir(), ['--version']),
  platform = process.platform,
  language,
}: EnvironmentCheckOptions): Promise<EnvironmentCheck> {
  const translate = createTranslator(GIT_ENVIRONMENT_MESSAGES, language);
  const row = { id: 'git-command', label: translate('git.command') } as const;
  try {
    const version = (await gitVersionRunner()).stdout.trim();
    if (!GIT_VERSION_OUTPUT.test(version)) {
      throw new ExternalCommandOutputError('git', ['--version'], 'unexpected version output');
    }
    return { ...row, status: 'ok', message: version };
  } catch (error) {
    const state = externalCommandState(error);
    return { ...row, status: 'error', state, message: translate(gitFailureKey(state, platform)) };
  }
}

async function checkGitIdentity({
  gitConfigRunner = (key) => runGitCommand(homedir(), ['config', '--global', '--get', key]),
  platform = process.platform,
  language,
}: EnvironmentCheckOptions): Promise<EnvironmentCheck> {
  const translate = createTranslator(GIT_ENVIRONMENT_MESSAGES, language);
  const row = { id: 'git-identity', label: translate('git.identity') } as const;
  const missing = { ...row, status: 'warn', message: translate('identity.missing') } as const;
  try {
    const keys = ['user.name', 'user.email'];
    const answers = await Promise.all(keys.map((key) => gitConfigRunner(key)));
    const [name, email] = answers.map(({ stdout }) => stdout.trim());
    return name && email ? { ...row, status: 'ok', message: `${name} <${email}>` } : missing;
  } catch (error) {
    const state = externalCommandState(error);
    // Git fails also for a name that is merely not set.
    if (state !== 'unavailable' && !GIT_FAILURE_KEYS[state]) return missing;
    return { ...row, status: 'error', state, message: translate(gitFailureKey(state, platform)) };
  }
}

/** What the machine itself can tell, without the network. */
export async function gitChecks(
  options: EnvironmentCheckOptions = {},
): Promise<readonly EnvironmentCheck[]> {
  const command = await checkGitCommand(options);
  if (command.status === 'ok') return [command, await checkGitIdentity(options)];
  const translate = createTranslator(GIT_ENVIRONMENT_MESSAGES, options.language);
  const identity: EnvironmentCheck = {
    id: 'git-identity',
    label: translate('git.identity'),
    status: 'warn',
    message: translate('identity.waitForGit'),
  };
  return [command, identity];
}

export async function githubLoginCheck({
  ghAuthRunner = runGhAuthStatus,
  language,
}: EnvironmentCheckOptions = {}): Promise<EnvironmentCheck> {
  const translate = createTranslator(GIT_ENVIRONMENT_MESSAGES, language);
  const row = { id: 'github-login', label: translate('github.login') } as const;
  try {
    const { stdout, stderr } = await ghAuthRunner();
    const message = loginSummary(stdout.trim() || stderr) || translate('github.loggedIn');
    return { ...row, status: 'ok', message };
  } catch (error) {
    const state = externalCommandState(error);
    if (state === 'unavailable') {
      return { ...row, status: 'warn', message: translate('github.cliMissing') };
    }
    const said = loginSummary(
      textProperty(error, 'stdout').trim() || textProperty(error, 'stderr'),
    );
    const reason = state === 'interrupted' ? 'github.noAnswer' : 'github.notLoggedIn';
    return { ...row, status: 'warn', state, message: said || translate(reason) };
  }
}

/** Always three rows in the same order: Git, its identity, the login at GitHub. Never fails. */
export async function desktopEnvironmentChecks({
  locale,
  language = locale,
  ...runners
}: EnvironmentCheckOptions & { readonly locale?: LanguageTag } = {}): Promise<
  readonly EnvironmentCheck[]
> {
  const options = { ...runners, language };
  return [...(await gitChecks(options)), await githubLoginCheck(options)];
}
