import {
  createTranslator,
  type LanguageTag,
  type MessageCatalog,
  type Translator,
} from '../../../../public/i18n.js';

const GIT_SYNC_MESSAGES: MessageCatalog = Object.freeze({
  en: Object.freeze({
    'result.title': 'Sync encountered a problem',
    'result.help': 'Copy the prompt and paste it into the AI Agent of your choice.',
    'error.selectFiles': 'Select at least one file to sync.',
    'error.noLocalChanges': 'There are no local file changes to sync.',
    'error.selectedFilesUnchanged': 'The selected files have no local changes: {files}',
    'error.divergedSync':
      'The current branch has diverged from its remote. To avoid rewriting local commits automatically, hand it off to an AI Agent before syncing again.',
    'error.remoteChangedWithUnselected':
      'The remote branch has new commits, but some local changes are not selected.',
    'error.selectAllChanges':
      'To avoid affecting those files during the update, select all changes and try again, or handle these unselected files first:',
    'error.workspaceStillChanging':
      'The workspace kept changing while Corvane prepared the sync. Corvane did not commit the current changes. Try syncing again later.',
    'error.noStagedChanges': 'The selected files have no staged changes to commit.',
    'error.postCommitChanged':
      'New workspace changes appeared after the commit. Corvane preserved the local commit and new changes, but did not rebase or push. Hand it off to an AI Agent to continue.',
    'error.rebaseAbortSucceeded':
      'Corvane exited the failed rebase automatically and restored the local commit and files.',
    'error.rebaseAbortFailed':
      'Corvane could not exit the rebase automatically. Do not continue syncing; hand it off to an AI Agent.',
    'error.headChanged':
      'New commits appeared on the current branch during sync. Corvane did not continue pushing. Hand it off to an AI Agent to inspect the branch.',
    'error.uncommittedBeforePublish':
      'There are still uncommitted local changes. Finish syncing them before publishing.',
    'error.divergedPublish':
      'The current branch has diverged from its remote. To avoid rewriting local commits automatically, hand it off to an AI Agent before publishing.',
    'error.unresolvedConflicts':
      'The repository has unresolved conflicts. Hand it off to an AI Agent first.',
    'error.operationInProgress':
      'A {operations} operation is in progress in the repository. Finish or cancel it first.',
    'error.remoteMissingCommit':
      'The remote origin/{branch} does not contain this commit yet. Corvane preserved the local commit. Check the network or remote permissions, then try again.',
    'error.unknownGit': 'Unknown Git error',
    'error.gitNameMissing':
      'Git user.name is not configured. Run `git config --global user.name "Your Name"` before syncing.',
    'error.gitEmailMissing':
      'Git user.email is not configured. Run `git config --global user.email "you@example.com"` before syncing.',
    'error.originMissing':
      'Git remote `origin` is not configured. Clone the repository from GitHub or add an origin remote before syncing.',
    'state.unavailable': 'Git was not found. Sync has stopped.',
    'state.permissionDenied': 'Access to Git or the repository was denied. Sync has stopped.',
    'state.unsupported': 'The installed Git does not support a command required for sync.',
    'state.invalidContext': 'The current directory is no longer a usable Git worktree.',
    'state.authenticationRequired': 'Git authentication failed. Sync has stopped.',
    'state.networkUnavailable':
      'The network or Git remote is temporarily unavailable. Sync has stopped.',
    'state.interrupted': 'The Git command was interrupted before it completed. Sync has stopped.',
    'state.invalidOutput':
      'Git returned a result that Corvane could not recognize. Sync has stopped.',
    'prompt.title': 'Please resolve this Corvane sync failure:',
    'prompt.repository': 'Repository: {repo}',
    'prompt.repositoryPath': 'Repository path: {path}',
    'prompt.branch': 'Current branch: {branch}',
    'prompt.files': 'Selected files:',
    'prompt.step': 'Failed step: {step}',
    'prompt.error': 'Error output:',
    'prompt.noError': 'No error output',
    'prompt.goals': 'Goals:',
    'prompt.goal1': "1. Preserve the Corvane user's changes to the files above.",
    'prompt.goal2': '2. Resolve the current Git state, failed checks, or conflicts.',
    'prompt.goal3':
      '3. After the necessary checks pass, commit and push the current branch {branch}.',
  }),
  'zh-CN': Object.freeze({
    'result.title': '同步遇到异常',
    'result.help': '点击复制提示词，然后粘贴到你选择的 AI Agent 中继续处理。',
    'error.selectFiles': '请选择需要同步的文件。',
    'error.noLocalChanges': '当前没有需要同步的本地文件改动。',
    'error.selectedFilesUnchanged': '选中文件没有本地改动：{files}',
    'error.divergedSync':
      '当前分支与远端已经分叉。为避免自动改写本地提交，请交给 AI Agent 处理后再同步。',
    'error.remoteChangedWithUnselected': '远端分支已有新提交，但当前仍有未勾选的本地改动。',
    'error.selectAllChanges':
      '为避免自动更新时影响这些文件，请勾选全部改动后重试，或先处理未勾选文件：',
    'error.workspaceStillChanging':
      '同步准备期间内容仍在变化。Corvane 没有提交当前改动，请稍后重新同步。',
    'error.noStagedChanges': '选中文件没有可提交的 staged 改动。',
    'error.postCommitChanged':
      '提交后工作区出现了新的修改。Corvane 已保留本地提交和新修改，但没有执行 rebase 或 push，请交给 AI Agent 继续处理。',
    'error.rebaseAbortSucceeded': 'Corvane 已自动退出失败的 rebase，本地提交和文件已恢复。',
    'error.rebaseAbortFailed':
      'Corvane 无法自动退出 rebase；请不要继续同步，直接交给 AI Agent 处理。',
    'error.headChanged':
      '同步期间当前分支出现了新的提交。Corvane 没有继续推送，请交给 AI Agent 检查分支状态。',
    'error.uncommittedBeforePublish': '当前仍有未提交的本地改动，请先完成同步后再发布。',
    'error.divergedPublish':
      '当前分支与远端已经分叉。为避免自动改写本地提交，请交给 AI Agent 处理后再发布。',
    'error.unresolvedConflicts': '仓库存在尚未解决的冲突，请先交给 AI Agent 处理。',
    'error.operationInProgress': '仓库正在进行 {operations}，请先完成或取消该操作。',
    'error.remoteMissingCommit':
      '远端 origin/{branch} 尚未包含本次提交。Corvane 已保留本地提交，请检查网络或远端权限后重试。',
    'error.unknownGit': '未知 Git 错误',
    'error.gitNameMissing':
      '尚未配置 Git user.name。请先运行 `git config --global user.name "你的名字"`。',
    'error.gitEmailMissing':
      '尚未配置 Git user.email。请先运行 `git config --global user.email "you@example.com"`。',
    'error.originMissing':
      '尚未配置 Git 远端 `origin`。请从 GitHub 克隆仓库，或先添加 origin 远端。',
    'state.unavailable': '未检测到 Git 命令，当前同步已停止。',
    'state.permissionDenied': 'Git 命令或仓库访问被拒绝，当前同步已停止。',
    'state.unsupported': '本机 Git 不支持当前同步所需的命令能力。',
    'state.invalidContext': '当前目录已经不是可用的 Git 工作区。',
    'state.authenticationRequired': 'Git 身份验证未通过，当前同步已停止。',
    'state.networkUnavailable': '网络或 Git 远端暂时不可用，当前同步已停止。',
    'state.interrupted': 'Git 命令在完成前被中断，当前同步已停止。',
    'state.invalidOutput': 'Git 返回了 Corvane 无法识别的结果，当前同步已停止。',
    'prompt.title': '请处理 Corvane 同步失败：',
    'prompt.repository': '仓库：{repo}',
    'prompt.repositoryPath': '仓库路径：{path}',
    'prompt.branch': '当前分支：{branch}',
    'prompt.files': '选中文件：',
    'prompt.step': '失败步骤：{step}',
    'prompt.error': '错误输出：',
    'prompt.noError': '无错误输出',
    'prompt.goals': '目标：',
    'prompt.goal1': '1. 保留 Corvane 用户对上述文件的修改。',
    'prompt.goal2': '2. 处理当前 Git 状态、检查失败或冲突。',
    'prompt.goal3': '3. 完成必要检查后，提交并推送当前分支 {branch}。',
  }),
});

/** The language of a workflow's texts; `locale` wins. */
export interface MessageLanguage {
  readonly locale?: LanguageTag;
  readonly language?: LanguageTag;
}

export function gitSyncTranslator({ locale, language }: MessageLanguage): Translator {
  return createTranslator(GIT_SYNC_MESSAGES, locale ?? language);
}
