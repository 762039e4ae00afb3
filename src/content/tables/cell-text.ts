/**
 * Cell text as somebody typed it, made safe for its line. A pipe would end the cell; a backtick
 * without partner or a backslash at the end would take the pipe behind the cell away.
 */
export function cellSourceFromText(typed: string): string {
  const text = typed
    .trim()
    .replace(/\s*[\r\n]\s*/g, ' ')
    .replace(/\\.|\\$|\|/gu, (part) => (part === '|' || part === '\\' ? `\\${part}` : part));

  const runs = Array.from(text.matchAll(/\\.|`+/gu)).filter(([part]) => part.startsWith('`'));
  const unpaired = new Set<number>();
  for (let index = 0; index < runs.length; index += 1) {
    const run = runs[index];
    if (!run) break;
    const partner = runs.findIndex(([part], later) => later > index && part === run[0]);
    if (partner < 0) unpaired.add(run.index);
    else index = partner;
  }
  return text.replace(/\\.|`+/gu, (part, offset: number) =>
    unpaired.has(offset) ? part.replaceAll('`', '\\`') : part,
  );
}
