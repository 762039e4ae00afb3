import { lookup } from 'node:dns';
import { type IncomingMessage, request as requestHttp } from 'node:http';
import { request as requestHttps } from 'node:https';
import { BlockList, isIP, type LookupFunction } from 'node:net';
import { addAbortSignal } from 'node:stream';

const MAX_REDIRECTS = 10;

const INNER_ADDRESSES = new BlockList();
for (const [network, prefix] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.168.0.0', 16],
] as const) {
  INNER_ADDRESSES.addSubnet(network, prefix);
}
for (const [network, prefix] of [
  ['::', 127],
  ['fc00::', 7],
  ['fe80::', 10],
] as const) {
  INNER_ADDRESSES.addSubnet(network, prefix, 'ipv6');
}

/** Not this machine, nor one of the networks that only machines near it can reach. */
export function isPublicAddress(address: string): boolean {
  return !INNER_ADDRESSES.check(address, isIP(address) === 6 ? 'ipv6' : 'ipv4');
}

export interface PageRequest {
  readonly headers: Readonly<Record<string, string>>;
  readonly signal: AbortSignal;
  readonly mayAsk: (address: string) => boolean;
}

interface PageAnswer {
  /** Where the redirects led. */
  readonly url: string;
  readonly response: IncomingMessage;
}

/**
 * Asks for a page and follows its redirects, to allowed addresses only. A name is judged by the
 * very address that is then connected to: it may stand for another one a moment later.
 */
export async function requestPage(url: string, page: PageRequest): Promise<PageAnswer> {
  let current = new URL(url);
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects += 1) {
    const response = await requestOnce(current, page);
    const { location } = response.headers;
    if (!isRedirect(response) || location === undefined) return { url: current.href, response };
    response.destroy();
    // Node.js reads each byte of a header as a character.
    current = new URL(Buffer.from(location, 'latin1').toString(), current);
  }
  throw new Error('Too many redirects');
}

function isRedirect({ statusCode = 0 }: IncomingMessage): boolean {
  return [301, 302, 303, 307, 308].includes(statusCode);
}

async function requestOnce(
  url: URL,
  { headers, signal, mayAsk }: PageRequest,
): Promise<IncomingMessage> {
  const literal = url.hostname.replace(/^\[|\]$/g, '');
  if (isIP(literal) && !mayAsk(literal)) throw new Error('Address is not allowed');
  const options = { headers, signal, lookup: allowedLookup(mayAsk), agent: false } as const;
  const response = await new Promise<IncomingMessage>((resolve, reject) => {
    const request = url.protocol === 'https:' ? requestHttps : requestHttp;
    request(url, options).on('response', resolve).on('error', reject).end();
  });
  return addAbortSignal(signal, response);
}

function allowedLookup(mayAsk: (address: string) => boolean): LookupFunction {
  return (hostname, options, callback) => {
    lookup(hostname, { ...options, all: true }, (error, found) => {
      const allowed = error ? [] : found.filter(({ address }) => mayAsk(address));
      const [first] = allowed;
      if (!first) callback(error ?? new Error('Address is not allowed'), '');
      else if (options.all) callback(null, allowed);
      else callback(null, first.address, first.family);
    });
  };
}
