import type { HelpSection, FileTypeHelpRow } from '../../../public/help-content.js';
import type { Locale } from '../../../public/i18n.js';
import type { ShortcutGroup } from '../../../public/keyboard-shortcuts.js';
import {
  effectiveColorScheme,
  resolveLanguagePreference,
} from '../../../public/settings-preferences.js';
import type { UserPreferences } from '../../types/preferences.js';
import { runInPage } from '../pages/run-in-page.js';
import type { Page, Shell, ShellView, ShellWindow } from '../shell/types.js';
import { preferredSystemLanguages } from '../texts/language.js';
import { coverWindow } from '../window/cover-window.js';
import { SETTINGS_CHANNELS } from './bridge.js';
import { normalizeExternalUrl } from './external-url.js';
import {
  normalizeSettingsAction,
  normalizeSettingsPreferencePatch,
  normalizeSettingsPreferences,
} from './requests.js';
import { normalizeSettingsSection, type SettingsSection } from './sections.js';

export interface SettingsHelpSection extends HelpSection {
  /** Shown as a table below the text. */
  readonly fileTypes?: readonly FileTypeHelpRow[];
}

interface SettingsContent {
  readonly helpSections: readonly SettingsHelpSection[];
  readonly shortcutGroups: readonly ShortcutGroup[];
}

/** All that the page shows. */
export interface SettingsCenterModel extends SettingsContent {
  readonly preferences: UserPreferences;
  readonly resolvedLanguage: Locale;
  /** Empty until it is known: it takes its time. */
  readonly status: object;
}

interface SettingsCenterOptions {
  readonly shell: Shell;
  readonly mainWindow: ShellWindow;
  readonly getPreferences: () => unknown;
  /** Answers the saved preferences. */
  readonly savePreferences: (patch: Partial<UserPreferences>) => Promise<unknown>;
  readonly getStatus: (language: Locale) => Promise<object>;
  readonly getContent: (language: Locale) => SettingsContent;
  readonly checkForUpdates: () => Promise<unknown>;
}

/** The settings and help, laid over the main window. */
export interface SettingsCenter {
  readonly visible: boolean;
  readonly section: SettingsSection;
  /** Null until it was first shown. */
  readonly page: Page | null;
  readonly show: (section?: string) => Promise<ShownSettings>;
  readonly hide: () => boolean;
  readonly resize: () => boolean;
  readonly refresh: () => Promise<boolean>;
  readonly destroy: () => void;
}

interface ShownSettings {
  /** False when it was hidden, or shown at another section, before it was ready. */
  readonly shown: boolean;
  readonly section: SettingsSection;
  readonly model?: SettingsCenterModel;
}

const PAGE_URL = new URL('index.html', import.meta.url);

/** So that the page has its colours before it first shows itself. */
const COLORS_FUNCTION = `(theme, colorMode) => {
  Object.assign(document.documentElement.dataset, { theme, colorMode });
}`;

function isSettingsPage(address: string): boolean {
  try {
    const target = new URL(address);
    target.hash = '';
    return target.href === PAGE_URL.href;
  } catch {
    return false;
  }
}

/** The page goes nowhere else: what may be opened at all opens outside of the app. */
function protectSettingsNavigation(page: Page, shell: Shell): void {
  const openOutside = (address: string) => {
    const url = normalizeExternalUrl(address);
    if (url) shell.openExternal(url).catch(() => undefined);
  };
  page.onOpenWindow(openOutside);
  page.onNavigate((address) => {
    const isOwn = isSettingsPage(address);
    if (!isOwn) openOutside(address);
    return isOwn;
  });
}

export function createSettingsCenterController({
  shell,
  mainWindow,
  getPreferences,
  savePreferences,
  getStatus,
  getContent,
  checkForUpdates,
}: SettingsCenterOptions): SettingsCenter {
  let view: ShellView | null = null;
  let pageLoad: Promise<void> | null = null;
  let isAttached = false;
  let isVisible = false;
  let isDestroyed = false;
  let activeSection: SettingsSection = 'general';
  /** They count up whenever an answer that is still awaited would come too late. */
  let showGeneration = 0;
  let statusGeneration = 0;

  const initialModel = (saved?: unknown): SettingsCenterModel => {
    const preferences = normalizeSettingsPreferences(saved ?? getPreferences());
    const resolvedLanguage = resolveLanguagePreference(preferences.language, {
      systemLanguages: preferredSystemLanguages(shell),
    });
    return { preferences, resolvedLanguage, status: {}, ...getContent(resolvedLanguage) };
  };
  const fullModel = async (saved?: unknown): Promise<SettingsCenterModel> => {
    const model = initialModel(saved);
    return { ...model, status: await getStatus(model.resolvedLanguage) };
  };

  const createView = (): ShellView => {
    const created = shell.createView({ settingsBridge: true });
    protectSettingsNavigation(created.page, shell);
    return created;
  };
  const loadPage = async ({ page }: ShellView): Promise<void> => {
    if (await page.load(PAGE_URL.href)) return;
    pageLoad = null;
    throw new Error('The settings page could not be loaded.');
  };

  /** Answers whether the status came in time to be shown. */
  const pushStatus = async (language: () => Locale): Promise<boolean> => {
    const generation = showGeneration;
    statusGeneration += 1;
    const ownStatus = statusGeneration;
    try {
      await pageLoad;
      const status = await getStatus(language());
      const isWanted = isVisible && generation === showGeneration && ownStatus === statusGeneration;
      if (isWanted) view?.page.push(SETTINGS_CHANNELS.show, { status });
      return isWanted;
    } catch {
      return false;
    }
  };

  const center: SettingsCenter = {
    get visible() {
      return isVisible;
    },
    get section() {
      return activeSection;
    },
    get page() {
      return view?.page ?? null;
    },

    async show(wanted = 'general') {
      if (isDestroyed) throw new Error('Settings center has been destroyed.');
      if (mainWindow.destroyed()) throw new Error('Settings center window is no longer available.');
      showGeneration += 1;
      const generation = showGeneration;
      const isCurrent = () => generation === showGeneration;
      const overtaken = () => ({ shown: false, section: activeSection });
      const section = normalizeSettingsSection(wanted);
      activeSection = section;
      const shown = (view ??= createView());
      pageLoad ??= loadPage(shown);
      isVisible = true;
      try {
        await pageLoad;
      } catch (error) {
        if (!isCurrent()) return overtaken();
        isVisible = false;
        throw error;
      }
      if (!isCurrent()) return overtaken();

      const model = initialModel();
      const { colorMode } = model.preferences;
      const theme = effectiveColorScheme(colorMode, { systemDark: shell.systemDark() });
      await runInPage(shown.page, COLORS_FUNCTION, [theme, colorMode]).catch(() => undefined);
      if (!isCurrent()) return overtaken();

      shown.page.push(SETTINGS_CHANNELS.show, { section, model });
      if (!isAttached) mainWindow.addView(shown);
      isAttached = true;
      center.resize();
      shown.page.focus();
      void pushStatus(() => model.resolvedLanguage);
      return { shown: true, section, model };
    },

    hide() {
      if (isDestroyed) return false;
      showGeneration += 1;
      statusGeneration += 1;
      isVisible = false;
      const attachedView = isAttached ? view : null;
      isAttached = false;
      if (mainWindow.destroyed()) return true;
      if (attachedView) mainWindow.removeView(attachedView);
      mainWindow.page.focus();
      return true;
    },

    resize() {
      if (!view || mainWindow.destroyed()) return false;
      coverWindow(mainWindow, view);
      return true;
    },

    refresh: async () => isVisible && pushStatus(() => initialModel().resolvedLanguage),

    destroy() {
      if (isDestroyed) return;
      center.hide();
      isDestroyed = true;
      for (const end of subscriptions) end();
      if (view?.page.destroyed() === false) view.close();
      view = null;
      pageLoad = null;
    },
  };

  /** Only the page of the settings itself is answered. */
  const answer = (channel: string, respond: (payload: unknown) => Promise<unknown>) =>
    shell.onRequest(channel, async (from, payload) => {
      if (!view || view.page.destroyed() || from !== view.page) {
        throw new Error('Settings center IPC sender is not authorized.');
      }
      return respond(payload);
    });

  const updatePreferences = async (payload: unknown) => {
    const patch = normalizeSettingsPreferencePatch(payload);
    if (Object.keys(patch).length === 0) {
      return { ok: false, preferences: normalizeSettingsPreferences(getPreferences()) };
    }
    const isLanguageNew = patch.language !== undefined;
    // A status that is on its way is in the old language, also one that was begun during the save.
    if (isLanguageNew) statusGeneration += 1;
    const preferences = normalizeSettingsPreferences(await savePreferences(patch));
    if (!isLanguageNew) return { ok: true, preferences };
    statusGeneration += 1;
    const model = await fullModel(preferences);
    return { ok: true, preferences: model.preferences, model };
  };

  const act = async (payload: unknown) => {
    const action = normalizeSettingsAction(payload);
    switch (action?.type) {
      case 'close':
        center.hide();
        return { ok: true };
      case 'check-for-updates':
        return { ok: true, result: await checkForUpdates() };
      case 'open-external':
        await shell.openExternal(action.url);
        return { ok: true };
      case undefined:
        throw new Error('Unsupported settings center action.');
    }
  };

  const subscriptions = [
    // A page that loads takes the keyboard, also below the settings: the workbench in a new language.
    mainWindow.page.onLoaded(() => {
      if (isAttached) view?.page.focus();
    }),
    answer(SETTINGS_CHANNELS.model, () => fullModel()),
    answer(SETTINGS_CHANNELS.preferences, updatePreferences),
    answer(SETTINGS_CHANNELS.action, act),
  ];
  return center;
}
