import { runExternalCommand } from '../../external-command.js';
import type { runGitCommand } from '../git-command.js';

/** Runs Git where no file can grow beyond some blocks of 512 bytes. */
export function gitOnFullDisk(blocks: number): typeof runGitCommand {
  const script = `trap "" XFSZ; ulimit -f ${blocks}; exec git "$@"`;
  return (cwd, args, options) => {
    const env = { ...process.env, LANGUAGE: 'en', ...options?.environment };
    return runExternalCommand('sh', ['-c', script, 'git', ...args], {
      cwd,
      env,
      input: options?.input,
    });
  };
}
