import path from 'node:path';
import { isRecord } from '../../../public/json-value.js';
import {
  applySidebarFavoriteOperation,
  normalizeSidebarFavoriteScopes,
} from '../../../public/sidebar-favorites.js';
import { createQueue } from '../../server/write-queue.js';
import type { FavoriteChange, SidebarFavoriteScopes } from '../../types/favorites.js';
import type { WindowPlace } from '../shell/types.js';
import {
  type DevelopmentHandoffReceipt,
  normalizeDevelopmentHandoffReceipt,
  sameDevelopmentHandoffReceipt,
} from '../updates/development-handoff.js';
import { readConfigFiles, writeConfigFiles } from './config-files.js';
import {
  type DesktopPreferences,
  normalizeDesktopPreferences,
  patchDesktopPreferences,
  positiveInteger,
  type PreferencePatch,
} from './preferences.js';

export interface StoredWindowState {
  readonly bounds: WindowPlace;
  readonly isMaximized: boolean;
  readonly isFullScreen?: true;
}

/** Everything the app remembers between runs. Members that it does not know survive too. */
export interface DesktopConfig {
  /** The worktree that was open last. */
  readonly repoRoot?: string;
  /** Its primary worktree, where that is another one: it stays when this one is removed. */
  readonly repositoryRoot?: string;
  /** The primary worktree of each repository in the panel, in the panel's order. */
  readonly openRepoRoots: readonly string[];
  readonly windowState?: StoredWindowState;
  readonly preferences: DesktopPreferences;
  readonly repositoryFavorites?: SidebarFavoriteScopes;
  /** Absent until the consent is settled. */
  readonly usageAnalyticsEnabled?: boolean;
  readonly developmentHandoff?: DevelopmentHandoffReceipt;
}

function normalizeWindowState(value: unknown): StoredWindowState | undefined {
  if (!isRecord(value) || !isRecord(value['bounds'])) return undefined;
  const { x, y, width, height } = value['bounds'];
  const size = { width: positiveInteger(width), height: positiveInteger(height) };
  if (size.width === undefined || size.height === undefined) return undefined;
  return {
    bounds: {
      ...(typeof x === 'number' && Number.isInteger(x) && { x }),
      ...(typeof y === 'number' && Number.isInteger(y) && { y }),
      width: size.width,
      height: size.height,
    },
    isMaximized: value['isMaximized'] === true,
    ...(value['isFullScreen'] === true && { isFullScreen: true }),
  };
}

function uniqueTexts(value: unknown): readonly string[] {
  const entries: readonly unknown[] = Array.isArray(value) ? value : [];
  return [...new Set(entries.filter((entry) => typeof entry === 'string'))];
}

/** `newInstall`: nothing was ever stored. */
export function normalizeDesktopConfig(
  payload: unknown,
  options: { readonly newInstall?: boolean } = {},
): DesktopConfig {
  const {
    repoRoot,
    repositoryRoot,
    openRepoRoots,
    windowState,
    preferences,
    repositoryFavorites,
    usageAnalyticsEnabled,
    developmentHandoff,
    recentRepoRoots: _dropped,
    ...others
  } = isRecord(payload) ? payload : {};
  const place = normalizeWindowState(windowState);
  const favorites = normalizeSidebarFavoriteScopes(repositoryFavorites);
  const handoff = normalizeDevelopmentHandoffReceipt(developmentHandoff);
  return {
    ...others,
    ...(typeof repoRoot === 'string' && repoRoot !== '' && { repoRoot }),
    ...(typeof repositoryRoot === 'string' && repositoryRoot !== '' && { repositoryRoot }),
    openRepoRoots: uniqueTexts(openRepoRoots),
    ...(place && { windowState: place }),
    preferences: normalizeDesktopPreferences(preferences, options),
    ...(Object.keys(favorites).length > 0 && { repositoryFavorites: favorites }),
    ...(typeof usageAnalyticsEnabled === 'boolean' && { usageAnalyticsEnabled }),
    ...(handoff && { developmentHandoff: handoff }),
  };
}

interface ConfigFolder {
  readonly userDataDir: string;
}

/** Writes are told which worktree is open, so that any of them remembers it; empty: none. */
export interface ConfigWrite extends ConfigFolder {
  readonly repoRoot?: string;
}

export async function readDesktopConfig({ userDataDir }: ConfigFolder): Promise<DesktopConfig> {
  const stored = await readConfigFiles(userDataDir);
  return normalizeDesktopConfig(stored?.content, { newInstall: stored === null });
}

const queueMutation = createQueue();

type ChangedConfig = { readonly [Key in keyof DesktopConfig]?: DesktopConfig[Key] | undefined };

/** Each change sees what the one before it wrote. One that answers null writes nothing. */
function mutateConfig(
  { userDataDir, repoRoot = '' }: ConfigWrite,
  change: (current: DesktopConfig) => ChangedConfig | null,
): Promise<{ readonly previous: DesktopConfig; readonly config: DesktopConfig }> {
  return queueMutation(path.resolve(userDataDir), async () => {
    const previous = await readDesktopConfig({ userDataDir });
    const changes = change(previous);
    if (!changes) return { previous, config: previous };
    const next = { ...previous, ...(repoRoot && { repoRoot }), ...changes };
    const config = normalizeDesktopConfig(next);
    await writeConfigFiles(userDataDir, config);
    return { previous, config };
  });
}

async function changeConfig(
  write: ConfigWrite,
  change: (current: DesktopConfig) => ChangedConfig | null,
): Promise<DesktopConfig> {
  return (await mutateConfig(write, change)).config;
}

interface RepositoryWrite extends ConfigFolder {
  readonly repoRoot: string;
  /** The repository's primary worktree. */
  readonly repositoryRoot?: string;
}

export function saveDesktopRepository({
  userDataDir,
  repoRoot,
  repositoryRoot = repoRoot,
}: RepositoryWrite): Promise<DesktopConfig> {
  return changeConfig({ userDataDir, repoRoot }, ({ openRepoRoots }) => ({
    repositoryRoot: repositoryRoot === repoRoot ? undefined : repositoryRoot,
    openRepoRoots: [...openRepoRoots, repositoryRoot],
  }));
}

export function closeDesktopRepository({
  userDataDir,
  repoRoot,
  repositoryRoot = repoRoot,
}: RepositoryWrite): Promise<DesktopConfig> {
  return changeConfig({ userDataDir }, (current) => ({
    openRepoRoots: current.openRepoRoots.filter((root) => root !== repositoryRoot),
    ...(current.repoRoot === repoRoot && { repoRoot: undefined }),
    ...(current.repositoryRoot === repositoryRoot && { repositoryRoot: undefined }),
  }));
}

/** An order that is none of the stored repositories changes nothing. */
export function reorderDesktopRepositories({
  userDataDir,
  openRepoRoots,
}: ConfigFolder & { readonly openRepoRoots: readonly string[] }): Promise<DesktopConfig> {
  return changeConfig({ userDataDir }, (current) => {
    const stored = current.openRepoRoots;
    const isOrder =
      openRepoRoots.length === stored.length &&
      stored.every((root) => openRepoRoots.includes(root));
    const isNew = openRepoRoots.some((root, index) => root !== stored[index]);
    return isOrder && isNew ? { openRepoRoots } : null;
  });
}

export function saveDesktopWindowState({
  windowState,
  ...write
}: ConfigWrite & { readonly windowState: StoredWindowState }): Promise<DesktopConfig> {
  return changeConfig(write, () => ({ windowState }));
}

export function saveDesktopPreferences({
  preferences,
  ...write
}: ConfigWrite & { readonly preferences: PreferencePatch }): Promise<DesktopConfig> {
  return changeConfig(write, (current) => ({
    preferences: patchDesktopPreferences(current.preferences, preferences),
  }));
}

export async function mutateDesktopRepositoryFavorites({
  repositoryRoot,
  operation,
  ...write
}: ConfigWrite & {
  readonly repositoryRoot: string;
  readonly operation: FavoriteChange;
}): Promise<DesktopConfig> {
  if (repositoryRoot.trim() === '') {
    throw new TypeError('repositoryRoot is required to update favorites');
  }
  return changeConfig(write, ({ repositoryFavorites }) => ({
    repositoryFavorites: applySidebarFavoriteOperation(repositoryFavorites, {
      ...operation,
      scope: repositoryRoot,
    }).scopes,
  }));
}

export async function saveDesktopUsageAnalyticsEnabled({
  enabled,
  ...write
}: ConfigWrite & { readonly enabled: boolean }): Promise<DesktopConfig> {
  if (typeof enabled !== 'boolean') {
    throw new TypeError('usageAnalyticsEnabled must be a boolean');
  }
  return changeConfig(write, () => ({ usageAnalyticsEnabled: enabled }));
}

interface HandoffWrite extends ConfigWrite {
  readonly handoff: DevelopmentHandoffReceipt;
}

function validHandoff(value: unknown): DevelopmentHandoffReceipt {
  const handoff = normalizeDevelopmentHandoffReceipt(value);
  if (!handoff) throw new TypeError('developmentHandoff must contain a valid target identity');
  return handoff;
}

export async function saveDesktopDevelopmentHandoff({
  handoff,
  ...write
}: HandoffWrite): Promise<DesktopConfig> {
  const developmentHandoff = validHandoff(handoff);
  return changeConfig(write, () => ({ developmentHandoff }));
}

/** The consent as it was before an installation was prepared. */
interface PreviousConsent {
  readonly hadUsageAnalyticsSetting?: boolean;
  readonly previousUsageAnalyticsEnabled?: boolean | undefined;
}

interface PreparedHandoffInstallation extends PreviousConsent {
  /** False when another build was chosen meanwhile; then nothing was written. */
  readonly prepared: boolean;
  readonly config: DesktopConfig;
}

/**
 * The internal build starts without the receipt and settles the consent anew, but a refusal
 * stays one.
 */
export async function prepareDesktopDevelopmentHandoffInstallation({
  handoff,
  ...write
}: HandoffWrite): Promise<PreparedHandoffInstallation> {
  const receipt = validHandoff(handoff);
  const { previous, config } = await mutateConfig(write, (current) => {
    if (!sameDevelopmentHandoffReceipt(current.developmentHandoff, receipt)) return null;
    const refusal = current.usageAnalyticsEnabled === false ? false : undefined;
    return { developmentHandoff: undefined, usageAnalyticsEnabled: refusal };
  });
  return {
    prepared: config !== previous,
    config,
    hadUsageAnalyticsSetting: previous.usageAnalyticsEnabled !== undefined,
    previousUsageAnalyticsEnabled: previous.usageAnalyticsEnabled,
  };
}

/** Takes the preparation back. */
export async function restoreDesktopDevelopmentHandoffInstallation({
  handoff,
  hadUsageAnalyticsSetting = false,
  previousUsageAnalyticsEnabled = false,
  ...write
}: HandoffWrite & PreviousConsent): Promise<DesktopConfig> {
  const developmentHandoff = validHandoff(handoff);
  return changeConfig(write, () => ({
    developmentHandoff,
    usageAnalyticsEnabled: hadUsageAnalyticsSetting ? previousUsageAnalyticsEnabled : undefined,
  }));
}
