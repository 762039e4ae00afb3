import { mkdir, mkdtemp, readFile, rm } from 'node:fs/promises';
import path from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { isRecord } from '../../../public/json-value.js';
import { entryStatus } from '../../server/repository/entry-types.js';
import { readConfigFiles } from '../configuration/config-files.js';
import {
  type DesktopConfig,
  normalizeDesktopConfig,
  readDesktopConfig,
} from '../configuration/config.js';
import { writeNewFile } from '../files.js';
import {
  DURABLE_PROFILE_ENTRIES,
  type ProfileFingerprint,
  profileFingerprint,
} from './fingerprint.js';
import { copyEntry, replaceProfileState } from './replacement.js';
import { assertPathIdentitiesDoNotOverlap, pathIdentity } from './user-data.js';

const MARKER_FILE = '.tessen-dev-smoke-profile.json';

interface Profiles {
  readonly productionUserDataDir: string;
  /** Only read. */
  readonly legacyDevelopmentUserDataDir: string;
}

interface Fingerprints {
  readonly production: ProfileFingerprint;
  readonly legacyDevelopment: ProfileFingerprint;
}

interface ProfileMigrationReceipt extends Profiles {
  readonly kind: 'tessen-human-profile-migration';
  readonly schemaVersion: 1;
  readonly completedAt: string;
  readonly backupDir: string;
  readonly before: Fingerprints;
  readonly after: Fingerprints;
  readonly mergedState: {
    readonly openRepositoryCount: number;
    readonly workbenchSessionCount: number;
    readonly favoriteScopeCount: number;
  };
}

/** The second one's entries win and come first: only so many of them are kept. */
function mergeEntries<Entries extends object>(
  production: Entries | undefined,
  development: Entries | undefined,
): Entries {
  return Object.assign({}, development, production, development);
}

/** Both profiles in one; where they differ, the development profile holds. */
export function mergeHumanDesktopProfiles({
  productionConfig: production,
  developmentConfig: development,
}: {
  readonly productionConfig: DesktopConfig;
  readonly developmentConfig: DesktopConfig;
}): DesktopConfig {
  const [older, newer] = [production.preferences, development.preferences];
  return normalizeDesktopConfig({
    ...production,
    ...development,
    openRepoRoots: [...development.openRepoRoots, ...production.openRepoRoots].filter(Boolean),
    preferences: {
      ...older,
      ...newer,
      // It speaks of the colour mode, which is the newer one's.
      legacyThemeMigrationPending: newer.legacyThemeMigrationPending,
      treeDirectories: mergeEntries(older.treeDirectories, newer.treeDirectories),
      workbenchSessions: mergeEntries(older.workbenchSessions, newer.workbenchSessions),
    },
    repositoryFavorites: mergeEntries(
      production.repositoryFavorites,
      development.repositoryFavorites,
    ),
  });
}

/** The marker says whose profile the folder is: any other one is left alone. */
async function checkMarker(profiles: Profiles): Promise<void> {
  const { productionUserDataDir, legacyDevelopmentUserDataDir } = profiles;
  const file = path.join(legacyDevelopmentUserDataDir, MARKER_FILE);
  let marker: unknown;
  try {
    marker = JSON.parse(await readFile(file, 'utf8'));
  } catch (cause) {
    const message = `A valid legacy manual development profile marker is required: ${file}`;
    throw new Error(message, { cause });
  }
  const leadsTo = (value: unknown, folder: string) =>
    typeof value === 'string' && value !== '' && path.resolve(value) === folder;
  const { kind, profileMode, schemaVersion, devUserDataDir, ...folders } = isRecord(marker)
    ? marker
    : {};
  const productionKeys = new Map<unknown, string>([
    [1, 'sourceUserDataDir'],
    [2, 'productionUserDataDir'],
  ]);
  const isRight =
    kind === 'tessen-development-profile' &&
    profileMode === 'manual' &&
    leadsTo(devUserDataDir, legacyDevelopmentUserDataDir) &&
    leadsTo(folders[productionKeys.get(schemaVersion) ?? ''], productionUserDataDir);
  if (!isRight) {
    throw new Error(`Legacy manual development profile marker does not match: ${file}`);
  }
}

async function fingerprintsOf(profiles: Profiles): Promise<Fingerprints> {
  return {
    production: await profileFingerprint(profiles.productionUserDataDir),
    legacyDevelopment: await profileFingerprint(profiles.legacyDevelopmentUserDataDir),
  };
}

/** Answers the folder with copies of both profiles. */
async function backUp(profiles: Profiles, backupRoot: string, now: Date): Promise<string> {
  await mkdir(backupRoot, { recursive: true, mode: 0o700 });
  const started = now.toISOString().replace(/[:.]/g, '-');
  const backupDir = await mkdtemp(path.join(backupRoot, `${started}-`));
  const copy = async (userDataDir: string, name: string, entries: readonly string[]) => {
    await mkdir(path.join(backupDir, name), { mode: 0o700 });
    for (const entry of entries) {
      const source = path.join(userDataDir, entry);
      if (entryStatus(source)) await copyEntry(source, path.join(backupDir, name, entry));
    }
  };
  try {
    await copy(profiles.productionUserDataDir, 'production', DURABLE_PROFILE_ENTRIES);
    await copy(profiles.legacyDevelopmentUserDataDir, 'legacy-development', [
      ...DURABLE_PROFILE_ENTRIES,
      MARKER_FILE,
    ]);
  } catch (error) {
    await rm(backupDir, { recursive: true, force: true });
    throw error;
  }
  return backupDir;
}

function serialized(value: object): string {
  return `${JSON.stringify(value, null, 2)}\n`;
}

const count = (entries: object = {}) => Object.keys(entries).length;

interface ProfileMigrationOptions extends Profiles {
  readonly backupRoot?: string;
  readonly now?: Date;
}

interface ProfileMigration {
  readonly backupDir: string;
  readonly mergedConfig: DesktopConfig;
  readonly receipt: ProfileMigrationReceipt;
}

/**
 * Folds the separate profile of an earlier development build into the user's own. For a maintenance
 * command, while the app does not run: nothing is locked, but a profile that changes meanwhile is
 * noticed. A backup of both stays.
 */
export async function migrateLegacyHumanProfile({
  productionUserDataDir,
  legacyDevelopmentUserDataDir,
  backupRoot = path.join(
    path.dirname(path.resolve(productionUserDataDir)),
    'tessen-profile-backups',
  ),
  now = new Date(),
}: ProfileMigrationOptions): Promise<ProfileMigration> {
  if (!productionUserDataDir || !legacyDevelopmentUserDataDir || !backupRoot) {
    throw new Error('Production, legacy development, and backup paths are required.');
  }
  const identityOf = (folder: string) => pathIdentity(folder, { rejectSymlink: true });
  const production = identityOf(productionUserDataDir);
  const legacy = identityOf(legacyDevelopmentUserDataDir);
  const backups = identityOf(backupRoot);
  assertPathIdentitiesDoNotOverlap(legacy, production);
  assertPathIdentitiesDoNotOverlap(backups, production);
  assertPathIdentitiesDoNotOverlap(backups, legacy);
  const profiles: Profiles = {
    productionUserDataDir: production.logicalPath,
    legacyDevelopmentUserDataDir: legacy.logicalPath,
  };
  await checkMarker(profiles);

  const productionConfig = await readDesktopConfig({ userDataDir: production.logicalPath });
  const developmentConfig = await readDesktopConfig({ userDataDir: legacy.logicalPath });
  const mergedConfig = mergeHumanDesktopProfiles({ productionConfig, developmentConfig });
  const stored = await readConfigFiles(production.logicalPath);

  const before = await fingerprintsOf(profiles);
  const backupDir = await backUp(profiles, backups.logicalPath, now);
  if (!isDeepStrictEqual(await fingerprintsOf(profiles), before)) {
    throw new Error('A profile changed while its migration backup was being created.');
  }
  await replaceProfileState({
    ...profiles,
    config: serialized(mergedConfig),
    configBackup: stored?.bytes ?? serialized(productionConfig),
  });
  const after = await fingerprintsOf(profiles);
  if (!isDeepStrictEqual(after.legacyDevelopment, before.legacyDevelopment)) {
    throw new Error('The legacy development profile changed during migration.');
  }

  const receipt: ProfileMigrationReceipt = {
    kind: 'tessen-human-profile-migration',
    schemaVersion: 1,
    completedAt: now.toISOString(),
    ...profiles,
    backupDir,
    before,
    after,
    mergedState: {
      openRepositoryCount: mergedConfig.openRepoRoots.length,
      workbenchSessionCount: count(mergedConfig.preferences.workbenchSessions),
      favoriteScopeCount: count(mergedConfig.repositoryFavorites),
    },
  };
  await writeNewFile(path.join(backupDir, 'migration-receipt.json'), serialized(receipt));
  return { backupDir, mergedConfig, receipt };
}
