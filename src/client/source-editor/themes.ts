import { HighlightStyle, syntaxHighlighting } from '@codemirror/language';
import { type Extension, Prec } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { tags } from '@lezer/highlight';

type EditorThemeName = 'light' | 'dark';

export function themeFromInput(theme: string | undefined): EditorThemeName {
  return theme?.trim().toLowerCase() === 'dark' ? 'dark' : 'light';
}

type Styles = Parameters<typeof EditorView.theme>[0];

/**
 * The page's properties give every colour, so both themes hold the same rules; the component's own
 * defaults differ. Each is made once: a theme that was shown leaves its rules in the page for good.
 */
function inBothThemes(styles: Styles): Readonly<Record<EditorThemeName, Extension>> {
  return { light: EditorView.theme(styles), dark: EditorView.theme(styles, { dark: true }) };
}

const DOCUMENT_FONT = `var(--font-document, Inter, ui-sans-serif, system-ui, -apple-system, BlinkMacSystemFont, 'Segoe UI', sans-serif)`;
const MONOSPACED_FONT = `var(--font-mono, ui-monospace, SFMono-Regular, Menlo, Monaco, Consolas, 'Liberation Mono', monospace)`;

const sourceTheme = inBothThemes({
  '&, .cm-scroller': { backgroundColor: 'var(--panel)', color: 'var(--text)' },
  '&': { '--active-line': 'var(--hover)' },
  '&.cm-focused': { outline: 'none' },
  '.cm-scroller': { paddingInlineStart: 'var(--source-line-gutter-inset)' },
  '.cm-content': { paddingInlineEnd: 'var(--source-line-gutter-gap)', caretColor: 'var(--text)' },
  '.cm-cursor, .cm-dropCursor': { borderLeftColor: 'var(--text)' },
  '.cm-line': { paddingInline: '0' },
  '.cm-gutters': {
    minWidth: 'var(--source-line-gutter-width)',
    marginInlineEnd: 'var(--source-line-gutter-gap)',
    border: 'none',
    backgroundColor: 'transparent',
  },
  '.cm-lineNumbers': { flexGrow: '1' },
  '.cm-lineNumbers .cm-gutterElement': {
    minWidth: '0',
    padding: 'var(--source-line-number-padding)',
    color: 'var(--source-line-number-color)',
    fontSize: 'var(--source-line-number-font-size)',
    lineHeight: 'var(--source-line-number-line-height)',
    textAlign: 'right',
  },
  // All commands at once.
  '.cm-tooltip.cm-tooltip-autocomplete > ul': { maxHeight: '360px' },
  // An image lies above the colour that a line of code or a quote has.
  '.cm-activeLine, .cm-activeLineGutter': {
    backgroundColor: 'transparent',
    backgroundImage: 'linear-gradient(var(--active-line) 0 0)',
  },
  '.cm-selectionMatch, &.cm-focused .cm-matchingBracket': {
    backgroundColor: 'var(--accent-tint)',
  },
  // In a text many a bracket stands alone.
  '&.cm-focused .cm-nonmatchingBracket': { backgroundColor: 'transparent' },
  '.cm-selectionBackground, &.cm-focused > .cm-scroller > .cm-selectionLayer .cm-selectionBackground':
    { backgroundColor: 'var(--text-selection-bg)' },
});

const selectedLineTheme = inBothThemes({
  '.cm-lineNumbers .cm-gutterElement': { cursor: 'pointer' },
  '.cm-lineNumbers .cm-gutterElement.cm-source-line-selected': {
    borderRadius: '4px',
    backgroundColor: 'var(--selection-bg)',
    boxShadow: '0 0 0 2px var(--selection-ring)',
    color: 'var(--selection-text)',
    fontWeight: '750',
  },
});

/**
 * A bar at the edge where lines that belong together begin. The gap is part of the border: the editor
 * takes the padding of the first line for that of all, and would draw selections beside their text.
 */
const barred = (width: number, color: string) => ({
  borderInlineStart: `${width + 12}px solid transparent`,
  borderImage: `linear-gradient(90deg, ${color} ${width}px, transparent 0 calc(100% - ${width}px), ${color} 0) 0 ${width + 12}`,
  backgroundColor: 'var(--panel-weak)',
  color: 'var(--text-secondary)',
});

const headingSize = (level: 1 | 2 | 3) => ({
  fontSize: `var(--document-heading-${level}-size)`,
  lineHeight: 'var(--document-heading-line-height)',
});

/** Space above a heading, in its own size. */
const HEADING_SPACE = 0.45;

/** Brings a heading's line number level with its first row. */
const headingNumber = (level: 1 | 2 | 3) => {
  const size = `var(--document-heading-${level}-size)`;
  const row = `${size} * var(--document-heading-line-height)`;
  return {
    paddingBlockStart: `calc(${size} * ${HEADING_SPACE} + (${row} - var(--source-line-number-line-height)) / 2)`,
  };
};

const liveTheme = inBothThemes({
  '.cm-content': {
    minHeight: 'calc(100% - var(--height-taken, 0px))',
    paddingBlock: 'var(--document-top-padding) 20vh',
    fontFamily: DOCUMENT_FONT,
    fontSize: 'var(--document-font-size)',
    lineHeight: 'var(--document-line-height)',
  },
  '.cm-line': { paddingInlineEnd: 'var(--document-inline-padding)' },
  '&:not(.cm-focused)': { '--active-line': 'transparent' },

  '.cm-live-heading': {
    paddingBlock: `${HEADING_SPACE}em 0.16em`,
    color: 'var(--text-strong)',
    fontWeight: '700',
  },
  '.cm-live-heading-1': headingSize(1),
  '.cm-live-heading-2': {
    ...headingSize(2),
    paddingBlockEnd: 'max(0.16em, var(--document-heading-2-padding-bottom))',
    borderBlockEnd: 'var(--document-heading-border)',
  },
  '.cm-live-heading-3': headingSize(3),
  '.cm-lineNumbers .cm-live-heading-number-1': headingNumber(1),
  '.cm-lineNumbers .cm-live-heading-number-2': headingNumber(2),
  '.cm-lineNumbers .cm-live-heading-number-3': headingNumber(3),

  '.cm-live-frontmatter': barred(1, 'var(--panel-border)'),
  '.cm-live-frontmatter-key': { color: 'var(--accent-text)', fontWeight: '720' },
  '.cm-live-frontmatter-value': { color: 'var(--text)' },
  '.cm-live-blockquote': barred(4, 'var(--accent)'),

  // The lines of a block share one frame.
  '.cm-live-code': {
    paddingInline: '12px',
    border: 'solid var(--panel-border)',
    borderWidth: '0 1px',
    backgroundColor: 'var(--code-bg)',
    fontFamily: MONOSPACED_FONT,
    fontSize: '0.875em',
  },
  ':not(.cm-live-code) + .cm-live-code, .cm-live-code:first-child': {
    borderBlockStartWidth: '1px',
    borderStartStartRadius: '8px',
    borderStartEndRadius: '8px',
  },
  '.cm-live-code:not(:has(+ .cm-live-code))': {
    borderBlockEndWidth: '1px',
    borderEndStartRadius: '8px',
    borderEndEndRadius: '8px',
  },

  '.cm-live-marker': {
    color: 'var(--text-secondary)',
    fontFamily: MONOSPACED_FONT,
    opacity: '0.9',
  },
  '.cm-activeLine .cm-live-marker': { opacity: '1' },
  '&[data-marks-hidden] .cm-live-marker': { display: 'none' },
  '.cm-live-list': {
    paddingInlineStart: 'var(--hanging)',
    textIndent: 'calc(-1 * var(--hanging))',
  },
  '.cm-live-list-widget': {
    display: 'inline-block',
    textIndent: '0',
    marginInlineEnd: 'var(--document-list-marker-gap)',
    fontFamily: DOCUMENT_FONT,
    fontSize: 'var(--document-list-ordered-marker-font-size)',
    fontWeight: '720',
  },
  '.cm-live-list-widget.is-unordered': {
    inlineSize: '1em',
    fontSize: 'var(--document-list-unordered-marker-font-size)',
    textAlign: 'center',
  },
  '.cm-live-list-widget.is-unordered::before': { content: '"•"' },

  '.cm-live-strong': { color: 'var(--text-strong)', fontWeight: '700' },
  '.cm-live-inline-code': {
    borderRadius: '4px',
    backgroundColor: 'var(--code-bg)',
    fontFamily: MONOSPACED_FONT,
    fontSize: '0.92em',
  },
  '.cm-live-link-text': {
    color: 'var(--accent-text)',
    textDecoration: 'underline',
    textUnderlineOffset: '3px',
    cursor: 'pointer',
  },
  '.cm-live-link-destination': { opacity: '0.78' },

  '.cm-live-horizontal-rule': {
    color: 'var(--accent-text)',
    fontFamily: MONOSPACED_FONT,
    fontWeight: '800',
  },
  '.cm-live-horizontal-rule span': { color: 'inherit' },
  '.cm-live-horizontal-rule::after': {
    content: '""',
    display: 'inline-block',
    inlineSize: '160px',
    blockSize: '2px',
    marginInlineStart: '12px',
    backgroundColor: 'currentColor',
    verticalAlign: 'middle',
  },

  '.cm-live-mdx-component': {
    ...barred(4, 'var(--accent)'),
    fontFamily: MONOSPACED_FONT,
    fontSize: '14px',
  },
  '.cm-live-mdx-component-start::before': {
    content: 'attr(data-live-component)',
    display: 'block',
    inlineSize: 'fit-content',
    marginBlock: '6px 4px',
    padding: '1px 8px',
    border: '1px solid var(--accent)',
    borderRadius: '4px',
    backgroundColor: 'var(--accent-soft)',
    color: 'var(--accent-text)',
    fontFamily: DOCUMENT_FONT,
    fontSize: '14px',
    fontWeight: '760',
  },

  // Previews hold the document's own markup, without what surrounds it in the document pane.
  // The editor measures boxes, and a margin that reached out of one would be missed.
  '.cm-live-block-preview': {
    display: 'flow-root',
    inlineSize: '100%',
    paddingBlock: '10px 16px',
  },
  '.cm-live-block-preview-card': { inlineSize: '100%' },
  '.cm-live-block-preview :is(.source-line-gutter, .table-toolbar)': { display: 'none' },
  '.cm-live-block-preview :is(.source-block, .source-block-content)': {
    margin: '0',
    padding: '0',
  },
  '.cm-live-block-preview :is(.table-card, .mdx-component, .mermaid-diagram, .tessen-image-frame)':
    { marginBlock: '0' },
  '.cm-live-block-preview :is(.mdx-component-title, .mdx-chart > figcaption, .mdx-flow-diagram > figcaption)':
    { color: 'var(--text-strong)' },
  '.cm-live-block-preview .mdx-chart svg': { maxInlineSize: '100%', blockSize: 'auto' },
});

/** The component's own colours for syntax can only be read on white. */
const syntaxColors = syntaxHighlighting(
  HighlightStyle.define([
    { tag: tags.heading, color: 'var(--text-strong)', fontWeight: '700' },
    { tag: tags.strong, color: 'var(--text-strong)', fontWeight: '700' },
    { tag: tags.emphasis, fontStyle: 'italic' },
    { tag: tags.strikethrough, textDecoration: 'line-through' },
    { tag: [tags.link, tags.tagName], color: 'var(--accent-text)' },
    { tag: [tags.quote, tags.attributeName], color: 'var(--text-secondary)' },
    { tag: [tags.attributeValue, tags.string], color: 'var(--success)' },
    {
      tag: [
        tags.processingInstruction,
        tags.contentSeparator,
        tags.url,
        tags.labelName,
        tags.comment,
      ],
      color: 'var(--text-muted)',
    },
  ]),
);

export function editorThemeExtensions(theme: EditorThemeName): Extension {
  return [sourceTheme[theme], selectedLineTheme[theme], syntaxColors];
}

/** Stands above the other themes, whose rules it refines. */
export function liveMarkdownTheme(theme: EditorThemeName): Extension {
  return Prec.high(liveTheme[theme]);
}
