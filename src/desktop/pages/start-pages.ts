// The pages that need no server: home, and what covers the window while a repository comes or goes.
// Each is one document with all that it needs, since it is loaded from a data address.
import { readFileSync } from 'node:fs';
import type { LanguageTag } from '../../../public/i18n.js';
import { trimmedText } from '../../../public/json-value.js';
import { REPOSITORY_PANEL_OPEN_URL } from '../../../public/repository-panel.js';
import { effectiveColorScheme, normalizeColorMode } from '../../../public/settings-preferences.js';
import { appDisplayName, BUILD_INFO } from '../../build-info.js';
import { releaseDateLabel } from '../../build-labels.js';
import { escapeText } from '../../content/html-escape.js';
import { CORVANE_PRODUCT_NAME } from '../../product-identity.js';
import type { BuildInfo } from '../../types/build-info.js';
import type { DesktopMessageKey, DesktopTranslator } from '../texts/desktop-messages.js';
import { createDesktopTranslator } from '../texts/translators.js';

/** Leads from the home page back to the repository that is open behind it. */
export const SHOW_WORKBENCH_URL = 'corvane://show-workbench';

const BACKGROUND = { light: '#f6f7f9', dark: '#111214' };

const STYLES = readFileSync(new URL('styles.css', import.meta.url), 'utf8');

/** The page follows the system and the settings without being loaded anew. */
const COLORS_SCRIPT = `const { dataset } = document.documentElement;
const systemDark = matchMedia('(prefers-color-scheme: dark)');
const showColors = () => {
  const system = systemDark.matches ? 'dark' : 'light';
  dataset.theme = dataset.colorMode === 'system' ? system : dataset.colorMode;
};
showColors();
systemDark.addEventListener('change', showColors);
addEventListener('tessen-desktop-preferences', (event) => {
  event.preventDefault();
  const colorMode = event.detail?.colorMode;
  if (!['system', 'light', 'dark'].includes(colorMode)) return;
  dataset.colorMode = colorMode;
  showColors();
});`;

const PRODUCT_MARK =
  '<svg class="product-mark" viewBox="0 0 32 32" aria-hidden="true"><rect width="32" height="32" rx="8"/><path d="M21.3 11.5a7 7 0 1 0 0 9"/></svg>';

interface StartPagePreferences {
  readonly language?: string;
  readonly colorMode?: string;
}

interface PageOptions {
  readonly preferences?: StartPagePreferences;
  readonly systemLanguages?: readonly LanguageTag[];
  /** The window's buttons lie over the page, and the page moves the window. */
  readonly isMac?: boolean;
}

/** One thing that the workbench needs of the machine, as the home page tells of it. */
export interface HomePageCheck {
  readonly id: string;
  readonly label: string;
  readonly status: string;
  readonly message: string;
  /** Its answer is still on the way. */
  readonly isPending?: boolean;
}

export interface ProgressTexts {
  readonly title?: string;
  readonly message?: string;
}

/** The background of every page of the app, so that none flashes while it loads. */
export function desktopPageBackgroundColor(
  { colorMode }: StartPagePreferences = {},
  { systemDark = false }: { readonly systemDark?: boolean } = {},
): string {
  return BACKGROUND[effectiveColorScheme(colorMode, { systemDark })];
}

export function htmlDataUrl(html: string): string {
  return `data:text/html;charset=utf-8,${encodeURIComponent(html)}`;
}

function pageHtml(
  title: string,
  main: string,
  { locale }: DesktopTranslator,
  { preferences, isMac = false }: PageOptions,
): string {
  const colorMode = normalizeColorMode(preferences?.colorMode);
  return `<!doctype html>
<html lang="${locale}" data-color-mode="${colorMode}"${isMac ? ' class="is-mac-window"' : ''}>
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${escapeText(title)}</title>
<style>${STYLES}
:root { --app: light-dark(${BACKGROUND.light}, ${BACKGROUND.dark}); }</style>
<script>${COLORS_SCRIPT}</script>
</head>
<body>
${main}
</body>
</html>`;
}

export function desktopProgressHtml({
  title,
  message,
  ...options
}: ProgressTexts & PageOptions = {}): string {
  const { preferences, systemLanguages = [] } = options;
  const translate = createDesktopTranslator(preferences, { systemLanguages });
  const heading = title ?? translate('home.progressTitle');
  const main = `<main class="transition" aria-busy="true">
<span class="transition-spinner" aria-hidden="true"></span>
<h1>${escapeText(heading)}</h1>
<p>${escapeText(message ?? translate('home.progressMessage'))}</p>
</main>`;
  return pageHtml(`${heading} - ${CORVANE_PRODUCT_NAME}`, main, translate, options);
}

/** One row of the checks, which can also take the place of its earlier self in the page. */
export function homeCheckHtml(
  { id, label, status, message, isPending = false }: HomePageCheck,
  translate: DesktopTranslator,
): string {
  const isKnown = status === 'ok' || status === 'error';
  const statusLabel = isPending
    ? translate('home.pending')
    : translate(isKnown ? `home.status.${status}` : 'home.status.warn');
  const tone = isPending ? 'pending' : isKnown ? status : 'warning';
  // An option of a command stays in one piece where the line breaks.
  const text = escapeText(message).replace(/--[\w-]+/g, '<span>$&</span>');
  return `<li class="check" data-check="${escapeText(id)}">
<h3>${escapeText(label)}</h3>
<span class="has-tone" data-tone="${tone}">${escapeText(statusLabel)}</span>
<p>${text}</p>
</li>`;
}

function checksHtml(checks: readonly HomePageCheck[], translate: DesktopTranslator): string {
  const none: HomePageCheck = {
    id: '',
    label: translate('home.environment'),
    status: '',
    message: translate('home.preparingChecks'),
    isPending: true,
  };
  const rows = checks.length > 0 ? checks : [none];
  return rows.map((check) => homeCheckHtml(check, translate)).join('\n');
}

/** Without it no repository can be opened. */
export function hasGit(checks: readonly Pick<HomePageCheck, 'id' | 'status'>[]): boolean {
  return checks.some(({ id, status }) => id === 'git-command' && status === 'ok');
}

function readinessHtml(isReady: boolean, translate: DesktopTranslator): string {
  const text = (key: DesktopMessageKey) => escapeText(translate(key));
  if (!isReady) {
    return `<div class="readiness" data-next-action="blocked">
<p class="has-tone" data-tone="error">${text('home.blockedTitle')}</p>
<p>${text('home.blockedMessage')}</p>
<p>${text('home.blockedAction')}</p>
</div>
<span class="button start-action" role="button" aria-disabled="true">${text('home.chooseRepository')}</span>`;
  }
  return `<div class="readiness" data-next-action="allowed">
<p class="has-tone" data-tone="ok">${text('home.readyTitle')}</p>
<p>${text('home.readyMessage')}</p>
</div>
<a class="button is-primary start-action" href="${REPOSITORY_PANEL_OPEN_URL}">${text('home.chooseRepository')}</a>`;
}

function wayBackHtml(openRepository: string, translate: DesktopTranslator): string {
  if (openRepository === '') return '';
  const text = translate('home.backToRepository', { repo: openRepository });
  return `<a class="button start-action" href="${SHOW_WORKBENCH_URL}">${escapeText(text)}</a>`;
}

function errorHtml(errorMessage: string): string {
  if (errorMessage === '') return '';
  const lines = errorMessage.split('\n').map((line) => `<p>${escapeText(line)}</p>`);
  return `<div class="error-box" role="alert">${lines.join('\n')}</div>`;
}

function buildLineHtml(buildInfo: BuildInfo, translate: DesktopTranslator): string {
  const version = trimmedText(buildInfo.version);
  const parts = [
    version && translate('home.version', { version }),
    releaseDateLabel(buildInfo, { language: translate.locale }),
  ].filter(Boolean);
  return parts.length > 0 ? `<p class="build-line">${escapeText(parts.join(' · '))}</p>` : '';
}

export function desktopHomeHtml({
  checks = [],
  errorMessage = '',
  openRepository = '',
  buildInfo = BUILD_INFO,
  ...options
}: PageOptions & {
  readonly checks?: readonly HomePageCheck[];
  /** Empty without an error. */
  readonly errorMessage?: string;
  /** The name of the one that stays open behind the page. */
  readonly openRepository?: string;
  readonly buildInfo?: BuildInfo;
} = {}): string {
  const { preferences, systemLanguages = [] } = options;
  const translate = createDesktopTranslator(preferences, { systemLanguages });
  const text = (key: DesktopMessageKey) => escapeText(translate(key));
  const isReady = hasGit(checks);
  const name = appDisplayName(buildInfo);
  const main = `<main class="start">
<div class="start-lead">
${PRODUCT_MARK}
<h1>${escapeText(name)}</h1>
<p class="start-subtitle">${text('home.subtitle')}</p>
<p class="start-introduction">${text('home.introduction')}</p>
${readinessHtml(isReady, translate)}
${wayBackHtml(openRepository, translate)}
</div>
<div class="start-details">
${errorHtml(errorMessage)}
<section class="start-section">
<h2>${text('home.environment')}</h2>
<ul class="checks">
${checksHtml(checks, translate)}
</ul>
</section>
</div>
${buildLineHtml(buildInfo, translate)}
</main>`;
  return pageHtml(name, main, translate, options);
}
