import { type Extension, type Range, StateEffect, StateField, Text } from '@codemirror/state';
import {
  Decoration,
  type DecorationSet,
  EditorView,
  GutterMarker,
  lineNumberWidgetMarker,
  WidgetType,
} from '@codemirror/view';
import { createElement } from '../../../../public/create-element.js';
import { withLineFeeds } from '../../../../public/document-changes.js';
import { createTranslator, messageCatalog, type Translator } from '../../../../public/i18n.js';
import type { SourceLine } from '../../../types/source-lines.js';
import {
  type ChangedStretch,
  type CommonLines,
  commonLinesAfter,
  compareStretch,
  findCommonLines,
  NO_COMMON_LINES,
} from './changed-stretch.js';

const SOURCE_EDITOR_CHANGE_MESSAGES = messageCatalog({
  deletedText: ['Deleted text: {text}', '已删除文本：{text}'],
  deletedLine: ['Deleted line {line}', '已删除第 {line} 行'],
});

type ChangeTranslator = Translator<keyof typeof SOURCE_EDITOR_CHANGE_MESSAGES.en>;

/** What unpublished changes are measured against, and how they are shown. */
export interface DocumentChangesConfig {
  readonly available: boolean;
  readonly baselineSource: string;
  readonly showDeletions: boolean;
  readonly locale: string;
}

/** Each effect changes the members that it names. */
export const documentChangesEffect = StateEffect.define<Partial<DocumentChangesConfig>>();

/** Keeps an empty line as high as the others. */
const EMPTY_TEXT = '\u200b';

function labelledElement(tag: 'div' | 'span', className: string, text: string, label: string) {
  return createElement(tag, className, { role: 'note', 'aria-label': label }, [text || EMPTY_TEXT]);
}

/** A press on deleted text puts the cursor there, as one on the text beside it. */
abstract class DeletionWidget extends WidgetType {
  override ignoreEvent(): boolean {
    return false;
  }
}

class DeletedInlineTextWidget extends DeletionWidget {
  constructor(
    private readonly text: string,
    private readonly translate: ChangeTranslator,
  ) {
    super();
  }

  override eq(other: DeletedInlineTextWidget): boolean {
    return other.text === this.text && other.translate.locale === this.translate.locale;
  }

  override toDOM(): HTMLElement {
    const label = this.translate('deletedText', { text: this.text });
    return labelledElement('span', 'cm-document-deleted-inline', this.text, label);
  }
}

/** Lines of the baseline that are gone: equal when they say the same in the same language. */
class DeletedLines {
  constructor(
    readonly lines: readonly SourceLine[],
    readonly translate: ChangeTranslator,
  ) {}

  eq(other: DeletedLines): boolean {
    return (
      other.translate.locale === this.translate.locale &&
      other.lines.length === this.lines.length &&
      other.lines.every(({ number, text }, index) => {
        const line = this.lines[index];
        return line?.number === number && line.text === text;
      })
    );
  }

  /** A box of one class with a row for each line. */
  toDOM(className: string, row: (line: SourceLine, label: string) => HTMLElement): HTMLElement {
    const rows = this.lines.map((line) =>
      row(line, this.translate('deletedLine', { line: line.number })),
    );
    return createElement('div', className, {}, rows);
  }
}

class DeletedLinesWidget extends DeletionWidget {
  constructor(readonly deleted: DeletedLines) {
    super();
  }

  override eq(other: DeletedLinesWidget): boolean {
    return this.deleted.eq(other.deleted);
  }

  override toDOM(): HTMLElement {
    return this.deleted.toDOM('cm-document-deleted-lines', ({ text }, label) =>
      labelledElement('div', 'cm-document-deleted-line', text, `${label}: ${text}`),
    );
  }
}

class DeletedLinesNumberMarker extends GutterMarker {
  override readonly elementClass = 'cm-deleted-lines-number-gutter';

  constructor(private readonly deleted: DeletedLines) {
    super();
  }

  override eq(other: DeletedLinesNumberMarker): boolean {
    return this.deleted.eq(other.deleted);
  }

  override toDOM(): HTMLElement {
    return this.deleted.toDOM('cm-deleted-lines-numbers', (_line, label) =>
      labelledElement('div', 'cm-deleted-line-number-row', '−', label),
    );
  }
}

const changedLine = {
  added: Decoration.line({ class: 'cm-document-change-line is-added' }),
  modified: Decoration.line({ class: 'cm-document-change-line is-modified' }),
  // Only the place of a deletion.
  unchanged: Decoration.line({ class: 'cm-document-change-line is-unchanged' }),
} as const;

const changedText = {
  added: Decoration.mark({ class: 'cm-document-change-text is-added' }),
  modified: Decoration.mark({ class: 'cm-document-change-text is-modified' }),
} as const;

function deletionWidgets(
  { model, linesBefore, start }: ChangedStretch,
  translate: ChangeTranslator,
): Range<Decoration>[] {
  const inline = model.inlineDeletions.map(({ at, text }) =>
    Decoration.widget({
      widget: new DeletedInlineTextWidget(text, translate),
      side: -1,
    }).range(start + at),
  );
  const blocks = model.lineDeletions.map(({ at, beforeLine, lines }) => {
    const numbered = lines.map(({ number, text }) => ({ number: number + linesBefore, text }));
    return Decoration.widget({
      widget: new DeletedLinesWidget(new DeletedLines(numbered, translate)),
      block: true,
      side: beforeLine > model.currentLines.length ? 1 : -1,
    }).range(start + at);
  });
  return [...inline, ...blocks];
}

function buildDocumentChangeDecorations(
  doc: Text,
  stretch: ChangedStretch,
  { showDeletions, locale }: Pick<DocumentChangesConfig, 'showDeletions' | 'locale'>,
): DecorationSet {
  const { model, linesBefore, start } = stretch;
  if (!model.changed) return Decoration.none;
  const lines = model.changedLines.map((line) => {
    const kind = model.currentLines[line - 1]?.kind ?? 'modified';
    return changedLine[kind].range(doc.line(linesBefore + line).from);
  });
  const texts = model.textRanges.map(({ from, to, kind }) =>
    changedText[kind].range(start + from, start + to),
  );
  const translate = createTranslator(SOURCE_EDITOR_CHANGE_MESSAGES, locale);
  const deletions = showDeletions ? deletionWidgets(stretch, translate) : [];
  return Decoration.set([...lines, ...texts, ...deletions], true);
}

interface DocumentChangesState {
  readonly config: DocumentChangesConfig;
  readonly baseline: Text;
  readonly common: CommonLines;
  readonly decorations: DecorationSet;
}

const documentChangesState = StateField.define<DocumentChangesState>({
  create: () => ({
    config: { available: false, baselineSource: '', showDeletions: false, locale: 'en' },
    baseline: Text.empty,
    common: NO_COMMON_LINES,
    decorations: Decoration.none,
  }),
  update(value, { docChanged, changes, startState, newDoc, effects }) {
    const patches = effects.filter((effect) => effect.is(documentChangesEffect));
    if (!docChanged && patches.length === 0) return value;
    const config = patches.reduce(
      (merged, { value: patch }) => ({ ...merged, ...patch }),
      value.config,
    );
    const { available, baselineSource } = config;
    if (!available) return { ...value, config, decorations: Decoration.none };

    const isSameBaseline = value.config.available && baselineSource === value.config.baselineSource;
    const baseline = isSameBaseline
      ? value.baseline
      : Text.of(withLineFeeds(baselineSource).split('\n'));
    const known = isSameBaseline
      ? commonLinesAfter(value.common, changes, startState.doc)
      : NO_COMMON_LINES;
    const common = findCommonLines(baseline, newDoc, known);
    const stretch = compareStretch(baseline, newDoc, common);
    const decorations = buildDocumentChangeDecorations(newDoc, stretch, config);
    return { config, baseline, common, decorations };
  },
  provide: (field) => EditorView.decorations.from(field, ({ decorations }) => decorations),
});

/** Marks what of the document is unpublished, and shows what was deleted. */
export const documentChanges: Extension = [
  documentChangesState,
  lineNumberWidgetMarker.of((_view, widget) =>
    widget instanceof DeletedLinesWidget ? new DeletedLinesNumberMarker(widget.deleted) : null,
  ),
];
