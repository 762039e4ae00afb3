import { mkdirSync, realpathSync } from 'node:fs';
import path from 'node:path';
import { corvaneEnvironmentValue, type Environment } from '../../environment.js';
import { entryStatus } from '../../server/repository/entry-types.js';
import type { Shell } from '../shell/types.js';

/** The same for every version and every name of the product, so that each finds what is stored. */
export const STABLE_USER_DATA_DIRNAME = 'tessen';

export const DEVELOPMENT_USER_DATA_ARG = '--corvane-dev-user-data-dir';

/** The option under the product's name and its two earlier ones. */
const DEVELOPMENT_USER_DATA_ARGS: readonly string[] = [
  DEVELOPMENT_USER_DATA_ARG,
  '--pallisk-dev-user-data-dir',
  '--tessen-dev-user-data-dir',
];

/** A folder as it is named, and as it really lies on the disk. */
export interface PathIdentity {
  readonly logicalPath: string;
  readonly physicalPath: string;
}

type UserDataShell = Pick<Shell, 'path' | 'setPath'>;

function setUserData(shell: UserDataShell, folder: string): void {
  shell.setPath('userData', folder);
  shell.setPath('sessionData', folder);
}

export function applyStableUserDataPath(shell: UserDataShell): string {
  const folder = path.join(shell.path('appData'), STABLE_USER_DATA_DIRNAME);
  setUserData(shell, folder);
  return folder;
}

/** Empty when none is asked for; the first option or variable that is there decides, also an empty one. */
export function requestedDevelopmentUserDataDir(
  args: readonly string[],
  environment: Environment,
): string {
  for (const name of DEVELOPMENT_USER_DATA_ARGS) {
    const joined = args.find((arg) => arg.startsWith(`${name}=`));
    if (joined !== undefined) return joined.slice(name.length + 1).trim();
    const place = args.indexOf(name);
    if (place >= 0) return (args[place + 1] ?? '').trim();
  }
  return (corvaneEnvironmentValue(environment, 'DEV_USER_DATA_DIR') ?? '').trim();
}

/** Resolves the links of what exists already; the rest is taken as it will be made. */
export function physicalPathFor(file: string): string {
  const absolute = path.resolve(file);
  const parent = path.dirname(absolute);
  return !entryStatus(absolute) && parent !== absolute
    ? path.join(physicalPathFor(parent), path.basename(absolute))
    : realpathSync.native(absolute);
}

export function pathIdentity(
  file: string,
  { rejectSymlink = false }: { readonly rejectSymlink?: boolean } = {},
): PathIdentity {
  const logicalPath = path.resolve(file);
  if (rejectSymlink && entryStatus(logicalPath)?.isSymbolicLink()) {
    throw new Error(`Refusing symbolic-link user-data path: ${logicalPath}`);
  }
  return { logicalPath, physicalPath: physicalPathFor(logicalPath) };
}

/** Whether the second path is the first one or lies in it. */
export function pathsOverlap(first: string, second: string): boolean {
  const way = path.relative(first, second);
  return way === '' || (!path.isAbsolute(way) && way.split(path.sep)[0] !== '..');
}

export function assertPathIdentitiesDoNotOverlap(
  requested: PathIdentity,
  protectedFolder: PathIdentity,
): void {
  const overlap = (['logicalPath', 'physicalPath'] as const).some(
    (form) =>
      pathsOverlap(requested[form], protectedFolder[form]) ||
      pathsOverlap(protectedFolder[form], requested[form]),
  );
  if (overlap) {
    throw new Error(
      `Refusing development user-data path inside the production profile: ${requested.logicalPath}`,
    );
  }
}

/** Answers the requested folder, when it lies apart from the one that holds the user's real data. */
export function assertDevelopmentUserDataOverride(
  requestedDir: string,
  defaultDir: string,
): string {
  if (!path.isAbsolute(requestedDir)) {
    throw new Error(`${DEVELOPMENT_USER_DATA_ARG} must be an absolute path.`);
  }
  const requested = pathIdentity(requestedDir, { rejectSymlink: true });
  assertPathIdentitiesDoNotOverlap(requested, pathIdentity(defaultDir));
  return requested.logicalPath;
}

type DevelopmentUserData =
  | { readonly applied: false }
  | {
      readonly applied: true;
      readonly defaultDir: string;
      readonly defaultSessionDir: string;
      readonly userDataDir: string;
    };

/** Lets a developer run the app beside their own; throws when the two would share a folder. */
export function applyDevelopmentUserDataOverride(
  shell: UserDataShell & Pick<Shell, 'argv'>,
  environment: Environment = process.env,
): DevelopmentUserData {
  const requestedDir = requestedDevelopmentUserDataDir(shell.argv, environment);
  if (requestedDir === '') return { applied: false };
  const defaultDir = path.resolve(shell.path('userData'));
  const defaultSessionDir = path.resolve(shell.path('sessionData'));
  const check = () => {
    const folder = assertDevelopmentUserDataOverride(requestedDir, defaultDir);
    assertDevelopmentUserDataOverride(requestedDir, defaultSessionDir);
    return folder;
  };
  const userDataDir = check();
  mkdirSync(userDataDir, { recursive: true });
  // Now that it exists, a link that somebody has put on the way is seen.
  check();
  setUserData(shell, userDataDir);
  console.log(`[Corvane dev] Isolated userData/sessionData: ${userDataDir}`);
  return { applied: true, defaultDir, defaultSessionDir, userDataDir };
}

/** The first step of every start: all that is stored belongs to the folder, and the lock does too. */
export function chooseUserData(shell: UserDataShell & Pick<Shell, 'argv'>): void {
  applyStableUserDataPath(shell);
  applyDevelopmentUserDataOverride(shell);
}
