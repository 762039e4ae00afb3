import { type LanguageTag, createTranslator } from './i18n.js';
import { WORKBENCH_MESSAGES } from './workbench-locales.js';

export const HELP_SECTION_KEYS = [
  { id: 'repository-files', key: 'repositoryFiles', paragraphCount: 3 },
  { id: 'filters', key: 'filters', paragraphCount: 2 },
  { id: 'worktrees', key: 'worktrees', paragraphCount: 4 },
  { id: 'sync', key: 'sync', paragraphCount: 3 },
  { id: 'sharing', key: 'sharing', paragraphCount: 4 },
  { id: 'telemetry', key: 'telemetry', paragraphCount: 2 },
] as const;

export const FILE_TYPE_ROWS = [
  { files: '.md .mdx', visibility: 'default', behavior: 'document' },
  {
    files: '.avif .bmp .png .jpg .jpeg .gif .webp .svg',
    visibility: 'default',
    behavior: 'image',
  },
  { files: '.pdf', visibility: 'default', behavior: 'pdf' },
  { files: '.html .htm', visibility: 'default', behavior: 'html' },
  { files: '.csv', visibility: 'onDemand', behavior: 'csv' },
  { files: '.json', visibility: 'onDemand', behavior: 'json' },
  { files: '.ndjson .jsonl', visibility: 'onDemand', behavior: 'ndjson' },
  { files: '.yaml .yml .txt', visibility: 'onDemand', behavior: 'text' },
  { filesKey: 'help.files.code', visibility: 'onDemand', behavior: 'code' },
  { filesKey: 'help.files.other', visibility: 'onDemand', behavior: 'other' },
] as const;

export interface HelpSection {
  readonly id: string;
  readonly title: string;
  /** One text for each paragraph. */
  readonly body: readonly string[];
}

export interface FileTypeHelpRow {
  readonly files: string;
  readonly visibility: string;
  readonly behavior: string;
}

export function getCorvaneHelpSections(locale: LanguageTag = 'en'): HelpSection[] {
  const translate = createTranslator(WORKBENCH_MESSAGES, locale);
  return HELP_SECTION_KEYS.map(({ id, key, paragraphCount }) => ({
    id,
    title: translate(`help.${key}.title`),
    body: Array.from({ length: paragraphCount }, (_, index) => {
      const paragraph = `help.${key}.${index + 1}`;
      return translate(paragraph, {}, paragraph);
    }),
  }));
}

export function getFileTypeHelpRows(locale: LanguageTag = 'en'): FileTypeHelpRow[] {
  const translate = createTranslator(WORKBENCH_MESSAGES, locale);
  return FILE_TYPE_ROWS.map((row) => ({
    files: 'filesKey' in row ? translate(row.filesKey) : row.files,
    visibility: translate(`help.visibility.${row.visibility}`),
    behavior: translate(`help.behavior.${row.behavior}`),
  }));
}

export const CORVANE_HELP_SECTIONS: readonly HelpSection[] = getCorvaneHelpSections('zh-CN');
export const FILE_TYPE_HELP_ROWS: readonly FileTypeHelpRow[] = getFileTypeHelpRows('zh-CN');

function tableLine(files: string, visibility: string, behavior: string): string {
  return `${files.padEnd(28)}  ${visibility.padEnd(10)}  ${behavior}`;
}

export function corvaneHelpPlainText(locale: LanguageTag = 'zh-CN'): string {
  const translate = createTranslator(WORKBENCH_MESSAGES, locale);
  const articles = getCorvaneHelpSections(locale).map(({ title, body }) =>
    [title, ...body].join('\n'),
  );
  const fileTypes = [
    translate('help.fileTypes'),
    tableLine(
      translate('help.column.fileType'),
      translate('help.column.contentMode'),
      translate('help.column.openMethod'),
    ),
    ...getFileTypeHelpRows(locale).map(({ files, visibility, behavior }) =>
      tableLine(files, visibility, behavior),
    ),
  ];
  return [translate('help.title'), ...articles, fileTypes.join('\n')].join('\n\n');
}
