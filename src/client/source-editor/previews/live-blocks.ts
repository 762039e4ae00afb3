import {
  COMPONENT_START,
  type MdxLiteComponentBlock,
  mdxLiteComponentBlockAtLines,
} from '../../../content/mdx-lite/syntax.js';
import { markdownTableBlockAtLines } from '../../../content/tables/pipe-table.js';
import { fenceOf, liveMdxComponentForLine } from '../lines/live-lines.js';
import { imageLineAttributes } from './image-lines.js';

interface SectionLines {
  readonly startLine: number;
  /** Inclusive. */
  readonly endLine: number;
}

interface BlockLines extends SectionLines {
  /** The lines as written, joined with line feeds. */
  readonly source: string;
}

interface PlainBlock extends BlockLines {
  readonly type: 'table' | 'mermaid' | 'image';
}

export interface ComponentBlock
  extends
    BlockLines,
    Pick<MdxLiteComponentBlock, 'component' | 'attributes' | 'openingEndIndex' | 'selfClosing'> {
  readonly type: 'mdx';
}

/** Lines of a document that Live mode shows as they look in the preview. */
export type LivePreviewBlock = PlainBlock | ComponentBlock;

/** Lines that stay text, but of a kind that their own text does not tell. */
interface TextSection extends SectionLines {
  /**
   * Components without an end are one line long, since what follows is read as if they were not
   * there: an unclosed one lacks its closing tag, an unfinished one a whole opening tag.
   */
  readonly type: 'frontmatter' | 'code' | 'unclosed-component' | 'unfinished-component';
}

/** Lines that belong together. Those between two sections stand for themselves. */
export type LiveSection = LivePreviewBlock | TextSection;

/** Lines with a change in them: from `fromLine` to `oldEnd` before, to `newEnd` after, inclusive. */
export interface LineChange {
  readonly fromLine: number;
  readonly oldEnd: number;
  readonly newEnd: number;
}

const INDENTED = /^\s{4}/;
/** In an item code may begin right behind the marker. */
const ITEM_MARKERS = /^\s*(?:(?:[-+*]|\d{1,9}[.)])\s+)+/;
const MERMAID = /^\s{0,3}(?:`{3,}|~{3,})\s*mermaid(?![^\s`~])/i;
const IMAGES = /^(?:<img(?!\w)[^<>]*>\s*)+$/i;
const PARAGRAPH = /^<p>(.*)<\/p>$/i;

export function isImageLine(line: string): boolean {
  const text = line.trim();
  if (!text.startsWith('<') && !text.startsWith('!')) return false;
  const images = PARAGRAPH.exec(text)?.[1]?.trim() ?? text;
  return IMAGES.test(images) || imageLineAttributes(text) !== null;
}

/** A block ends only with its own character, at least as often, and nothing behind it. */
function closesFence(line: string, fence: string): boolean {
  const text = line.trim();
  return text.length >= fence.length && text === fence.charAt(0).repeat(text.length);
}

/** Whether a line ends the code that another one begins. */
export function endsCode(line: string, opening: string): boolean {
  const fence = fenceOf(opening.replace(ITEM_MARKERS, ''));
  return fence !== null && closesFence(line, fence);
}

function fencedSectionAt(lines: readonly string[], index: number, fence: string): LiveSection {
  const opening = lines[index] ?? '';
  const startLine = index + 1;
  const margin = ITEM_MARKERS.exec(opening)?.[0].length ?? 0;
  // A deeper fence is content, unless the whole block stands that deep, as in a list.
  const mayBeDeep = margin > 0 || INDENTED.test(opening);
  const closes = (line: string) => closesFence(line, fence) && (mayBeDeep || !INDENTED.test(line));
  for (let end = index + 1; end < lines.length; end += 1) {
    const line = lines[end] ?? '';
    // Code ends with its item.
    if (line.trim() !== '' && line.search(/\S/) < margin)
      return { type: 'code', startLine, endLine: end };
    if (!closes(line)) continue;
    const endLine = end + 1;
    if (!MERMAID.test(opening)) return { type: 'code', startLine, endLine };
    return { type: 'mermaid', startLine, endLine, source: lines.slice(index, endLine).join('\n') };
  }
  return { type: 'code', startLine, endLine: lines.length };
}

/** The section that starts at a line. Only the lines from there on decide about it. */
function sectionAt(
  lines: readonly string[],
  index: number,
  unclosed: Set<string>,
): LiveSection | null {
  const line = lines[index] ?? '';
  const startLine = index + 1;
  if (index === 0 && line.trim() === '---') {
    const end = lines.findIndex((text, at) => at > 0 && text.trimEnd() === '---');
    return { type: 'frontmatter', startLine, endLine: end < 0 ? lines.length : end + 1 };
  }
  const fence = fenceOf(line.replace(ITEM_MARKERS, ''));
  if (fence) return fencedSectionAt(lines, index, fence);
  if (isImageLine(line)) return { type: 'image', startLine, endLine: startLine, source: line };
  if (COMPONENT_START.test(line)) {
    const block = mdxLiteComponentBlockAtLines(lines, index, unclosed);
    if (!block) {
      const type = liveMdxComponentForLine(line) ? 'unclosed-component' : 'unfinished-component';
      return { type, startLine, endLine: startLine };
    }
    const { component, attributes, selfClosing, endIndex } = block;
    return {
      type: 'mdx',
      startLine,
      endLine: endIndex + 1,
      source: lines.slice(index, endIndex + 1).join('\n'),
      component,
      attributes,
      openingEndIndex: block.openingEndIndex - index,
      selfClosing,
    };
  }
  const table = markdownTableBlockAtLines(lines, index);
  return table && { type: 'table', startLine, endLine: table.endIndex + 1, source: table.source };
}

function shifted(section: LiveSection, lines: number): LiveSection {
  if (lines === 0) return section;
  const { startLine, endLine } = section;
  return { ...section, startLine: startLine + lines, endLine: endLine + lines };
}

function isOpenComponent({ type }: LiveSection): boolean {
  return type === 'unclosed-component' || type === 'unfinished-component';
}

/** What a line needs to begin or to end a section. */
const SECTION_MARKS = /^\s*(?:<|!\[)|`{3}|~{3}|---|\|/;

/** Whether a change is no more than words in a line that belongs to no section. */
export function keepsLiveSections(
  sections: readonly LiveSection[],
  changedLine: string,
  { fromLine, oldEnd, newEnd }: LineChange,
): boolean {
  if (oldEnd !== fromLine || newEnd !== fromLine || SECTION_MARKS.test(changedLine)) return false;
  return !sections.some(
    (section) =>
      isOpenComponent(section) ||
      (section.startLine <= fromLine + 1 && section.endLine >= fromLine - 1),
  );
}

/** The sections of a text after a change. Only those that the change can have touched are read. */
export function updatedLiveSections(
  sections: readonly LiveSection[],
  lines: readonly string[],
  { fromLine, oldEnd, newEnd }: LineChange,
): readonly LiveSection[] {
  // The line before decides with the changed one whether a table starts there or ends.
  const isTouched = (section: LiveSection) =>
    isOpenComponent(section) || section.endLine >= fromLine - 1;
  const firstTouched = sections.findIndex(isTouched);
  const start = Math.max(
    1,
    Math.min(fromLine - 1, sections[firstTouched]?.startLine ?? lines.length),
  );
  const untouched = firstTouched < 0 ? sections.length : firstTouched;
  const updated = sections.slice(0, untouched);

  const shift = newEnd - oldEnd;
  const unclosed = new Set<string>();
  let next = untouched;
  for (let line = start; line <= lines.length; line += 1) {
    if (line > newEnd) {
      while ((sections[next]?.endLine ?? Infinity) < line - shift) next += 1;
      // Past the change and between two sections, all that follows is as it was.
      if ((sections[next]?.startLine ?? Infinity) >= line - shift) {
        if (shift === 0 && next === updated.length && next === untouched) return sections;
        return [...updated, ...sections.slice(next).map((section) => shifted(section, shift))];
      }
    }
    const section = sectionAt(lines, line - 1, unclosed);
    if (!section) continue;
    updated.push(section);
    line = section.endLine;
  }
  return updated;
}

export function liveSections(lines: readonly string[]): readonly LiveSection[] {
  return updatedLiveSections([], lines, { fromLine: 1, oldEnd: 0, newEnd: lines.length });
}

export function isPreviewBlock(section: LiveSection): section is LivePreviewBlock {
  return 'source' in section;
}

/** What keys could change is shown as text, but for tables, which are edited in their preview. */
export function previewBlocks(
  sections: readonly LiveSection[],
  editedLines: readonly number[],
): LivePreviewBlock[] {
  const isEdited = ({ startLine, endLine }: LivePreviewBlock) =>
    editedLines.some((line) => startLine <= line && line <= endLine);
  return sections
    .filter(isPreviewBlock)
    .filter((block) => block.type === 'table' || !isEdited(block));
}

/** The same for a text of which one line at most is edited. */
export function livePreviewBlocksForSource(
  source: string,
  { activeLineNumber = null }: { readonly activeLineNumber?: number | null } = {},
): LivePreviewBlock[] {
  const editedLines = activeLineNumber === null ? [] : [activeLineNumber];
  return previewBlocks(liveSections(source.split(/\r?\n/)), editedLines);
}
