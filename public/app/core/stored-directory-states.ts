import { type TreeDirectoryStates, treeDirectoryStatesFromPreference } from '../../tree-state.js';
import { readStoredJson } from './stored-sessions.js';

export const TREE_DIRECTORY_STORAGE_KEY = 'tessen-tree-directories';

interface DirectoryStateSources {
  readonly preferences?: Readonly<Record<string, unknown>> | null;
  readonly storage?: Pick<Storage, 'getItem'>;
}

export function readTreeDirectoryStates({
  preferences = null,
  storage,
}: DirectoryStateSources = {}): TreeDirectoryStates {
  const fallbackValue = readStoredJson(TREE_DIRECTORY_STORAGE_KEY, storage);
  return treeDirectoryStatesFromPreference({ preferences, fallbackValue });
}
