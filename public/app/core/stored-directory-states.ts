import { type TreeDirectoryStates, treeDirectoryStatesFromPreference } from '../../tree-state.js';
import { readStoredJson } from './stored-sessions.js';

export const TREE_DIRECTORY_STORAGE_KEY = 'tessen-tree-directories';

export function readTreeDirectoryStates(
  preferences: Readonly<Record<string, unknown>> | null,
): TreeDirectoryStates {
  const fallbackValue = readStoredJson(TREE_DIRECTORY_STORAGE_KEY);
  return treeDirectoryStatesFromPreference({ preferences, fallbackValue });
}
