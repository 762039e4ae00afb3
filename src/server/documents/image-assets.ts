import type { IncomingMessage } from 'node:http';
import path from 'node:path';
import type { Locale } from '../../../public/i18n.js';
import { HttpStatusError } from '../../http-status-error.js';
import type { ImageAssetPayload } from '../../types/documents.js';
import type { RepositoryInfo } from '../../types/repository.js';
import { textProperty } from '../external-command.js';
import { createFile, makeFolder } from '../file-changes.js';
import { checkNewName } from '../file-operations/new-names.js';
import { sha256 } from '../hashes.js';
import { readJsonFields } from '../http/json-request.js';
import { isMissingEntry, resolveInsideRepo, resolvePreviewPath } from '../repository/paths.js';
import type { BeforeWrite } from '../request-repository.js';
import { localizedServerMessage } from '../server-messages.js';
import { queueWrite } from '../write-queue.js';

const ASSET_FOLDER = '_assets';

const IMAGE_ASSET_EXTENSIONS: ReadonlyMap<string, string> = new Map([
  ['image/avif', '.avif'],
  ['image/gif', '.gif'],
  ['image/jpeg', '.jpg'],
  ['image/png', '.png'],
  ['image/webp', '.webp'],
]);

interface ImageAssetOptions {
  readonly beforeWrite: BeforeWrite;
  readonly locale: Locale;
}

/** Stores a pasted image beside its document. */
export async function writeImageAssetPayload(
  repo: RepositoryInfo,
  file: string,
  request: IncomingMessage,
  { beforeWrite, locale }: ImageAssetOptions,
): Promise<ImageAssetPayload> {
  const document = await resolvePreviewPath(repo.root, file);
  const { mimeType, bytes } = imageBufferFromDataUrl((await readJsonFields(request)).dataUrl);
  const extension = IMAGE_ASSET_EXTENSIONS.get(mimeType);
  if (extension === undefined) {
    const message = localizedServerMessage(locale, 'imageTypeUnsupported', { type: mimeType });
    throw new HttpStatusError(400, message);
  }
  const folder = path.posix.join(path.posix.dirname(document.relativePath), ASSET_FOLDER);
  const storedIn = await realFolder(repo.root, folder);

  const name = imageAssetFilename(document.relativePath, bytes, extension);
  const src = `${ASSET_FOLDER}/${name}`;
  const keepPrivate = await checkNewName({
    root: repo.root,
    path: path.posix.join(storedIn, name),
    source: document.relativePath,
    locale,
  }).catch((error: unknown) => {
    // The picture has no name of its own that somebody could change.
    const code = textProperty(error, 'code');
    if (code !== 'file_name_ignored') throw error;
    const values = { folder: storedIn };
    throw new HttpStatusError(409, localizedServerMessage(locale, 'imageIgnored', values), code);
  });

  await beforeWrite();
  await keepPrivate();
  const absoluteFolder = path.join(repo.root, storedIn);
  await queueWrite(absoluteFolder, async () => {
    await makeFolder(absoluteFolder);
    // What stands there already is the same image, pasted twice within a second.
    await createFile(path.join(absoluteFolder, name), bytes);
  });
  return {
    path: path.posix.join(folder, name),
    src,
    tag: `<img src="${src}" alt="" width="760">`,
    mimeType,
    bytes: bytes.length,
  };
}

/** Where a folder leads that may be a link, which Git does not follow. A missing one will be made. */
async function realFolder(repoRoot: string, folder: string): Promise<string> {
  try {
    return (await resolveInsideRepo(repoRoot, folder)).relativePath;
  } catch (error) {
    if (isMissingEntry(error)) return folder;
    throw error;
  }
}

interface ImageData {
  readonly mimeType: string;
  readonly bytes: Buffer;
}

export function imageBufferFromDataUrl(dataUrl: unknown): ImageData {
  if (typeof dataUrl !== 'string') throw new HttpStatusError(400, 'dataUrl must be a string');
  const [, type = '', content = ''] =
    /^data:(image\/[A-Za-z0-9.+-]+);base64,([A-Za-z0-9+/=]+)$/.exec(dataUrl) ?? [];
  if (type === '') throw new HttpStatusError(400, 'Image payload must be a base64 data URL.');
  return { mimeType: type.toLowerCase(), bytes: Buffer.from(content, 'base64') };
}

/** Tells document, time and content, so that a name is never used for two images. */
export function imageAssetFilename(
  documentRelativePath: string,
  content: Uint8Array,
  extension: string,
  now = new Date(),
): string {
  const documentName = path.posix.parse(documentRelativePath).name;
  const slug = documentName
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, 48);
  const [date = '', time = ''] = now.toISOString().split('T');
  const stamp = `${date.replaceAll('-', '')}-${time.slice(0, 8).replaceAll(':', '')}`;
  return `${slug || 'image'}-${stamp}-${sha256(content).slice(0, 8)}${extension}`;
}
