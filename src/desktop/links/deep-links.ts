import path from 'node:path';
import { CORVANE_PROTOCOL, isCorvaneProtocol } from '../../product-identity.js';
import {
  CORVANE_SHARE_VERSION,
  corvaneShareUrl,
  linkUrl,
  type LocalLinkTarget,
  normalizeCorvaneLinkTarget,
  normalizeGitRevision,
  type RepositoryLinkTarget,
  type ShareLinkTarget,
} from '../../server/git/links/hosted-links.js';

export const CORVANE_OPEN_HOST = 'open';
export const CORVANE_OPEN_WORKTREE_HOST = 'open-worktree';
export const CORVANE_OPEN_SHARED_HOST = 'open-shared';

/** The web page that sent the user here waits to hear of the request under this id. */
interface Handoff {
  readonly handoff?: string;
}

/** A folder as the caller named it; empty where only the app, or a file in it, was asked for. */
export interface LocalOpenRequest extends LocalLinkTarget, Handoff {
  /** Any web page can send a link, while a command line is the user's own. */
  readonly isFromLink?: true;
}

/** A repository of the code host, wherever it is cloned. */
export type RepositoryOpenRequest = RepositoryLinkTarget & Handoff;

/** A document as it was in one commit of the main branch. */
export interface SharedOpenRequest extends Handoff {
  readonly share: true;
  readonly repository: string;
  readonly file: string;
  readonly rev: string;
}

/** What the app was asked to open, by its command line, a link or another start. */
export type DesktopOpenRequest = LocalOpenRequest | RepositoryOpenRequest | SharedOpenRequest;

interface DeepLinkOptions {
  /** Decides what an absolute path looks like. */
  readonly platform?: string;
}

export function normalizeCorvaneHandoffId(value: string | null | undefined): string {
  const id = (value ?? '').trim();
  return /^[A-Za-z0-9_-]{20,64}$/.test(id) ? id : '';
}

type LinkTargetParts = Parameters<typeof normalizeCorvaneLinkTarget>[0];

/**
 * Any web page can send a link. On Windows a path that begins with two separators names another
 * computer, and merely looking there would hand it proof of who the user is.
 */
function deepLinkTarget(parts: LinkTargetParts): LocalLinkTarget | RepositoryLinkTarget | null {
  const target = normalizeCorvaneLinkTarget(parts);
  const root = target && 'repoRoot' in target && parts.platform === 'win32' ? target.repoRoot : '';
  return /^[/\\]{2}/.test(root) ? null : target;
}

function parseOpenLink(
  query: URLSearchParams,
  namesWorktree: boolean,
  platform: string,
): DesktopOpenRequest | null {
  const givenHandoff = query.get('handoff') ?? '';
  const handoff = normalizeCorvaneHandoffId(givenHandoff);
  if (givenHandoff !== '' && handoff === '') return null;

  const repo = query.get('repo');
  const target = deepLinkTarget({
    repoRoot: repo,
    repository: repo,
    file: query.get('path'),
    worktree: query.get('worktree'),
    platform,
  });
  if (!target) {
    const namesTarget = ['repo', 'path', 'worktree'].some((key) => query.has(key));
    return handoff && !namesTarget && !namesWorktree ? { repoRoot: '', file: '', handoff } : null;
  }
  const hasWorktree = 'worktree' in target;
  return hasWorktree === namesWorktree ? { ...target, ...(handoff && { handoff }) } : null;
}

const SHARED_LINK_KEYS: readonly string[] = ['v', 'repo', 'path', 'rev', 'handoff'];

/** A shared link is checked to the letter: what it shows is what somebody else has written. */
function parseSharedLink(query: URLSearchParams): SharedOpenRequest | null {
  const keys = [...query.keys()];
  const isKnown = keys.every((key) => SHARED_LINK_KEYS.includes(key));
  if (!isKnown || new Set(keys).size < keys.length) return null;

  const target = normalizeCorvaneLinkTarget({
    repository: query.get('repo'),
    file: query.get('path'),
  });
  const rev = normalizeGitRevision(query.get('rev'));
  const givenHandoff = query.get('handoff') ?? '';
  const handoff = normalizeCorvaneHandoffId(givenHandoff);
  if (query.get('v') !== CORVANE_SHARE_VERSION || !rev || (givenHandoff && !handoff)) return null;
  if (!target || !('repository' in target) || target.file === '') return null;
  const { repository, file } = target;
  return { share: true, repository, file, rev, ...(handoff && { handoff }) };
}

/** Null for anything that is no link of this app. */
export function parseCorvaneDeepLink(
  value: string,
  { platform = process.platform }: DeepLinkOptions = {},
): DesktopOpenRequest | null {
  if (!URL.canParse(value)) return null;
  const { protocol, host, searchParams } = new URL(value);
  if (!isCorvaneProtocol(protocol)) return null;
  switch (host) {
    case CORVANE_OPEN_HOST:
      return parseOpenLink(searchParams, false, platform);
    case CORVANE_OPEN_WORKTREE_HOST:
      return parseOpenLink(searchParams, true, platform);
    case CORVANE_OPEN_SHARED_HOST:
      return parseSharedLink(searchParams);
    default:
      return null;
  }
}

export function corvaneDeepLinkFromArgs(
  args: readonly string[],
  options?: DeepLinkOptions,
): DesktopOpenRequest | null {
  for (const arg of args) {
    const request = parseCorvaneDeepLink(arg, options);
    if (request) return request;
  }
  return null;
}

/** The last value of an option, as `--name value` or `--name=value`; another option is no value. */
function optionValue(args: readonly string[], name: string): string {
  const isValue = (arg: string) => !arg.startsWith('--');
  let value = '';
  for (const [index, arg] of args.entries()) {
    if (arg === name) value = args[index + 1] ?? '';
    else if (arg.startsWith(`${name}=`)) value = arg.slice(name.length + 1);
    else continue;
    if (!isValue(value)) value = '';
  }
  return value;
}

interface CommandLineOptions extends DeepLinkOptions {
  /** Where a relative `--repo` begins, when that is not this process's own folder. */
  readonly folder?: string | undefined;
}

/** What a start asks for; `args` without the program itself. A deep link among them is all that counts. */
export function parseDesktopArgs(
  args: readonly string[],
  { folder, ...options }: CommandLineOptions = {},
): DesktopOpenRequest {
  const link = corvaneDeepLinkFromArgs(args, options);
  if (link) return 'repoRoot' in link ? { ...link, isFromLink: true } : link;
  const repoRoot = optionValue(args, '--repo');
  return {
    repoRoot: folder && repoRoot ? path.resolve(folder, repoRoot) : repoRoot,
    file: optionValue(args, '--file'),
  };
}

/** False when the app only has to come to the front. */
export function desktopRequestNeedsNavigation(request: DesktopOpenRequest): boolean {
  return Boolean('repository' in request || request.repoRoot || request.file || request.handoff);
}

/** What the running app does when it is started once more. */
export function desktopSecondInstanceAction({
  isDesktopReady,
  request,
}: {
  readonly isDesktopReady: boolean;
  readonly request: DesktopOpenRequest;
}): 'focus' | 'queue' | 'open' {
  if (!desktopRequestNeedsNavigation(request)) return 'focus';
  return isDesktopReady ? 'open' : 'queue';
}

function checkedHandoff(value: string | undefined): string {
  const handoff = normalizeCorvaneHandoffId(value);
  if (value && !handoff) throw new Error('Corvane handoff ids must be safe one-time identifiers.');
  return handoff;
}

export function corvaneDeepLinkUrl({ handoff, ...parts }: LinkTargetParts & Handoff): string {
  const target = deepLinkTarget({ platform: process.platform, ...parts });
  if (!target) {
    throw new Error('Corvane deep links require a repository and a safe Markdown document path.');
  }
  const worktree = 'repository' in target ? target.worktree : undefined;
  const host = worktree ? CORVANE_OPEN_WORKTREE_HOST : CORVANE_OPEN_HOST;
  return linkUrl(`${CORVANE_PROTOCOL}://${host}`, {
    repo: 'repoRoot' in target ? target.repoRoot : target.repository,
    path: target.file,
    worktree,
    handoff: checkedHandoff(handoff),
  });
}

export function corvaneSharedDeepLinkUrl({
  handoff,
  repository,
  file,
  rev,
}: Omit<ShareLinkTarget, 'title'> & Handoff): string {
  const { searchParams } = new URL(corvaneShareUrl({ repository, file, rev }));
  return linkUrl(`${CORVANE_PROTOCOL}://${CORVANE_OPEN_SHARED_HOST}`, {
    ...Object.fromEntries(searchParams),
    handoff: checkedHandoff(handoff),
  });
}
