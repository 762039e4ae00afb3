import { runExternalCommand } from '../../external-command.js';
import type { runGitCommand } from '../git-command.js';

/** Runs Git where no file can grow beyond some kilobytes. */
export const runGitOnFullDisk: typeof runGitCommand = (cwd, args, options) => {
  const script = 'trap "" XFSZ; ulimit -f 8; exec git "$@"';
  const env = { ...process.env, LANGUAGE: 'en', ...options?.environment };
  return runExternalCommand('sh', ['-c', script, 'git', ...args], { cwd, env });
};
