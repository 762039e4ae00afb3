import path from 'node:path';
import { isMarkdownPath } from '../../../../public/file-address.js';
import { pathText } from '../../../../public/json-value.js';
import { truncateText } from '../../../content/truncate-text.js';
import { HOSTED_SERVICE_URL } from '../../../product-identity.js';

export const CORVANE_HTTPS_OPEN_URL = `${HOSTED_SERVICE_URL}/open`;
export const CORVANE_HTTPS_SHARE_URL = `${HOSTED_SERVICE_URL}/share`;
export const CORVANE_SHARE_VERSION = '1';
export const CORVANE_SHARE_TITLE_MAX_LENGTH = 100;

/** A value taken from a link or a request: any text, or none. */
type LinkValue = string | null | undefined;

export interface LocalLinkTarget {
  readonly repoRoot: string;
  /** Empty when the link names no document. */
  readonly file: string;
}

export interface RepositoryLinkTarget {
  /** Owner and name, as in `owner/name`. */
  readonly repository: string;
  readonly file: string;
  readonly worktree?: string;
}

export type DeepLinkTarget = LocalLinkTarget | RepositoryLinkTarget;

interface LinkTargetParts {
  readonly repoRoot?: LinkValue;
  readonly repository?: LinkValue;
  readonly file?: LinkValue;
  readonly worktree?: LinkValue;
  /** "win32" reads `repoRoot` as a Windows path. */
  readonly platform?: string;
}

export interface ShareLinkTarget {
  readonly repository: LinkValue;
  readonly file: LinkValue;
  readonly rev: LinkValue;
  readonly title?: LinkValue;
}

function normalizeRepositoryIdentity(value: LinkValue): string {
  const identity = (value ?? '')
    .trim()
    .replace(/\.git$/i, '')
    .toLowerCase();
  return /^[a-z0-9_.-]+\/[a-z0-9_.-]+$/.test(identity) ? identity : '';
}

export function normalizeCorvaneWorktreeId(value: LinkValue): string {
  const id = (value ?? '').trim().toLowerCase();
  return /^[0-9a-f]{16}$/.test(id) ? id : '';
}

/** Only a full commit id: a short one can come to name another commit. */
export function normalizeGitRevision(value: LinkValue): string {
  const revision = (value ?? '').trim().toLowerCase();
  return /^(?:[0-9a-f]{40}|[0-9a-f]{64})$/.test(revision) ? revision : '';
}

/** The repository-relative path of a Markdown document; null when it is none or leaves the repository. */
function normalizeDocumentPath(file: string): string | null {
  if (path.posix.isAbsolute(file) || path.win32.isAbsolute(file) || file.includes('\0'))
    return null;
  const normalized = path.posix.normalize(file);
  if (normalized.startsWith('../') || !isMarkdownPath(normalized)) return null;
  return normalized;
}

export function normalizeCorvaneLinkTarget(parts: LinkTargetParts): DeepLinkTarget | null {
  const repoRoot = (parts.repoRoot ?? '').trim();
  const rootRules = parts.platform === 'win32' ? path.win32 : path.posix;
  const isLocal = rootRules.isAbsolute(repoRoot) && !repoRoot.includes('\0');
  const repository = normalizeRepositoryIdentity(parts.repository);
  if (!isLocal && !repository) return null;

  const worktree = normalizeCorvaneWorktreeId(parts.worktree);
  const asksForWorktree = (parts.worktree ?? '').trim() !== '';
  if (asksForWorktree && (isLocal || !worktree)) return null;

  // A blank may begin the name of a folder; a document's name ends in letters. Links come from all systems.
  const requestedFile = pathText(parts.file).replaceAll('\\', '/').trimEnd();
  const file = requestedFile && normalizeDocumentPath(requestedFile);
  if (file === null) return null;
  if (isLocal) return { repoRoot, file };
  return worktree ? { repository, file, worktree } : { repository, file };
}

function repositoryTarget(parts: Omit<LinkTargetParts, 'repoRoot'>): RepositoryLinkTarget | null {
  const target = normalizeCorvaneLinkTarget(parts);
  return target && 'repository' in target ? target : null;
}

function normalizeSharePreviewText(value: LinkValue, maxLength: number): string {
  const text = (value ?? '').replace(/\s+/g, ' ').trim();
  return text.length <= maxLength ? text : `${truncateText(text, maxLength - 1).trimEnd()}…`;
}

export function linkUrl(page: string, query: Readonly<Record<string, string | undefined>>): string {
  const url = new URL(page);
  for (const [key, value] of Object.entries(query)) {
    if (value) url.searchParams.set(key, value);
  }
  return url.href;
}

export function corvaneHttpsOpenUrl(parts: {
  readonly repository: LinkValue;
  readonly file?: LinkValue;
  readonly worktree?: LinkValue;
}): string {
  const target = repositoryTarget(parts);
  if (!target) throw new Error('Corvane HTTPS links require a GitHub repository identity.');
  return linkUrl(CORVANE_HTTPS_OPEN_URL, {
    repo: target.repository,
    path: target.file,
    worktree: target.worktree,
  });
}

export function corvaneShareUrl({ repository, file, rev, title }: ShareLinkTarget): string {
  const target = repositoryTarget({ repository, file });
  const revision = normalizeGitRevision(rev);
  if (!target?.file || !revision) {
    throw new Error('Corvane share links require a repository, document, and full revision.');
  }
  return linkUrl(CORVANE_HTTPS_SHARE_URL, {
    v: CORVANE_SHARE_VERSION,
    repo: target.repository,
    path: target.file,
    rev: revision,
    title: normalizeSharePreviewText(title, CORVANE_SHARE_TITLE_MAX_LENGTH),
  });
}
