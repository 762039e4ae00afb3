/** Where a wildcard's match may end, when it begins at one of the places. */
function wildcardEnds(wildcard: string, path: string, starts: ReadonlySet<number>): Set<number> {
  const ends = new Set<number>();
  /** Whether a match that began before reaches this far. */
  let isOpen = false;
  for (let at = 0; at <= path.length; at += 1) {
    const isBehindSlash = path[at - 1] === '/';
    if (wildcard === '**/') {
      // Whole folders only: "*" names each, with one character at least.
      if (starts.has(at) || (isOpen && isBehindSlash)) ends.add(at);
      if (isBehindSlash) isOpen = false;
      if (path[at] !== '/') isOpen ||= ends.has(at);
    } else {
      isOpen = starts.has(at) || (isOpen && (wildcard === '**' || !isBehindSlash));
      if (isOpen) ends.add(at);
    }
  }
  return ends;
}

/**
 * Whether a path, as a whole, has the form of a pattern such as "docs/**" followed by "/*.md". It
 * follows all ways to match at once: a regular expression would try them one after the other.
 */
export function matchesPathPattern(path: string, pattern: string): boolean {
  let places = new Set([0]);
  for (const part of pattern.match(/\*\*\/|\*\*|\*|[^*]+/g) ?? []) {
    if (part.startsWith('*')) places = wildcardEnds(part, path, places);
    else {
      const matching = [...places].filter((place) => path.startsWith(part, place));
      places = new Set(matching.map((place) => place + part.length));
    }
    if (places.size === 0) return false;
  }
  return places.has(path.length);
}
