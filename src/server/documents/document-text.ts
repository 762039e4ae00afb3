import { isUtf8 } from 'node:buffer';
import { stat } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { readFile } from '../read-file.js';
import { queueWrite } from '../write-queue.js';

/** Longer than a program takes from emptying a file to writing its new text. */
const EMPTIED_FILE_MS = 500;
const LOOK_AGAIN_MS = 20;

interface DocumentText {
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

/**
 * For those who show the text: many programs empty a file before they write it, and an editor that
 * followed them would lose the writer's place, and the table cell in which they write.
 */
export async function readSettledDocumentText(absolutePath: string): Promise<DocumentText> {
  let document = await readDocumentText(absolutePath);
  if (document.text !== '') return document;
  const { mtimeMs } = await stat(absolutePath);
  const isNewlyEmpty = Date.now() - mtimeMs < EMPTIED_FILE_MS;
  // Counted, since a busy machine keeps the other program waiting as well.
  const looks = isNewlyEmpty ? EMPTIED_FILE_MS / LOOK_AGAIN_MS : 1;
  for (let look = 0; look < looks && document.text === ''; look += 1) {
    await wait(LOOK_AGAIN_MS);
    document = await readDocumentText(absolutePath);
  }
  return document;
}

export function decodeDocument(bytes: Buffer): DocumentText {
  return { text: bytes.toString('utf8'), isExact: isUtf8(bytes) };
}
