import type { IncomingMessage } from 'node:http';
import { pipeline } from 'node:stream';
import { createBrotliDecompress, createGunzip, createInflate } from 'node:zlib';
import MarkdownIt from 'markdown-it';
import { truncateText } from '../../content/truncate-text.js';
import { HttpStatusError } from '../../http-status-error.js';
import type { LinkTitlePayload } from '../../types/documents.js';
import { isPublicAddress, type PageRequest, requestPage } from './public-page.js';

const REQUEST_TIMEOUT_MS = 3500;
const BODY_LIMIT_BYTES = 256_000;
const TITLE_LIMIT = 180;

/**
 * The title of a web page; empty when the page has none or does not answer in time. The server
 * reaches more than the browser does, so a link can't make it ask machines of the inner network.
 */
export async function externalLinkTitlePayload(
  rawUrl: string,
  { mayAsk = isPublicAddress }: Partial<Pick<PageRequest, 'mayAsk'>> = {},
): Promise<LinkTitlePayload> {
  const url = rawUrl.trim();
  if (!/^https?:\/\//i.test(url)) throw new HttpStatusError(400, 'url must be an http(s) URL');
  try {
    const answer = await requestPage(url, {
      headers: {
        Accept: 'text/html,application/xhtml+xml;q=0.9,text/plain;q=0.3,*/*;q=0.1',
        'User-Agent': 'Corvane/0.1 link-title',
      },
      // Covers redirects and the body too.
      signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
      mayAsk,
    });
    const { statusCode = 0 } = answer.response;
    if (statusCode < 200 || statusCode >= 300) {
      answer.response.destroy();
      return { url, title: '' };
    }
    const html = await textLimited(unpackedBody(answer.response), BODY_LIMIT_BYTES);
    return { url: answer.url, title: titleFromHtml(html) };
  } catch {
    return { url, title: '' };
  }
}

const UNPACKERS = new Map([
  ['gzip', createGunzip],
  ['deflate', createInflate],
  ['br', createBrotliDecompress],
]);

/** Nobody asked for a packed page, but some servers have no other. */
function unpackedBody(response: IncomingMessage): AsyncIterable<Uint8Array> {
  const createUnpacker = UNPACKERS.get(response.headers['content-encoding'] ?? '');
  return createUnpacker ? pipeline(response, createUnpacker(), () => undefined) : response;
}

/** The beginning of a body as UTF-8 text; the rest is not read. */
async function textLimited(body: AsyncIterable<Uint8Array>, limit: number): Promise<string> {
  const chunks: Uint8Array[] = [];
  let room = limit;
  for await (const chunk of body) {
    chunks.push(chunk.subarray(0, room));
    room -= chunk.length;
    if (room <= 0) break;
  }
  return Buffer.concat(chunks).toString('utf8');
}

// The patterns below read every character at most a few times, whatever page they are given: each
// one matches wherever it begins, and so never begins again inside what it has read.
const META_ELEMENT = /<meta\s(?:"[^"]*"|'[^']*'|[^"'>])*/gi;
const TITLE_NAME = /\s(?:property|name)=(["'])og:title\1/i;
const CONTENT = /\scontent=(?:"([^"]+)"|'([^']+)')/i;

export function titleFromHtml(html: string): string {
  const title = sharedTitle(html) || titleElement(html);
  return truncateText(decodeHtmlEntities(title).replace(/\s+/g, ' ').trim(), TITLE_LIMIT);
}

/** The title that a page gives itself for links from elsewhere. */
function sharedTitle(html: string): string {
  for (const [element] of html.matchAll(META_ELEMENT)) {
    const [, doubleQuoted, singleQuoted] = CONTENT.exec(element) ?? [];
    const content = doubleQuoted ?? singleQuoted;
    if (content && TITLE_NAME.test(element)) return content;
  }
  return '';
}

function titleElement(html: string): string {
  const [, afterName = ''] = html.split(/<title(?=[\s>])/i, 2);
  const [content = '', ...rest] = afterName.slice(afterName.indexOf('>') + 1).split(/<\/title/i, 2);
  return rest.length > 0 ? content : '';
}

/** The Markdown parser knows all names of characters; a backslash means nothing in HTML. */
function decodeHtmlEntities(text: string): string {
  return new MarkdownIt().utils.unescapeAll(text.replaceAll('\\', String.raw`\\`));
}
