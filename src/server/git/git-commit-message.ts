const SUBJECT_LENGTH = 72;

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
  const isCut = title.length > SUBJECT_LENGTH;
  // The cut can go through an emoji, which would leave half a character behind.
  const subject = isCut ? title.slice(0, SUBJECT_LENGTH).replace(/[\uD800-\uDBFF]$/, '') : title;
  const paragraphs = [
    isCut ? title : '',
    rest.join('\n').trim(),
    ['Files:', ...files.map((file) => `- ${file}`)].join('\n'),
  ];
  return {
    subject: subject || 'Sync Corvane files',
    body: paragraphs.filter(Boolean).join('\n\n'),
  };
}
