import type { MarkdownIt } from 'markdown-it';
import type { MarkdownRenderOptions } from '../../types/documents.js';
import {
  decodeLinkPath,
  isExternalDestination,
  resolveLinkPath,
  splitDestinationSuffix,
} from '../link-path.js';
import type { RenderEnvironment } from './source-block.js';

/** Page addresses are read against it; only their path, query and fragment are used. */
const ANY_ORIGIN = 'http://corvane.invalid';

const PLAIN_DESTINATION = /^(?:https?:\/\/[a-z\d.-]+(?![^/#])|(?!\/\/))[\w./#-]*$/;

const isDocumentPath = (path: string) => /\.mdx?$/i.test(path);

function queryOf(repo: string | null | undefined, file: string): string {
  const query = new URLSearchParams();
  if (repo) query.set('repo', repo);
  query.set('file', file);
  return query.toString();
}

/** A link that is already the workbench's address of a document, without its other query keys. */
export function sanitizeCorvaneDocumentDestination(destination: string): string | null {
  if (!/^[/?]/.test(destination) || !URL.canParse(destination, ANY_ORIGIN)) return null;
  const url = new URL(destination, ANY_ORIGIN);
  const file = url.searchParams.get('file');
  if (url.origin !== ANY_ORIGIN || url.pathname !== '/' || !file || !isDocumentPath(file))
    return null;
  return `/?${queryOf(url.searchParams.get('repo'), file)}${url.hash}`;
}

/** The address that the page opens for a link or an image source of a document. */
export function transformDestination(
  rawDestination: string,
  { currentFile, currentRepo, assetAddress = (address) => address }: MarkdownRenderOptions,
  kind: 'link' | 'asset',
): string {
  const destination = rawDestination.trim();
  const pageAddress = kind === 'link' ? sanitizeCorvaneDocumentDestination(destination) : null;
  if (pageAddress !== null) return pageAddress;
  if (!currentFile || isExternalDestination(destination) || destination.startsWith('#')) {
    return destination;
  }
  const [written, suffix] = splitDestinationSuffix(destination);
  const file = resolveLinkPath(currentFile, destination)?.path ?? decodeLinkPath(written);
  if (file === null) return destination;
  const route = kind === 'link' && isDocumentPath(file) ? '/' : '/raw';
  const fragment = suffix.includes('#') ? suffix.slice(suffix.indexOf('#')) : '';
  const address = `${route}?${queryOf(currentRepo, file)}${fragment}`;
  return kind === 'asset' ? assetAddress(address) : address;
}

export function repositoryLinks(markdown: MarkdownIt, { options }: RenderEnvironment): void {
  // The parser takes every destination apart to encode it; the usual one needs no encoding.
  const normalizeLink = markdown.normalizeLink.bind(markdown);
  markdown.normalizeLink = (destination) =>
    PLAIN_DESTINATION.test(destination) ? destination : normalizeLink(destination);

  markdown.renderer.rules['link_open'] = (tokens, index, rendererOptions, _env, renderer) => {
    const token = tokens[index];
    const destination = token?.attrGet('href');
    if (destination)
      token?.attrSet('href', transformDestination(String(destination), options, 'link'));
    return renderer.renderToken(tokens, index, rendererOptions);
  };
}
