/**
 * Versions are compared in two ways. Updates and installations look at the numbers alone, so that a
 * beta and its release are the same to them (`compareAppVersions`). Usage reports count the suffixes
 * too, as Semantic Versioning does (`compareSemanticVersions`).
 */

export type Order = -1 | 0 | 1;

type VersionText = string | null | undefined;

function compare<T extends bigint | string>(left: T, right: T): Order {
  if (left === right) return 0;
  return left < right ? -1 : 1;
}

/** What decides is the first place where two lists differ. */
function compareLists<T>(
  left: readonly T[],
  right: readonly T[],
  compareEntries: (left: T | undefined, right: T | undefined) => Order,
): Order {
  for (let index = 0; index < Math.max(left.length, right.length); index += 1) {
    const order = compareEntries(left[index], right[index]);
    if (order !== 0) return order;
  }
  return 0;
}

/** The numbers of a version, without a leading "v" and without its suffixes. */
export function appVersionCore(version: VersionText): string {
  const text = (version ?? '').trim().replace(/^v/i, '');
  return text.split(/[+-]/, 1)[0] || '0';
}

function appVersionNumbers(version: VersionText): bigint[] {
  return appVersionCore(version)
    .split('.')
    .map((part) => BigInt(/^\d+/.exec(part)?.[0] ?? 0));
}

/** 1 when the left version is newer; a missing number counts as 0. */
export function compareAppVersions(left: VersionText, right: VersionText): Order {
  return compareLists(appVersionNumbers(left), appVersionNumbers(right), (a = 0n, b = 0n) =>
    compare(a, b),
  );
}

export function isAppVersionNewer(candidate: VersionText, current: VersionText): boolean {
  return compareAppVersions(candidate, current) === 1;
}

export interface SemanticVersion {
  readonly core: readonly bigint[];
  readonly prerelease: readonly string[];
}

const MAX_VERSION_LENGTH = 40;
const NUMBER = '(?:0|[1-9]\\d*)';
const PRERELEASE_IDENTIFIER = `(?:${NUMBER}|\\d*[A-Za-z-][0-9A-Za-z-]*)`;
const SEMANTIC_VERSION = new RegExp(
  `^(${NUMBER}\\.${NUMBER}\\.${NUMBER})` +
    `(?:-(${PRERELEASE_IDENTIFIER}(?:\\.${PRERELEASE_IDENTIFIER})*))?` +
    '(?:\\+[0-9A-Za-z-]+(?:\\.[0-9A-Za-z-]+)*)?$',
);

export function parseSemanticVersion(version: unknown): SemanticVersion | null {
  if (typeof version !== 'string' || version.length > MAX_VERSION_LENGTH) return null;
  const [, core, prerelease] = SEMANTIC_VERSION.exec(version) ?? [];
  if (core === undefined) return null;
  return { core: core.split('.').map(BigInt), prerelease: prerelease?.split('.') ?? [] };
}

export function validSemanticVersion(version: unknown): version is string {
  return parseSemanticVersion(version) !== null;
}

function comparePrereleaseIdentifiers(left?: string, right?: string): Order {
  // The longer list is the higher one.
  if (left === undefined || right === undefined) return left === undefined ? -1 : 1;
  const [leftIsNumber, rightIsNumber] = [left, right].map((text) => /^\d+$/.test(text));
  if (leftIsNumber && rightIsNumber) return compare(BigInt(left), BigInt(right));
  if (leftIsNumber !== rightIsNumber) return leftIsNumber ? -1 : 1;
  return compare(left, right);
}

/** 1 when the left version has precedence; only for valid versions. */
export function compareSemanticVersions(left: string, right: string): Order {
  const a = parseSemanticVersion(left);
  const b = parseSemanticVersion(right);
  if (!a || !b) throw new TypeError('Semantic version comparison requires valid versions.');
  const order = compareLists(a.core, b.core, (x = 0n, y = 0n) => compare(x, y));
  if (order !== 0) return order;
  const [isRelease, isOtherRelease] = [a, b].map(({ prerelease }) => prerelease.length === 0);
  if (isRelease !== isOtherRelease) return isRelease ? 1 : -1;
  return compareLists(a.prerelease, b.prerelease, comparePrereleaseIdentifiers);
}
