import { fileAddress } from '../../../public/file-address.js';

export const LOCALHOST_HOST = '127.0.0.1';
export const DEFAULT_BIND_HOST = LOCALHOST_HOST;

interface WorkbenchAddress {
  readonly port: number;
  readonly relativePath?: string;
  readonly repoId?: string;
}

/** The address of the page, showing a document when one is named. */
export function previewServerUrl({ port, relativePath, repoId }: WorkbenchAddress): string {
  const address = fileAddress({ pathname: '/', repo: repoId, file: relativePath });
  return `http://${LOCALHOST_HOST}:${port}${address}`;
}

export function isLocalRequestAddress(remoteAddress: string | undefined): boolean {
  const address = (remoteAddress ?? '').replace(/^\[|\]$/g, '').replace(/^::ffff:/, '');
  return address === '127.0.0.1' || address === '::1';
}
