// Where a file is found outside the workbench: other programs, the file manager, the code host.
import { recordTelemetryFeature } from '../../telemetry.js';
import type { WorkbenchMessageKey } from '../../workbench-locales.js';
import { copyAndTell } from '../core/clipboard.js';
import { canEditCurrentRepo } from '../core/edit-right.js';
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

export function openGithubUrl(githubUrl: string | null | undefined): void {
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

const shownPath = () => state.currentDocument?.path ?? '';

export async function openCurrentSource(): Promise<void> {
  if (shownPath() && canEditCurrentRepo()) await openPathWithSystem(shownPath());
}

export async function revealCurrentFile(): Promise<void> {
  if (shownPath() && canEditCurrentRepo()) await revealPathInFinder(shownPath());
}

export async function copyCurrentPath(): Promise<void> {
  if (shownPath()) await copyPathValue(shownPath());
}

export function openCurrentGithub(): void {
  openGithubUrl(state.currentDocument?.githubUrl);
}
