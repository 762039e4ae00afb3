import { readFileSync } from 'node:fs';
import { createTranslator, type LanguageTag, messageCatalog } from '../../../../public/i18n.js';
import { escapeText } from '../../../content/html-escape.js';
import type { WindowsInstallPlan } from './install-plan.js';
import type { WindowsInstallProgress } from './install.js';

/** `{version}` brings its own blank, or is empty. */
export const WINDOWS_INSTALL_PROGRESS_MESSAGES = messageCatalog({
  'action.update': ['Update', '更新'],
  'action.start': ['Start', '启动'],
  'action.install': ['Setup', '安装'],
  'heading.update': ['Updating Corvane{version}', '正在更新 Corvane{version}'],
  'heading.start': ['Starting Corvane{version}', '正在启动 Corvane{version}'],
  'heading.install': ['Preparing Corvane{version}', '正在准备 Corvane{version}'],
  message: [
    'Please wait. Corvane will finish automatically and reopen.',
    '请稍候。Corvane 会自动完成并重新打开。',
  ],
  stage: ['Starting…', '正在启动…'],
});

const STYLES = readFileSync(new URL('install-progress.css', import.meta.url), 'utf8');

const ACTIONS = {
  install: 'install',
  update: 'update',
  redirect: 'start',
  outdated: 'start',
} as const satisfies Record<WindowsInstallPlan['status'], string>;

const SCRIPT = `
const element = (id) => document.getElementById(id);
window.showInstallProgress = ({ phase, percent, title, message, detail, stage }) => {
  const part = Math.min(100, Math.max(0, Number(percent) || 0));
  document.body.dataset.phase = phase || 'working';
  element('title').textContent = title || 'Corvane';
  element('message').textContent = message || '';
  element('detail').textContent = detail || '';
  element('detail').hidden = !detail;
  element('stage').textContent = stage || message || '';
  element('percent').textContent = part + '%';
  element('bar').style.inlineSize = part + '%';
  element('track').setAttribute('aria-valuenow', part);
};`;

/** What the shell runs in the page for each step of the installation. */
export function showInstallProgressScript(progress: WindowsInstallProgress): string {
  return `showInstallProgress(${JSON.stringify(progress)})`;
}

/** The page of the small window that an installation shows. It loads nothing. */
export function windowsInstallProgressHtml({
  version = '',
  mode = 'update',
  language = 'en',
}: {
  readonly version?: string;
  readonly mode?: WindowsInstallPlan['status'];
  readonly language?: LanguageTag;
} = {}): string {
  const translate = createTranslator(WINDOWS_INSTALL_PROGRESS_MESSAGES, language);
  const action = ACTIONS[mode];
  const heading = translate(`heading.${action}`, { version: version === '' ? '' : ` ${version}` });
  return `<!doctype html>
<html lang="${translate.locale}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'; script-src 'unsafe-inline'">
<title>Corvane ${escapeText(translate(`action.${action}`))}</title>
<style>${STYLES}</style>
</head>
<body data-phase="starting">
<div class="brand">
<svg width="20" height="20" viewBox="0 0 32 32" aria-hidden="true"><rect width="32" height="32" rx="8" fill="currentColor"/><path d="M21.3 11.5a7 7 0 1 0 0 9"/></svg>
Corvane
</div>
<main>
<h1 id="title">${escapeText(heading)}</h1>
<p id="message">${escapeText(translate('message'))}</p>
<p id="detail" class="detail" hidden></p>
</main>
<div>
<div id="track" class="track" role="progressbar" aria-labelledby="title" aria-valuemin="0" aria-valuemax="100" aria-valuenow="3"><div id="bar" class="bar"></div></div>
<div class="figures"><span id="stage">${escapeText(translate('stage'))}</span><span id="percent">3%</span></div>
</div>
<script>${SCRIPT}</script>
</body>
</html>`;
}
