import { spawn } from 'node:child_process';
import { setTimeout as wait } from 'node:timers/promises';
import { listeningPort } from '../server/http/listen.js';
import type { PreviewServer } from '../server/preview-server.js';
import type { RestartHook } from '../server/server-context.js';

interface RunningLauncher {
  /** The repository's folder. */
  readonly cwd: string;
  readonly getServer: () => PreviewServer;
}

async function restart({ cwd, getServer }: RunningLauncher, wantedPort?: number): Promise<void> {
  const server = getServer();
  const port = wantedPort ?? listeningPort(server);
  // The answer to whoever asked for the restart goes out first.
  await wait(100);
  // A new server beside this one could change files that this one is still writing.
  await server.end();
  const [, entrypoint = ''] = process.argv;
  spawn(process.execPath, [entrypoint, '--port', String(port), '--no-open'], {
    cwd,
    env: { ...process.env, CORVANE_RESTARTED: '1' },
    detached: true,
    stdio: 'ignore',
    windowsHide: true,
  })
    .on('error', (error) => {
      // An update of Node.js may have taken its program away.
      console.error(`Could not start again: ${error.message}`);
      process.exitCode = 1;
    })
    .unref();
  // Nothing keeps this process now but work that takes longer: a sync is not left halfway.
}

/**
 * Puts a new launcher of the same repository in this one's place, on the port where the page waits.
 * The document of this run is left out: it was named from another folder, and may be gone by now.
 */
export function createRestartSelf(launcher: RunningLauncher): RestartHook {
  let hasBegun = false;
  return (wantedPort) => {
    if (!hasBegun) void restart(launcher, wantedPort);
    hasBegun = true;
  };
}
