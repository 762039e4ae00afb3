import {
  commonmarkLanguage,
  deleteMarkupBackward,
  insertNewlineContinueMarkupCommand,
} from '@codemirror/lang-markdown';
import { forceParsing, indentNodeProp, Language, languageDataProp } from '@codemirror/language';
import { type Extension, Prec, type StateCommand } from '@codemirror/state';
import { type Command, keymap } from '@codemirror/view';
import { styleTags, tags } from '@lezer/highlight';
import {
  type BlockContext,
  type Line,
  type MarkdownConfig,
  parser,
  Strikethrough,
  TaskList,
} from '@lezer/markdown';
import { endlessTextIsPlain } from '../../content/endless-text.js';

const FENCE = '---';

/** A text right below a component would belong to its last tag, with all that follows. */
const htmlInText: MarkdownConfig = { remove: ['HTMLBlock'] };

/** Frontmatter is no Markdown: without this its last field would read as a heading. */
const frontmatter: MarkdownConfig = {
  defineNodes: [{ name: 'Frontmatter', block: true }],
  parseBlock: [
    {
      name: 'Frontmatter',
      before: 'HorizontalRule',
      parse(context, line) {
        if (context.lineStart !== 0 || line.text.trim() !== FENCE) return false;
        // Each call puts the next line into `line`.
        while (context.nextLine() && line.text.trimEnd() !== FENCE);
        context.nextLine();
        context.addElement(context.elt('Frontmatter', 0, context.prevLineEnd()));
        return true;
      },
    },
  ],
};

/** A tag whose attributes have lines of their own; its ">" would read as a quote. */
const TAG_START = /^<[A-Z][^<>]*$/;
const TAG_LINE = /^\s*(?:[\w-]+=.*|\/?>\s*)$/;

function startsTag(context: BlockContext, { text, pos }: Line): boolean {
  return TAG_START.test(text.slice(pos)) && TAG_LINE.test(context.peekLine());
}

const longTags: MarkdownConfig = {
  defineNodes: [{ name: 'Tag', block: true }],
  parseBlock: [
    {
      name: 'Tag',
      before: 'Blockquote',
      parse(context, line) {
        if (!startsTag(context, line)) return false;
        const from = context.lineStart + line.pos;
        while (TAG_LINE.test(context.peekLine()) && !line.text.trimEnd().endsWith('>')) {
          context.nextLine();
        }
        context.nextLine();
        context.addElement(context.elt('Tag', from, context.prevLineEnd()));
        return true;
      },
      endLeaf: startsTag,
    },
  ],
};

/** An item is one as soon as its marker stands there: until it has words, it would underline a heading. */
const emptyItems: MarkdownConfig = {
  parseBlock: [
    {
      name: 'EmptyItem',
      endLeaf: (_context, { text, pos }) => /^(?:[-*+]|\d{1,9}[.)])[ \t]+$/.test(text.slice(pos)),
    },
  ],
};

/** Only a first item begins a list within a text, but any one does behind the item or quote of the text. */
function itemsBehind(): MarkdownConfig {
  let textIndent = 0;
  return {
    parseBlock: [
      {
        name: 'ItemBehind',
        // Asked right before a text begins, too.
        parse(_context, { baseIndent }) {
          textIndent = baseIndent;
          return false;
        },
        endLeaf: (_context, { text, pos, baseIndent }) =>
          baseIndent < textIndent && /^(?:[-*+]|\d{1,9}[.)])(?:[ \t]|$)/.test(text.slice(pos)),
      },
    ],
  };
}

const { data } = commonmarkLanguage;

/**
 * Markdown as an editor's language. The package's own `markdown()` reads HTML with all its scripts and
 * styles, which is a fifth of what the editor would have to load.
 */
const markdownLanguage = new Language(
  data,
  parser.configure([
    {
      props: [
        languageDataProp.add({ Document: data }),
        indentNodeProp.add({ Document: () => null }),
        styleTags({ HTMLTag: tags.tagName }),
      ],
    },
    Strikethrough,
    TaskList,
    htmlInText,
    frontmatter,
    longTags,
    emptyItems,
    itemsBehind(),
    endlessTextIsPlain(),
  ]),
  [],
  'markdown',
);

/**
 * Longer than a text takes to be read up to the cursor, also on a busy machine: a key that does not know
 * its text would write something else.
 */
export const PARSE_MS = 1000;

/** On an empty item it ends the list, also on the second one. */
export const continueMarkup = insertNewlineContinueMarkupCommand({ nonTightLists: false });

/** On a busy machine the text is read late, and a list would end where it should go on. */
export function afterParsing(command: StateCommand): Command {
  return (view) => {
    forceParsing(view, view.state.selection.main.head, PARSE_MS);
    return command(view);
  };
}

export const markdownSyntax: Extension = [
  markdownLanguage,
  Prec.high(
    keymap.of([
      { key: 'Enter', run: afterParsing(continueMarkup) },
      { key: 'Backspace', run: afterParsing(deleteMarkupBackward) },
    ]),
  ),
];
