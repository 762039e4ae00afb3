import { messageCatalog } from '../../../../public/i18n.js';

/** `{version}` and `{installedVersion}` bring their own blank, or are empty. */
export const WINDOWS_INSTALL_MESSAGES = messageCatalog({
  'outdated.title': [
    'This is an older version of Corvane{version}',
    '这是较旧的 Corvane{version} 版本',
  ],
  'redirect.title': ['Corvane{version} is installed', 'Corvane{version} 已安装'],
  'outdated.message': [
    'A newer Corvane{installedVersion} is already installed. The older package will not overwrite it.',
    '已安装更新的 Corvane{installedVersion}。较旧的安装包不会覆盖它。',
  ],
  'redirect.message': ['Starting Corvane from its fixed location.', '正在从固定位置启动 Corvane。'],
  'outdated.detail': [
    'Start Corvane from the Start menu. You can delete this older extracted folder.',
    '请从“开始”菜单启动 Corvane。可以删除这个较旧的解压文件夹。',
  ],
  'redirect.detail': [
    'Continue to start Corvane from the Start menu. You can delete this and older extracted folders.',
    '以后请从“开始”菜单启动 Corvane。可以删除这个以及更早的解压文件夹。',
  ],
  'stage.fixedLocation': ['Starting from fixed location', '从固定位置启动'],
  'progress.updateTitle': ['Updating Corvane{version}', '正在更新 Corvane{version}'],
  'progress.installTitle': ['Preparing Corvane{version}', '正在准备 Corvane{version}'],
  'waiting.message': ['Closing the current version…', '正在关闭当前版本…'],
  'stage.waiting': ['Waiting for current version to exit', '等待当前版本退出'],
  'copying.message': ['Copying the new version…', '正在复制新版本…'],
  'stage.copying': ['Copying files', '复制文件'],
  'switching.message': [
    'Files copied. Switching to the new version…',
    '文件已复制，正在切换到新版本…',
  ],
  'stage.switching': ['Switching versions', '切换版本'],
  'starting.message': [
    'Starting the new version from its fixed location…',
    '正在从固定位置启动新版本…',
  ],
  'stage.starting': ['Confirming the new version', '确认新版本'],
  'complete.updateTitle': ['Corvane update complete', 'Corvane 更新完成'],
  'complete.installTitle': ['Corvane is ready', 'Corvane 已就绪'],
  'complete.updateMessage': [
    'Updated Corvane{version} has started.',
    '更新后的 Corvane{version} 已启动。',
  ],
  'complete.installMessage': [
    'Corvane{version} has started from its fixed location.',
    'Corvane{version} 已从固定位置启动。',
  ],
  'complete.automaticDetail': [
    'Temporary update files will be cleaned up automatically. Continue to start Corvane from the Start menu.',
    '临时更新文件会自动清理。以后请从“开始”菜单启动 Corvane。',
  ],
  'complete.manualDetail': [
    'Continue to start Corvane from the Start menu. You can delete this and older extracted folders.',
    '以后请从“开始”菜单启动 Corvane。可以删除这个以及更早的解压文件夹。',
  ],
  'stage.complete': ['Complete', '完成'],
});
