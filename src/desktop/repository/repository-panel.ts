// The open repositories as the page's panel has them: it knows them by ids, never by their folders.
import { createHash } from 'node:crypto';
import path from 'node:path';
import type { RepositoryPanelItem } from '../../../public/repository-panel.js';
import type { RepositoryPanelAction } from '../../types/shortcut-action.js';
import type { KeyInput } from '../shell/types.js';

export function desktopRepositoryPanelId(root: string): string {
  return createHash('sha256').update(path.normalize(root.trim())).digest('hex').slice(0, 16);
}

function namedRoots(roots: readonly string[]): readonly string[] {
  return roots.filter((root) => root.trim() !== '');
}

export function desktopRepositoryPanelItems(
  openRoots: readonly string[],
  activeRoot: string,
): readonly RepositoryPanelItem[] {
  const roots = namedRoots(openRoots);
  const names = roots.map((root) => path.basename(root));
  return roots.map((root) => {
    const name = path.basename(root);
    const isAlone = names.indexOf(name) === names.lastIndexOf(name);
    return {
      id: desktopRepositoryPanelId(root),
      name,
      context: isAlone ? '' : path.basename(path.dirname(root)),
      current: root === activeRoot,
    };
  });
}

/** Empty for an id that none of the open repositories has. */
export function desktopRepositoryRootForPanelId(roots: readonly string[], id: string): string {
  return namedRoots(roots).find((root) => desktopRepositoryPanelId(root) === id.trim()) ?? '';
}

/** Null unless the ids are a new order of all open repositories. */
export function desktopRepositoryRootsForPanelOrder(
  openRoots: readonly string[],
  ids: readonly string[],
): readonly string[] | null {
  const roots = namedRoots(openRoots);
  const ordered = new Set(ids.map((id) => desktopRepositoryRootForPanelId(roots, id)));
  const isWhole = ids.length === roots.length && ordered.size === roots.length;
  return isWhole && !ordered.has('') ? [...ordered] : null;
}

/** While the panel is open, Command or Control with a digit chooses in it. */
export function desktopRepositoryPanelShortcutFromInput(
  { type, code, meta, control, shift, alt }: KeyInput,
  { open }: { readonly open: boolean },
): RepositoryPanelAction | null {
  const digit = /^Digit(\d)$/.exec(code)?.[1];
  if (!open || type !== 'keyDown' || !(meta || control) || shift || alt || !digit) return null;
  return digit === '0'
    ? { command: 'repository-panel-open-another' }
    : { command: 'repository-panel-switch-shortcut', shortcut: Number(digit) };
}
