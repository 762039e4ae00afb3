import { extensionForPath, fileTypeForPath } from '../../../public/file-types.js';
import type { FileTypeInfo, NamedFileKind } from '../../types/files.js';
import { readHead } from '../read-head.js';

export * from '../../../public/file-types.js';

/** The type of a file that is about to be opened; a name that tells nothing is settled by content. */
export async function openableFileTypeForPath(
  absolutePath: string,
  sampleBytes = 8192,
): Promise<FileTypeInfo<NamedFileKind | 'unsupported'>> {
  const named = fileTypeForPath(absolutePath);
  if (named) return named;
  const text = await fileLooksLikeText(absolutePath, sampleBytes);
  const kind = text ? 'code' : 'unsupported';
  return { kind, extension: extensionForPath(absolutePath), editable: false, text, raw: false };
}

async function fileLooksLikeText(absolutePath: string, sampleBytes: number): Promise<boolean> {
  try {
    const sample = await readHead(absolutePath, Math.max(1, sampleBytes));
    return looksLikeText(sample, sample.length >= sampleBytes);
  } catch {
    return false;
  }
}

function looksLikeText(sample: Uint8Array, isCutOff: boolean): boolean {
  if (sample.includes(0)) return false;
  // As a stream the decoder holds back a character that the sample's end cuts in two.
  const text = new TextDecoder('utf-8', { fatal: true }).decode(sample, { stream: isCutOff });
  // oxlint-disable-next-line no-control-regex -- control characters are what is counted here
  const controls = text.match(/[\u0000-\u0008\u000b\u000c\u000e-\u001f]/g)?.length ?? 0;
  return text === '' || controls / text.length < 0.01;
}
