const WILDCARDS = new Map([
  ['**/', '(?:[^/]+/)*'],
  ['**', '.*'],
  ['*', '[^/]*'],
]);

/** Whether a path, as a whole, has the form of a pattern such as "docs/**" followed by "/*.md". */
export function matchesPathPattern(path: string, pattern: string): boolean {
  const source = pattern.replace(
    /\*\*\/|\*\*|\*|[^*]+/g,
    (part) => WILDCARDS.get(part) ?? part.replace(/[\\^$.|?+()[\]{}]/g, '\\$&'),
  );
  return new RegExp(`^${source}$`, 's').test(path);
}
