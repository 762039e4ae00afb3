import type { FileTreeNode, TreeFile, TreeFileKind } from '../src/types/file-tree.js';
import type { FileTreeMode } from '../src/types/preferences.js';
import { treeDirectoryPath } from './tree-state.js';

const words = (text: string): ReadonlySet<string> => new Set(text.trim().split(/\s+/));

const TECHNICAL_FOLDERS = words(`
  .cache .changeset .circleci .devcontainer .github .gitlab .husky .idea .mypy_cache .next .nuxt
  .pytest_cache .ruff_cache .svelte-kit .vscode __pycache__ build coverage dist node_modules vendor
`);

const TECHNICAL_FILES = words(`
  .editorconfig .eslintignore .eslintrc .gitattributes .gitignore .gitmodules .npmrc .nvmrc
  .prettierignore .prettierrc bun.lock bun.lockb cargo.lock cargo.toml cmakelists.txt composer.json
  composer.lock compose.yaml compose.yml deno.json deno.jsonc docker-compose.yaml docker-compose.yml
  dockerfile gemfile gemfile.lock go.mod go.sum jsconfig.json makefile npm-shrinkwrap.json
  package-lock.json package.json pipfile pipfile.lock pnpm-lock.yaml pnpm-workspace.yaml poetry.lock
  procfile pyproject.toml requirements.txt tsconfig.json yarn.lock
`);

const TECHNICAL_FILE_PATTERNS: readonly RegExp[] = [
  /^\.env(?:\..+)?$/,
  /^(?:astro|babel|eslint|jest|next|nuxt|postcss|prettier|rollup|stylelint|svelte|tailwind|vite|vitest|webpack)\.config\./,
  /^docker-compose(?:\..+)?\.ya?ml$/,
  /^(?:entitlements(?:\..+)?|.+\.entitlements)\.plist$/,
  /^info\.plist$/,
  /^tsconfig(?:\..+)?\.json$/,
];

const CONTENT_KINDS: ReadonlySet<TreeFileKind> = new Set(['markdown', 'image', 'pdf', 'html']);

function isContentFile({ name, kind }: TreeFile): boolean {
  const lowerName = name.toLowerCase();
  return (
    CONTENT_KINDS.has(kind) &&
    !TECHNICAL_FILES.has(lowerName) &&
    !TECHNICAL_FILE_PATTERNS.some((pattern) => pattern.test(lowerName))
  );
}

function cleanPath(path: string): string {
  // Nearly all are, and there may be many.
  if (!/\\|^\.\/|^\/|\/$/.test(path)) return path;
  return path
    .replaceAll('\\', '/')
    .replace(/^\.\//, '')
    .replace(/^\/+|\/+$/g, '');
}

function pathOf({ path, name }: FileTreeNode, parentPath: string): string {
  return path ? cleanPath(path) : treeDirectoryPath(parentPath, name);
}

/** The first Markdown document in the order of the tree, files before folders; empty without one. */
export function firstDocumentPath(nodes: readonly FileTreeNode[], parentPath = ''): string {
  for (const node of nodes) {
    const path = pathOf(node, parentPath);
    const found =
      node.type === 'directory'
        ? firstDocumentPath(node.children, path)
        : node.kind === 'markdown'
          ? path
          : '';
    if (found !== '') return found;
  }
  return '';
}

export function hasTreeItem(
  nodes: readonly FileTreeNode[],
  path: string,
  type: FileTreeNode['type'] = 'file',
): boolean {
  const [name = '', ...rest] = path.split('/');
  const wantedType = rest.length > 0 ? 'directory' : type;
  const node = nodes.find((each) => each.name === name && each.type === wantedType);
  return rest.length > 0 && node?.type === 'directory'
    ? hasTreeItem(node.children, rest.join('/'), type)
    : Boolean(node);
}

type TreePaths = string | Iterable<string | { readonly path: string }>;

function pathSet(paths: TreePaths): ReadonlySet<string> {
  const items = typeof paths === 'string' ? [paths] : [...paths];
  return new Set(items.map((item) => cleanPath(typeof item === 'string' ? item : item.path)));
}

function isAtOrBelow(path: string, places: ReadonlySet<string>): boolean {
  if (places.size === 0) return false;
  for (let end = path.length; end > 0; end = path.lastIndexOf('/', end - 1)) {
    if (places.has(path.slice(0, end))) return true;
  }
  return false;
}

export function normalizeFileTreeVisibilityMode(value: unknown): FileTreeMode {
  return value === 'all' ? 'all' : 'content';
}

interface TreeFilterOptions {
  /** "content" hides what only developers and tools read. */
  readonly mode?: unknown;
  /** Shown in any mode, as are the changed files. */
  readonly currentFile?: string;
  readonly gitChangedPaths?: TreePaths;
  /** Shown in any mode, with everything below. */
  readonly searchMatchedPaths?: TreePaths;
  readonly includePlaceholders?: boolean;
}

/** What a folder passes on to its children. */
interface Surroundings {
  readonly path: string;
  readonly isTechnical: boolean;
  readonly isRevealed: boolean;
}

/** The part of the tree that the user shall see; a folder stays when something in it does. */
export function filterFileTreeByVisibility(
  nodes: readonly FileTreeNode[],
  {
    mode,
    currentFile = '',
    gitChangedPaths = [],
    searchMatchedPaths = [],
    includePlaceholders = false,
    isSearchMatch = () => false,
  }: TreeFilterOptions & { readonly isSearchMatch?: (file: TreeFile) => boolean } = {},
): FileTreeNode[] {
  const matched = pathSet(searchMatchedPaths);
  const wanted = new Set([cleanPath(currentFile), ...pathSet(gitChangedPaths)]);

  const isVisible = (file: TreeFile, around: Surroundings) => {
    if (file.placeholder && !includePlaceholders) return false;
    if (around.isRevealed || (!around.isTechnical && isContentFile(file))) return true;
    const path = pathOf(file, around.path);
    return wanted.has(path) || isAtOrBelow(path, matched) || isSearchMatch(file);
  };

  const visibleNodes = (siblings: readonly FileTreeNode[], around: Surroundings) => {
    const visible: FileTreeNode[] = [];
    for (const node of siblings) {
      if (node.type === 'file') {
        if (isVisible(node, around)) visible.push(node);
        continue;
      }
      const path = pathOf(node, around.path);
      const isRevealed = around.isRevealed || isAtOrBelow(path, matched);
      const isInTools = around.isTechnical || TECHNICAL_FOLDERS.has(node.name.toLowerCase());
      const isTechnical = !isRevealed && isInTools;
      const children: readonly FileTreeNode[] = visibleNodes(node.children, {
        path,
        isTechnical,
        isRevealed,
      });
      const isKeptEmpty = node.placeholderOnly && !includePlaceholders && !isTechnical;
      if (children.length > 0 || isKeptEmpty) visible.push({ ...node, children });
    }
    return visible;
  };

  return visibleNodes(nodes, {
    path: '',
    isTechnical: false,
    isRevealed: normalizeFileTreeVisibilityMode(mode) === 'all',
  });
}

/** The same for the workbench, where the open document is shown in any mode. */
export function filterWorkbenchFileTree(
  nodes: readonly FileTreeNode[],
  {
    currentDocument,
    currentFile = '',
    ...options
  }: TreeFilterOptions & { readonly currentDocument?: { readonly path: string } | null } = {},
): FileTreeNode[] {
  return filterFileTreeByVisibility(nodes, {
    ...options,
    currentFile: currentDocument?.path || currentFile,
  });
}
