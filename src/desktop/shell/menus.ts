import type { Menu, MenuCommand, MenuItem, MenuRoleItem } from './types.js';

export function isMenu(item: MenuItem): item is Menu {
  return typeof item === 'object' && 'items' in item;
}

/** The item at the end of a way of labels; null when there is none or it is disabled. */
export function findMenuItem(
  menus: readonly MenuItem[],
  labels: readonly string[],
): MenuCommand | MenuRoleItem | null {
  const [label, ...rest] = labels;
  const item = menus.find((candidate) => candidate !== 'separator' && candidate.label === label);
  if (!item || item === 'separator') return null;
  if (isMenu(item)) return findMenuItem(item.items, rest);
  const isEnabled = 'role' in item || item.enabled;
  return isEnabled && rest.length === 0 ? item : null;
}
