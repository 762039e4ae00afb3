import { runGitCommand } from '../src/server/git/git-command.js';
import { type Benchmark, compareRuns } from './benchmark.js';
import { largeRepositoryRoot } from './support/large-repository.js';
import { type Launcher, startLauncher } from './support/launcher.js';

async function ask({ url }: Launcher, route: string): Promise<void> {
  const response = await fetch(new URL(route, url));
  await response.arrayBuffer();
  if (!response.ok) throw new Error(`${route} was answered with ${response.status}.`);
}

const askForTree = (server: Launcher): Promise<void> => ask(server, '/api/tree');

/** Git looks at every file as well. */
async function gitStatus(): Promise<void> {
  await runGitCommand(await largeRepositoryRoot(), ['status', '--porcelain']);
}

export const treeAgain: Benchmark = {
  name: 'Asking for the tree of 20,000 files again',
  goal: 'at most 2 times as long as git status',
  async measure() {
    const server = await startLauncher(await largeRepositoryRoot());
    await askForTree(server);
    const { ratio, text } = await compareRuns(
      Array(15).fill(() => askForTree(server)),
      gitStatus,
    );
    await server.stop();
    return { result: text, ok: ratio <= 2 };
  },
};

export const firstTree: Benchmark = {
  name: 'Asking a new server for the tree, with 5,000 titles to be read',
  goal: 'at most 10 times as long as git status',
  async measure() {
    const root = await largeRepositoryRoot();
    const servers = await Promise.all(Array.from({ length: 5 }, () => startLauncher(root)));
    // The page asks for its repository before the tree.
    await Promise.all(servers.map((server) => ask(server, '/api/repos')));
    const requests = servers.map((server) => () => askForTree(server));
    const { ratio, text } = await compareRuns(requests, gitStatus);
    await Promise.all(servers.map((server) => server.stop()));
    return { result: text, ok: ratio <= 10 };
  },
};

export const manyRequests: Benchmark = {
  name: 'Memory of the server after 200 requests at once',
  goal: 'under 200 MB',
  async measure() {
    const server = await startLauncher(await largeRepositoryRoot());
    await Promise.all(Array.from({ length: 200 }, () => askForTree(server)));
    const memory = await server.stop();
    return { result: `${memory.toFixed(0)} MB`, ok: memory < 200 };
  },
};
