import { isUtf8 } from 'node:buffer';
import { readFile } from 'node:fs/promises';
import { queueWrite } from '../write-queue.js';

export interface DocumentText {
  /** With its byte-order mark, which a save must keep. */
  readonly text: string;
  /**
   * False when the file is not valid UTF-8: its text holds replacement characters then, and saving
   * it would destroy what they stand for.
   */
  readonly isExact: boolean;
}

/** Waits for its turn among the writes, or it would read half of one. */
export async function readDocumentText(absolutePath: string): Promise<DocumentText> {
  return decodeDocument(await queueWrite(absolutePath, () => readFile(absolutePath)));
}

export function decodeDocument(bytes: Buffer): DocumentText {
  return { text: bytes.toString('utf8'), isExact: isUtf8(bytes) };
}
