import type { FileTreeNode, TreeDirectory, TreeFile } from '../../../src/types/file-tree.js';
import type { RepositoryChange } from '../../../src/types/git.js';
import { treeDocumentTabBehaviorFromModifiers } from '../../document-tabs.js';
import { treeFileCapability } from '../../file-capability.js';
import { treeFilePresentation } from '../../tree-file-title.js';
import { treeDirectoryPath } from '../../tree-state.js';
import { createElement } from '../core/create-element.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { navigateDocumentLocation } from '../document/requests.js';
import { gitChangeBadge } from '../git/changes.js';
import { recordTreeDirectoryToggle } from './directory-states.js';

/** What all rows of one drawing share. */
export interface TreeDrawing {
  readonly changes: ReadonlyMap<string, RepositoryChange>;
  readonly isOpen: (directoryPath: string) => boolean;
}

export async function openFileFromTree(
  path: string,
  modifiers: Pick<MouseEvent, 'metaKey' | 'ctrlKey'> = { metaKey: false, ctrlKey: false },
): Promise<void> {
  const behavior = treeDocumentTabBehaviorFromModifiers(modifiers);
  // A server that cannot be reached leaves the shown document as it is.
  await navigateDocumentLocation({ path }, { behavior }).catch(() => false);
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
  const row = createElement(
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
  if (!missing) row.addEventListener('click', (event) => void openFileFromTree(path, event));
  return row;
}

/** Makes the rows of folders that were drawn closed; most of them are never wanted. */
const fillers = new WeakMap<HTMLDetailsElement, () => void>();

/** Opens or closes a folder from code; its rows are there at once. */
export function setTreeDirectoryOpen(details: HTMLDetailsElement, open: boolean): void {
  if (open) fillers.get(details)?.();
  details.open = open;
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

  const fill = () => {
    if (details.childElementCount === 1)
      details.append(treeList(directory.children, path, drawing));
  };
  if (isOpen) fill();
  else fillers.set(details, fill);

  let knownOpen = isOpen;
  details.addEventListener('toggle', () => {
    fill();
    summary.setAttribute('aria-expanded', String(details.open));
    // Drawing a folder open fires this event too, later than the drawing.
    if (details.open !== knownOpen) recordTreeDirectoryToggle(path, details.open);
    knownOpen = details.open;
  });
  return details;
}

export function treeList(
  nodes: readonly FileTreeNode[],
  parentPath: string,
  drawing: TreeDrawing,
): HTMLUListElement {
  const items = nodes.map((node) =>
    createElement('li', '', {}, [
      node.type === 'file' ? fileRow(node, drawing) : directoryRow(node, parentPath, drawing),
    ]),
  );
  return createElement('ul', 'tree-list', {}, items);
}
