import { basename } from 'node:path';
import {
  createTranslator,
  type LanguageTag,
  messageCatalog,
  type MessageName,
} from '../../../public/i18n.js';
import { truncateText } from '../../content/truncate-text.js';
import {
  externalCommandOutput,
  type ExternalCommandState,
  externalCommandState,
} from '../../server/external-command.js';
import { isGitRepositoryNotFoundError } from '../../server/git-errors.js';

export const REPOSITORY_ERROR_MESSAGES = messageCatalog({
  'selection.title': ['Could not open this folder: {path}', '无法打开此文件夹：{path}'],
  'selection.notRepository': [
    'This folder is not inside a Git repository.',
    '此文件夹不在 Git 仓库中。',
  ],
  'selection.chooseRepository': [
    'Choose a Git repository folder or any folder inside one.',
    '请选择 Git 仓库文件夹，或仓库中的任意文件夹。',
  ],
  'startup.missingTitle': [
    'The previously opened repository is unavailable: {path}',
    '之前打开的仓库不可用：{path}',
  ],
  'startup.notRepository': [
    'This folder is no longer inside a Git repository. Choose another local Git repository.',
    '此文件夹已不在 Git 仓库中。请选择其他本地 Git 仓库。',
  ],
  'startup.unavailableTitle': [
    'The saved repository is temporarily unavailable: {path}',
    '已保存的仓库暂时不可用：{path}',
  ],
  'document.missingTitle': [
    'This document was not found in {repository}: {file}',
    '在 {repository} 中找不到此文档：{file}',
  ],
  'document.missingHelp': [
    'It was renamed or deleted, or your copy of the repository does not have it yet. Open the repository to look for it.',
    '它已被重命名或删除，或者你的仓库副本中还没有它。请打开仓库查找。',
  ],
  'failure.unavailable.summary': [
    'Corvane cannot find the local Git command.',
    'Corvane 找不到本机 Git 命令。',
  ],
  'failure.unavailable.action': [
    'Make sure Git is installed and the desktop app can run the git command, then try again.',
    '请确认 Git 已安装，并且桌面应用可以运行 git 命令，然后重试。',
  ],
  'failure.permission.summary': [
    'Corvane does not have permission to run Git or read this folder.',
    'Corvane 没有运行 Git 或读取此文件夹的权限。',
  ],
  'failure.permission.action': [
    'Check access permissions for the Git command and repository folder, then try again.',
    '请检查 Git 命令和仓库文件夹的访问权限，然后重试。',
  ],
  'failure.unsupported.summary': [
    'The installed Git version does not support the command capability required for this operation.',
    '已安装的 Git 版本不支持此操作所需的命令功能。',
  ],
  'failure.unsupported.action': [
    'Corvane stopped the operation; repository content was not modified.',
    'Corvane 已停止操作，仓库内容没有被修改。',
  ],
  'failure.authentication.summary': ['Git authentication failed.', 'Git 身份验证失败。'],
  'failure.authentication.action': [
    'Check the Git credentials used by this repository, then try again.',
    '请检查此仓库使用的 Git 凭据，然后重试。',
  ],
  'failure.network.summary': [
    'The network or Git remote is temporarily unavailable.',
    '网络或 Git 远端暂时不可用。',
  ],
  'failure.network.action': [
    'Check the network and remote URL, then try again.',
    '请检查网络和远端地址，然后重试。',
  ],
  'failure.interrupted.summary': [
    'The Git command was interrupted before it completed.',
    'Git 命令在完成前被中断。',
  ],
  'failure.interrupted.action': [
    'Make sure no system task is terminating Git, then try again.',
    '请确认没有系统任务终止 Git，然后重试。',
  ],
  'failure.invalidOutput.summary': [
    'Git returned a result that Corvane could not recognize.',
    'Git 返回了 Corvane 无法识别的结果。',
  ],
  'failure.invalidOutput.action': [
    'Corvane stopped the operation; repository content was not modified.',
    'Corvane 已停止操作，仓库内容没有被修改。',
  ],
  'failure.default.summary': [
    'Corvane encountered a problem while reading this repository.',
    'Corvane 读取此仓库时遇到问题。',
  ],
  'failure.default.action': [
    'Make sure the folder still exists and the current user can access it, then try again.',
    '请确认此文件夹仍然存在，并且当前用户可以访问，然后重试。',
  ],
  technicalInfo: ['Technical information: {detail}', '技术信息：{detail}'],
});

type RepositoryErrorKey = keyof typeof REPOSITORY_ERROR_MESSAGES.en;

/** A document that a link or a command line names, and that is not there. */
export class MissingDocumentError extends Error {
  constructor(
    readonly file: string,
    options?: ErrorOptions,
  ) {
    super(`There is no document ${file}.`, options);
  }
}

const MAX_DETAIL_LENGTH = 240;

/** The failures with advice of their own; all others share one. */
const GUIDANCE: Partial<
  Record<ExternalCommandState, MessageName<RepositoryErrorKey, 'failure.', '.summary'>>
> = {
  unavailable: 'unavailable',
  permission_denied: 'permission',
  unsupported: 'unsupported',
  authentication_required: 'authentication',
  network_unavailable: 'network',
  interrupted: 'interrupted',
  invalid_output: 'invalidOutput',
};

/** The one line that says most of all that Git printed. */
function technicalDetail(error: unknown): string {
  const output = typeof error === 'string' ? error : externalCommandOutput(error);
  const lines = output
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);
  const line =
    lines.find((candidate) => /^(?:fatal|error):/i.test(candidate)) ??
    lines.find((candidate) => !/^(?:Command failed|usage):/i.test(candidate)) ??
    lines[0];
  return truncateText(line ?? '', MAX_DETAIL_LENGTH);
}

interface Wording {
  /** All that is said of a folder outside of any repository. */
  readonly notRepository: readonly RepositoryErrorKey[];
  /** Comes before the advice for any other failure. */
  readonly title: RepositoryErrorKey;
}

const SELECTION: Wording = {
  notRepository: ['selection.title', 'selection.notRepository', 'selection.chooseRepository'],
  title: 'selection.title',
};

const STARTUP: Wording = {
  notRepository: ['startup.missingTitle', 'startup.notRepository'],
  title: 'startup.unavailableTitle',
};

function createMessage({ notRepository, title }: Wording) {
  return (
    path: string,
    error: unknown,
    {
      locale,
      language = locale,
    }: { readonly language?: LanguageTag; readonly locale?: LanguageTag } = {},
  ): string => {
    const translate = createTranslator(REPOSITORY_ERROR_MESSAGES, language);
    if (error instanceof MissingDocumentError) {
      const names = { file: error.file, repository: basename(path) };
      return `${translate('document.missingTitle', names)}\n${translate('document.missingHelp')}`;
    }
    const state = externalCommandState(error);
    if (isGitRepositoryNotFoundError(error) || state === 'invalid_context') {
      return notRepository.map((key) => translate(key, { path })).join('\n');
    }
    const guidance = GUIDANCE[state] ?? 'default';
    const detail = technicalDetail(error);
    return [
      translate(title, { path }),
      translate(`failure.${guidance}.summary`),
      translate(`failure.${guidance}.action`),
      ...(detail ? [translate('technicalInfo', { detail })] : []),
    ].join('\n');
  };
}

/** Why a folder that the user has just chosen did not open. */
export const repositorySelectionErrorMessage = createMessage(SELECTION);

/** Why a repository that the app knew, or was asked for, did not open. */
export const startupRepositoryErrorMessage = createMessage(STARTUP);
