import path from 'node:path';
import type { Locale } from '../../../public/i18n.js';
import { isRecord } from '../../../public/json-value.js';
import { BUILD_INFO } from '../../build-info.js';
import { buildDistributionLabel, releaseDateLabel } from '../../build-labels.js';
import { pathExists } from '../../server/repository/paths.js';
import type { UpdateStatus } from '../../types/update-status.js';
import { desktopEnvironmentChecks, type EnvironmentCheck } from '../git-environment.js';
import { type DesktopServerHandle, state } from '../state.js';
import { createDesktopTranslatorForLanguage, translatedFileCount } from '../texts/translators.js';
import { desktopUpdateStatusMessage } from '../updates/update-status.js';

export interface SettingsStatusRow {
  readonly label: string;
  readonly value: string;
  readonly status?: 'ok' | 'warning' | 'error';
}

/** The page shows the rows of a record in their order. */
type StatusBlock = Readonly<Record<string, SettingsStatusRow>>;

export interface SettingsStatus {
  readonly updatesEnabled: boolean;
  readonly app: StatusBlock;
  readonly environment: readonly EnvironmentCheck[];
  /** Empty while no repository is open. */
  readonly repository: StatusBlock;
}

const FRONTMATTER_RULES_FILE = 'docs/frontmatter-rules.json';

export function settingsUpdateStatusTone({
  state: updateState,
}: Pick<UpdateStatus, 'state'>): 'ok' | 'warning' | 'error' {
  if (updateState === 'error') return 'error';
  return updateState === 'current' || updateState === 'downloaded' ? 'ok' : 'warning';
}

interface FileCounts {
  readonly files: number;
  readonly markdownFiles: number;
}

/** Counts the files of a tree as the server answers it. */
export function settingsTreeFileCounts(nodes: unknown): FileCounts {
  let files = 0;
  let markdownFiles = 0;
  for (const node of Array.isArray(nodes) ? nodes.filter(isRecord) : []) {
    const inside =
      node['type'] === 'file'
        ? { files: 1, markdownFiles: node['kind'] === 'markdown' ? 1 : 0 }
        : settingsTreeFileCounts(node['children']);
    files += inside.files;
    markdownFiles += inside.markdownFiles;
  }
  return { files, markdownFiles };
}

/** Empty when the server does not tell. */
async function readTree({ url }: DesktopServerHandle): Promise<Readonly<Record<string, unknown>>> {
  try {
    const response = await fetch(new URL('/api/tree', url));
    if (!response.ok) throw new Error(await response.text());
    const answer: unknown = await response.json();
    return isRecord(answer) ? answer : {};
  } catch (error) {
    console.error('Could not ask the server for the settings', error);
    return {};
  }
}

export async function settingsCenterRepositoryStatus(language: Locale): Promise<StatusBlock> {
  const server = state.activeServer;
  const isOpen = () => state.activeServer === server && !state.isRepositoryTransitioning;
  if (!server || !isOpen()) return {};
  const tree = await readTree(server);
  const hasRules = await pathExists(path.join(server.repoRoot, FRONTMATTER_RULES_FILE));
  if (!isOpen()) return {};

  const translate = createDesktopTranslatorForLanguage(language);
  const { branch, detached, frontmatterAllowedKeys } = tree;
  const { files, markdownFiles } = settingsTreeFileCounts(tree['tree']);
  const isPrimary = server.repoRoot === server.repositoryRoot;
  const worktreeName = server.worktreeName || path.basename(server.repoRoot);
  const branchName = typeof branch === 'string' && branch ? branch : translate('common.unknown');
  const fields: readonly unknown[] = Array.isArray(frontmatterAllowedKeys)
    ? frontmatterAllowedKeys
    : [];
  const rulesText = () => {
    if (!hasRules) return translate('settings.frontmatterMissing');
    if (fields.length === 0) return translate('settings.frontmatterNoFields');
    return translate('settings.frontmatterDetected', {
      count: fields.length,
      fields: fields.join(language === 'zh-CN' ? '、' : ', '),
    });
  };
  return {
    repository: { label: translate('settings.repository'), value: server.repoName },
    path: { label: translate('settings.workingDirectory'), value: server.repoRoot },
    worktree: {
      label: translate('settings.worktree'),
      value: isPrimary ? translate('settings.mainWorkingDirectory') : worktreeName,
    },
    branch: {
      label: translate('settings.branch'),
      value: detached === true ? 'Detached HEAD' : branchName,
      status: detached === true ? 'warning' : 'ok',
    },
    files: {
      label: translate('settings.repositoryFiles'),
      value: translatedFileCount(translate, files),
    },
    markdown: {
      label: translate('settings.markdownFiles'),
      value: translatedFileCount(translate, markdownFiles),
    },
    frontmatter: {
      label: translate('settings.frontmatterRules'),
      value: rulesText(),
      status: hasRules ? 'ok' : 'warning',
    },
  };
}

function appStatus(language: Locale): StatusBlock {
  const translate = createDesktopTranslatorForLanguage(language);
  const { desktopUpdateStatus, telemetryClient } = state;
  return {
    version: { label: translate('settings.version'), value: BUILD_INFO.version },
    build: {
      label: translate('settings.build'),
      value: buildDistributionLabel(BUILD_INFO, { language }),
    },
    release: {
      label: translate('settings.releaseDate'),
      value: releaseDateLabel(BUILD_INFO, { language }) || translate('common.unknown'),
    },
    update: {
      label: translate('settings.updateStatus'),
      value:
        desktopUpdateStatusMessage(desktopUpdateStatus, language) ||
        translate('settings.notChecked'),
      status: settingsUpdateStatusTone(desktopUpdateStatus),
    },
    privacy: {
      label: translate('settings.privacy'),
      value: translate(telemetryClient?.enabled ? 'settings.analyticsOn' : 'settings.analyticsOff'),
    },
  };
}

/** Asks outside programs and the server, so nobody should have to wait for it. */
export async function settingsCenterStatus(language: Locale): Promise<SettingsStatus> {
  const [environment, repository] = await Promise.all([
    desktopEnvironmentChecks({ language }),
    settingsCenterRepositoryStatus(language),
  ]);
  return {
    updatesEnabled: state.updatesEnabled,
    app: appStatus(language),
    environment,
    repository,
  };
}
