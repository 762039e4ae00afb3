import {
  type Completion,
  type CompletionContext,
  type CompletionResult,
  type CompletionSource,
  closeCompletion,
} from '@codemirror/autocomplete';
import { EditorSelection } from '@codemirror/state';
import type { EditorView } from '@codemirror/view';
import { createTranslator, type LanguageTag } from '../../../../public/i18n.js';
import type {
  SlashCommand,
  SlashCommandAnswer,
  SourceEditorOptions,
} from '../../../types/source-editor.js';
import { blockInsertion } from '../blocks/block-insertion.js';
import { insertAnswer, type Insertion } from '../late-insertion.js';
import { isProse } from '../text-structure.js';
import {
  SOURCE_EDITOR_SLASH_MESSAGES,
  type SlashCommandName,
  type SlashTranslator,
} from './slash-messages.js';
import {
  chartTemplate,
  codeTemplate,
  CURSOR,
  dataTableTemplate,
  decisionTemplate,
  flowTemplate,
  frontmatterTemplate,
  metricsTemplate,
  quoteTemplate,
  timelineTemplate,
} from './slash-templates.js';

type Template = (today: string, translate: SlashTranslator) => string;

type Definition = Pick<SlashCommand, 'detail' | 'custom' | 'requiresMdx'> & {
  readonly label: SlashCommandName;
  readonly template?: Template;
};

const markdown = (label: SlashCommandName, template: Template): Definition => ({
  label,
  detail: 'Markdown',
  template,
});

const component = (label: SlashCommandName, template: Template): Definition => ({
  label,
  detail: 'MDX-lite',
  requiresMdx: true,
  template,
});

const DEFINITIONS: readonly Definition[] = [
  markdown('frontmatter', frontmatterTemplate),
  markdown('quote', quoteTemplate),
  markdown('code', codeTemplate),
  { label: 'link', detail: 'Markdown', custom: 'link' },
  { label: 'doclink', detail: 'Markdown', custom: 'doclink' },
  component('datatable', dataTableTemplate),
  component('timeline', timelineTemplate),
  component('chart', chartTemplate),
  component('decision', decisionTemplate),
  component('metrics', metricsTemplate),
  component('flow', flowTemplate),
];

interface LocalizedCommand extends SlashCommand {
  readonly template?: (today: string) => string;
}

export function slashCommandsForLocale(locale: LanguageTag): readonly LocalizedCommand[] {
  const translate = createTranslator(SOURCE_EDITOR_SLASH_MESSAGES, locale);
  return DEFINITIONS.map(({ template, ...definition }) => ({
    ...definition,
    locale: translate.locale,
    title: translate(`${definition.label}.title`),
    description: translate(`${definition.label}.description`),
    ...(template && { template: (today: string) => template(today, translate) }),
  }));
}

function localDate(now: Date): string {
  const [month, day] = [now.getMonth() + 1, now.getDate()].map((part) =>
    String(part).padStart(2, '0'),
  );
  return `${now.getFullYear()}-${month}-${day}`;
}

export function slashCommandTemplate(
  { template }: LocalizedCommand,
  today: string = localDate(new Date()),
): Insertion {
  const raw = template?.(today) ?? '';
  const cursor = raw.indexOf(CURSOR);
  const text = raw.replace(CURSOR, '');
  return { text, cursorOffset: cursor < 0 ? text.length : cursor };
}

function insertionOf(answer: SlashCommandAnswer): Insertion | null {
  const { text = '', cursorOffset = text.length } =
    typeof answer === 'string' ? { text: answer } : (answer ?? {});
  return text === '' ? null : { text, cursorOffset };
}

type SlashCommandOptions = Pick<
  SourceEditorOptions,
  'getDocumentPath' | 'onBeforeSlashCommand' | 'onSlashCommand'
> & { readonly locale: LanguageTag };

/** What a command inserts, after the page had its say; null for nothing. */
async function insertionFor(
  command: LocalizedCommand,
  { getDocumentPath, onBeforeSlashCommand, onSlashCommand }: SlashCommandOptions,
): Promise<Insertion | null> {
  const context = () => ({ documentPath: getDocumentPath?.() ?? '' });
  if ((await onBeforeSlashCommand?.(command, context())) === false) return null;
  if (!command.custom) return slashCommandTemplate(command);
  return insertionOf(await onSlashCommand?.(command, context()));
}

/** Replaces the typed command by what it stands for, unless somebody changed it meanwhile. */
function runSlashCommand(
  view: EditorView,
  command: LocalizedCommand,
  typed: EditorSelection,
  options: SlashCommandOptions,
): Promise<void> {
  closeCompletion(view);
  return insertAnswer(
    view,
    typed,
    () => insertionFor(command, options),
    (insertion, { main }) => {
      if (main.empty) return null;
      // A quote and a link stay in their line.
      const isBlock = insertion.text.includes('\n');
      return isBlock ? blockInsertion(view.state, main, insertion) : insertion;
    },
  );
}

/** Chinese input methods write "、" by the key of the "/". */
export const beginsCommand = (text: string): boolean => text === '/' || text === '、';

function matches({ label, title, description, detail }: SlashCommand, query: string): boolean {
  return [label, title, description, detail].some((text) => text.toLowerCase().includes(query));
}

/** Offers the commands for a "/" at the start of a line. */
export function slashCommandCompletionSource(options: SlashCommandOptions): CompletionSource {
  const commands = slashCommandsForLocale(options.locale);
  const completionOf = (command: LocalizedCommand): Completion => ({
    label: `/${command.label}`,
    detail: command.detail,
    info: `${command.title} — ${command.description}`,
    type: command.requiresMdx ? 'class' : 'keyword',
    apply: (view, _completion, from, to) =>
      void runSlashCommand(view, command, EditorSelection.single(from, to), options),
  });
  const offer = (context: CompletionContext): CompletionResult | null => {
    const { state, pos, view } = context;
    // Who went on to a table cell meanwhile wants no list.
    if (view && !view.hasFocus) return null;
    const line = state.doc.lineAt(pos);
    const typed = /^\s*[/、]([a-z\d-]*)$/i.exec(line.text.slice(0, pos - line.from));
    if (!typed || !isProse(state, pos)) return null;
    const query = (typed[1] ?? '').toLowerCase();
    // Anywhere else frontmatter is a text between two lines.
    const offered = commands.filter(({ label }) => label !== 'frontmatter' || line.number === 1);
    return {
      from: pos - query.length - 1,
      options: offered.filter((command) => matches(command, query)).map(completionOf),
      filter: false,
      // Asked anew, the list would take no key until it knows the answer.
      update: (_list, _from, _to, next) => offer(next),
    };
  };
  return offer;
}
