/**
 * The first "---" line, and everything up to the next line that begins with "---"; before it the
 * byte-order mark that some Windows programs write, which would hide a heading in the first line.
 * Two such lines without anything between are rules: what stands up to the next one is text.
 */
const FRONT_MATTER = /^\uFEFF?(?:---[ \t]*\r?\n(?!---)[\s\S]*?\r?\n---[ \t]*\r?\n?)?/;

export function splitFrontMatter(markdown: string): readonly [frontMatter: string, body: string] {
  const frontMatter = FRONT_MATTER.exec(markdown)?.[0] ?? '';
  return [frontMatter, markdown.slice(frontMatter.length)];
}
