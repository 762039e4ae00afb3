import type { MarkdownIt } from 'markdown-it';
import { fileAddress, isMarkdownPath, readFileAddress } from '../../../public/file-address.js';
import type { MarkdownRenderOptions } from '../../types/documents.js';
import {
  decodeLinkPath,
  isExternalDestination,
  resolveLinkPath,
  splitDestinationSuffix,
} from '../link-path.js';
import { environmentOf } from './environment.js';

/** Stands for the page's, which the renderer does not know. */
const PAGE_ORIGIN = 'http://corvane.invalid';

const PLAIN_DESTINATION = /^(?:https?:\/\/[a-z\d.-]+(?![^/#])|(?!\/\/))[\w./#-]*$/;

/** A link that is already the workbench's address of a document, without its other query keys. */
export function sanitizeCorvaneDocumentDestination(destination: string): string | null {
  const address = /^[/?]/.test(destination) ? readFileAddress(destination, PAGE_ORIGIN) : null;
  if (address?.origin !== PAGE_ORIGIN || address.pathname !== '/') return null;
  const { repo, file, hash } = address;
  return isMarkdownPath(file) ? fileAddress({ pathname: '/', repo, file, hash }) : null;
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
  const pathname = kind === 'link' && isMarkdownPath(file) ? '/' : '/raw';
  const hash = suffix.includes('#') ? suffix.slice(suffix.indexOf('#')) : '';
  const address = fileAddress({ pathname, repo: currentRepo, file, hash });
  return kind === 'asset' ? assetAddress(address) : address;
}

export function repositoryLinks(markdown: MarkdownIt): void {
  // The parser takes every destination apart to encode it; the usual one needs no encoding.
  const normalizeLink = markdown.normalizeLink.bind(markdown);
  markdown.normalizeLink = (destination) =>
    PLAIN_DESTINATION.test(destination) ? destination : normalizeLink(destination);

  markdown.renderer.rules['link_open'] = (tokens, index, rendererOptions, env, renderer) => {
    const token = tokens[index];
    const destination = token?.attrGet('href');
    const { options } = environmentOf(env);
    if (destination)
      token?.attrSet('href', transformDestination(String(destination), options, 'link'));
    return renderer.renderToken(tokens, index, rendererOptions);
  };
}
