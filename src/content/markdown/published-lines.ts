import { splitFrontMatter } from './front-matter.js';
import { createRenderer } from './renderer.js';

/** What becomes of the lines of a text. */
interface PublishedLines {
  /** For each line its blocks from the outside in, as "blockquote paragraph"; empty for a gap. */
  readonly blocks: readonly string[];
  /** Whether the innermost block begins in the line, or goes on there. */
  readonly starts: readonly boolean[];
  /** All that is published, without blanks. */
  readonly words: string;
}

function isGap(line: string, blocks: string): boolean {
  return (blocks.includes('blockquote') ? /^[\s>]*$/ : /^\s*$/).test(line);
}

export function publishedLines(source: string): PublishedLines {
  const [frontMatter, body] = splitFrontMatter(source);
  const first = frontMatter.split('\n').length - 1;
  const lines = source.split('\n');
  const blocks = lines.map((_, line): string => (line < first ? 'front_matter' : ''));
  const starts = lines.map(() => false);
  const open: string[] = [];
  const words: string[] = [];
  for (const { type, nesting, map, content } of createRenderer().parse(body)) {
    if (nesting < 0) open.pop();
    if (nesting > 0) open.push(type.replace('_open', ''));
    if (nesting < 0) continue;
    words.push(content);
    if (type === 'inline' || !map) continue;
    const name = (nesting > 0 ? open : [...open, type]).join(' ');
    const [start, end] = [first + map[0], first + map[1]];
    blocks.fill(name, start, end);
    starts.fill(false, start, end);
    starts[start] = true;
  }
  return {
    // Empty lines at the end of a list are part of its last item.
    blocks: blocks.map((names, line) => (isGap(lines[line] ?? '', names) ? '' : names)),
    starts,
    words: words.join('').replace(/\s+/g, ''),
  };
}
