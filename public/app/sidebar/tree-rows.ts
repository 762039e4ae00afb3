import type { FileTreeNode, TreeDirectory, TreeFile } from '../../../src/types/file-tree.js';
import type { RepositoryChange } from '../../../src/types/git.js';
import { treeFileCapability } from '../../file-capability.js';
import { treeFilePresentation } from '../../tree-file-title.js';
import { treeDirectoryPath } from '../../tree-state.js';
import { createElement } from '../core/create-element.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { gitChangeBadge } from './change-badges.js';
import { recordTreeDirectoryToggle } from './directory-states.js';

/** What all rows of one drawing share. */
interface TreeDrawing {
  readonly changes: ReadonlyMap<string, RepositoryChange>;
  readonly isOpen: (directoryPath: string) => boolean;
}

function fileRow(file: TreeFile, { changes }: TreeDrawing): HTMLElement {
  const { path, kind, missing = false } = file;
  const capability = treeFileCapability(kind, { missing, translate: t });
  const { showDocumentTitles } = state;
  const { filename, title } = treeFilePresentation(file, { showDocumentTitles });
  const classes = [
    'tree-file',
    path === state.currentFile && 'is-active',
    missing && 'is-missing',
    title && 'has-document-title',
  ];
  const copy = createElement('span', 'tree-file-copy', {}, [
    createElement('span', 'tree-file-label', {}, [filename]),
    ...(title ? [createElement('span', 'tree-file-document-title', {}, [title])] : []),
  ]);
  const badgeClass = `tree-file-capability is-${capability.name}`;
  const badge = capability.badge
    ? [createElement('span', badgeClass, { 'aria-hidden': 'true' }, [capability.badge])]
    : [];
  const change = changes.get(path);
  return createElement(
    'button',
    classes.filter(Boolean).join(' '),
    {
      type: 'button',
      'data-tree-item': 'file',
      'data-tree-path': path,
      'data-tree-kind': kind,
      'data-file-capability': capability.name,
      'data-tree-missing': missing ? 'true' : null,
      'aria-disabled': missing ? 'true' : null,
      'aria-label': [path, title, capability.label].filter(Boolean).join('，'),
    },
    [copy, ...badge, ...(change ? [gitChangeBadge(change)] : [])],
  );
}

/** What opens and closes each folder that is drawn. */
const directoryToggles = new WeakMap<HTMLDetailsElement, (open: boolean) => void>();

/** Opens or closes a folder from code; its rows are there at once. */
export function setTreeDirectoryOpen(details: HTMLDetailsElement, open: boolean): void {
  directoryToggles.get(details)?.(open);
  details.open = open;
}

/** Takes over that a folder has opened or closed; drawing it open tells so too, after the drawing. */
export function followTreeDirectory(details: HTMLDetailsElement): void {
  directoryToggles.get(details)?.(details.open);
}

function directoryRow(
  directory: TreeDirectory,
  parentPath: string,
  drawing: TreeDrawing,
): HTMLDetailsElement {
  const path = directory.path ?? treeDirectoryPath(parentPath, directory.name);
  const isOpen = drawing.isOpen(path);
  const label = createElement('span', 'tree-directory-label', {}, [directory.name]);
  const summary = createElement(
    'summary',
    '',
    {
      'data-tree-item': 'directory',
      'data-tree-path': path,
      'data-tree-kind': 'directory',
      'data-tree-placeholder-only': directory.placeholderOnly ? 'true' : null,
      'aria-expanded': String(isOpen),
      tabindex: 0,
    },
    [label],
  );
  const className = directory.placeholderOnly ? 'is-placeholder-only' : '';
  const details = createElement('details', className, { open: isOpen }, [summary]);

  let knownOpen = isOpen;
  const toggle = (open: boolean) => {
    // Most folders are closed; their rows are made when they are first wanted.
    if (details.childElementCount === 1)
      details.append(treeList(directory.children, path, drawing));
    summary.setAttribute('aria-expanded', String(open));
    if (open !== knownOpen) recordTreeDirectoryToggle(path, open);
    knownOpen = open;
  };
  if (isOpen) toggle(true);
  directoryToggles.set(details, toggle);
  return details;
}

export function treeList(
  nodes: readonly FileTreeNode[],
  parentPath: string,
  drawing: TreeDrawing,
): HTMLUListElement {
  const items = nodes.map((node) =>
    node.type === 'file'
      ? createElement('li', 'tree-file-item', {}, [fileRow(node, drawing)])
      : createElement('li', '', {}, [directoryRow(node, parentPath, drawing)]),
  );
  return createElement('ul', 'tree-list', {}, items);
}
