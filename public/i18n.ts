export const DEFAULT_LOCALE = 'en';
export const SUPPORTED_LOCALES = Object.freeze(['en', 'zh-CN'] as const);

export type Locale = (typeof SUPPORTED_LOCALES)[number];

type MessageTable<Key extends string = string> = Readonly<Record<Key, string>>;

/** A module's texts in every language. */
export type MessageCatalog<Key extends string = string> = Readonly<
  Record<Locale, MessageTable<Key>>
>;

/** Each key with its text in English and in Simplified Chinese. */
type MessagePairs<Key extends string = string> = Readonly<
  Record<Key, readonly [english: string, chinese: string]>
>;

export function messageCatalog<Key extends string>(texts: MessagePairs<Key>): MessageCatalog<Key>;
export function messageCatalog(texts: MessagePairs): MessageCatalog {
  const tableOf = (column: 0 | 1): MessageTable =>
    Object.freeze(
      Object.fromEntries(Object.entries(texts).map(([key, pair]) => [key, pair[column]])),
    );
  return Object.freeze({ en: tableOf(0), 'zh-CN': tableOf(1) });
}

/** What stands between the fixed parts of a key: of `menu.quit`, behind `menu.`, it is `quit`. */
export type MessageName<
  Key extends string,
  Before extends string,
  After extends string = '',
> = Key extends `${Before}${infer Name}${After}` ? Name : never;

export type MessageValues = Readonly<Record<string, string | number>>;

export interface Translator<Key extends string = string> {
  (key: Key, values?: MessageValues): string;
  /** For a key that nobody could check: it brings what to show where there is no such text. */
  (key: string, values: MessageValues, fallback: string): string;
  readonly locale: Locale;
}

/** Any language tag, also none. */
export type LanguageTag = string | null | undefined;

function localeOfTag(value: LanguageTag): Locale | null {
  const tag = (value ?? '').trim().replaceAll('_', '-').toLowerCase();
  if (tag === 'zh' || tag.startsWith('zh-')) return 'zh-CN';
  if (tag === 'en' || tag.startsWith('en-')) return 'en';
  return null;
}

export function normalizeLocaleTag(
  value: LanguageTag,
  fallback: LanguageTag = DEFAULT_LOCALE,
): Locale {
  return (
    localeOfTag(value) ?? SUPPORTED_LOCALES.find((locale) => locale === fallback) ?? DEFAULT_LOCALE
  );
}

/** The locale for a user's preference; only "system" (or none) asks the platform's languages. */
export function resolveLocalePreference(
  language: LanguageTag = 'system',
  systemLanguages: readonly LanguageTag[] | LanguageTag = [],
): Locale {
  const preferred = localeOfTag(language);
  if (preferred) return preferred;
  const preference = (language ?? '').trim().toLowerCase();
  if (preference !== '' && preference !== 'system') return DEFAULT_LOCALE;
  const languages = typeof systemLanguages === 'object' ? systemLanguages : [systemLanguages];
  for (const candidate of languages ?? []) {
    const locale = localeOfTag(candidate);
    if (locale) return locale;
  }
  return DEFAULT_LOCALE;
}

/** Fills `{name}` placeholders; one without a value stays as written, so that it is noticed. */
export function formatMessage(template: string | undefined, values: MessageValues = {}): string {
  return (template ?? '').replace(/\{([A-Za-z0-9_]+)\}/g, (placeholder, name: string) =>
    Object.hasOwn(values, name) ? String(values[name]) : placeholder,
  );
}

/** A text that the language lacks is answered from the English table. */
export function createTranslator<Key extends string>(
  messages: MessageCatalog<Key> | null | undefined,
  locale: LanguageTag = DEFAULT_LOCALE,
): Translator<Key> {
  const resolved = normalizeLocaleTag(locale);
  const tables: readonly (MessageTable | undefined)[] = [
    messages?.[resolved],
    messages?.[DEFAULT_LOCALE],
  ];
  const translate = (key: string, values: MessageValues = {}, fallback = key): string => {
    const table = tables.find((candidate) => candidate && Object.hasOwn(candidate, key));
    return formatMessage(table?.[key] ?? fallback, values);
  };
  return Object.assign(translate, { locale: resolved });
}

/** What `localizeDocument` needs of an element; the module also runs where there is no page. */
interface LocalizableElement {
  textContent: string | null;
  getAttribute(name: string): string | null;
  setAttribute(name: string, value: string): void;
}

interface LocalizableRoot {
  readonly documentElement?: LocalizableElement | null;
  readonly ownerDocument?: { readonly documentElement: LocalizableElement | null } | null;
  querySelectorAll(selector: string): Iterable<LocalizableElement>;
}

const MARKED_ATTRIBUTES = [
  'title',
  'data-ui-tooltip',
  'placeholder',
  'aria-label',
  'data-empty-label',
] as const;

/** Writes the texts of all elements that carry a `data-i18n…` marker below the root. */
export function localizeDocument(root: LocalizableRoot, translate: Translator<never>): void {
  const documentElement = root.documentElement ?? root.ownerDocument?.documentElement;
  documentElement?.setAttribute('lang', translate.locale);
  documentElement?.setAttribute('data-locale', translate.locale);

  for (const element of root.querySelectorAll('[data-i18n]')) {
    const key = element.getAttribute('data-i18n');
    if (key) element.textContent = translate(key, {}, key);
  }
  for (const attribute of MARKED_ATTRIBUTES) {
    const marker = `data-i18n-${attribute}`;
    for (const element of root.querySelectorAll(`[${marker}]`)) {
      const key = element.getAttribute(marker);
      if (key) element.setAttribute(attribute, translate(key, {}, key));
    }
  }
}
