import { truncateText } from '../../../content/truncate-text.js';

const SUBJECT_LENGTH = 72;

/** For commands that read or write messages: the user may have told Git to expect another encoding. */
export const UTF8_MESSAGES: readonly string[] = [
  '-c',
  'i18n.commitEncoding=UTF-8',
  '-c',
  'i18n.logOutputEncoding=UTF-8',
];

const listOf = (files: readonly string[]) =>
  ['Files:', ...files.map((file) => `- ${file}`)].join('\n');

/** A message that names other files. */
export function withFiles(message: string, files: readonly string[]): string {
  return message.replace(/^Files:(?:\n- .*)+/m, () => listOf(files));
}

/** The note's first line as the subject; its rest and the list of files as the body. */
export function commitMessageForContext({
  files,
  note,
}: {
  readonly files: readonly string[];
  readonly note: string;
}): { readonly subject: string; readonly body: string } {
  const [first = '', ...rest] = note.split(/\r?\n/);
  const title = first.trim();
  const paragraphs = [
    title.length > SUBJECT_LENGTH ? title : '',
    rest.join('\n').trim(),
    listOf(files),
  ];
  return {
    subject: truncateText(title, SUBJECT_LENGTH) || 'Sync Corvane files',
    body: paragraphs.filter(Boolean).join('\n\n'),
  };
}
