import type { ServerResponse } from 'node:http';
import type { FavoriteChange } from '../types/favorites.js';
import type { RepositoryInfo } from '../types/repository.js';
import type {
  ToolStatusPayload,
  ToolVersionMonitor,
  ToolVersionStatus,
} from '../types/tool-version.js';
import { type GitRunner, runGitCommand } from './git/git-command.js';
import {
  createRemoteMergePreparationStore,
  type RemoteMergePreparationStore,
} from './git/remote/git-remote-preparations.js';
import { createRuntimeBranchReader, type RuntimeBranchReader } from './repository/head-state.js';
import type { OpenablePath } from './repository/paths.js';
import { createRepository } from './repository/repositories.js';

/** The desktop app's part in some routes; a server in a terminal has none of them. */
export interface DesktopHooks {
  readonly saveDesktopPreferences?: (patch: unknown) => Promise<object>;
  readonly getRepositoryFavorites?: (repositoryRoot: string) => unknown;
  readonly mutateRepositoryFavorite?: (request: {
    readonly repositoryRoot: string;
    readonly operation: FavoriteChange;
  }) => unknown;
  /** Answers how many actions were recorded: all or none. */
  readonly recordTelemetryActions?: (actions: readonly unknown[]) => Promise<unknown>;
}

/** Schedules a restart, on another port when one is named, and returns before the server closes. */
export type RestartHook = (port?: number) => unknown;

export interface PreviewServerOptions extends DesktopHooks {
  /** The folder as the caller opened it. */
  readonly repoRoot: string;
  readonly initialFile?: Pick<OpenablePath, 'relativePath'> | null;
  readonly repository?: RepositoryInfo;
  readonly gitRunner?: GitRunner;
  readonly toolVersionMonitor?: ToolVersionMonitor | null;
  readonly restartSelf?: RestartHook | null;
  readonly desktopPreferences?: object | null;
}

/** What one server holds; two fields are replaced as whole values while it runs. */
export interface ServerContext {
  repository: RepositoryInfo;
  desktopPreferences: object | null;
  readonly hooks: DesktopHooks;
  readonly repoRoot: string;
  readonly initialFile: string;
  readonly gitRunner: GitRunner;
  readonly toolVersionMonitor: ToolVersionMonitor | null;
  readonly restartSelf: RestartHook | null;
  /** Changes with every server, so that no browser shows the scripts of an older one. */
  readonly assetVersion: string;
  /** The placeholder files of empty folders that this server made. */
  readonly managedPlaceholders: Set<string>;
  /** The worktrees that were asked for their changes. */
  readonly knownWorktrees: Set<string>;
  /** Each tells a page of the changes of its document. */
  readonly watchStreams: Set<ServerResponse>;
  readonly remoteMergePreparations: RemoteMergePreparationStore;
  readonly withRuntimeBranch: RuntimeBranchReader;
}

export function createServerContext(options: PreviewServerOptions): ServerContext {
  const { repoRoot, initialFile = null } = options;
  return {
    repository: options.repository ?? createRepository(repoRoot, initialFile),
    desktopPreferences: options.desktopPreferences ?? null,
    hooks: options,
    repoRoot,
    initialFile: initialFile?.relativePath ?? '',
    gitRunner: options.gitRunner ?? runGitCommand,
    toolVersionMonitor: options.toolVersionMonitor ?? null,
    restartSelf: options.restartSelf ?? null,
    assetVersion: String(Date.now()),
    managedPlaceholders: new Set(),
    knownWorktrees: new Set(),
    watchStreams: new Set(),
    remoteMergePreparations: createRemoteMergePreparationStore(),
    withRuntimeBranch: createRuntimeBranchReader(),
  };
}

export async function toolStatusPayload(
  { toolVersionMonitor }: ServerContext,
  options: { readonly force: boolean },
): Promise<ToolStatusPayload> {
  const status: ToolVersionStatus = (await toolVersionMonitor?.checkForUpdate(options)) ?? {
    fingerprint: '',
    startupFingerprint: '',
    stale: false,
  };
  const { fingerprint, startupFingerprint, stale } = status;
  return { toolFingerprint: fingerprint, startupFingerprint, stale };
}
