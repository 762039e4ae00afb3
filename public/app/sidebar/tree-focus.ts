import type { TreeFocus } from '../../../src/types/workbench-session.js';

export function restoreTreePosition(_treeFocus: TreeFocus | null): void {}
