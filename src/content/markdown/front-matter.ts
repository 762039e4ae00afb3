/** The first "---" line, and everything up to the next line that begins with "---". */
const FRONT_MATTER = /^---[ \t]*\r?\n[\s\S]*?\r?\n---[ \t]*\r?\n?/;

export function splitFrontMatter(markdown: string): readonly [frontMatter: string, body: string] {
  const frontMatter = FRONT_MATTER.exec(markdown)?.[0] ?? '';
  return [frontMatter, markdown.slice(frontMatter.length)];
}
