import { messageCatalog, type Translator } from '../../../public/i18n.js';

/** The texts of the menu, the start pages, the settings and the updates. */
export const DESKTOP_MESSAGES = messageCatalog({
  'common.unknown': ['Unknown', '未知'],
  'common.ok': ['OK', '好'],

  'menu.about': ['About {app}', '关于 {app}'],
  'menu.checkUpdates': ['Check for Updates...', '检查更新...'],
  'menu.settings': ['Settings...', '设置...'],
  'menu.hide': ['Hide {app}', '隐藏 {app}'],
  'menu.hideOthers': ['Hide Others', '隐藏其他'],
  'menu.showAll': ['Show All', '全部显示'],
  'menu.quit': ['Quit {app}', '退出 {app}'],
  'menu.file': ['File', '文件'],
  'menu.openRepository': ['Open Repository...', '打开仓库...'],
  'menu.repositories': ['Repositories...', '仓库...'],
  'menu.exportPdf': ['Export PDF...', '导出 PDF...'],
  'menu.removeRepository': ['Remove Repository from Corvane', '从 Corvane 移除仓库'],
  'menu.edit': ['Edit', '编辑'],
  'menu.undo': ['Undo', '撤销'],
  'menu.redo': ['Redo', '重做'],
  'menu.cut': ['Cut', '剪切'],
  'menu.copy': ['Copy', '复制'],
  'menu.paste': ['Paste', '粘贴'],
  'menu.selectAll': ['Select All', '全选'],
  'menu.findDocument': ['Find in Document', '在文档中查找'],
  'menu.view': ['View', '显示'],
  'menu.toggleSidebar': ['Toggle Sidebar', '切换侧边栏'],
  'menu.sidebarViews': ['Sidebar Views', '侧边栏视图'],
  'menu.sidebarAll': ['All', '全部'],
  'menu.sidebarFavorites': ['Favorites', '收藏'],
  'menu.sidebarSync': ['Sync', '同步'],
  'menu.toggleOutline': ['Toggle Document Navigation', '切换文档导航'],
  'menu.preview': ['Preview', 'Preview'],
  'menu.source': ['Source', 'Source'],
  'menu.live': ['Live', 'Live'],
  'menu.tabs': ['Tabs', '标签页'],
  'menu.previousTab': ['Previous Tab', '上一个标签页'],
  'menu.nextTab': ['Next Tab', '下一个标签页'],
  'menu.closeTab': ['Close Tab', '关闭标签页'],
  'menu.reload': ['Reload', '重新加载'],
  'menu.actualSize': ['Actual Size', '实际大小'],
  'menu.zoomIn': ['Zoom In', '放大'],
  'menu.zoomOut': ['Zoom Out', '缩小'],
  'menu.help': ['Help', '帮助'],
  'menu.corvaneHelp': ['Corvane Help...', 'Corvane 帮助...'],

  'home.subtitle': ['Git-based docs workbench', '基于 Git 的文档工作台'],
  'home.introduction': [
    'Choose a local Git repository to open its Markdown / MDX documentation workspace in Corvane.',
    '选择一个本地 Git 仓库，在 Corvane 中打开其中的 Markdown / MDX 文档。',
  ],
  'home.readyTitle': ['Environment ready', '环境已就绪'],
  'home.readyMessage': ['You can open a local Git repository.', '可以打开本地 Git 仓库。'],
  'home.blockedTitle': ['Environment not ready', '环境未就绪'],
  'home.blockedMessage': [
    'Corvane needs access to the Git command before it can open a local repository.',
    'Corvane 需要能够运行 Git 命令，才能打开本地仓库。',
  ],
  'home.blockedAction': [
    'Set up Git, then reopen Corvane or return to this page and try again.',
    '请先安装并配置 Git，然后重新打开 Corvane，或回到此页面重试。',
  ],
  'home.chooseRepository': ['Choose Git Repository', '选择 Git 仓库'],
  'home.backToRepository': ['Back to {repo}', '返回 {repo}'],
  'home.environment': ['Environment checks', '环境检查'],
  'home.pending': ['Pending', '等待中'],
  'home.preparingChecks': ['Preparing check results.', '正在准备检查结果。'],
  'home.status.ok': ['Ready', '正常'],
  'home.status.warn': ['Needs attention', '需要处理'],
  'home.status.error': ['Error', '错误'],
  'home.version': ['Version {version}', '版本 {version}'],
  'home.released': ['Released {date}', '发布于 {date}'],
  'home.progressTitle': ['Working', '正在处理'],
  'home.progressMessage': ['Please wait.', '请稍候。'],

  'progress.openingRepository': ['Opening repository', '正在打开仓库'],
  'progress.switchingRepository': ['Switching repository', '正在切换仓库'],
  'progress.closingRepository': ['Closing repository', '正在关闭仓库'],
  'progress.preparingWorkspace': [
    'Preparing the documentation workspace for {repo}.',
    '正在为 {repo} 准备文档工作区。',
  ],
  'progress.checkingRepository': [
    'Checking the selected folder and starting the local service.',
    '正在检查所选文件夹并启动本地服务。',
  ],
  'progress.switchingWorkspace': ['Switching from {from} to {to}.', '正在从 {from} 切换到 {to}。'],
  'progress.closingWorkspace': [
    'Closing {repo} and stopping the local service.',
    '正在关闭 {repo} 并停止本地服务。',
  ],
  'progress.restoringWorkspace': [
    'Restoring the workspace for {repo}.',
    '正在恢复 {repo} 的工作区。',
  ],

  'settings.fileTypes.title': ['Supported file types', '支持的文件类型'],
  'settings.fileTypes.body': [
    '“Always shown” files stay in the content tree. “Shown when needed” files appear temporarily when opened, referenced, matched by search, or locally changed. Switch to “All repository files” at any time to see the complete repository.',
    '“默认显示”的文件始终保留在内容树中。“按需显示”的文件在打开、被引用、搜索到或有本地修改时临时出现。随时可以切换到“全部仓库文件”查看完整的仓库。',
  ],
  'settings.version': ['Version', '版本'],
  'settings.build': ['Build', '构建'],
  'settings.releaseDate': ['Release date', '发布日期'],
  'settings.updateStatus': ['Update status', '更新状态'],
  'settings.notChecked': ['Updates have not been checked yet.', '尚未检查更新。'],
  'settings.privacy': ['Privacy & usage analytics', '隐私与使用统计'],
  'settings.analyticsOn': [
    'Usage analytics are on. Corvane sends only anonymous summaries and update state; it never sends repository names, paths, file names, search terms, document content, or Git identity.',
    '使用统计已开启。Corvane 只发送匿名汇总和更新状态，从不发送仓库名、路径、文件名、搜索词、文档内容或 Git 身份。',
  ],
  'settings.analyticsOff': [
    'Usage analytics are off. This build does not send usage analytics.',
    '使用统计已关闭。此构建不发送使用统计。',
  ],
  'settings.repository': ['Repository', '仓库'],
  'settings.workingDirectory': ['Working directory', '工作目录'],
  'settings.worktree': ['Worktree', 'Worktree'],
  'settings.mainWorkingDirectory': ['Main working directory', '主工作目录'],
  'settings.branch': ['Branch', '分支'],
  'settings.repositoryFiles': ['Repository files', '仓库文件'],
  'settings.markdownFiles': ['Markdown / MDX', 'Markdown / MDX'],
  'settings.fileCount.one': ['1 file', '1 个文件'],
  'settings.fileCount.other': ['{count} files', '{count} 个文件'],
  'settings.frontmatterRules': ['Front Matter rules', 'Front Matter 规则'],
  'settings.frontmatterDetected': [
    'Detected, with {count} filter fields: {fields}',
    '已检测到，包含 {count} 个筛选字段：{fields}',
  ],
  'settings.frontmatterNoFields': [
    'Detected, but no filter fields are available',
    '已检测到，但没有可用的筛选字段',
  ],
  'settings.frontmatterMissing': [
    'docs/frontmatter-rules.json was not found',
    '未找到 docs/frontmatter-rules.json',
  ],

  'updates.checking': ['Checking for updates…', '正在检查更新…'],
  'updates.downloading': ['Downloading and preparing the new version…', '正在下载并准备新版本…'],
  'updates.downloaded': [
    'The new version is ready and will install after Corvane quits.',
    '新版本已准备好，退出 Corvane 后会自动安装。',
  ],
  'updates.available': [
    'A new version is available and is downloading automatically.',
    '有新版本可用，正在自动下载。',
  ],
  'updates.current': ['Corvane is up to date.', 'Corvane 已是最新版本。'],
  'updates.error': ['Could not check for updates.', '无法检查更新。'],
  'updates.packageUnavailable': [
    'The update package is temporarily unavailable. Choose Retry.',
    '更新包暂时不可用，请点击重试。',
  ],
  'updates.availableVersion': [
    'Corvane {version} is available and is downloading automatically.',
    'Corvane {version} 可用，正在自动下载。',
  ],
  'updates.handoffAvailableVersion': [
    'The internal Corvane {version} release is available and is downloading automatically.',
    'Corvane {version} 内部版本可用，正在自动下载。',
  ],
  'updates.disabledDevBuild': [
    'Only a packaged Corvane dev installation can switch to the internal release.',
    '只有打包安装的 Corvane dev 才能切换到内部版本。',
  ],
  'updates.disabledSourceBuild': [
    'Community Builds do not connect to the official Corvane update service. Install a signed official build to receive updates.',
    '社区构建不连接 Corvane 官方更新服务。请安装经过签名的官方构建以获取更新。',
  ],
  'updates.disabledNoTrack': [
    'This build does not have an official update track.',
    '此构建没有官方更新轨道。',
  ],
  'updates.disabledDevelopmentMode': [
    'Development mode does not check for automatic updates.',
    '开发模式不检查自动更新。',
  ],
  'updates.checkIncomplete': [
    'The update check did not finish. Choose Retry.',
    '更新检查未完成，请点击重试。',
  ],
  'updates.downloadFailedRetry': [
    'Could not download the update. Choose Retry.',
    '无法下载更新，请点击重试。',
  ],
  'updates.downloadFailed': ['Could not download the update.', '无法下载更新。'],
  'updates.unsupportedPlatform': [
    'Automatic updates are not supported on this platform.',
    '此平台不支持自动更新。',
  ],
  'updates.checkFailed': ['Could not check for updates.', '无法检查更新。'],
  'updates.manifestInvalid': ['The update manifest is invalid.', '更新清单无效。'],
  'updates.manifestTrackMismatch': [
    'The update manifest release track does not match this build.',
    '更新清单的发布轨道与此构建不符。',
  ],
  'updates.manifestChannelMismatch': [
    'The update manifest channel does not match this build.',
    '更新清单的更新通道与此构建不符。',
  ],
  'updates.manifestPlatformMismatch': [
    'The update manifest platform does not match this build.',
    '更新清单的平台与此构建不符。',
  ],
  'updates.manifestVersionInvalid': [
    'The update manifest contains an invalid version.',
    '更新清单中的版本号无效。',
  ],
  'updates.packageUrlMissing': [
    'A new version is available, but its update package URL is missing.',
    '有新版本可用，但缺少更新包的地址。',
  ],
  'updates.saveChoiceFailedRetry': [
    'Could not save the verified update target. Choose Retry.',
    '无法保存已验证的更新目标，请点击重试。',
  ],
  'updates.saveChoiceFailed': [
    'Could not save the verified update target.',
    '无法保存已验证的更新目标。',
  ],
  'updates.prepareFailedRetry': [
    'Could not prepare the update. Choose Retry.',
    '无法准备更新，请点击重试。',
  ],
  'updates.prepareFailed': ['Could not prepare the update.', '无法准备更新。'],
});

export type DesktopMessageKey = keyof typeof DESKTOP_MESSAGES.en;

export type DesktopTranslator = Translator<DesktopMessageKey>;
