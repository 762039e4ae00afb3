import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { openerCommand, startDetached } from '../server/documents/system-open.js';
import { externalCommandState, textProperty } from '../server/external-command.js';
import { previewServerUrl } from '../server/http/addresses.js';
import { HIGHEST_PORT, isPort, listenWithFallback } from '../server/http/listen.js';
import { createPreviewServer, type PreviewServer } from '../server/preview-server.js';
import {
  findRepoRoot,
  isMissingEntry,
  type OpenablePath,
  resolveOpenablePath,
} from '../server/repository/paths.js';
import { createRepositoryInfo } from '../server/repository/repositories.js';
import { loadApiRoutes } from '../server/routes/index.js';
import { createToolVersionMonitor } from '../tool-version.js';
import { parseArgs } from './arguments.js';
import { endOnSignals } from './end-on-signals.js';
import {
  stopRegisteredCorvaneProcessOnPort,
  wakeRegisteredCorvaneProcesses,
} from './registered-process.js';
import { createRestartSelf } from './restart-self.js';
import {
  findReusableCorvaneUrl,
  type LaunchTarget,
  reusableCorvaneUrl,
} from './running-servers.js';
import { writeServerRecord } from './server-record.js';

/** A server of the repository, as it is once it listens. */
async function startServer(
  { repoRoot, port: wantedPort }: LaunchTarget,
  initialFile: OpenablePath | null,
) {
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
  const port = await listenWithFallback(server, wantedPort, (takenPort) =>
    stopRegisteredCorvaneProcessOnPort(repoRoot, takenPort),
  );
  return { server, port, repoId: repository.id, relativePath: repository.defaultFile };
}

/** The repository around the folder in which the user types. */
async function currentRepoRoot(): Promise<string> {
  return findRepoRoot().catch((cause: unknown) => {
    if (textProperty(cause, 'syscall') === 'uv_cwd') {
      throw new Error('This folder is gone. Start Corvane in another one.', { cause });
    }
    if (externalCommandState(cause) === 'unavailable') {
      throw new Error('Git was not found. Install it, then start Corvane again.', { cause });
    }
    throw cause;
  });
}

/** The document that the user named, in whatever folder they are; null for the repository itself. */
async function namedDocument(repoRoot: string, file: string): Promise<OpenablePath | null> {
  const document = await resolveOpenablePath(repoRoot, path.resolve(file)).catch(
    (cause: unknown) => {
      if (!isMissingEntry(cause)) throw cause;
      throw new Error(`There is no document "${file}" here.`, { cause });
    },
  );
  return document.relativePath === '' ? null : document;
}

/** Shows the repository of the current folder in the browser, from a running server or a new one. */
export async function runCli(args: readonly string[] = process.argv.slice(2)): Promise<void> {
  const { file, port, open } = parseArgs(args);
  if (!isPort(port)) throw new Error(`--port needs a number from 0 to ${HIGHEST_PORT}.`);
  const repoRoot = await currentRepoRoot();
  const initialFile = file ? await namedDocument(repoRoot, file) : null;
  const target = { repoRoot, port, relativePath: initialFile?.relativePath ?? '' };
  const show = (state: string, url: string) => {
    console.log(`Corvane ${state} at ${url}`);
    if (open) startDetached(openerCommand(process.platform, url));
  };

  await wakeRegisteredCorvaneProcesses(repoRoot);
  const runningUrl = await findReusableCorvaneUrl(target);
  if (runningUrl) return show('already running', runningUrl);

  const { server, ...address } = await startServer(target, initialFile);
  // Another launcher of the repository may have begun at the same moment and been faster.
  const fasterUrl = address.port === port ? null : await reusableCorvaneUrl(port, target);
  if (fasterUrl) {
    server.close();
    return show('already running', fasterUrl);
  }
  endOnSignals(server);
  await writeServerRecord({ repoRoot, ...address }).catch((error: unknown) => {
    console.error(`Could not note where the server runs: ${String(error)}`);
  });
  show('running', previewServerUrl(address));
  console.log('Press Ctrl+C to stop.');
  // The page comes first; the rest loads before an update of the program can replace its files.
  await wait(200);
  await loadApiRoutes();
}
