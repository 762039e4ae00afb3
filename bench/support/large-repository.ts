import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { mkdir, mkdtemp, realpath, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { runGitCommand } from '../../src/server/git/git-command.js';
import { listeningPort } from '../../src/server/http/listen.js';
import { createPreviewServer } from '../../src/server/preview-server.js';
import { createRepositoryInfo } from '../../src/server/repository/repositories.js';

export interface ServedRepository {
  readonly root: string;
  /** Where its server listens. */
  readonly address: string;
}

let repositoryRoot: Promise<string> | undefined;
let repository: Promise<ServedRepository> | undefined;

/** A repository of 20,000 files, 5,000 of them documents; made once for all benchmarks. */
export function largeRepositoryRoot(): Promise<string> {
  repositoryRoot ??= makeRepository();
  return repositoryRoot;
}

/** The same with a server in this process. */
export function largeRepository(): Promise<ServedRepository> {
  repository ??= serveRepository();
  return repository;
}

async function makeRepository(): Promise<string> {
  const root = await realpath(await mkdtemp(path.join(os.tmpdir(), 'corvane-bench-')));
  process.on('exit', () => rmSync(root, { recursive: true, force: true }));
  for (let folder = 0; folder < 200; folder += 1) {
    await writeFolder(path.join(root, `area-${folder % 10}/topic-${folder}`));
  }
  await mkdir(path.join(root, 'docs'));
  await writeFile(path.join(root, 'docs/frontmatter-rules.json'), '{"types":["note"]}');
  await runGitCommand(root, ['init', '--quiet', '-b', 'main']);
  await runGitCommand(root, ['add', '--all']);
  const author = ['-c', 'user.name=Ann', '-c', 'user.email=ann@example.org'];
  await runGitCommand(root, [...author, 'commit', '--quiet', '-m', 'Begin']);
  return root;
}

async function serveRepository(): Promise<ServedRepository> {
  const root = await largeRepositoryRoot();
  const server = createPreviewServer({
    repoRoot: root,
    repository: await createRepositoryInfo(root),
  });
  server.on('connection', (socket) => socket.unref());
  server.listen(0, '127.0.0.1').unref();
  await once(server, 'listening');
  return { root, address: `http://127.0.0.1:${listeningPort(server)}` };
}

/** A hundred files, every fourth a document. */
async function writeFolder(folder: string): Promise<void> {
  await mkdir(folder, { recursive: true });
  const files = Array.from({ length: 100 }, (_, index) =>
    index % 4 === 0
      ? writeFile(
          path.join(folder, `document-${index}.md`),
          `---\ntype: note\n---\n\n# Document ${index}\n`,
        )
      : writeFile(path.join(folder, `data-${index}.json`), `{"index":${index}}\n`),
  );
  await Promise.all(files);
}
