import { messageCatalog } from '../../../../public/i18n.js';
import { truncateText } from '../../../content/truncate-text.js';
import { EXTERNAL_COMMAND_STATES, type ExternalCommandState } from '../../external-command.js';
import type { MessageLanguage } from '../sync/git-sync-messages.js';
import { createShareTranslator } from './git-share-translator.js';

export const SHARED_FETCH_FAILURE_MESSAGES = messageCatalog({
  'network_unavailable.message': ['GitHub is temporarily unavailable', '暂时无法连接 GitHub'],
  'network_unavailable.summary': [
    'Corvane retried automatically but still could not fetch the latest main.',
    'Corvane 已自动重试，但仍无法获取最新 main。',
  ],
  'network_unavailable.action': [
    'Check your network, proxy, or GitHub connection, then try again here.',
    '请检查网络、代理或 GitHub 连接状态，然后在这里重新尝试。',
  ],
  'authentication_required.message': ['Git credentials require sign-in', 'Git 凭据需要重新登录'],
  'authentication_required.summary': [
    "Corvane could not access the remote with this repository's current Git credentials.",
    'Corvane 无法使用当前仓库的 Git 凭据访问远端。',
  ],
  'authentication_required.action': [
    'Sign in again with the Git credentials used by this repository, then return here and check again.',
    '请重新登录当前仓库使用的 Git 凭据，然后回到这里重新检查。',
  ],
  'unavailable.message': ['Git is unavailable on this computer', '本机 Git 暂不可用'],
  'unavailable.summary': [
    'Corvane could not find the Git command and cannot fetch the latest main.',
    'Corvane 找不到本机 Git 命令，无法获取最新 main。',
  ],
  'unavailable.action': [
    'Make sure Git is installed and available to the desktop app, then try again.',
    '请确认 Git 已安装并可供桌面应用使用，然后重新尝试。',
  ],
  'permission_denied.message': ['Git access was denied by the system', 'Git 访问被系统拒绝'],
  'permission_denied.summary': [
    'Corvane does not have permission to run Git or read the main worktree.',
    'Corvane 没有权限运行 Git 或读取主工作区。',
  ],
  'permission_denied.action': [
    'Check access to Git and the repository directory, then try again.',
    '请检查 Git 和仓库目录的访问权限，然后重新尝试。',
  ],
  'invalid_context.message': ['The main worktree is no longer available', '主工作区已经不可用'],
  'invalid_context.summary': [
    'Corvane could not fetch the latest main from the original main worktree.',
    'Corvane 无法在原主工作区中获取最新 main。',
  ],
  'invalid_context.action': [
    'Make sure the repository directory still exists and is still a Git worktree, then try again.',
    '请确认仓库目录仍然存在并且仍是 Git 工作区，然后重新尝试。',
  ],
  'interrupted.message': ['Fetching the latest main was interrupted', '获取最新 main 被中断'],
  'interrupted.summary': [
    'Corvane retried automatically, but the Git operation was interrupted again before it finished.',
    'Corvane 已自动重试，但 Git 操作仍在完成前被中断。',
  ],
  'interrupted.action': [
    'Make sure no system task is stopping Git, then try again here.',
    '请确认没有系统任务终止 Git，然后在这里重新尝试。',
  ],
  'failed.message': ['Could not fetch the latest main', '无法获取最新 main'],
  'failed.summary': [
    'Corvane encountered a problem while fetching the remote main.',
    'Corvane 获取远端 main 时遇到问题。',
  ],
  'failed.action': [
    'Check the remote URL and technical information, then try again here.',
    '请检查远端地址和技术信息，然后在这里重新尝试。',
  ],
  repositoryUnmodified: ['The local repository was not modified.', '本地仓库没有被修改。'],
  technicalInformation: ['Technical information: {error}', '技术信息：{error}'],
  'button.retry': ['Try again', '重新尝试'],
  'button.recheck': ['Check again', '重新检查'],
  'button.cancel': ["Don't open now", '暂不打开'],
});

/** The failures that have advice of their own; all others share one. */
const GUIDED_STATES = [
  'network_unavailable',
  'authentication_required',
  'unavailable',
  'permission_denied',
  'invalid_context',
  'interrupted',
] as const satisfies readonly ExternalCommandState[];

const TECHNICAL_INFORMATION_LENGTH = 240;

interface SharedFetchFailure {
  readonly commandState?: ExternalCommandState;
  readonly error?: string;
}

/** A warning box; its first button means to try again. */
export interface SharedFetchFailurePrompt {
  readonly type: 'warning';
  readonly message: string;
  readonly detail: string;
  readonly buttons: readonly [retry: string, cancel: string];
  readonly defaultId: 0;
  readonly cancelId: 1;
  readonly noLink: true;
}

export function sharedFetchFailurePrompt(
  { commandState = EXTERNAL_COMMAND_STATES.FAILED, error = '' }: SharedFetchFailure,
  { language, locale }: MessageLanguage = {},
): SharedFetchFailurePrompt {
  const translate = createShareTranslator(SHARED_FETCH_FAILURE_MESSAGES, locale ?? language);
  const guidance = GUIDED_STATES.find((state) => state === commandState) ?? 'failed';
  const needsSignIn = commandState === EXTERNAL_COMMAND_STATES.AUTHENTICATION_REQUIRED;
  const technical = truncateText(error, TECHNICAL_INFORMATION_LENGTH);
  return {
    type: 'warning',
    message: translate(`${guidance}.message`),
    detail: [
      translate(`${guidance}.summary`),
      translate(`${guidance}.action`),
      translate('repositoryUnmodified'),
      technical && translate('technicalInformation', { error: technical }),
    ]
      .filter(Boolean)
      .join('\n'),
    buttons: [
      translate(needsSignIn ? 'button.recheck' : 'button.retry'),
      translate('button.cancel'),
    ],
    defaultId: 0,
    cancelId: 1,
    noLink: true,
  };
}
