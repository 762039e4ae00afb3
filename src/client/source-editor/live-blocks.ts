import type { MdxLiteComponentBlock } from '../../content/mdx-lite/syntax.js';

interface BlockLines {
  readonly startLine: number;
  /** Inclusive. */
  readonly endLine: number;
  /** The lines as written, joined with line feeds. */
  readonly source: string;
}

interface PlainBlock extends BlockLines {
  readonly type: 'table' | 'mermaid' | 'image';
}

interface ComponentBlock
  extends
    BlockLines,
    Pick<MdxLiteComponentBlock, 'component' | 'attributes' | 'openingEndIndex' | 'selfClosing'> {
  readonly type: 'mdx';
}

/** Lines of a document that Live mode shows as they look in the preview. */
export type LivePreviewBlock = PlainBlock | ComponentBlock;
