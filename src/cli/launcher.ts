import path from 'node:path';
import { openerCommand, startDetached } from '../server/documents/system-open.js';
import { previewServerUrl } from '../server/http/addresses.js';
import { listenWithFallback } from '../server/http/listen.js';
import { createPreviewServer, type PreviewServer } from '../server/preview-server.js';
import { findRepoRoot, resolveOpenablePath } from '../server/repository/paths.js';
import { createRepositoryInfo } from '../server/repository/repositories.js';
import { createToolVersionMonitor } from '../tool-version.js';
import { parseArgs } from './arguments.js';
import { stopRegisteredCorvaneProcessOnPort } from './registered-process.js';
import { createRestartSelf } from './restart-self.js';
import { findReusableCorvaneUrl } from './running-servers.js';
import { writeServerRecord } from './server-record.js';

function openBrowser(url: string): void {
  startDetached(openerCommand(process.platform, url));
}

function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

/** Shows the repository of the current folder in the browser, from a running server or a new one. */
export async function runCli(args: readonly string[] = process.argv.slice(2)): Promise<void> {
  const { file, port, open } = parseArgs(args);
  const repoRoot = await findRepoRoot();
  const initialFile = file ? await resolveOpenablePath(repoRoot, path.resolve(file)) : null;
  const relativePath = initialFile?.relativePath ?? '';

  const runningUrl = await findReusableCorvaneUrl({ repoRoot, port, relativePath });
  if (runningUrl) {
    console.log(`Corvane already running at ${runningUrl}`);
    if (open) openBrowser(runningUrl);
    return;
  }

  const [repository, toolVersionMonitor] = await Promise.all([
    createRepositoryInfo(repoRoot, initialFile),
    createToolVersionMonitor(),
  ]);
  const server: PreviewServer = createPreviewServer({
    repoRoot,
    initialFile,
    repository,
    toolVersionMonitor,
    restartSelf: createRestartSelf({ cwd: repoRoot, getServer: () => server }),
  });
  const boundPort = await listenWithFallback(server, port, (takenPort) =>
    stopRegisteredCorvaneProcessOnPort(repoRoot, takenPort),
  );
  const { id: repoId, defaultFile } = repository;
  await writeServerRecord({ repoRoot, port: boundPort, repoId }).catch((error: unknown) => {
    console.error(`Other launchers will not find this server: ${messageOf(error)}`);
  });
  const url = previewServerUrl({ port: boundPort, relativePath: defaultFile, repoId });
  console.log(`Corvane running at ${url}`);
  console.log('Press Ctrl+C to stop.');
  if (open) openBrowser(url);
}
