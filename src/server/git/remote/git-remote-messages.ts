import { createTranslator, messageCatalog, type Translator } from '../../../../public/i18n.js';
import type { MessageLanguage } from '../sync/git-sync-messages.js';

export const REMOTE_SYNC_MESSAGES = messageCatalog({
  'result.title': ['Remote merge needs attention', '合并远端修改需要处理'],
  'result.help': [
    'Nothing was merged. Try again in a moment. Corvane left your local files uncommitted. Copy the prompt only if you want an AI Agent to continue.',
    '没有合并任何内容，请稍后重试。Corvane 会保留本地文件为未提交状态。只有需要 AI Agent 继续处理时，才复制下面的提示词。',
  ],
  'help.diverged': [
    'Changes of yours wait here to be published, and others have arrived at the remote. Nothing was changed. “Sync and publish” brings both together; if it fails, hand the text below to an AI Agent or to somebody who knows Git.',
    '你有修改等待发布，同时远端也有新的修改。没有改动任何内容。“同步并发布”会把两边合在一起；如果失败，请把下面的文字交给 AI Agent 或熟悉 Git 的人处理。',
  ],
  'help.outside': [
    'Commits that Corvane did not make wait here, perhaps those of an AI Agent, and others have arrived at the remote. Nothing was changed. To have both brought together, hand the text below to an AI Agent or to somebody who knows Git; then choose “Sync and publish”.',
    '此处有不是由 Corvane 创建的提交（可能来自 AI Agent）等待发布，同时远端也有新的修改。没有改动任何内容。请把下面的文字交给 AI Agent 或熟悉 Git 的人，让他们把两边合在一起，然后点击“同步并发布”。',
  ],
  'help.outdated': [
    'Somebody rewrote this branch at the remote, and commits that were taken off it are still here. Nothing was changed. To get the new branch here without publishing the old one again, hand the text below to an AI Agent or to somebody who knows Git.',
    '有人改写了远端的此分支，而从中移除的提交仍在本机。没有改动任何内容。要在本机取得新的分支而不再次发布旧的内容，请把下面的文字交给 AI Agent 或熟悉 Git 的人处理。',
  ],
  'help.recovery': [
    'The merge stopped halfway, and not everything could be put back. Your text is kept in Git under the recovery ref below. Before you go on writing, hand the text below to an AI Agent or to somebody who knows Git.',
    '合并中途停止，未能完全恢复。你的文字保存在 Git 的恢复引用中（见下文）。继续写作之前，请把下面的文字交给 AI Agent 或熟悉 Git 的人处理。',
  ],
  'error.noBranch': [
    'The current worktree is not on a branch, so Corvane cannot check its remote branch.',
    '当前工作树不在分支上，Corvane 无法检查对应的远端分支。',
  ],
  'error.noOrigin': ['Git remote `origin` is not configured.', '尚未配置 Git 远端 `origin`。'],
  'error.remoteBranchMissing': [
    'Remote branch origin/{branch} does not exist yet.',
    '远端分支 origin/{branch} 尚不存在。',
  ],
  'error.diverged': [
    'The current branch and origin/{branch} have diverged. Corvane did not rewrite either history.',
    '当前分支与 origin/{branch} 已经分叉。Corvane 没有改写任何一侧的历史。',
  ],
  'error.remoteChanged': [
    'The fetched remote version changed before Corvane could apply it. Nothing was changed; Corvane will check the newer version.',
    '准备应用期间，已获取的远端版本发生了变化。Corvane 没有修改工作区，并会按较新的版本重新检查。',
  ],
  'error.preparationExpired': [
    'The prepared remote update expired before it could be applied. Nothing was changed; Corvane will prepare it again.',
    '远端更新的准备结果在应用前已经失效。Corvane 没有修改工作区，并会重新准备。',
  ],
  'error.confirmLocalChanges': [
    'Local files changed while Corvane checked the remote. Review the changes and choose “Merge remote changes” if you want to continue.',
    '检查远端期间本地文件发生了变化。请查看改动，并在愿意继续时点击“合并远端修改”。',
  ],
  'error.workspaceChanged': [
    'The workspace changed while Corvane prepared the remote merge. Nothing was applied. Try again after the current edit is saved.',
    '准备合并期间工作区仍在变化。Corvane 没有应用任何修改；请等待当前编辑保存后重试。',
  ],
  'error.conflict': [
    'The remote update conflicts with local edits. Corvane did not apply the merge to the real workspace.',
    '远端更新与本地编辑发生冲突。Corvane 没有把冲突应用到真实工作区。',
  ],
  'error.rollback': [
    'Corvane could not fully roll back an interrupted remote merge. Preserve the recovery ref and hand the repository to an AI Agent.',
    'Corvane 未能完整回退一次中断的远端合并。请保留恢复引用，并交给 AI Agent 处理。',
  ],
  'prompt.title': ['Please finish this Corvane remote merge:', '请继续处理 Corvane 的远端合并：'],
  'prompt.repository': ['Repository: {repo}', '仓库：{repo}'],
  'prompt.repositoryPath': ['Repository path: {path}', '仓库路径：{path}'],
  'prompt.branch': ['Current branch: {branch}', '当前分支：{branch}'],
  'prompt.step': ['Failed step: {step}', '失败步骤：{step}'],
  'prompt.error': ['Error output:', '错误输出：'],
  'prompt.recovery': ['Recovery ref: {ref}', '恢复引用：{ref}'],
  'prompt.files': ['Affected files:', '涉及文件：'],
  'prompt.goals': ['Goals:', '目标：'],
  'prompt.goal1': [
    '1. Preserve every uncommitted local change.',
    '1. 保留全部尚未提交的本地修改。',
  ],
  'prompt.goal2': [
    '2. Merge origin/{branch} into the local workspace and resolve conflicts.',
    '2. 把 origin/{branch} 合入本地工作区并处理冲突。',
  ],
  'prompt.goal3': [
    '3. Leave the result uncommitted and do not push it.',
    '3. 最终结果保持未提交，不要推送。',
  ],
  'prompt.diverged.goal2': [
    '2. Bring the commits of {branch} and those of origin/{branch} together, without any that somebody took off origin/{branch}, resolve conflicts, and finish the merge or rebase.',
    '2. 把 {branch} 与 origin/{branch} 的提交合在一起，但不要恢复已从 origin/{branch} 移除的提交；处理冲突，并完成合并或变基。',
  ],
  'prompt.diverged.goal3': [
    '3. Do not push: the user publishes from Corvane.',
    '3. 不要推送：由用户在 Corvane 中发布。',
  ],
  'recovery.left': [
    'An earlier merge was interrupted. Your changes from before it are kept in {ref}. This command brings them back: {command}',
    '之前的一次合并被中断。合并前的本地修改保存在 {ref}，运行此命令即可取回：{command}',
  ],
});

export type RemoteSyncMessageKey = keyof typeof REMOTE_SYNC_MESSAGES.en;

export type RemoteSyncTranslator = Translator<RemoteSyncMessageKey>;

export function remoteSyncTranslator({ locale, language }: MessageLanguage): RemoteSyncTranslator {
  return createTranslator(REMOTE_SYNC_MESSAGES, locale ?? language);
}
