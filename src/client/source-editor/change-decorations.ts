import {
  type EditorState,
  type Extension,
  type Range,
  StateEffect,
  StateField,
} from '@codemirror/state';
import {
  Decoration,
  type DecorationSet,
  EditorView,
  GutterMarker,
  lineNumberWidgetMarker,
  WidgetType,
} from '@codemirror/view';
import {
  compareDocumentLines,
  type DocumentChangeModel,
  emptyDocumentChangeModel,
  linesOf,
  withLineFeeds,
} from '../../../public/document-changes.js';
import { createTranslator, messageCatalog, type Translator } from '../../../public/i18n.js';
import type { SourceLine } from '../../types/source-lines.js';

const SOURCE_EDITOR_CHANGE_MESSAGES = messageCatalog({
  deletedText: ['Deleted text: {text}', '已删除文本：{text}'],
  deletedLine: ['Deleted line {line}', '已删除第 {line} 行'],
});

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
  const element = document.createElement(tag);
  element.className = className;
  element.textContent = text || EMPTY_TEXT;
  element.role = 'note';
  element.ariaLabel = label;
  return element;
}

class DeletedInlineTextWidget extends WidgetType {
  constructor(
    private readonly text: string,
    private readonly translate: Translator,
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
    readonly translate: Translator,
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
    const box = document.createElement('div');
    box.className = className;
    box.append(
      ...this.lines.map((line) => row(line, this.translate('deletedLine', { line: line.number }))),
    );
    return box;
  }
}

class DeletedLinesWidget extends WidgetType {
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
  { inlineDeletions, lineDeletions, currentLines }: DocumentChangeModel,
  length: number,
  translate: Translator,
): Range<Decoration>[] {
  const inline = inlineDeletions.map(({ at, text }) =>
    Decoration.widget({
      widget: new DeletedInlineTextWidget(text, translate),
      side: -1,
    }).range(Math.min(at, length)),
  );
  const blocks = lineDeletions.map(({ at, beforeLine, lines }) =>
    Decoration.widget({
      widget: new DeletedLinesWidget(new DeletedLines(lines, translate)),
      block: true,
      side: beforeLine > currentLines.length ? 1 : -1,
    }).range(Math.min(at, length)),
  );
  return [...inline, ...blocks];
}

export function buildDocumentChangeDecorations(
  { doc }: EditorState,
  model: DocumentChangeModel,
  { showDeletions, locale }: Pick<DocumentChangesConfig, 'showDeletions' | 'locale'>,
): DecorationSet {
  if (!model.changed) return Decoration.none;
  const lines = model.changedLines
    .filter((line) => line <= doc.lines)
    .map((line) => {
      const kind = model.currentLines[line - 1]?.kind ?? 'modified';
      return changedLine[kind].range(doc.line(line).from);
    });
  const texts = model.textRanges.map(({ from, to, kind }) => changedText[kind].range(from, to));
  const translate = createTranslator(SOURCE_EDITOR_CHANGE_MESSAGES, locale);
  const deletions = showDeletions ? deletionWidgets(model, doc.length, translate) : [];
  return Decoration.set([...lines, ...texts, ...deletions], true);
}

interface DocumentChangesState {
  readonly config: DocumentChangesConfig;
  /** Split once, since every key compares with it. */
  readonly baseline: readonly string[];
  readonly decorations: DecorationSet;
}

function changesOf({ doc }: EditorState, baseline: readonly string[]): DocumentChangeModel {
  const lines = doc.toJSON();
  if (lines.at(-1) === '') lines.pop();
  return compareDocumentLines(baseline, lines, doc.length);
}

const documentChangesState = StateField.define<DocumentChangesState>({
  create: () => ({
    config: { available: false, baselineSource: '', showDeletions: false, locale: 'en' },
    baseline: [],
    decorations: Decoration.none,
  }),
  update(value, { docChanged, effects, state }) {
    const patches = effects.filter((effect) => effect.is(documentChangesEffect));
    if (!docChanged && patches.length === 0) return value;
    const config = patches.reduce(
      (merged, { value: patch }) => ({ ...merged, ...patch }),
      value.config,
    );
    const baseline =
      config.baselineSource === value.config.baselineSource
        ? value.baseline
        : linesOf(withLineFeeds(config.baselineSource));
    const model = config.available ? changesOf(state, baseline) : emptyDocumentChangeModel();
    return { config, baseline, decorations: buildDocumentChangeDecorations(state, model, config) };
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
