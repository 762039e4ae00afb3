import type { ServerResponse } from 'node:http';
import { HttpStatusError } from '../../http-status-error.js';
import { textProperty } from '../external-command.js';

/** Content types by the extension of the served file. */
export const CONTENT_TYPES: Readonly<Record<string, string>> = {
  '.avif': 'image/avif',
  '.bmp': 'image/bmp',
  '.css': 'text/css; charset=utf-8',
  '.csv': 'text/csv; charset=utf-8',
  '.gif': 'image/gif',
  '.htm': 'text/html; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.jpeg': 'image/jpeg',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.jsonl': 'application/x-ndjson; charset=utf-8',
  '.ndjson': 'application/x-ndjson; charset=utf-8',
  '.pdf': 'application/pdf',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.webp': 'image/webp',
  '.yaml': 'text/yaml; charset=utf-8',
  '.yml': 'text/yaml; charset=utf-8',
};

export function contentTypeOf(extension: string): string {
  return Object.hasOwn(CONTENT_TYPES, extension)
    ? (CONTENT_TYPES[extension] ?? '')
    : 'application/octet-stream';
}

/** A refusal that is answered as plain text instead of JSON. */
export class PlainTextRefusal extends HttpStatusError {}

const JSON_HEADERS = { 'Content-Type': 'application/json; charset=utf-8' };

export function sendJson(response: ServerResponse, status: number, body: unknown): void {
  response.writeHead(status, JSON_HEADERS);
  response.end(JSON.stringify(body));
}

/** Answers one record with the members of two, of which the second is JSON text already. */
export function sendJoinedJson(response: ServerResponse, first: object, second: Uint8Array): void {
  response.writeHead(200, JSON_HEADERS);
  response.write(JSON.stringify(first).replace(/}$/, ','));
  response.end(second.subarray(1));
}

export function sendText(response: ServerResponse, status: number, text: string): void {
  response.writeHead(status, { 'Content-Type': 'text/plain; charset=utf-8' });
  response.end(text);
}

export function sendHtml(response: ServerResponse, html: string): void {
  response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8' });
  response.end(html);
}

/** The end of every request that failed, wherever it failed. */
export function sendFailure(response: ServerResponse, error: unknown): void {
  if (response.headersSent) {
    // The status is gone already; a cut connection tells the caller that the answer is not whole.
    response.destroy();
    return;
  }
  if (error instanceof PlainTextRefusal) {
    sendText(response, error.statusCode, error.message);
    return;
  }
  const details = error instanceof HttpStatusError ? error.details : {};
  const message = error instanceof Error ? error.message : 'Unknown preview error';
  const code = textProperty(error, 'code');
  sendJson(response, failureStatus(error), { ...details, error: message, ...(code && { code }) });
}

/** The desktop app's hooks fail with errors of their own that carry a status too. */
function failureStatus(error: unknown): number {
  const status = error instanceof Error && 'statusCode' in error ? Number(error.statusCode) : 0;
  return status >= 400 && status < 600 ? status : 500;
}
