// The parser that knows where things stand in a text looks back over all before, in one paragraph and in
// one line: a data file without line breaks would hold it up for minutes.
import type { InlineContext, MarkdownConfig } from '@lezer/markdown';

/** Many times what people write in a paragraph. A picture in it may be long, but has no marks. */
const MAX_MARKS = 3000;
/** Each blank is asked for the end of its line, too. */
const MARK = /[*_~`<[\]\\]|:\/\/|www\.| {4}/g;

/** The renderer shows nothing that stands in more blocks. */
const MAX_DEPTH = 100;

/** Reads what is longer or stands deeper as plain words, for which `readWords` may do something. */
export function endlessTextIsPlain(readWords?: (context: InlineContext) => void): MarkdownConfig {
  return {
    parseInline: [
      {
        name: 'EndlessText',
        before: 'Escape',
        parse(context, _next, position) {
          const { text, offset } = context;
          if (position > offset || text.length <= MAX_MARKS) return -1;
          if ((text.match(MARK) ?? []).length <= MAX_MARKS) return -1;
          readWords?.(context);
          return context.end;
        },
      },
    ],
    parseBlock: [
      {
        name: 'DeepText',
        before: 'IndentedCode',
        parse(context, line) {
          if (context.depth <= MAX_DEPTH) return false;
          const from = context.lineStart + line.pos;
          context.nextLine();
          context.addElement(context.elt('Paragraph', from, context.prevLineEnd()));
          return true;
        },
      },
    ],
  };
}
