/** The kind of fence that is open after a line, or an empty text; `open` is the one before it. */
export function openFenceAfter(line: string, open: string): string {
  const fence = /^\s*(`{3}|~{3})/.exec(line)?.[1];
  if (fence === undefined) return open;
  if (open === '') return fence;
  return open === fence ? '' : open;
}
