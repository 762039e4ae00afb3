// How links are written into documents, and what the addresses in them mean.
import { type FileAddress, isMarkdownPath, readFileAddress } from './file-address.js';

/** Brackets would end the text of a link; what is escaped already stays as it is. */
function escapeMarkdownLinkText(text: string): string {
  return text.replace(/\\[^]|[\\[\]]/g, (part) => (part.length > 1 ? part : `\\${part}`));
}

/** A destination that its own parentheses would cut off gets them encoded. */
function linkDestination(address: string): string {
  let depth = 0;
  for (const character of address) {
    if (character === '(') depth += 1;
    else if (character === ')') depth -= 1;
    if (depth < 0) break;
  }
  return depth === 0 ? address : address.replaceAll('(', '%28').replaceAll(')', '%29');
}

/** The two parts of a link as they stand in its brackets. */
export interface WrittenLink {
  readonly text: string;
  readonly href: string;
}

export function writtenLink(text: string, address: string): WrittenLink {
  return { text: escapeMarkdownLinkText(text), href: linkDestination(address) };
}

export function markdownLink({ text, href }: WrittenLink): string {
  return `[${text}](${href})`;
}

export function isWebAddress(text: string): boolean {
  return /^https?:\/\/\S+$/i.test(text);
}

/** The document that an address of the workbench names; null for any other address. */
export function documentFromAddress(
  address: string,
  pageOrigin: string,
): Pick<FileAddress, 'repo' | 'file' | 'hash'> | null {
  const target = readFileAddress(address, pageOrigin);
  if (!target) return null;
  const { origin, repo, file, hash } = target;
  const isWorkbench = origin === pageOrigin || repo !== '';
  return isWorkbench && isMarkdownPath(file) ? { repo, file, hash } : null;
}

/** Whether a link leads to a document by its path. */
export function isDocumentLink(href: string): boolean {
  const [path = ''] = href.split(/[?#]/, 1);
  return !/^[a-z][a-z\d+.-]*:/i.test(href) && isMarkdownPath(path);
}
