import { isRecord } from '../../../public/json-value.js';
import { workbenchSessionForRepo } from '../../../public/workbench-session.js';
import { LOCALHOST_HOST, previewServerUrl } from '../../server/http/addresses.js';
import { listenWithFallback } from '../../server/http/listen.js';
import type { EndOptions } from '../../server/orderly-end.js';
import { createPreviewServer } from '../../server/preview-server.js';
import { resolveOpenablePath } from '../../server/repository/paths.js';
import { createRepositoryInfo } from '../../server/repository/repositories.js';
import { loadApiRoutes } from '../../server/routes/index.js';
import type { DesktopHooks } from '../../server/server-context.js';
import { type DesktopServerHandle, state } from '../state.js';

const DEFAULT_DESKTOP_PORT = 4317;

interface DesktopServerOptions extends DesktopHooks {
  readonly repoRoot: string;
  /** Absolute or in the worktree; empty for the document that was shown last. */
  readonly initialFilePath?: string;
  readonly port?: number;
  /** As pages take them. */
  readonly desktopPreferences?: object | null;
}

/** Serves a worktree in this process, from when it listens. */
export async function startDesktopCorvaneServer({
  repoRoot,
  initialFilePath = '',
  port: wantedPort = DEFAULT_DESKTOP_PORT,
  desktopPreferences = null,
  ...hooks
}: DesktopServerOptions): Promise<DesktopServerHandle> {
  if (!repoRoot) throw new Error('repoRoot is required to start Corvane desktop.');
  // Loads while Git answers and the window comes up: the page's first question need not wait for it.
  loadApiRoutes().catch(() => undefined);
  const initialFile = initialFilePath ? await resolveOpenablePath(repoRoot, initialFilePath) : null;
  const repository = await createRepositoryInfo(repoRoot, initialFile);
  const { id: repoId, worktreeId, defaultFile } = repository;
  const sessions = isRecord(desktopPreferences) ? desktopPreferences['workbenchSessions'] : null;
  const session = workbenchSessionForRepo(sessions, worktreeId);
  // A session without a shown document is restored as it was.
  const restoredFile = session ? session.activeTabPath : defaultFile;

  const server = createPreviewServer({
    repoRoot,
    initialFile,
    repository,
    desktopPreferences,
    ...hooks,
  });
  const port = await listenWithFallback(server, wantedPort);
  return {
    repoRoot: repository.root,
    host: LOCALHOST_HOST,
    port,
    url: previewServerUrl({
      port,
      repoId,
      relativePath: initialFile?.relativePath ?? restoredFile,
    }),
    repoId,
    repoName: repository.name,
    worktreeId,
    worktreeName: repository.worktreeName,
    repositoryRoot: repository.repositoryRoot,
    commonDir: repository.commonDir,
    updateDesktopPreferences: (preferences) => server.updateDesktopPreferences(preferences),
    close: (options) => server.end(options),
  };
}

/**
 * Closes the server of the open repository, if there is one, and waits until the changes that it or
 * the one before it still ran are finished.
 */
export function closeActiveServer(options?: EndOptions): Promise<void> {
  const { activeServer } = state;
  state.activeServer = null;
  if (activeServer) state.lastServerEnd = activeServer.close(options);
  return state.lastServerEnd;
}
