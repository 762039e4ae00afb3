import type { FileTreeNode, TreeDirectory, TreeFile } from '../../../src/types/file-tree.js';
import type { RepositoryChange } from '../../../src/types/git.js';
import { createElement } from '../../create-element.js';
import { treeFileCapability } from '../../file-capability.js';
import { treeFilePresentation } from '../../tree-file-title.js';
import { shouldRecordTreeDirectoryToggle, treeDirectoryPath } from '../../tree-state.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { gitChangeBadge } from './change-badges.js';
import { recordTreeDirectoryToggle } from './directory-states.js';
import { fillRows } from './gradual-rows.js';
import { treeSearchEvidence, treeSearchLabel } from './tree-search.js';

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
  const evidence = treeSearchEvidence(file);
  const isActive = path === state.currentFile;
  const classes = [
    'tree-file',
    isActive && 'is-active',
    missing && 'is-missing',
    title && 'has-document-title',
    evidence && 'has-search-evidence',
  ];
  const copy = createElement('span', 'tree-file-copy', {}, [
    createElement('span', 'tree-file-label', {}, treeSearchLabel(filename)),
    ...(title
      ? [createElement('span', 'tree-file-document-title', {}, treeSearchLabel(title))]
      : []),
    ...(evidence ? [evidence.line] : []),
  ]);
  const badgeClass = `tree-file-capability is-${capability.name}`;
  const badge = capability.badge
    ? [createElement('span', badgeClass, { 'aria-hidden': 'true' }, [capability.badge])]
    : [];
  const change = changes.get(path);
  const descriptions = [change && t(`git.${change.status}`), evidence?.description];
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
      'data-search-match-source': evidence ? 'ai-snippet' : null,
      'aria-current': isActive && 'true',
      'aria-description': descriptions.filter(Boolean).join('，') || null,
      'aria-label': [path, title, capability.label].filter(Boolean).join('，'),
    },
    [copy, ...badge, ...(change ? [gitChangeBadge(change)] : [])],
  );
}

/** What opens and closes each folder that is drawn. */
const directoryToggles = new WeakMap<HTMLDetailsElement, (open: boolean) => boolean>();

/** Opens or closes a folder; its rows are there at once. Answers whether it stood otherwise. */
export function setTreeDirectoryOpen(details: HTMLDetailsElement, open: boolean): boolean {
  const hasChanged = directoryToggles.get(details)?.(open) ?? false;
  details.open = open;
  return hasChanged;
}

function directoryRow(
  directory: TreeDirectory,
  parentPath: string,
  drawing: TreeDrawing,
): HTMLDetailsElement {
  const path = directory.path ?? treeDirectoryPath(parentPath, directory.name);
  const isOpen = drawing.isOpen(path);
  const label = createElement('span', 'tree-directory-label', {}, treeSearchLabel(directory.name));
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
    if (!shouldRecordTreeDirectoryToggle({ previousOpen: knownOpen, nextOpen: open })) return false;
    knownOpen = open;
    recordTreeDirectoryToggle(path, open);
    return true;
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
  const list = createElement('ul', 'tree-list');
  const item = (node: FileTreeNode) =>
    node.type === 'file'
      ? createElement('li', 'tree-file-item', {}, [fileRow(node, drawing)])
      : createElement('li', '', {}, [directoryRow(node, parentPath, drawing)]);
  fillRows(
    list,
    nodes.map((node) => () => item(node)),
  );
  return list;
}
