import {
  type ExternalCommandState,
  externalCommandState,
  textProperty,
} from '../external-command.js';
import { gitSyncTranslator, type MessageLanguage } from './sync/git-sync-messages.js';

const STATE_MESSAGES: Readonly<Record<ExternalCommandState, string>> = {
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

function commandStateMessage(state: ExternalCommandState, language: MessageLanguage = {}): string {
  return gitSyncTranslator(language)(STATE_MESSAGES[state]);
}

/** What the user reads of a failed Git command: what it means, then all that Git said. */
export function commandErrorText(error: unknown, language: MessageLanguage = {}): string {
  return [
    commandStateMessage(externalCommandState(error), language),
    textProperty(error, 'stderr').trim(),
    textProperty(error, 'stdout').trim(),
    typeof error === 'string' ? error : textProperty(error, 'message'),
    textProperty(error, 'corvaneRecovery').trim(),
  ]
    .filter(Boolean)
    .join('\n');
}
