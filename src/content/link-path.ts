// The one place that reads and writes the paths inside Markdown links: renderer, server and renames
// all agree on them because they all come here.

const EXTERNAL_PREFIXES = ['http://', 'https://', 'mailto:', 'tel:', 'data:', '//'] as const;

interface LinkPathOptions {
  /** Keep the "/" at the end of a link to a folder. */
  readonly keepTrailingSlash?: boolean;
}

interface ResolvedLinkPath {
  /** Repository-relative path, decoded. */
  readonly path: string;
  /** The link's "?" and "#" parts as written. */
  readonly suffix: string;
}

export function isExternalDestination(destination: string): boolean {
  const text = destination.trim().toLowerCase();
  return EXTERNAL_PREFIXES.some((prefix) => text.startsWith(prefix));
}

export function splitDestinationSuffix(
  destination: string,
): readonly [path: string, suffix: string] {
  const at = destination.search(/[?#]/);
  return at < 0 ? [destination, ''] : [destination.slice(0, at), destination.slice(at)];
}

/** Decodes a link's path; an escaped "/" stays escaped, since it is no separator. */
export function decodeLinkPath(path: string): string | null {
  try {
    return decodeURIComponent(path.replace(/%(?=2f)/gi, '%25'));
  } catch {
    return null;
  }
}

/** Encodes a path for a link, so that names with "#", "?", parentheses or "&amp;" survive. */
export function encodeLinkPath(path: string): string {
  // Half a surrogate pair has no encoding and would throw.
  return encodeURI(path.replace(/\p{Surrogate}/gu, '\u{FFFD}')).replace(
    /[#?()]|&(?=\w+;)/g,
    (character) => `%${character.charCodeAt(0).toString(16).toUpperCase()}`,
  );
}

export function posixNormalize(value: string, options: LinkPathOptions = {}): string {
  const kept: string[] = [];
  for (const segment of value.split('/')) {
    if (segment === '' || segment === '.') continue;
    if (segment === '..' && kept.length > 0 && kept.at(-1) !== '..') kept.pop();
    else kept.push(segment);
  }
  const normalized = kept.join('/') || '.';
  return options.keepTrailingSlash && value.endsWith('/') ? `${normalized}/` : normalized;
}

function folderOf(path: string): string {
  const trimmed = path.replace(/\/+$/, '');
  const at = trimmed.lastIndexOf('/');
  return at < 0 ? '.' : trimmed.slice(0, at);
}

/**
 * The repository file that a link in `sourcePath` names, or null when it names none: external
 * addresses, anchors, malformed escapes and paths that leave the repository.
 */
export function resolveLinkPath(
  sourcePath: string,
  destination: string,
  options: LinkPathOptions = {},
): ResolvedLinkPath | null {
  if (isExternalDestination(destination)) return null;
  const [written, suffix] = splitDestinationSuffix(destination);
  if (written === '') return null;
  const decoded = decodeLinkPath(written);
  if (decoded === null) return null;
  const joined = decoded.startsWith('/') ? decoded.slice(1) : `${folderOf(sourcePath)}/${decoded}`;
  const path = posixNormalize(joined, options);
  if (path === '..' || path.startsWith('../')) return null;
  return { path, suffix };
}

/** The link written from the repository's root, or unchanged when it names no repository file. */
export function resolveRelativeRepoLink(
  sourcePath: string,
  destination: string,
  options: LinkPathOptions = {},
): string {
  const resolved = resolveLinkPath(sourcePath, destination, options);
  return resolved ? encodeLinkPath(resolved.path) + resolved.suffix : destination;
}
