import { readdir, rm, stat } from 'node:fs/promises';
import path from 'node:path';
import { externalCommandOutput } from '../external-command.js';
import { commonGitFolder } from '../repository/head-files.js';

/** A fetch that receives nothing is given up later than that. */
const SILENCE_MS = 60_000;

/** What fetches have received that are under way, or that broke off. */
async function listUnfinishedPacks(root: string): Promise<readonly string[]> {
  const folder = path.join(commonGitFolder(root), 'objects', 'pack');
  const names = await readdir(folder).catch(() => []);
  return names
    .filter((name) => name.startsWith('tmp_pack_'))
    .map((name) => path.join(folder, name));
}

/** Whether a fetch failed while it received this. One that fell silent before may only have seen another begin. */
async function isRemains(pack: string, failure: unknown): Promise<boolean> {
  if (externalCommandOutput(failure).includes('index-pack')) return true;
  const file = await stat(pack).catch(() => null);
  return file !== null && Date.now() - file.mtimeMs > SILENCE_MS;
}

/**
 * Runs a fetch, and removes what it had received when it breaks off. Git would keep that for weeks, and the next
 * fetch begins anew: with a large file on a bad line they fill the disk, and nobody can save a word any more.
 */
export async function withoutRemains(root: string, fetch: () => Promise<unknown>): Promise<void> {
  const earlier = await listUnfinishedPacks(root);
  try {
    await fetch();
  } catch (error) {
    const packs = await listUnfinishedPacks(root);
    const [remains, ...others] = packs.filter((pack) => !earlier.includes(pack));
    // Of several, one may be what somebody fetches by hand.
    if (remains && others.length === 0 && (await isRemains(remains, error))) {
      await rm(remains, { force: true }).catch(() => undefined);
    }
    throw error;
  }
}
