import { copyAndTell } from '../core/clipboard.js';
import { updatePageInert } from '../core/dialog.js';
import { elements } from '../core/elements.js';
import { focusedElement, giveFocus } from '../core/focus.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { hideUiTooltip } from '../core/tooltips.js';

/** What any failed Git workflow may tell. */
export interface GitFailure {
  readonly resultTitle?: string;
  readonly resultHelp?: string;
  readonly agentPrompt?: string;
  readonly files?: readonly string[];
  readonly step?: string;
  readonly error?: string;
}

const { gitSyncPanel } = elements;
let previousFocus: Element | null = null;

/** For a failure that came without the server's own prompt. */
function clientGitSyncAgentPrompt({
  files = [],
  step = 'git-sync',
  error = t('error.sync'),
}: GitFailure): string {
  return [
    t('agentPrompt.title'),
    '',
    t('agentPrompt.repository', { repo: state.currentRepo }),
    t('agentPrompt.branch', { branch: state.currentRepoBranch }),
    t('agentPrompt.files'),
    ...files.map((file) => `- ${file}`),
    '',
    t('agentPrompt.step', { step }),
    t('agentPrompt.error'),
    error,
    '',
    t('agentPrompt.goal'),
    t('agentPrompt.goal1'),
    t('agentPrompt.goal2'),
    t('agentPrompt.goal3'),
  ].join('\n');
}

export function showGitSyncFailure(failure: GitFailure): void {
  hideUiTooltip();
  if (gitSyncPanel.hidden) previousFocus = focusedElement();
  elements.gitSyncResultTitle.textContent = failure.resultTitle || t('sync.resultTitle');
  elements.gitSyncResultHelp.textContent =
    failure.resultHelp || failure.error || t('sync.resultHelp');
  elements.gitSyncAgentPrompt.value = failure.agentPrompt || clientGitSyncAgentPrompt(failure);
  elements.gitSyncResult.hidden = false;
  gitSyncPanel.hidden = false;
  updatePageInert();
  // Somebody may be writing in what lies above.
  if (!state.activeDialog && elements.repositoryPanel.hidden) elements.gitSyncClose.focus();
}

/** Tells once of changes that an interrupted merge put aside. */
export function showRecoveryNotes(notes: readonly string[] = []): void {
  const agentPrompt = notes.join('\n');
  if (agentPrompt === state.recoveryNotes) return;
  state.recoveryNotes = agentPrompt;
  if (agentPrompt === '') return;
  const resultTitle = t('sync.recoveryTitle');
  showGitSyncFailure({ resultTitle, resultHelp: t('sync.recoveryHelp'), agentPrompt });
}

export function closeGitSyncPanel(): void {
  if (gitSyncPanel.hidden) return;
  gitSyncPanel.hidden = true;
  updatePageInert();
  giveFocus(previousFocus);
}

export function handleGitSyncPanelBackdropClick({ target }: MouseEvent): void {
  if (target === gitSyncPanel) closeGitSyncPanel();
}

export async function copyGitSyncAgentPrompt(): Promise<void> {
  await copyAndTell(elements.gitSyncAgentPrompt.value, t('toast.promptCopied'));
}
