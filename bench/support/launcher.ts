import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp } from 'node:fs/promises';
import path from 'node:path';
import { createInterface } from 'node:readline';

/** Prints what the process took at most, since nobody else can tell on every system. */
const TELL_MEMORY = `process.on('SIGTERM', () => {
  console.log(process.resourceUsage().maxRSS);
  process.exit();
})`;

export interface Launcher {
  /** The page's address. */
  readonly url: string;
  /** Ends the server; answers its largest memory in MB. */
  readonly stop: () => Promise<number>;
}

/** Starts the built program in a repository. */
export async function startLauncher(folder: string): Promise<Launcher> {
  const program = path.resolve('dist/src/cli/corvane.js');
  const preload = `data:text/javascript,${encodeURIComponent(TELL_MEMORY)}`;
  const args = ['--import', preload, program, '--port', '0', '--no-open'];
  const server = spawn(process.execPath, args, {
    cwd: folder,
    // The launcher would reuse a server that it finds noted in the temporary folder.
    env: { ...process.env, TMPDIR: await mkdtemp(path.join(folder, '.git/launcher-')) },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const lines = createInterface(server.stdout);
  const [line] = await once(lines, 'line');
  return {
    url: /http:\S+/.exec(String(line))?.[0] ?? '',
    async stop() {
      let lastLine = '';
      lines.on('line', (text) => {
        lastLine = text;
      });
      server.kill();
      await once(server, 'close');
      return Number(lastLine) / 1024;
    },
  };
}
