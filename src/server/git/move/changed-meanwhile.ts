const MESSAGES = {
  file: (path: string) => `Changes to ${path} would be overwritten. Nothing was applied.`,
  branch: (name: string) => `The branch ${name} changed in the meantime. Nothing was applied.`,
};

/** Somebody saved a file or moved the branch while a merge was under way. It may be tried again. */
export class ChangedMeanwhileError extends Error {
  override readonly name = 'ChangedMeanwhileError';

  constructor(
    readonly what: keyof typeof MESSAGES,
    subject: string,
  ) {
    super(MESSAGES[what](subject));
  }
}
