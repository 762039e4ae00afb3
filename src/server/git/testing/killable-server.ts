import { spawn } from 'node:child_process';
import { once } from 'node:events';
import path from 'node:path';
import { createInterface } from 'node:readline';
import { build } from 'esbuild';
import { pathWithGit } from '../../testing/git-in-path.js';

const ENTRY = `
  import { createPreviewServer } from './preview-server.js';
  import { createRepositoryInfo } from './repository/repositories.js';
  const repoRoot = process.argv[2];
  const repository = await createRepositoryInfo(repoRoot);
  const server = createPreviewServer({ repoRoot, repository });
  server.listen(0, '127.0.0.1', () => {
    process.env.FAULTS = process.argv[3];
    console.log(server.address().port);
  });
`;

/** Git as a busy machine has it: one command in FAULTS is killed, before or after it did its work. */
const FAULTS_OF_GIT = `if (( \${FAULTS:-0} > 0 && RANDOM % FAULTS == 0 )); then
  case $((RANDOM % 3)) in
    0) kill -9 $$ ;;
    1) git "$@" >/dev/null 2>&1; kill -9 $$ ;;
    2) trap "" XFSZ; ulimit -f 4 ;;
  esac
fi`;

interface KillableServer {
  readonly origin: string;
  /** Ends it at once, whatever it is doing. */
  kill(): Promise<void>;
}

/** Builds the server into one file, and starts it as a process of its own as often as wanted. */
export async function buildKillableServer(folder: string) {
  const program = path.join(folder, 'server.mjs');
  await build({
    stdin: { contents: ENTRY, resolveDir: path.resolve('src/server') },
    outfile: program,
    bundle: true,
    platform: 'node',
    format: 'esm',
    logLevel: 'error',
    banner: {
      js: 'import { createRequire } from "node:module"; const require = createRequire(import.meta.url);',
    },
  });
  const PATH = await pathWithGit(path.join(folder, 'bin'), FAULTS_OF_GIT);

  return async (repoRoot: string, faults: number): Promise<KillableServer> => {
    const server = spawn(process.execPath, [program, repoRoot, String(faults)], {
      env: { ...process.env, PATH },
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    const kill = async () => {
      if (server.exitCode !== null || server.signalCode !== null) return;
      server.kill('SIGKILL');
      await once(server, 'exit');
    };
    for await (const port of createInterface(server.stdout)) {
      return { origin: `http://127.0.0.1:${port}`, kill };
    }
    throw new Error('The server ended before it listened.');
  };
}
