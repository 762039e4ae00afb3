import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { type FileAddress, isMarkdownPath, readFileAddress } from '../../../public/file-address.js';
import type { Locale } from '../../../public/i18n.js';
import { decodeLinkPath, encodeLinkPath, splitDestinationSuffix } from '../../content/link-path.js';
import { extractTitle } from '../../content/markdown/document-title.js';
import { HttpStatusError } from '../../http-status-error.js';
import type { LinkTargetPayload } from '../../types/documents.js';
import type { RepositoryInfo } from '../../types/repository.js';
import {
  isInsideFolder,
  relativeRepositoryPath,
  type RepositoryPath,
  resolvePreviewPath,
} from '../repository/paths.js';
import { localizedServerMessage } from '../server-messages.js';

interface LinkTargetOptions {
  readonly currentRepo: RepositoryInfo;
  /** The document that holds the link. */
  readonly file: string;
  /** What the user typed or pasted, or a link's destination. */
  readonly rawTarget: string;
  readonly locale: Locale;
}

/** The document that a link names, and how the link to it is written. */
export async function linkTargetPayload({
  currentRepo,
  file,
  rawTarget,
  locale,
}: LinkTargetOptions): Promise<LinkTargetPayload> {
  const current = (await resolvePreviewPath(currentRepo.root, file)).relativePath;
  const address = corvaneDocumentUrlTarget(rawTarget);
  if (address?.repo && address.repo !== currentRepo.id) {
    const values = { repository: address.repo };
    throw new HttpStatusError(
      404,
      localizedServerMessage(locale, 'linkRepositoryUnavailable', values),
    );
  }
  const readings = address
    ? [{ paths: [rootRelative(address.file)], suffix: address.hash }]
    : readingsOf(rawTarget.trim()).map((reading) => ({
        paths: documentLinkTargetInputs(currentRepo.root, current, reading, locale),
        suffix: splitDestinationSuffix(reading)[1].replaceAll(' ', '%20'),
      }));
  const found = await resolveFirstReading(currentRepo.root, readings);
  if (!found) {
    throw new HttpStatusError(404, localizedServerMessage(locale, 'linkTargetUnavailable'));
  }
  const { target, suffix } = found;
  const href = documentLinkHref(current, target.relativePath, suffix);
  const title = extractTitle(await readFile(target.absolutePath, 'utf8'), target.relativePath);
  const label = title.replace(/[\\[\]]/g, String.raw`\$&`);
  return {
    repo: currentRepo.id,
    path: target.relativePath,
    title,
    href,
    markdown: `[${label}](${href})`,
  };
}

/** The document in a copied address of the workbench page; its host and port change with each start. */
function corvaneDocumentUrlTarget(rawTarget: string): FileAddress | null {
  const address = readFileAddress(rawTarget);
  return address && isMarkdownPath(address.file) ? address : null;
}

/**
 * A target as a link has it, and then as names that may hold "#" and "?", too: people copy "Sprint #12.md"
 * from the tree.
 */
function readingsOf(target: string): readonly string[] {
  const names = [...target.matchAll(/[?#]|$/g)].map(
    ({ index }) => encodeLinkPath(target.slice(0, index)) + target.slice(index),
  );
  return [target, ...names.reverse()];
}

/** The paths that a target may mean, as it is written and then decoded, in the order to try them. */
export function documentLinkTargetInputs(
  repoRoot: string,
  currentRelativePath: string,
  rawTarget: string,
  locale: Locale,
): string[] {
  const target = rawTarget.trim();
  if (target === '') {
    throw new HttpStatusError(400, localizedServerMessage(locale, 'linkTargetRequired'));
  }
  const [written] = splitDestinationSuffix(target);
  const readings = new Set([written, decodeLinkPath(written) ?? written]);
  return [...readings].flatMap((reading) =>
    candidatePaths(repoRoot, currentRelativePath, reading.replaceAll('\\', '/')),
  );
}

function candidatePaths(repoRoot: string, current: string, target: string): string[] {
  if (path.isAbsolute(target)) {
    const absolutePath = path.normalize(target);
    return isInsideFolder(repoRoot, absolutePath)
      ? [relativeRepositoryPath(repoRoot, absolutePath)]
      : [rootRelative(target)].filter(Boolean);
  }
  const besideCurrent = path.posix.join(path.posix.dirname(current), target);
  return /^\.\.?\//.test(target) ? [besideCurrent] : [besideCurrent, target];
}

function rootRelative(target: string): string {
  return target.trim().replaceAll('\\', '/').replace(/^\/+/, '');
}

/** The first path that is a document of the repository, whatever is wrong with those before it. */
async function resolveFirstReading(
  repoRoot: string,
  readings: readonly { readonly paths: readonly string[]; readonly suffix: string }[],
): Promise<{ readonly target: RepositoryPath; readonly suffix: string } | null> {
  for (const { paths, suffix } of readings) {
    for (const candidate of paths) {
      const target = await resolvePreviewPath(repoRoot, candidate).catch(() => null);
      if (target) return { target, suffix };
    }
  }
  return null;
}

/** A near document is linked from the current one, a far one from the root of the repository. */
export function documentLinkHref(
  currentRelativePath: string,
  targetRelativePath: string,
  suffix: string,
): string {
  const folder = path.posix.dirname(currentRelativePath);
  const relative = path.posix.relative(folder, targetRelativePath);
  const segments = relative.split('/');
  const levelsUp = segments.filter((segment) => segment === '..').length;
  const isNear = levelsUp <= 1 && segments.length - levelsUp <= 2;
  if (!isNear) return `/${encodeLinkPath(targetRelativePath)}${suffix}`;
  return encodeLinkPath(relative.startsWith('.') ? relative : `./${relative}`) + suffix;
}
