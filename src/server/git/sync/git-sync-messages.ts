import {
  createTranslator,
  type LanguageTag,
  messageCatalog,
  type Translator,
} from '../../../../public/i18n.js';

const GIT_SYNC_MESSAGES = messageCatalog({
  'result.title': ['Sync encountered a problem', '同步遇到异常'],
  'result.newBranch': ['Nothing was published', '没有发布任何内容'],
  'result.help': [
    '{reason} Your changes are saved on this computer, but not published. Try again in a moment. If it fails again, copy the prompt and paste it into the AI Agent of your choice, or ask somebody who knows Git.',
    '{reason}你的修改已保存在本机，但尚未发布。请稍后重试；如果仍然失败，请点击复制提示词，然后粘贴到你选择的 AI Agent 中继续处理，或请熟悉 Git 的人帮忙。',
  ],
  'help.refused': [
    'Your changes are saved on this computer. {reason}',
    '你的修改已保存在本机。{reason}',
  ],
  'help.newBranch': [
    'Your words stay saved on this computer, in the branch “{branch}”. To bring them to the branch where they belong, hand the text below to an AI Agent or to somebody who knows Git.',
    '你的文字仍保存在本机的分支“{branch}”中。要把它们放到所属的分支，请把下面的文字交给 AI Agent 或熟悉 Git 的人处理。',
  ],
  'help.commit': [
    'Your changes are saved on this computer, but the checks of this repository did not accept them. The prompt for an AI Agent says what they found.',
    '你的修改已保存在本机，但没有通过此仓库的检查。给 AI Agent 的提示词说明了检查结果。',
  ],
  'help.silentCommit': [
    'Your changes are saved on this computer, but a check of this repository, or the program that signs for you, gave no answer. Try again. If there is none again, hand it off to an AI Agent.',
    '你的修改已保存在本机，但此仓库的检查或为你签名的程序没有回应。请重试；如果仍然没有回应，请交给 AI Agent 处理。',
  ],
  'help.unsigned': [
    'Your changes are saved on this computer, but Git could not sign them with your key. Unlock the key, then try again. The prompt for an AI Agent says what went wrong.',
    '你的修改已保存在本机，但 Git 无法用你的密钥签名。请先解锁密钥，然后重试。给 AI Agent 的提示词说明了原因。',
  ],
  'help.locked': [
    'Your changes are saved on this computer. Another program is working with Git here, so try again in a moment. If it fails again, hand it off to an AI Agent.',
    '你的修改已保存在本机。其他程序正在此处使用 Git，请稍后重试；如果仍然失败，请交给 AI Agent 处理。',
  ],
  'help.damaged': [
    'Your changes are saved on this computer, but files that Git needs here are missing or damaged. A service that keeps this folder in step with another computer can cause that: let it finish, then try again. If it fails again, hand it off to an AI Agent.',
    '你的修改已保存在本机，但 Git 在此处需要的文件缺失或损坏。在多台电脑之间同步此文件夹的服务可能造成这种情况：请等它完成，然后重试；如果仍然失败，请交给 AI Agent 处理。',
  ],
  'help.diskFull': [
    'Your changes are saved on this computer, but its disk is full, so they are not published yet. Make some room, then publish again.',
    '你的修改已保存在本机，但磁盘已满，因此尚未发布。请先腾出空间，然后再次发布。',
  ],
  'help.push': [
    'Your changes are saved on this computer, but the remote did not take them. The prompt for an AI Agent says why. If they hold a password or a very large file, take that out and publish again. If somebody else published at the same moment, trying again helps. If not, ask the people who look after the repository whether you may publish to this branch.',
    '你的修改已保存在本机，但远端没有接收。给 AI Agent 的提示词说明了原因。如果其中包含密码或过大的文件，请将其移除后再次发布。如果恰好有人同时发布，重试即可；否则请向仓库管理者确认你能否发布到此分支。',
  ],
  'help.signIn': [
    'The remote did not accept your sign-in. Your changes are saved on this computer; sign in to Git again, in a way that it remembers, then try again.',
    '远端没有接受你的登录信息。你的修改已保存在本机；请重新登录 Git，并让它记住登录信息，然后重试。',
  ],
  'help.oldGit': [
    'Your changes are saved on this computer, but its Git is too old to publish them. Install Git 2.38 or newer, then try again.',
    '你的修改已保存在本机，但本机的 Git 版本过旧，无法发布。请安装 Git 2.38 或更新版本，然后重试。',
  ],
  'help.remote': [
    'Your changes are saved on this computer, but the remote did not answer as it should. Check your connection and whether you still have access, then try again.',
    '你的修改已保存在本机，但远端没有正常响应。请检查网络和访问权限，然后重试。',
  ],
  'error.selectFiles': ['Select at least one file to sync.', '请选择需要同步的文件。'],
  'error.noLocalChanges': [
    'There are no local file changes to sync.',
    '当前没有需要同步的本地文件改动。',
  ],
  'error.selectedFilesUnchanged': [
    'The selected files have no local changes: {files}',
    '选中文件没有本地改动：{files}',
  ],
  'error.divergedSync': [
    'The current branch has diverged from its remote. To avoid rewriting local commits automatically, hand it off to an AI Agent before syncing again.',
    '当前分支与远端已经分叉。为避免自动改写本地提交，请交给 AI Agent 处理后再同步。',
  ],
  'error.outdated': [
    'Somebody rewrote this branch at the remote, and commits that were taken off it are still here. Hand it off to an AI Agent: only what was never published may go on top of the new branch, and nothing that was taken off may come back.',
    '有人改写了远端的此分支，而从中移除的提交仍在本机。请交给 AI Agent 处理：只有从未发布过的内容可以放到新的分支之上，已移除的内容不得恢复。',
  ],
  'error.remoteChangedWithUnselected': [
    'The remote branch has new commits, but some local changes are not selected.',
    '远端分支已有新提交，但当前仍有未勾选的本地改动。',
  ],
  'error.selectAllChanges': [
    'To avoid affecting those files during the update, select all changes and try again, or handle these unselected files first:',
    '为避免自动更新时影响这些文件，请勾选全部改动后重试，或先处理未勾选文件：',
  ],
  'error.workspaceStillChanging': [
    'The workspace kept changing while Corvane prepared the sync. Corvane did not commit the current changes. Try syncing again later.',
    '同步准备期间内容仍在变化。Corvane 没有提交当前改动，请稍后重新同步。',
  ],
  'error.noStagedChanges': [
    'The selected files have no staged changes to commit.',
    '选中文件没有可提交的 staged 改动。',
  ],
  'error.postCommitChanged': [
    'A file was saved while you were publishing, so nothing has been published yet. Publish again.',
    '发布期间又有文件保存，因此尚未发布。请再次发布。',
  ],
  'error.rebaseAbortSucceeded': [
    'Corvane exited the failed rebase automatically and restored the local commit and files.',
    'Corvane 已自动退出失败的 rebase，本地提交和文件已恢复。',
  ],
  'error.rebaseAbortFailed': [
    'Corvane could not exit the rebase automatically. Do not continue syncing; hand it off to an AI Agent.',
    'Corvane 无法自动退出 rebase；请不要继续同步，直接交给 AI Agent 处理。',
  ],
  'error.headChanged': [
    'Somebody else, perhaps an AI Agent, committed to this branch while you were publishing, so nothing has been published yet. Publish again.',
    '发布期间有人（可能是 AI Agent）在此分支上提交了修改，因此尚未发布。请再次发布。',
  ],
  'error.overtaken': [
    'Somebody else published at the same moment, so they are not published yet. Publish again.',
    '恰好有人同时发布了修改，因此尚未发布。请再次发布。',
  ],
  'error.branchChanged': [
    'Another branch is checked out here now in place of “{branch}”, perhaps by an AI Agent, so nothing has been published yet. If your changes belong there, publish again.',
    '此处现在检出的不再是“{branch}”，而是另一个分支（可能由 AI Agent 切换），因此尚未发布。如果你的修改属于那个分支，请再次发布。',
  ],
  'error.newBranch': [
    'The remote has no branch “{branch}”, so nothing has been published.',
    '远端没有分支“{branch}”，因此尚未发布。',
  ],
  'error.uncommittedBeforePublish': [
    'There are still uncommitted local changes. Finish syncing them before publishing.',
    '当前仍有未提交的本地改动，请先完成同步后再发布。',
  ],
  'error.divergedPublish': [
    'The current branch has diverged from its remote. To avoid rewriting local commits automatically, hand it off to an AI Agent before publishing.',
    '当前分支与远端已经分叉。为避免自动改写本地提交，请交给 AI Agent 处理后再发布。',
  ],
  'error.unresolvedConflicts': [
    'The repository has unresolved conflicts. Hand it off to an AI Agent first.',
    '仓库存在尚未解决的冲突，请先交给 AI Agent 处理。',
  ],
  'error.operationInProgress': [
    'A {operations} operation is in progress in the repository. Finish or cancel it first.',
    '仓库正在进行 {operations}，请先完成或取消该操作。',
  ],
  'error.remoteMissingCommit': [
    'The remote origin/{branch} does not contain this commit yet. Corvane preserved the local commit. Check the network or remote permissions, then try again.',
    '远端 origin/{branch} 尚未包含本次提交。Corvane 已保留本地提交，请检查网络或远端权限后重试。',
  ],
  'error.unknownGit': ['Unknown Git error', '未知 Git 错误'],
  'error.gitNameMissing': [
    'Git user.name is not configured. Run `git config --global user.name "Your Name"` before syncing.',
    '尚未配置 Git user.name。请先运行 `git config --global user.name "你的名字"`。',
  ],
  'error.gitEmailMissing': [
    'Git user.email is not configured. Run `git config --global user.email "you@example.com"` before syncing.',
    '尚未配置 Git user.email。请先运行 `git config --global user.email "you@example.com"`。',
  ],
  'error.originMissing': [
    'Git remote `origin` is not configured. Clone the repository from GitHub or add an origin remote before syncing.',
    '尚未配置 Git 远端 `origin`。请从 GitHub 克隆仓库，或先添加 origin 远端。',
  ],
  'state.unavailable': [
    'Git was not found. Sync has stopped.',
    '未检测到 Git 命令，当前同步已停止。',
  ],
  'state.permissionDenied': [
    'Access to Git or the repository was denied. Sync has stopped.',
    'Git 命令或仓库访问被拒绝，当前同步已停止。',
  ],
  'state.unsupported': [
    'The installed Git does not support a command required for sync.',
    '本机 Git 不支持当前同步所需的命令能力。',
  ],
  'state.invalidContext': [
    'The current directory is no longer a usable Git worktree.',
    '当前目录已经不是可用的 Git 工作区。',
  ],
  'state.authenticationRequired': [
    'Git authentication failed. Sync has stopped.',
    'Git 身份验证未通过，当前同步已停止。',
  ],
  'state.networkUnavailable': [
    'The network or Git remote is temporarily unavailable. Sync has stopped.',
    '网络或 Git 远端暂时不可用，当前同步已停止。',
  ],
  'state.interrupted': [
    'The Git command was interrupted before it completed. Sync has stopped.',
    'Git 命令在完成前被中断，当前同步已停止。',
  ],
  'state.invalidOutput': [
    'Git returned a result that Corvane could not recognize. Sync has stopped.',
    'Git 返回了 Corvane 无法识别的结果，当前同步已停止。',
  ],
  'prompt.title': ['Please resolve this Corvane sync failure:', '请处理 Corvane 同步失败：'],
  'prompt.repository': ['Repository: {repo}', '仓库：{repo}'],
  'prompt.repositoryPath': ['Repository path: {path}', '仓库路径：{path}'],
  'prompt.branch': ['Current branch: {branch}', '当前分支：{branch}'],
  'prompt.files': ['Selected files:', '选中文件：'],
  'prompt.step': ['Failed step: {step}', '失败步骤：{step}'],
  'prompt.error': ['Error output:', '错误输出：'],
  'prompt.goals': ['Goals:', '目标：'],
  'prompt.goal1': [
    "1. Preserve the Corvane user's changes to the files above.",
    '1. 保留 Corvane 用户对上述文件的修改。',
  ],
  'prompt.goal2': [
    '2. Resolve the current Git state, failed checks, or conflicts.',
    '2. 处理当前 Git 状态、检查失败或冲突。',
  ],
  'prompt.goal3': [
    '3. After the necessary checks pass, commit and push the current branch {branch}.',
    '3. 完成必要检查后，提交并推送当前分支 {branch}。',
  ],
  'prompt.newBranch.title': [
    'Please bring changes of a Corvane user to the branch where they belong:',
    '请把 Corvane 用户的修改放到所属的分支：',
  ],
  'prompt.newBranch.goal2': [
    '2. Ask the user which branch they belong to, most often the default branch of origin, and bring them there.',
    '2. 询问用户这些修改属于哪个分支（通常是 origin 的默认分支），并把它们放到那里。',
  ],
  'prompt.newBranch.goal3': [
    '3. Do not push {branch}, and leave the other commits in it as they are.',
    '3. 不要推送 {branch}，并保持其中的其他提交不变。',
  ],
});

export type GitSyncMessageKey = keyof typeof GIT_SYNC_MESSAGES.en;

/** The language of a workflow's texts; `locale` wins. */
export interface MessageLanguage {
  readonly locale?: LanguageTag;
  readonly language?: LanguageTag;
}

export function gitSyncTranslator({
  locale,
  language,
}: MessageLanguage): Translator<GitSyncMessageKey> {
  return createTranslator(GIT_SYNC_MESSAGES, locale ?? language);
}
