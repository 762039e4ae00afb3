import { type IncomingMessage, request } from 'node:http';
import { json } from 'node:stream/consumers';
import type { JsonObject } from '../../public/json-value.js';
import { LOCALHOST_HOST, previewServerUrl } from '../server/http/addresses.js';
import { isPortAvailable, laterPorts } from '../server/http/listen.js';
import { comesTrue } from './comes-true.js';
import { readServerRecord, sameRepositoryCorvane } from './server-record.js';

/** A server on a busy machine looks at its program's files for a while before it answers. */
const HEALTH_CHECK_TIMEOUT_MS = 3000;

/** A server that restarts may finish its changes first. */
const RESTART = { timeoutMs: 15_000, intervalMs: 150 };

/** What a launcher is to show: a document of a repository, on a port if possible. */
export interface LaunchTarget {
  readonly repoRoot: string;
  readonly port: number;
  /** Empty when no document is named. */
  readonly relativePath: string;
}

async function ask(port: number, method: 'GET' | 'POST', path: string): Promise<IncomingMessage> {
  const response = await new Promise<IncomingMessage>((resolve, reject) => {
    const signal = AbortSignal.timeout(HEALTH_CHECK_TIMEOUT_MS);
    // Without an agent every request opens a new connection, and so reaches a server that restarted.
    request({ host: LOCALHOST_HOST, port, method, path, signal, agent: false })
      .on('response', resolve)
      .on('error', reject)
      .end();
  });
  const { statusCode = 0 } = response;
  if (statusCode >= 200 && statusCode < 300) return response;
  response.resume();
  throw new Error(`Request answered with status ${statusCode}`);
}

/** How the server on a port describes itself, when it is one of this repository. */
async function checkedHealthPayload(port: number, repoRoot: string): Promise<JsonObject | null> {
  try {
    const health: unknown = await json(await ask(port, 'GET', '/api/health?check=1'));
    return sameRepositoryCorvane(health, repoRoot) ? health : null;
  } catch {
    return null;
  }
}

/** Whether the program's files are watched for the server, and are those it started with. */
function isCurrent(health: JsonObject): boolean {
  return Boolean(health['toolFingerprint']) && health['stale'] !== true;
}

export async function isCurrentServer(port: number, repoRoot: string): Promise<boolean> {
  const health = await checkedHealthPayload(port, repoRoot);
  return health !== null && isCurrent(health);
}

/** Restarts a server, which comes back on the expected port. */
async function requestRestartAndWait(
  port: number,
  expectedPort: number,
  repoRoot: string,
): Promise<boolean> {
  try {
    (await ask(port, 'POST', `/api/restart?port=${expectedPort}`)).resume();
  } catch {
    return false;
  }
  return comesTrue(() => isCurrentServer(expectedPort, repoRoot), RESTART);
}

async function reusableUrlForPort(
  port: number,
  { repoRoot, relativePath }: LaunchTarget,
): Promise<string> {
  const record = await readServerRecord(repoRoot, port);
  return previewServerUrl({ port, relativePath, repoId: record?.repoId ?? '' });
}

/** The page of the server on this port, when it serves the repository; a stale one restarts first. */
export async function reusableCorvaneUrl(
  port: number,
  target: LaunchTarget,
): Promise<string | null> {
  const { repoRoot } = target;
  const health = await checkedHealthPayload(port, repoRoot);
  if (!health?.['toolFingerprint']) return null;
  const isReusable = isCurrent(health) || (await requestRestartAndWait(port, port, repoRoot));
  return isReusable ? reusableUrlForPort(port, target) : null;
}

/** The page of a server that serves the repository already, on the wanted port if that is free. */
export async function findReusableCorvaneUrl(target: LaunchTarget): Promise<string | null> {
  const { port, repoRoot } = target;
  const url = await reusableCorvaneUrl(port, target);
  if (url) return url;
  const isFree = await isPortAvailable(port);
  const others = await Promise.all(
    laterPorts(port).map(async (other) =>
      (await checkedHealthPayload(other, repoRoot)) ? other : 0,
    ),
  );
  for (const other of others.filter(Boolean)) {
    if (isFree) {
      const hasMoved = await requestRestartAndWait(other, port, repoRoot);
      return hasMoved ? reusableUrlForPort(port, target) : null;
    }
    const otherUrl = await reusableCorvaneUrl(other, target);
    if (otherUrl) return otherUrl;
  }
  return null;
}
