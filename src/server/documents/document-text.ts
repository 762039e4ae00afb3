import { readFile } from 'node:fs/promises';
import { queueWrite } from '../write-queue.js';

export interface DocumentText {
  readonly text: string;
  /**
   * False when the file is not valid UTF-8: its text holds replacement characters then, and saving
   * it would destroy what they stand for.
   */
  readonly isExact: boolean;
}

/** The whole text with its byte-order mark, which a save must keep. */
export function decodeDocumentText(bytes: Uint8Array): DocumentText {
  try {
    return { text: decode(bytes, true), isExact: true };
  } catch {
    return { text: decode(bytes, false), isExact: false };
  }
}

function decode(bytes: Uint8Array, fatal: boolean): string {
  return new TextDecoder('utf-8', { fatal, ignoreBOM: true }).decode(bytes);
}

/** Waits for its turn among the writes, or it would read half of one. */
export async function readDocumentText(absolutePath: string): Promise<DocumentText> {
  return decodeDocumentText(await queueWrite(absolutePath, () => readFile(absolutePath)));
}
