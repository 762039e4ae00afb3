import { createElement } from '../../create-element.js';
import { copyAndTell } from '../core/clipboard.js';
import { elements } from '../core/elements.js';
import { focusedOrResting } from '../core/focus.js';
import { borrowFocus, returnFocus } from '../core/kept-keys.js';
import { untilNobodyIsDisturbed, updatePageInert } from '../core/page-cover.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { hideUiTooltip } from '../core/tooltips.js';

/** How to bring back changes that an interrupted merge put aside, as the user was last told. */
let recoveryNotes = '';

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
/** Whether the panel answers somebody's last press; any other one closes by its own button only. */
let isExpected = false;
/** What waits for its writer to pause. */
let untoldFailure: GitFailure | null = null;

/** For a failure that came without the server's own prompt. */
function clientGitSyncAgentPrompt({
  files = [],
  step = 'git-sync',
  error = t('error.sync'),
}: GitFailure): string {
  const branch = state.currentRepoBranch;
  return [
    t('agentPrompt.title'),
    '',
    t('agentPrompt.repository', { repo: state.currentRepo }),
    t('agentPrompt.branch', { branch }),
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
    t('agentPrompt.goal3', { branch }),
  ].join('\n');
}

function openPanel(failure: GitFailure, answersPress: boolean): void {
  isExpected = answersPress;
  hideUiTooltip();
  borrowFocus(gitSyncPanel, focusedOrResting());
  elements.gitSyncResultTitle.textContent = failure.resultTitle || t('sync.resultTitle');
  const text = failure.resultHelp || failure.error || t('sync.resultHelp');
  // Lines of documents are to be copied, also where the browser translates the page.
  const [help = '', ...lines] = text.split(/(?=\n\n)/);
  const quoted = createElement('span', '', { translate: 'no' }, lines);
  elements.gitSyncResultHelp.replaceChildren(help, quoted);
  elements.gitSyncAgentPrompt.value = failure.agentPrompt || clientGitSyncAgentPrompt(failure);
  elements.gitSyncResult.hidden = false;
  gitSyncPanel.hidden = false;
  updatePageInert();
  (isExpected ? elements.gitSyncClose : elements.gitSyncCard).focus({ preventScroll: true });
}

/** Tells why the work failed that somebody asked for at `askedAt`, as soon as they do not write. */
export async function showGitSyncFailure(failure: GitFailure, askedAt: number): Promise<void> {
  untoldFailure = failure;
  const answersPress = await untilNobodyIsDisturbed(askedAt);
  if (untoldFailure === failure) openPanel(failure, answersPress);
}

/** With a newer try, nobody needs to hear any more how the last one ended. */
export function forgetUntoldFailure(): void {
  untoldFailure = null;
}

/** Tells once of changes that an interrupted merge put aside. */
export async function showRecoveryNotes(notes: readonly string[] = []): Promise<void> {
  const agentPrompt = notes.join('\n');
  if (agentPrompt === recoveryNotes) return;
  recoveryNotes = agentPrompt;
  if (agentPrompt === '') return;
  await untilNobodyIsDisturbed(Number.NEGATIVE_INFINITY);
  // They may have been brought back meanwhile.
  if (agentPrompt !== recoveryNotes) return;
  const resultTitle = t('sync.recoveryTitle');
  openPanel({ resultTitle, resultHelp: t('sync.recoveryHelp'), agentPrompt }, false);
}

export function closeGitSyncPanel(): void {
  if (gitSyncPanel.hidden) return;
  gitSyncPanel.hidden = true;
  updatePageInert();
  returnFocus(gitSyncPanel);
}

export function handleGitSyncPanelBackdropPress({ target, button }: MouseEvent): void {
  if (target === gitSyncPanel && button === 0 && isExpected) closeGitSyncPanel();
}

export function handleGitSyncPanelKeydown({ key }: KeyboardEvent): void {
  if (key === 'Escape') closeGitSyncPanel();
}

export async function copyGitSyncAgentPrompt(): Promise<void> {
  await copyAndTell(elements.gitSyncAgentPrompt.value, t('toast.promptCopied'));
}
