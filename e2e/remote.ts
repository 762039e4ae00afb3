import path from 'node:path';
import { writeSshScript } from '../src/server/git/testing/git-fixture.js';
import type { ServedRepository } from './start-workbench.js';

/** Gives a repository an origin of its own, and answers its folder. */
export async function addOrigin({ git, root }: ServedRepository): Promise<string> {
  const origin = path.join(root, '../origin.git');
  await git('clone', '--quiet', '--bare', '.', origin);
  await git('remote', 'add', 'origin', origin);
  await git('fetch', '--quiet');
  await git('branch', '--set-upstream-to=origin/main');
  return origin;
}

/** Only documents at a code host can be shared: the origin is reached as one, through a script. */
export async function moveToCodeHost({ git, root }: ServedRepository, origin: string) {
  const ssh = await writeSshScript(path.dirname(root), origin);
  await git('config', 'core.sshCommand', `'${ssh}'`);
  await git('config', 'ssh.variant', 'simple');
  await git('remote', 'set-url', 'origin', 'git@github.com:team/notes.git');
}
