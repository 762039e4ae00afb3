import type { IncomingMessage } from 'node:http';
import { isRecord, type JsonObject } from '../../../public/json-value.js';
import { HttpStatusError } from '../../http-status-error.js';

function isJsonRequest(request: IncomingMessage): boolean {
  const [mediaType = ''] = (request.headers['content-type'] ?? '').split(';');
  return mediaType.trim().toLowerCase() === 'application/json';
}

/** Piece by piece: what Node has for it copies in the background, and every save would wait. */
async function readText(request: IncomingMessage): Promise<string> {
  const pieces: Buffer[] = [];
  for await (const piece of request) pieces.push(piece);
  return Buffer.concat(pieces).toString('utf8');
}

/** The body of a request; a foreign page cannot send JSON without asking the browser first. */
export async function readJsonRequest(request: IncomingMessage): Promise<unknown> {
  if (!isJsonRequest(request)) {
    throw new HttpStatusError(415, 'JSON request body must use application/json.');
  }
  const text = await readText(request);
  return text === '' ? {} : JSON.parse(text);
}

/** The body as a record of fields that are still to be checked; lists and numbers have none. */
export async function readJsonFields(request: IncomingMessage): Promise<JsonObject> {
  const body = await readJsonRequest(request);
  if (body === null) throw new HttpStatusError(400, 'JSON request body must not be null.');
  return isRecord(body) ? body : {};
}
