import type { Locale } from '../../../../public/i18n.js';
import type { GitRunner } from '../git-command.js';
import { abandonedRecoveryRefs } from '../move/recovery-ref.js';
import { remoteSyncTranslator } from './git-remote-messages.js';

/**
 * Tells of local changes that only a recovery ref keeps, since a merge could neither be finished nor
 * taken back, and names the command that brings them back. Never rejects: it only adds to an answer.
 */
export async function recoveryNotes(
  repoRoot: string,
  locale: Locale,
  gitRunner: GitRunner,
): Promise<readonly string[]> {
  const translate = remoteSyncTranslator({ locale });
  const refs = await abandonedRecoveryRefs(repoRoot, gitRunner).catch(() => []);
  return refs.map((ref) => {
    // Somebody went on since. As a merge, it keeps what is here now.
    const bringBack = `git add --all && git cherry-pick --no-commit ${ref}`;
    const command = `${bringBack} && git update-ref -d ${ref}`;
    return translate('recovery.left', { ref, command });
  });
}

interface NamedFailure {
  readonly ok: false;
  readonly error: string;
  readonly agentPrompt: string;
}

/** A failure that also names what an earlier merge left behind. */
export function withRecoveryNotes<Failure extends NamedFailure>(
  failure: Failure,
  notes: readonly string[],
): Failure {
  const add = (text: string) => [text, ...notes].join('\n\n');
  const { error, agentPrompt } = failure;
  return { ...failure, error: add(error), agentPrompt: agentPrompt && add(agentPrompt) };
}
