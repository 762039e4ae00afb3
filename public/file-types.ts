import type { FileTypeInfo, NamedFileKind } from '../src/types/files.js';

const words = (text: string): ReadonlySet<string> => new Set(text.trim().split(/\s+/));

export const MARKDOWN_EXTENSIONS = words('.md .mdx');
export const IMAGE_EXTENSIONS = words('.avif .bmp .png .jpg .jpeg .gif .webp .svg');
export const PDF_EXTENSIONS = words('.pdf');
export const CSV_EXTENSIONS = words('.csv');
export const JSON_EXTENSIONS = words('.json');
export const NDJSON_EXTENSIONS = words('.ndjson .jsonl');
export const YAML_EXTENSIONS = words('.yaml .yml');
export const TEXT_EXTENSIONS = words('.txt');
export const HTML_EXTENSIONS = words('.html .htm');
export const CODE_TEXT_EXTENSIONS = words(`
  .astro .bash .c .cc .cfg .cjs .cmake .conf .cpp .cs .css .env .fish .go .gradle .graphql .h .hpp
  .ini .java .js .jsx .kt .kts .less .lock .log .lua .mjs .php .properties .ps1 .py .r .rb .rs .scss
  .sh .sql .svelte .swift .tex .toml .ts .tsx .vue .xml .zsh
`);
export const CODE_TEXT_FILENAMES = words(`
  .editorconfig .env.example .eslintignore .eslintrc .gitattributes .gitignore .npmrc .nvmrc
  .prettierignore .prettierrc dockerfile gemfile license makefile notice procfile rakefile
`);

/** What the raw file route may serve, also files that the page shows as text. */
export const RAW_ASSET_EXTENSIONS: ReadonlySet<string> = new Set([
  ...IMAGE_EXTENSIONS,
  ...PDF_EXTENSIONS,
  ...CSV_EXTENSIONS,
  ...JSON_EXTENSIONS,
  ...NDJSON_EXTENSIONS,
  ...YAML_EXTENSIONS,
  ...TEXT_EXTENSIONS,
  ...HTML_EXTENSIONS,
]);

type Abilities = Pick<FileTypeInfo, 'editable' | 'text' | 'raw'>;

const EDITED: Abilities = { editable: true, text: true, raw: false };
const READ: Abilities = { editable: false, text: true, raw: false };
const SERVED: Abilities = { editable: false, text: false, raw: true };

const KINDS: readonly (readonly [NamedFileKind, ReadonlySet<string>, Abilities])[] = [
  ['markdown', MARKDOWN_EXTENSIONS, EDITED],
  ['image', IMAGE_EXTENSIONS, SERVED],
  ['pdf', PDF_EXTENSIONS, SERVED],
  ['csv', CSV_EXTENSIONS, READ],
  ['json', JSON_EXTENSIONS, READ],
  ['ndjson', NDJSON_EXTENSIONS, READ],
  ['yaml', YAML_EXTENSIONS, READ],
  ['text', TEXT_EXTENSIONS, READ],
  ['html', HTML_EXTENSIONS, SERVED],
  ['code', CODE_TEXT_EXTENSIONS, READ],
];

const TYPES_BY_EXTENSION: ReadonlyMap<string, FileTypeInfo<NamedFileKind>> = new Map(
  KINDS.flatMap(([kind, extensions, abilities]) =>
    Array.from(extensions, (extension) => [extension, { kind, extension, ...abilities }] as const),
  ),
);

function baseName(value: string): string {
  const separator = Math.max(value.lastIndexOf('/'), value.lastIndexOf('\\'));
  return value.slice(separator + 1).toLowerCase();
}

export function extensionForPath(value: string): string {
  const name = baseName(value);
  const dot = name.lastIndexOf('.');
  return dot > 0 ? name.slice(dot) : '';
}

export function isMarkdownPath(value: string): boolean {
  return MARKDOWN_EXTENSIONS.has(extensionForPath(value));
}

/** The type that a file's name tells, or null when it tells none. */
export function fileTypeForPath(value: string): FileTypeInfo<NamedFileKind> | null {
  const extension = extensionForPath(value);
  const type = TYPES_BY_EXTENSION.get(extension);
  if (type) return type;
  return CODE_TEXT_FILENAMES.has(baseName(value)) ? { kind: 'code', extension, ...READ } : null;
}
