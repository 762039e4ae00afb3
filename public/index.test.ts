import { readdirSync, readFileSync } from 'node:fs';
import vm from 'node:vm';
import { expect, test } from 'vitest';
import { WORKBENCH_MESSAGES } from './workbench-locales.js';

const page = readFileSync(new URL('index.html', import.meta.url), 'utf8');

/** The elements that the page's main module looks up, once, when it is loaded. */
const LOOKED_UP = `
  app-shell workbench-loading workspace-sidebar-header
  file-tree sidebar-tree-tabs sidebar-sync-count tree-controls tree-search-row tree-filter
  sidebar-resizer sidebar-toggle
  repository-title repository-panel-toggle repository-panel repository-panel-close
  repository-panel-search repository-panel-list repository-panel-empty repository-panel-open
  worktree-switcher worktree-switcher-toggle worktree-switcher-menu worktree-current-name
  worktree-current-branch branch-status
  history-back history-forward document-tabs document-new mode-readonly-status theme-toggle
  floating-document-actions document-deletions-toggle document-favorite-toggle copy-share-link
  document-actions-more empty-new-document file-action-menu
  document-body document-outline document-outline-resizer document-outline-toggle
  document-workspace document-content document-empty-state source-splitter source-editor-pane
  source-editor document-remote-merge-status source-sync-status
  frontmatter-filter-toggle frontmatter-active-filters frontmatter-filter-popover
  git-change-toolbar git-change-label git-remote-status git-remote-detail git-merge-remote
  git-sync-open git-sync-panel git-sync-card git-sync-close git-sync-result git-sync-result-title
  git-sync-result-help git-sync-agent-prompt git-sync-copy-prompt
  desktop-update-panel desktop-update-title desktop-update-detail desktop-update-action
  app-dialog app-dialog-card app-dialog-title app-dialog-message app-dialog-content
  app-dialog-input-wrap app-dialog-input-label app-dialog-input app-dialog-fields app-dialog-close
  app-dialog-cancel app-dialog-confirm app-dialog-actions
  selection-popover copy-selection-popover add-selection-agent-context agent-context-widget
  agent-context-popover agent-context-toggle agent-context-toggle-count agent-context-close
  agent-context-list agent-context-empty agent-context-clear agent-context-copy
  image-popover link-popover frontmatter-field-popover
  document-search document-search-input document-search-count document-search-previous
  document-search-next document-search-close
  copy-toast ui-tooltip
`;

test('holds every element that the main module looks up, each id once', () => {
  const ids = Array.from(page.matchAll(/ id="([^"]+)"/g), ([, id]) => id);
  expect(ids).toEqual([...new Set(ids)]);
  expect(ids).toEqual(expect.arrayContaining(LOOKED_UP.trim().split(/\s+/)));
});

test('has one place for each value of the server, and two for the asset version', () => {
  expect(page.match(/__CORVANE_[A-Z_]+__/g)).toEqual([
    '__CORVANE_INITIAL_FILE__',
    '__CORVANE_INITIAL_REPO__',
    '__CORVANE_WORKTREE_ID__',
    '__CORVANE_CAN_EDIT__',
    '__CORVANE_DESKTOP_PREFERENCES__',
    '__CORVANE_TELEMETRY_ENABLED__',
    '__CORVANE_ASSET_VERSION__',
    '__CORVANE_ASSET_VERSION__',
  ]);
});

test('names only texts that the message table has', () => {
  const keys = Array.from(page.matchAll(/ data-i18n[a-z-]*="([^"]+)"/g), ([, key]) => key);
  expect(Object.keys(WORKBENCH_MESSAGES.en ?? {})).toEqual(expect.arrayContaining(keys));
});

test('is styled by class alone, since a heading of a document can carry any id', () => {
  const folder = new URL('styles/', import.meta.url);
  const sheets = readdirSync(folder).filter((name) => name.endsWith('.css'));
  const rules = sheets.map((name) => readFileSync(new URL(name, folder), 'utf8')).join('\n');
  const selectors = rules.replace(/\/\*.*?\*\/|'[^']*'/gs, '').match(/[^{};]+(?=\{)/g) ?? [];
  expect(selectors).toContainEqual(expect.stringContaining('.app-shell'));
  expect(selectors.filter((selector) => selector.includes('#'))).toEqual([]);
});

interface Start {
  readonly preferences?: Readonly<Record<string, string>>;
  readonly languages?: readonly string[];
  readonly storedTheme?: string;
  readonly systemIsDark?: boolean;
}

/** Runs the inline scripts as the browser does, before anything of the page is drawn. */
function start({ preferences, languages = ['en'], storedTheme, systemIsDark = false }: Start) {
  const root = { lang: '', dataset: { locale: '', theme: '' }, style: {}, classList: new Set() };
  const window = vm.createContext({
    document: { documentElement: root },
    navigator: { languages, platform: 'Linux x86_64' },
    localStorage: { getItem: () => storedTheme ?? null },
    matchMedia: () => ({ matches: systemIsDark }),
    location: { search: '?file=README.md' },
    URLSearchParams,
    fetch: async () => new Response('{}'),
  });
  window.window = window;
  const values = page
    .replace('__CORVANE_DESKTOP_PREFERENCES__', JSON.stringify(preferences ?? null))
    .replace(/= __CORVANE_[A-Z_]+__/g, '= null');
  for (const [, script = ''] of values.matchAll(/<script>(.*?)<\/script>/gs)) {
    vm.runInContext(script, window);
  }
  expect([root.lang, window.CORVANE_INITIAL_LOCALE]).toEqual(Array(2).fill(root.dataset.locale));
  return root.dataset;
}

test.each<[Start, string]>([
  [{ preferences: { resolvedLanguage: 'zh-CN', language: 'en' } }, 'zh-CN'],
  [{ preferences: { language: ' zh-TW ' } }, 'zh-CN'],
  [{ preferences: { language: 'fr' }, languages: ['zh-CN'] }, 'en'],
  [{ preferences: { language: 'system' }, languages: ['zh-CN'] }, 'zh-CN'],
  [{ languages: ['fr-FR', 'zh_TW', 'en'] }, 'zh-CN'],
  [{ languages: ['fr-FR'] }, 'en'],
])('with %o the page starts in %s', (values, locale) => {
  expect(start(values).locale).toBe(locale);
});

test.each<[Start, string]>([
  [{}, 'light'],
  [{ storedTheme: 'dark' }, 'dark'],
  [{ storedTheme: 'Dark' }, 'light'],
  [{ storedTheme: 'dark', preferences: { colorMode: 'light' } }, 'light'],
  [{ preferences: { colorMode: 'system' }, systemIsDark: true }, 'dark'],
  [{ preferences: { colorMode: 'system' } }, 'light'],
])('with %o the page starts %s', (values, theme) => {
  expect(start(values).theme).toBe(theme);
});
