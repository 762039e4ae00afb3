import type { WorkbenchMessageKey } from './workbench-locales.js';

type TreeFileCapabilityName =
  | 'editable'
  | 'readonly'
  | 'unsupported'
  | 'unknown'
  | 'missing'
  | 'placeholder';

export interface TreeFileCapability {
  readonly name: TreeFileCapabilityName;
  readonly label: string;
  /** Empty for files that need none. */
  readonly badge: string;
}

const BADGE_KEYS: Partial<Record<TreeFileCapabilityName, WorkbenchMessageKey>> = {
  unknown: 'badge.detect',
  unsupported: 'badge.unsupported',
  missing: 'badge.missing',
};

function capabilityName(kind: string): TreeFileCapabilityName {
  switch (kind) {
    case 'markdown':
      return 'editable';
    case 'placeholder':
    case 'unknown':
      return kind;
    case 'unsupported':
    case 'symlink':
    case 'submodule':
      return 'unsupported';
    default:
      return 'readonly';
  }
}

export function treeFileCapability(
  kind: string,
  {
    missing = false,
    translate = (key) => key,
  }: { readonly missing?: boolean; readonly translate?: (key: WorkbenchMessageKey) => string } = {},
): TreeFileCapability {
  const name = missing ? 'missing' : capabilityName(kind);
  const badgeKey = BADGE_KEYS[name];
  return { name, label: translate(`file.${name}`), badge: badgeKey ? translate(badgeKey) : '' };
}

export function shouldShowReadonlyModeStatus({
  hasDocument,
  canUseEditor,
}: {
  readonly hasDocument: boolean;
  readonly canUseEditor: boolean;
}): boolean {
  return hasDocument && !canUseEditor;
}
