import type { MarkdownConfig } from '@lezer/markdown';

const FENCE = '---';

/** Frontmatter is no Markdown: without this its last field would read as a heading. */
export const frontmatterSyntax: MarkdownConfig = {
  defineNodes: [{ name: 'Frontmatter', block: true }],
  parseBlock: [
    {
      name: 'Frontmatter',
      before: 'HorizontalRule',
      parse(context, line) {
        if (context.lineStart !== 0 || line.text.trim() !== FENCE) return false;
        // Each call puts the next line into `line`.
        while (context.nextLine() && line.text.trim() !== FENCE);
        context.nextLine();
        context.addElement(context.elt('Frontmatter', 0, context.prevLineEnd()));
        return true;
      },
    },
  ],
};
