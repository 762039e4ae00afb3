import { isRecord } from '../../../public/json-value.js';

/** What another start of the app was given: its whole `process.argv` and its working folder. */
export interface OtherStart {
  readonly argv: readonly string[];
  readonly folder: string;
}

/** Reads what another process has sent; it may be of an older version, or none of this app. */
export function readOtherStart(value: unknown): OtherStart {
  const { argv, folder } = isRecord(value) ? value : {};
  const texts: readonly unknown[] = Array.isArray(argv) ? argv : [];
  return {
    argv: texts.filter((text) => typeof text === 'string'),
    folder: typeof folder === 'string' ? folder : '',
  };
}
