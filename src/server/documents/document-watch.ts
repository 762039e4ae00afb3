import type { IncomingMessage, ServerResponse } from 'node:http';
import type { RepositoryInfo } from '../../types/repository.js';
import { tellFileFailure } from '../file-failures.js';
import { canEditRequest } from '../http/access-checks.js';
import { resolveOpenablePath } from '../repository/paths.js';
import type { ServerContext } from '../server-context.js';
import { documentStatusPayload } from './document-status.js';
import { watchFile } from './watch-file.js';

/** A browser opens six connections to a server, for all its windows, and needs some to load documents. */
const MAX_STREAMS = 3;

/** Sends the document's status after each change of its file, until the connection closes. */
export async function streamDocumentWatch(
  request: IncomingMessage,
  response: ServerResponse,
  repo: RepositoryInfo,
  file: string,
  context: ServerContext,
): Promise<void> {
  const { absolutePath, relativePath } = await resolveOpenablePath(repo.root, file);
  if (response.destroyed) return;
  const { watchStreams } = context;
  if (watchStreams.size >= MAX_STREAMS) {
    // So the browser leaves it at that, and the page looks at its document every other second.
    response.writeHead(204).end();
    return;
  }
  response.writeHead(200, {
    'Content-Type': 'text/event-stream; charset=utf-8',
    'Cache-Control': 'no-cache, no-transform',
    Connection: 'keep-alive',
  });
  response.flushHeaders();

  const canEdit = canEditRequest(request);
  const changeEvent = async () => {
    const current = await context.withRuntimeBranch(repo);
    return eventText('change', await documentStatusPayload(current, relativePath, { canEdit }));
  };
  const stopWatching = watchFile(absolutePath, () => {
    void changeEvent()
      .catch(errorEvent)
      .then((event) => response.destroyed || response.write(event));
  });
  watchStreams.add(response);
  response.on('close', () => {
    watchStreams.delete(response);
    stopWatching();
  });
}

function eventText(name: string, data: object): string {
  return `event: ${name}\ndata: ${JSON.stringify(data)}\n\n`;
}

function errorEvent(error: unknown): string {
  const told = tellFileFailure(error, 'en');
  const message = told instanceof Error ? told.message : 'Unable to read changed document';
  return eventText('error', { error: message });
}
