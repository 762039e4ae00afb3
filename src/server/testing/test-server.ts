import { once } from 'node:events';
import { mkdir, mkdtemp, realpath, writeFile } from 'node:fs/promises';
import { type IncomingHttpHeaders, type IncomingMessage, request } from 'node:http';
import os from 'node:os';
import path from 'node:path';
import { text } from 'node:stream/consumers';
import { onTestFinished } from 'vitest';
import { runGitCommand } from '../git/git-command.js';
import { listeningPort } from '../http/listen.js';
import { createPreviewServer, type PreviewServer } from '../preview-server.js';
import { createRepositoryInfo } from '../repository/repositories.js';
import type { PreviewServerOptions } from '../server-context.js';
import { removeFolder } from './remove-folder.js';

interface TestAnswer {
  readonly status: number;
  readonly headers: IncomingHttpHeaders;
  readonly text: string;
  /** The body read as JSON, to be compared with what is expected. */
  json(): unknown;
}

interface TestRequest {
  readonly method?: string;
  readonly headers?: Readonly<Record<string, string>>;
  /** Sent as JSON unless it is a text. */
  readonly body?: unknown;
}

export interface TestServer {
  readonly server: PreviewServer;
  readonly port: number;
  /** The repository's folder. */
  readonly root: string;
  git(...args: string[]): Promise<string>;
  /** Sends any headers, also those that a browser keeps for itself. */
  ask(target: string, options?: TestRequest): Promise<TestAnswer>;
  /** POST of a JSON body. */
  post(target: string, body?: unknown): Promise<TestAnswer>;
}

/** A new repository, gone when the running test ends. */
export async function useRepository(files: Readonly<Record<string, string>>): Promise<string> {
  const folder = await realpath(await mkdtemp(path.join(os.tmpdir(), 'corvane-server-')));
  onTestFinished(() => removeFolder(folder));
  const root = path.join(folder, 'notes');
  for (const [file, content] of Object.entries(files)) {
    await mkdir(path.dirname(path.join(root, file)), { recursive: true });
    await writeFile(path.join(root, file), content);
  }
  await runGitCommand(root, ['init', '--quiet', '--template=', '-b', 'main']);
  await runGitCommand(root, ['config', 'user.name', 'Ann']);
  await runGitCommand(root, ['config', 'user.email', 'ann@example.org']);
  await runGitCommand(root, ['add', '--all']);
  await runGitCommand(root, ['commit', '--quiet', '-m', 'Begin']);
  return root;
}

/** A real server of a new repository, both gone when the running test ends. */
export async function useTestServer(
  files: Readonly<Record<string, string>> = { 'README.md': '# Notes\n' },
  options: Partial<PreviewServerOptions> = {},
): Promise<TestServer> {
  const root = await useRepository(files);
  const repository = await createRepositoryInfo(root);
  const server = createPreviewServer({ repoRoot: root, repository, ...options });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  onTestFinished(async () => {
    server.closeAllConnections();
    server.close();
    await once(server, 'close');
  });
  const port = listeningPort(server);

  const ask = async (target: string, { method = 'GET', headers = {}, body }: TestRequest = {}) => {
    const outgoing = request({ port, host: '127.0.0.1', path: target, method, headers });
    outgoing.end(body === undefined || typeof body === 'string' ? body : JSON.stringify(body));
    const response = await new Promise<IncomingMessage>((resolve, reject) => {
      outgoing.once('response', resolve).once('error', reject);
    });
    const content = await text(response);
    return {
      status: response.statusCode ?? 0,
      headers: response.headers,
      text: content,
      json: (): unknown => JSON.parse(content),
    };
  };
  return {
    server,
    port,
    root,
    git: async (...args) => (await runGitCommand(root, args)).stdout.trim(),
    ask,
    post: (target, body = {}) =>
      ask(target, { method: 'POST', headers: { 'Content-Type': 'application/json' }, body }),
  };
}
