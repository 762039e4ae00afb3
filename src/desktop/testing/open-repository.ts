import path from 'node:path';
import { type DesktopServerHandle, state } from '../state.js';

/** Makes the app believe that a repository is open, without a server. */
export function pretendOpenRepository(
  repositoryRoot: string,
  changes: Partial<DesktopServerHandle> = {},
): void {
  const name = path.basename(repositoryRoot);
  state.activeServer = {
    repoRoot: repositoryRoot,
    repositoryRoot,
    host: '127.0.0.1',
    port: 4317,
    url: 'http://127.0.0.1:4317/',
    repoId: name,
    repoName: name,
    worktreeId: '0123456789abcdef',
    worktreeName: name,
    commonDir: path.join(repositoryRoot, '.git'),
    updateDesktopPreferences: () => undefined,
    close: async () => undefined,
    ...changes,
  };
}
