import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import { textProperty } from '../external-command.js';
import { DEFAULT_BIND_HOST } from './addresses.js';

const FALLBACK_PORTS = 20;
export const HIGHEST_PORT = 65_535;

export function isPort(value: number): boolean {
  return Number.isInteger(value) && value >= 0 && value <= HIGHEST_PORT;
}

/** Windows refuses the blocks of ports that it reserves as if they were forbidden. */
export function tellsTakenPort(error: unknown, platform = process.platform): boolean {
  const code = textProperty(error, 'code');
  return code === 'EADDRINUSE' || (code === 'EACCES' && platform === 'win32');
}

export function listeningPort(server: Server): number {
  const address = server.address();
  return typeof address === 'object' && address ? address.port : 0;
}

async function listen(server: Server, port: number): Promise<number> {
  server.listen(port, DEFAULT_BIND_HOST);
  await once(server, 'listening');
  return listeningPort(server);
}

async function listenIfFree(server: Server, port: number): Promise<number | null> {
  return listen(server, port).catch((error: unknown) => {
    if (tellsTakenPort(error)) return null;
    throw error;
  });
}

export async function isPortAvailable(port: number): Promise<boolean> {
  const probe = createServer();
  const isFree = (await listenIfFree(probe, port)) !== null;
  if (isFree) await new Promise((resolve) => probe.close(resolve));
  return isFree;
}

/** The ports that stand in for a taken one, in the order in which they are tried. */
export function laterPorts(port: number): number[] {
  const ports = Array.from({ length: FALLBACK_PORTS - 1 }, (_, index) => port + index + 1);
  return ports.filter((later) => later <= HIGHEST_PORT);
}

/**
 * Listens on the wanted port, or on one that stands in for it, or on any; answers which one it is.
 * `freePort` may try to make a taken port free, and tells whether it did.
 */
export async function listenWithFallback(
  server: Server,
  wantedPort: number,
  freePort: (port: number) => Promise<boolean> = async () => false,
): Promise<number> {
  for (const port of [wantedPort, ...laterPorts(wantedPort)]) {
    const bound =
      (await listenIfFree(server, port)) ??
      ((await freePort(port)) ? await listenIfFree(server, port) : null);
    if (bound !== null) return bound;
  }
  return listen(server, 0);
}
