// The addresses under which the workbench shows files. Page, server and renderer read and write them
// here, and each says for itself which of them it takes.
import type { MovedFile } from '../src/types/git.js';

/** Ends the path of a document. The table of all types of files (`file-types`) has both endings too. */
export const MARKDOWN_ENDING = /\.mdx?$/i;

export function isMarkdownPath(path: string): boolean {
  return MARKDOWN_ENDING.test(path);
}

/** Where a file is after some got other names. */
export function pathAfterMoves(path: string, moves: readonly MovedFile[] = []): string {
  return moves.find(({ from }) => from === path)?.to ?? path;
}

export interface FileAddress {
  readonly origin: string;
  /** "/" for the page, "/raw" for the file as it is. */
  readonly pathname: string;
  /** Empty when the address names none, as all that follow. */
  readonly repo: string;
  readonly file: string;
  /** With its "#". */
  readonly hash: string;
}

/** What a web address names; without the page's origin only addresses in full are read. */
export function readFileAddress(address: string, pageOrigin?: string): FileAddress | null {
  const text = address.trim();
  if (!URL.canParse(text, pageOrigin)) return null;
  const { protocol, origin, pathname, searchParams, hash } = new URL(text, pageOrigin);
  if (!/^https?:$/.test(protocol)) return null;
  const [repo, file] = [searchParams.get('repo') ?? '', searchParams.get('file') ?? ''];
  return { origin, pathname, repo, file, hash };
}

interface FileAddressParts {
  readonly pathname: '/' | '/raw';
  readonly repo?: string | undefined;
  readonly file?: string | undefined;
  readonly hash?: string;
}

/** The address as the page's own links have it, without its origin. */
export function fileAddress({ pathname, repo, file, hash = '' }: FileAddressParts): string {
  const query = new URLSearchParams();
  if (repo) query.set('repo', repo);
  if (file) query.set('file', file);
  const search = query.size > 0 ? `?${query.toString()}` : '';
  return pathname + search + hash;
}
