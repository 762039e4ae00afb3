import type { EditorState, Extension, Line, Range } from '@codemirror/state';
import {
  Decoration,
  type DecorationSet,
  EditorView,
  type PluginValue,
  ViewPlugin,
  type ViewUpdate,
} from '@codemirror/view';
import type { TextRange } from '../../../types/source-lines.js';
import type { LiveSection } from '../previews/live-blocks.js';
import { editedPositions, livePreviews, previewLineNumbers } from '../previews/live-previews.js';
import { previewEntry } from '../previews/preview-entry.js';
import { isGap, treeUpTo } from '../text-structure.js';
import { editedLinesFollowPresses, editedSelection } from './edited-selection.js';
import { headingNumbersAreLevel } from './live-heading-numbers.js';
import {
  hangingOf,
  LIST_MARKER_CLASS,
  liveClassForLine,
  liveFrontmatterRangesForLine,
  type LiveInlineRange,
  type LiveLineContext,
  liveMdxComponentForLine,
  type LiveVisualRange,
  liveVisualRangesForLine,
} from './live-lines.js';
import { liveEditingSuppression } from './live-suppression.js';
import { HiddenTextWidget, LiveListMarkerWidget } from './live-widgets.js';
import { RIGHT_TO_LEFT, runsFromRight } from './text-direction.js';

type Surroundings = Pick<LiveLineContext, 'inFrontmatter' | 'inCodeBlock' | 'inMdxComponent'>;

function surroundingsOf(
  line: number,
  section: LiveSection | undefined,
  isComponentOpen: boolean,
): Surroundings {
  // A tag that takes several lines is not seen line by line, so all of its component looks like code.
  const hasLongTag = section?.type === 'mdx' && section.openingEndIndex > 0;
  const isInComponent = section?.type === 'mdx' && line > section.startLine;
  return {
    inFrontmatter: section?.type === 'frontmatter',
    inCodeBlock: hasLongTag || section?.type === 'code' || section?.type === 'mermaid',
    inMdxComponent: isComponentOpen || (isInComponent && !hasLongTag),
  };
}

function lineDecoration(
  line: Line,
  surroundings: Surroundings,
  isActiveLine: boolean,
): Decoration | null {
  const { text, number: lineNumber } = line;
  const className = liveClassForLine({ text, lineNumber, ...surroundings });
  if (className === '') return null;
  if (className === 'cm-live-list') {
    const style = `--hanging: ${hangingOf(text, { isActiveLine })}`;
    return Decoration.line({ class: className, attributes: { style } });
  }
  const component = className.endsWith('-start') ? liveMdxComponentForLine(text) : null;
  return Decoration.line({
    class: className,
    ...(component && {
      attributes: {
        'data-live-component': `${component.name} · ${component.title || component.name}`,
      },
    }),
  });
}

function markDecoration({ className, attributes }: LiveInlineRange, line: number): Decoration {
  return Decoration.mark({
    class: className,
    ...(attributes && { attributes: { ...attributes, 'data-live-line': String(line) } }),
  });
}

/**
 * The editor measures a short line without marks, and reckons from it how high all others are. When it
 * comes out otherwise than before, all heights that it knows are forgotten, and a jump misses its line.
 * So code, which has smaller letters, always has a mark.
 */
const smallText = Decoration.mark({});

const fromTheRight = Decoration.line({ attributes: { dir: 'rtl' } });

const hidden = Decoration.replace({ widget: new HiddenTextWidget() });

function visualDecoration(range: LiveVisualRange, line: number): Decoration {
  if (range.type === 'mark') return markDecoration(range, line);
  if (range.className !== LIST_MARKER_CLASS) return hidden;
  return Decoration.replace({ widget: new LiveListMarkerWidget(range.widget) });
}

/** How the lines of a stretch of the document look, but for those that previews stand for. */
export function buildLiveMarkdownDecorations(
  state: EditorState,
  { from, to }: TextRange,
): DecorationSet {
  const { doc } = state;
  const { sections, shown } = state.field(livePreviews);
  const previews = new Set<LiveSection>(shown);
  const edited = new Set(editedPositions(state).map((position) => doc.lineAt(position).number));
  const decorations: Range<Decoration>[] = [];
  const lastLine = doc.lineAt(to).number;

  let next = 0;
  let isComponentOpen = false;
  let isFromRight = false;
  const tree = RIGHT_TO_LEFT.test(state.sliceDoc(from, to)) ? treeUpTo(state, to) : null;
  for (let number = doc.lineAt(from).number; number <= lastLine; number += 1) {
    for (; (sections[next]?.endLine ?? Infinity) < number; next += 1) {
      isComponentOpen ||= sections[next]?.type === 'unclosed-component';
    }
    const section = (sections[next]?.startLine ?? Infinity) <= number ? sections[next] : undefined;
    if (section && previews.has(section)) {
      number = section.endLine;
      continue;
    }

    const line = doc.line(number);
    const surroundings = surroundingsOf(number, section, isComponentOpen);
    const ofLine = lineDecoration(line, surroundings, edited.has(number));
    if (ofLine) decorations.push(ofLine.range(line.from));
    // What looks like Markdown there is code or data.
    if (surroundings.inCodeBlock || section?.type === 'mdx') {
      if (line.length > 0) decorations.push(smallText.range(line.from, line.to));
      continue;
    }
    // Who begins a new line goes on from the same side.
    if (tree && !isGap(line.text)) isFromRight = runsFromRight(doc, tree, line);
    if (isFromRight) decorations.push(fromTheRight.range(line.from));
    const ofText = surroundings.inFrontmatter
      ? liveFrontmatterRangesForLine(line.text).map(
          (range) => [range, markDecoration(range, number)] as const,
        )
      : liveVisualRangesForLine(line.text, { isActiveLine: edited.has(number) }).map(
          (range) => [range, visualDecoration(range, number)] as const,
        );
    for (const [range, decoration] of ofText) {
      decorations.push(decoration.range(line.from + range.from, line.from + range.to));
    }
  }
  return Decoration.set(decorations, true);
}

/** Only what is in sight is drawn, so that a key press costs the same in a document of any length. */
class LiveLines implements PluginValue {
  decorations: DecorationSet;

  constructor({ state, viewport }: EditorView) {
    this.decorations = buildLiveMarkdownDecorations(state, viewport);
  }

  update({ view, docChanged, viewportChanged, startState, state }: ViewUpdate): void {
    const isOtherLineEdited = [editedSelection, liveEditingSuppression].some(
      (field) => startState.field<unknown>(field, false) !== state.field<unknown>(field, false),
    );
    if (docChanged || viewportChanged || isOtherLineEdited) {
      this.decorations = buildLiveMarkdownDecorations(state, view.viewport);
    }
  }
}

/** Draws the document's Markdown; `liveEditingSuppression` stands before it in the Live slot. */
export const liveMarkdown: Extension = [
  editedLinesFollowPresses,
  livePreviews,
  previewLineNumbers,
  headingNumbersAreLevel,
  previewEntry,
  ViewPlugin.fromClass(LiveLines, { decorations: ({ decorations }) => decorations }),
  EditorView.perLineTextDirection.of(true),
];
