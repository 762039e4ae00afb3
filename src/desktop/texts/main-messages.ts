import { messageCatalog } from '../../../public/i18n.js';

function lines(...texts: readonly string[]): string {
  return texts.join('\n');
}

function paragraphs(...texts: readonly string[]): string {
  return texts.join('\n\n');
}

/** The texts of the dialogs that only the desktop process itself shows. */
export const MAIN_MESSAGES = messageCatalog({
  'dialog.openDocumentForPdf': [
    'Open a document before exporting PDF.',
    '请先打开一个文档，再导出 PDF。',
  ],
  'dialog.exportPdf': ['Export PDF', '导出 PDF'],
  'dialog.exportPdfFailed': ['Could not export PDF.', '无法导出 PDF。'],
  'dialog.cancel': ['Cancel', '取消'],
  'dialog.close': ['Close', '关闭'],
  'dialog.acknowledge': ['OK', '好'],
  'dialog.retrySelection': ['Choose Again', '重新选择'],
  'dialog.chooseLocalRepository': ['Choose Local Repository…', '选择本地仓库…'],
  'dialog.copyAgentPrompt': ['Copy Agent Prompt', '复制 Agent 提示词'],

  'unsaved.title': ['{file} is not saved', '{file} 尚未保存'],
  'unsaved.stay': ['Stay', '留下'],
  'unsaved.leave': ['Leave without saving', '不保存并离开'],

  'worktree.unavailable': [
    'The selected worktree does not belong to this repository or is no longer available.',
    '所选 worktree 不属于此仓库，或已经不可用。',
  ],
  'worktree.switchFailed': ['Could not switch worktrees', '无法切换 worktree'],

  'link.unknownFolder': [
    'Open a folder that Corvane does not know?',
    '要打开 Corvane 不认识的文件夹吗？',
  ],
  'link.unknownFolderDetail': [
    paragraphs(
      '{folder}',
      'A link names this folder. A repository can bring programs that run as soon as it is opened, so open it only if you know where it comes from.',
    ),
    paragraphs(
      '{folder}',
      '此文件夹来自一个链接。仓库可能带有一打开就会运行的程序，请仅在你了解其来源时打开。',
    ),
  ],
  'link.openFolder': ['Open Folder', '打开文件夹'],

  'share.inspectMainFailed': ['Could not inspect the main worktree', '无法检查主工作区'],
  'share.mainWrongBranch': [
    paragraphs(
      'This repository’s main worktree is currently on {branch}.',
      'Shared links can only open in the main worktree on the main branch. Switch that worktree to main, then open the link again.',
    ),
    paragraphs(
      '此仓库的主工作区当前位于 {branch}。',
      '分享链接只能在主工作区的 main 分支上打开。请将该工作区切换到 main，然后重新打开链接。',
    ),
  ],
  'share.mainMissing': [
    'Corvane could not find an available main worktree for this repository. Make sure the main worktree still exists on this computer, then open the link again.',
    'Corvane 找不到此仓库可用的主工作区。请确认主工作区仍在这台电脑上，然后重新打开链接。',
  ],
  'share.openFailed': ['Could not open the shared link', '无法打开分享链接'],
  'share.switchPrompt': ['Switch to the main worktree?', '切换到主工作区？'],
  'share.switchRequired': [
    'Opening this shared link requires the main worktree on the main branch.',
    '打开此分享链接需要使用主工作区的 main 分支。',
  ],
  'share.currentWorktree': ['Current worktree: {worktree}', '当前工作区：{worktree}'],
  'share.otherWorktree': ['another worktree', '其他工作区'],
  'share.targetWorktree': ['Target worktree: main worktree · main', '目标工作区：主工作区 · main'],
  'share.switchAndOpen': ['Switch and Open', '切换并打开'],
  'share.inspectLatestMainFailed': ['Could not inspect the latest main', '无法检查最新 main'],
  'share.updateMainPrompt': ['Update main to open the shared content', '更新 main 以打开分享内容'],
  'share.dirtyNonOverlapping': [
    'You have {count} uncommitted files, but none overlap this update.',
    '你有 {count} 个未提交的文件，但都与此次更新不重叠。',
  ],
  'share.localChangesPreserved': ['Your local changes will be preserved.', '你的本地修改会保留。'],
  'share.preserveAndUpdate': ['Preserve Changes and Update', '保留修改并更新'],
  'share.syncRequiredPrompt': [
    'Sync local changes before opening the shared content',
    '打开分享内容前，请先同步本地修改',
  ],
  'share.syncRequiredDetail': [
    'These files have local changes. Commit them, sync main, and push before continuing:',
    '以下文件有本地修改。继续之前需要提交这些修改、同步 main 并推送：',
  ],
  'share.syncAndOpen': ['Sync and Open', '同步并打开'],
  'share.syncNote': ['Sync local files before opening a shared link', '打开分享链接前同步本地文件'],
  'share.safeUpdateFailed': ['Could not safely update main', '无法安全地更新 main'],
  'share.worktreeNotFound': [
    'The target worktree was not found on this computer',
    '在这台电脑上找不到目标 worktree',
  ],
  'share.repositoryNotAdded': [
    'This repository has not been added to Corvane',
    '此仓库尚未添加到 Corvane',
  ],
  'share.chooseRepositoryTitle': [
    'Choose the Git repository for this link',
    '选择此链接对应的 Git 仓库',
  ],
  'share.invalidRepository': [
    'The selected folder is not a usable Git repository',
    '所选文件夹不是可用的 Git 仓库',
  ],
  'share.chooseMatchingRepository': [
    'Choose the local folder for the repository in this link.',
    '请选择此链接中仓库所在的本地文件夹。',
  ],
  'share.repositoryMismatch': [
    'The selected repository does not match this link',
    '所选仓库与此链接不符',
  ],
  'share.worktreeMissingFromRepository': [
    'The selected repository does not contain the target worktree',
    '所选仓库中没有目标 worktree',
  ],
  'share.syncFailed': ['Could not sync local changes', '无法同步本地修改'],
  'share.syncIncomplete': ['Git sync did not complete.', 'Git 同步未完成。'],
  'share.fetchFailedTitle': ['Could not fetch the latest main', '无法获取最新 main'],
  'share.revisionMissingTitle': [
    'The shared revision is no longer available',
    '分享的版本已经不可用',
  ],
  'share.unpushedMainTitle': [
    'main has commits that have not been synchronized',
    'main 上有尚未同步的提交',
  ],
  'share.fetchFailedDetail': [
    'Corvane could not fetch the latest main from GitHub. Check the network and GitHub access, then open the link again.',
    'Corvane 无法从 GitHub 获取最新 main。请检查网络和 GitHub 访问权限，然后重新打开链接。',
  ],
  'share.technicalDetail': ['Technical details: {detail}', '技术信息：{detail}'],
  'share.revisionMissingDetail': [
    'origin/main no longer contains the document revision in this link. Ask the sender to create a new link.',
    'origin/main 已不再包含此链接中的文档版本。请让发送者重新创建链接。',
  ],
  'share.aheadDetail': [
    'The local main worktree has unpushed commits. Finish Git sync in Corvane, then open the link again.',
    '本地主工作区有尚未推送的提交。请在 Corvane 中完成 Git 同步，然后重新打开链接。',
  ],
  'share.divergedDetail': [
    'The local main worktree and origin/main have diverged. Ask an AI Agent to resolve the divergence and complete Git sync, then open the link again.',
    '本地主工作区与 origin/main 已经分叉。请让 AI Agent 处理分叉并完成 Git 同步，然后重新打开链接。',
  ],
  'share.unsafeDetail': [
    'The main worktree is not currently safe to open. Complete Git sync, then open the link again.',
    '主工作区目前不能安全打开。请完成 Git 同步，然后重新打开链接。',
  ],
  'share.repositoryUnknown': [
    lines(
      '{repository} is not yet in Corvane’s repository list.',
      'Choose its local folder so Corvane can verify the GitHub origin and continue opening this link.',
    ),
    lines(
      '{repository} 还不在 Corvane 的仓库列表中。',
      '请选择它所在的本地文件夹，Corvane 会核对其 GitHub origin，然后继续打开此链接。',
    ),
  ],
  'share.worktreeUnknown': [
    lines(
      'Corvane has not found worktree {worktree} for {repository} on this computer.',
      'Choose any local worktree of the repository and Corvane will continue looking for the linked worktree.',
      'If that worktree only exists on another computer, open the link on the computer where it was created.',
    ),
    lines(
      'Corvane 在这台电脑上没有找到 {repository} 的 worktree {worktree}。',
      '请选择该仓库的任意一个本地 worktree，Corvane 会继续查找链接指向的 worktree。',
      '如果该 worktree 只在另一台电脑上，请在创建链接的电脑上打开此链接。',
    ),
  ],
  'share.repositorySelectionMismatch': [
    lines(
      'This link requires {repository}.',
      'Choose a local folder for that GitHub repository; Corvane will not substitute another repository.',
    ),
    lines(
      '此链接需要 {repository}。',
      '请选择该 GitHub 仓库的本地文件夹；Corvane 不会用其他仓库代替。',
    ),
  ],

  'windows.updateFailedTitle': ['Corvane update failed', 'Corvane 更新失败'],
  'windows.updateFailedStage': ['Update failed', '更新失败'],
  'windows.updateFailed': ['Corvane could not update.', 'Corvane 无法更新。'],
  'windows.switchFailed': [
    'The new version could not be activated and the fixed installation was not restored automatically.',
    '无法启用新版本，固定安装位置也未能自动恢复。',
  ],
  'windows.backupPreserved': [
    'The previous version backup is still available at: {path}',
    '上一版本的备份仍保留在：{path}',
  ],
  'windows.installIncomplete': [
    'Corvane installation did not complete. Extract the full package and try again.',
    'Corvane 安装未完成。请完整解压安装包，然后重试。',
  ],
  'windows.noPreviousInstall': [
    'This is the first installation, so there is no previous version to restore.',
    '这是首次安装，没有可以恢复的上一版本。',
  ],
  'windows.restoredStartMenu': [
    'The previous version was restored. Start Corvane again from the Start menu; you can retry the update later.',
    '已恢复上一版本。请从“开始”菜单重新启动 Corvane；可以稍后再次更新。',
  ],
  'windows.restoredPortable': [
    'The previous version was restored. Double-click Corvane.exe in this newly extracted folder again.',
    '已恢复上一版本。请再次双击这个新解压文件夹中的 Corvane.exe。',
  ],
  'windows.previousAvailable': [
    'The previous version in the fixed installation folder is still available.',
    '固定安装文件夹中的上一版本仍然可用。',
  ],
  'windows.quitRunningTitle': ['Quit the running Corvane first', '请先退出正在运行的 Corvane'],
  'windows.quitRunningDetail': [
    paragraphs(
      'Another Corvane process is still running, so no installation files were changed.',
      'Quit the old version, then double-click Corvane.exe in this newly extracted folder again.',
    ),
    paragraphs(
      '另一个 Corvane 进程仍在运行，因此没有更改任何安装文件。',
      '请退出旧版本，然后再次双击这个新解压文件夹中的 Corvane.exe。',
    ),
  ],
  'windows.ownFolderTitle': [
    'Extract the package into a folder of its own',
    '请将安装包解压到单独的文件夹',
  ],
  'windows.ownFolderDetail': [
    paragraphs(
      'Corvane.exe lies among other files in {folder}, so nothing was copied.',
      'Extract the package into a folder of its own, then double-click Corvane.exe there.',
    ),
    paragraphs(
      'Corvane.exe 与其他文件一起位于 {folder} 中，因此没有复制任何内容。',
      '请将安装包解压到单独的文件夹，然后双击其中的 Corvane.exe。',
    ),
  ],
  'windows.prepareFailedTitle': ['Could not prepare Corvane', '无法准备 Corvane'],
  'windows.prepareFailedDetail': [
    paragraphs(
      'Corvane could not update its fixed installation folder.',
      'Quit the running Corvane, then double-click this new version again.',
    ),
    paragraphs(
      'Corvane 无法更新其固定安装文件夹。',
      '请退出正在运行的 Corvane，然后再次双击这个新版本。',
    ),
  ],
  'windows.startMenuShortcutDescription': [
    'Open Git repositories and Markdown documents in Corvane.',
    '在 Corvane 中打开 Git 仓库和 Markdown 文档。',
  ],

  'startup.configInvalidTitle': ['Corvane settings are damaged', 'Corvane 设置已损坏'],
  'startup.failedTitle': ['Corvane could not start', 'Corvane 无法启动'],
  'startup.configInvalidDetail': [
    paragraphs(
      'Corvane could not read either the settings file or its backup.',
      'To avoid overwriting repositories, appearance settings, or workspace state, the app stopped and left the existing files unchanged.',
    ),
    paragraphs(
      'Corvane 无法读取设置文件及其备份。',
      '为避免覆盖仓库列表、外观设置或工作区状态，应用已停止运行，现有文件保持不变。',
    ),
  ],
});
