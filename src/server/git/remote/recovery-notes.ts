import type { Translator } from '../../../../public/i18n.js';
import type { GitRunner } from '../git-command.js';

/**
 * Tells of local changes that only a recovery ref keeps, since a merge could neither be finished nor
 * taken back, and names the command that brings them back.
 */
export async function recoveryNotes(
  repoRoot: string,
  translate: Translator,
  gitRunner: GitRunner,
): Promise<readonly string[]> {
  const args = ['for-each-ref', '--format=%(refname)', 'refs/corvane/recovery'];
  const refs = (await gitRunner(repoRoot, args)).stdout.split('\n').filter(Boolean);
  return refs.map((ref) => {
    const command = `git restore --source=${ref} -- :/ && git update-ref -d ${ref}`;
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
