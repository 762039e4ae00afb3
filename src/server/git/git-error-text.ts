import {
  EXTERNAL_COMMAND_STATES,
  type ExternalCommandState,
  externalCommandState,
  isExternalCommandExit,
  textProperty,
} from '../external-command.js';
import { conflictHelp } from './conflict-help.js';
import { conflictOf, isMergeConflict } from './conflict.js';
import { stepOf } from './git-step.js';
import { NoPlaceError } from './move/incoming-files.js';
import {
  type GitSyncMessageKey,
  gitSyncTranslator,
  type MessageLanguage,
} from './sync/git-sync-messages.js';

const STATE_MESSAGES: Readonly<Record<ExternalCommandState, GitSyncMessageKey | ''>> = {
  ok: '',
  failed: '',
  unavailable: 'state.unavailable',
  permission_denied: 'state.permissionDenied',
  unsupported: 'state.unsupported',
  invalid_context: 'state.invalidContext',
  authentication_required: 'state.authenticationRequired',
  network_unavailable: 'state.networkUnavailable',
  interrupted: 'state.interrupted',
  invalid_output: 'state.invalidOutput',
};

/** Where the writer can do something about it, they read that in place of why Git stopped. */
const STATE_HELP = new Map<ExternalCommandState, GitSyncMessageKey>([
  [EXTERNAL_COMMAND_STATES.AUTHENTICATION_REQUIRED, 'help.signIn'],
  [EXTERNAL_COMMAND_STATES.NETWORK_UNAVAILABLE, 'help.remote'],
]);

const STEP_MEANINGS = new Map<string, GitSyncMessageKey>([
  ['fetch', 'help.remote'],
  ['push', 'help.push'],
]);

/** The file with which another Git keeps this one out; empty when none does. */
export function lockInTheWay(error: unknown): string {
  const said = textProperty(error, 'stderr') || textProperty(error, 'message');
  return /'([^'\n]+\.lock)': File exists/.exec(said)?.[1] ?? '';
}

/** What Git says of its own folder here; what it says of the remote's begins with "remote:". */
const DAMAGED =
  /^(?:fatal|error): (?:bad object|.*(?:object .+ is (?:empty|corrupt)|index file (?:corrupt|smaller)))/m;

/** The same of a disk: that of the remote may be full, too. */
const DISK_FULL = /^(?!.*\bremote\b).*(?:no space left on device|disk quota exceeded)/im;

/** What a Git before 2.38 answers to the merge of a sync. SSH and helpers may lack an option, too. */
const TOO_OLD = /^usage: git merge-tree/m;

/** What Git says when the remote branch has moved since this one was compared with it. */
const OVERTAKEN = /\((?:fetch first|non-fast-forward|stale info)\)|is at \w+ but expected/;

const UNSIGNED =
  /failed to sign|couldn't sign|load (?:public )?key|no private key|user\.signingkey/i;

/** Whether a check on this computer refused: a commit, or a push before the remote could answer. */
function isRefusedByHook(error: unknown, step: string): boolean {
  // When Git itself gives up, it ends with another status.
  if (step === 'commit') return isExternalCommandExit(error, 1);
  const said = textProperty(error, 'stderr');
  return (
    step === 'push' &&
    /^error: failed to push some refs/m.test(said) &&
    !/^ ! \[|the remote end hung up/m.test(said)
  );
}

/** Whether the remote gave no answer. Hooks and keys speak of networks, too, or say nothing for long. */
export function isRemoteAway(error: unknown): boolean {
  const step = stepOf(error);
  return (
    externalCommandState(error) === EXTERNAL_COMMAND_STATES.NETWORK_UNAVAILABLE &&
    step !== 'commit' &&
    !isRefusedByHook(error, step)
  );
}

/** What a failure means for somebody's text, and what to do next; empty when only Git knows. */
function meaningOf(error: unknown, language: MessageLanguage): string {
  const translate = gitSyncTranslator(language);
  if (error instanceof NoPlaceError) {
    return conflictHelp(error.conflict, 'sync', translate.locale);
  }
  const step = textProperty(error, 'externalCommand') && stepOf(error);
  if (step === 'rebase remote' && isMergeConflict(error)) {
    return conflictHelp(conflictOf(error), 'sync', translate.locale);
  }
  const said = textProperty(error, 'stderr');
  if (step === 'push' && OVERTAKEN.test(said)) {
    return translate('help.refused', { reason: translate('error.overtaken') });
  }
  if (TOO_OLD.test(said)) return translate('help.oldGit');
  if (lockInTheWay(error)) return translate('help.locked');
  if (DAMAGED.test(said)) return translate('help.damaged');
  if (DISK_FULL.test(said || textProperty(error, 'message'))) return translate('help.diskFull');
  if (step === 'commit' && UNSIGNED.test(said)) return translate('help.unsigned');
  if (isRefusedByHook(error, step)) return translate('help.commit');
  const state = externalCommandState(error);
  if (step === 'commit' && state === EXTERNAL_COMMAND_STATES.NETWORK_UNAVAILABLE) {
    return translate('help.silentCommit');
  }
  const meaning = STATE_HELP.get(state) ?? (STATE_MESSAGES[state] ? '' : STEP_MEANINGS.get(step));
  return meaning ? translate(meaning) : '';
}

/** Why Git stopped, where that is known. */
function reasonOf(error: unknown, language: MessageLanguage): string {
  const reason = STATE_MESSAGES[externalCommandState(error)];
  return reason && gitSyncTranslator(language)(reason);
}

/** Why a Git command stopped, then all that Git said. */
export function commandErrorText(error: unknown, language: MessageLanguage = {}): string {
  return [
    reasonOf(error, language),
    textProperty(error, 'stderr').trim(),
    textProperty(error, 'stdout').trim(),
    typeof error === 'string' ? error : textProperty(error, 'message'),
    textProperty(error, 'corvaneRecovery').trim(),
  ]
    .filter(Boolean)
    .join('\n');
}

/** What a writer reads first of a failed sync: where their text is, and what to do next. */
export function syncFailureHelp(failure: unknown, language: MessageLanguage = {}): string {
  const translate = gitSyncTranslator(language);
  const isOwnDecision = stepOf(failure) !== '' && !textProperty(failure, 'externalCommand');
  const reason = textProperty(failure, 'message');
  if (isOwnDecision && reason && !(failure instanceof NoPlaceError)) {
    return translate('help.refused', { reason });
  }
  const stopped = { reason: reasonOf(failure, language) };
  return meaningOf(failure, language) || translate('result.help', stopped).trim();
}
