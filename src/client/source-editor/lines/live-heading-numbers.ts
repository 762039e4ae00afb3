import {
  type EditorState,
  type Extension,
  type Range,
  RangeSet,
  StateField,
  type Transaction,
} from '@codemirror/state';
import { gutterLineClass, GutterMarker } from '@codemirror/view';
import { livePreviews } from '../previews/live-previews.js';
import { headingLevelOf } from './live-lines.js';

class HeadingNumber extends GutterMarker {
  constructor(override readonly elementClass: string) {
    super();
  }
}

const NUMBERS = [1, 2, 3].map((level) => new HeadingNumber(`cm-live-heading-number-${level}`));

function headingNumbers(state: EditorState): RangeSet<GutterMarker> {
  const { sections } = state.field(livePreviews);
  const numbers: Range<GutterMarker>[] = [];
  let [from, line, next] = [0, 1, 0];
  for (const text of state.doc.iterLines()) {
    while ((sections[next]?.endLine ?? Infinity) < line) next += 1;
    const number = text.startsWith('#') ? NUMBERS[headingLevelOf(text) - 1] : undefined;
    const isInSection = (sections[next]?.startLine ?? Infinity) <= line;
    if (number && !isInSection) numbers.push(number.range(from));
    from += text.length + 1;
    line += 1;
  }
  return RangeSet.of(numbers);
}

/** Whether a change can have made a heading, or another line of one. */
function touchesHeadings({ startState, state, changes }: Transaction): boolean {
  if (startState.field(livePreviews).sections !== state.field(livePreviews).sections) return true;
  let isTouched = false;
  changes.iterChangedRanges((fromA, toA, fromB, toB) => {
    const [before, after] = [startState.doc.lineAt(fromA), state.doc.lineAt(fromB)];
    isTouched ||= toA > before.to || toB > after.to;
    isTouched ||= [before, after].some(({ text }) => text.startsWith('#'));
  });
  return isTouched;
}

/** Marks the line numbers of headings, which stand level with the larger text. */
export const headingNumbersAreLevel: Extension = StateField.define<RangeSet<GutterMarker>>({
  create: headingNumbers,
  update(numbers, transaction) {
    if (!transaction.docChanged) return numbers;
    return touchesHeadings(transaction)
      ? headingNumbers(transaction.state)
      : numbers.map(transaction.changes);
  },
  provide: (field) => gutterLineClass.from(field),
});
