import { open } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';
import { openSourceFile, revealPathInFileManager } from '../documents/system-open.js';
import { contentTypeOf, PlainTextRefusal, sendJson } from '../http/answers.js';
import {
  resolveExistingRepoPath,
  resolveOpenablePath,
  resolveRawAssetPath,
} from '../repository/paths.js';
import { documentFileFromRequest } from '../request-repository.js';
import { editableRequestRepository, localRequestRepository, type RouteTable } from './route.js';

/** Opened as pages of their own these would run with the server's rights. */
const SCRIPTED_EXTENSIONS: ReadonlySet<string> = new Set(['.htm', '.html', '.svg']);

/** Files as they are, for the page and for other programs. */
export const fileRoutes: RouteTable = {
  '/raw': async (exchange) => {
    const { response, url } = exchange;
    const repo = await localRequestRepository(exchange);
    const file = url.searchParams.get('file');
    if (!file) throw new PlainTextRefusal(400, 'Missing file query parameter');
    const { absolutePath, extension } = await resolveRawAssetPath(repo.root, file);
    const content = await open(absolutePath);
    // The page itself shows files in frames.
    response.removeHeader('Content-Security-Policy');
    response.writeHead(200, {
      'Content-Type': contentTypeOf(extension),
      ...(SCRIPTED_EXTENSIONS.has(extension) && {
        'Content-Security-Policy': 'sandbox allow-scripts',
      }),
    });
    await pipeline(content.createReadStream(), response);
  },

  // With GET, an image of a document that has this address would open any file of the repository.
  '/api/open-source': async (exchange) => {
    const { response, url } = exchange;
    const repo = await editableRequestRepository(exchange, 'POST');
    const file = documentFileFromRequest(url, repo);
    const { absolutePath, relativePath } = await resolveOpenablePath(repo.root, file);
    openSourceFile(absolutePath);
    sendJson(response, 200, { path: relativePath, opened: true });
  },

  '/api/reveal-path': async (exchange) => {
    const { response, url } = exchange;
    const repo = await editableRequestRepository(exchange, 'POST');
    const wanted = url.searchParams.get('path') ?? '';
    const { absolutePath, relativePath, fileStat } = await resolveExistingRepoPath(
      repo.root,
      wanted,
    );
    revealPathInFileManager(absolutePath, fileStat.isDirectory());
    sendJson(response, 200, { path: relativePath, revealed: true });
  },
};
