// Where a file is found outside the workbench: other programs, the file manager, the code host.
import { githubFileUrl } from '../../file-actions.js';
import { recordTelemetryFeature } from '../../telemetry.js';
import type { WorkbenchMessageKey } from '../../workbench-locales.js';
import { copyAndTell } from '../core/clipboard.js';
import { canEditCurrentRepo, repositoryById } from '../core/edit-right.js';
import { apiUrl, postJson } from '../core/requests.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { showCopyToast } from '../core/toast.js';

async function askSystem(url: string, failureKey: WorkbenchMessageKey): Promise<void> {
  const answer = await postJson(url, {}).catch(() => null);
  if (!answer?.ok) showCopyToast(t(failureKey));
}

/** Opens a file with the program that the system has for it. */
export async function openPathWithSystem(file: string): Promise<void> {
  await askSystem(apiUrl('/api/open-source', { file }), 'toast.openSystemFailed');
}

export async function revealPathInFinder(path: string): Promise<void> {
  await askSystem(apiUrl('/api/reveal-path', { path }), 'toast.revealFailed');
}

export async function copyPathValue(path: string): Promise<void> {
  await copyAndTell(path, t('toast.pathCopied'));
}

/** Empty for a repository that its code host does not show. */
export function githubUrlOf(path: string): string {
  return githubFileUrl(repositoryById(state.currentRepo)?.githubBlobRoot, path);
}

export function openGithubUrl(githubUrl: string): void {
  if (!githubUrl) {
    recordTelemetryFeature('github.open', { result: 'error' });
    showCopyToast(t('toast.noGitHubLink'));
    return;
  }
  try {
    window.open(githubUrl, '_blank', 'noopener');
    recordTelemetryFeature('github.open', { result: 'success' });
    showCopyToast(t('toast.openedGitHub'));
  } catch {
    recordTelemetryFeature('github.open', { result: 'error' });
    showCopyToast(t('toast.openGitHubFailed'));
  }
}

export async function openCurrentSource(): Promise<void> {
  const { currentFile } = state;
  if (currentFile && canEditCurrentRepo()) await openPathWithSystem(currentFile);
}

export async function revealCurrentFile(): Promise<void> {
  const { currentFile } = state;
  if (currentFile && canEditCurrentRepo()) await revealPathInFinder(currentFile);
}

export async function copyCurrentPath(): Promise<void> {
  if (state.currentFile) await copyPathValue(state.currentFile);
}

export function openCurrentGithub(): void {
  openGithubUrl(state.currentFile && githubUrlOf(state.currentFile));
}
