import { randomUUID } from 'node:crypto';
import { cp, mkdir, rename, rm } from 'node:fs/promises';
import path from 'node:path';
import { entryStatus } from '../../server/repository/entry-types.js';
import { isMissingEntry } from '../../server/repository/paths.js';
import { writeNewFile } from '../files.js';
import { PAGE_STORAGE_FOLDERS } from './fingerprint.js';

/** Copies a file or a whole folder to where nothing is yet. */
export async function copyEntry(source: string, target: string): Promise<void> {
  await cp(source, target, { recursive: true, force: false, errorOnExist: true });
}

interface Swap {
  readonly target: string;
  /** What was there before; null when there was nothing. */
  readonly previous: string | null;
}

/** Puts a staged entry into its place, or leaves that place as it was. */
async function swap(staged: string, target: string, aside: string): Promise<Swap> {
  const previous = await rename(target, aside).then(
    () => aside,
    (error: unknown) => {
      if (isMissingEntry(error)) return null;
      throw error;
    },
  );
  try {
    await rename(staged, target);
  } catch (error) {
    if (previous) await rename(previous, target);
    throw error;
  }
  return { target, previous };
}

async function undo({ target, previous }: Swap): Promise<void> {
  await rm(target, { recursive: true, force: true });
  if (previous) await rename(previous, target);
}

interface ProfileReplacement {
  readonly productionUserDataDir: string;
  /** Brings the pages' storage. */
  readonly legacyDevelopmentUserDataDir: string;
  readonly config: string | Uint8Array;
  readonly configBackup: string | Uint8Array;
}

/** Gives a profile its new state: all of it, or nothing when a step fails. */
export async function replaceProfileState({
  productionUserDataDir,
  legacyDevelopmentUserDataDir,
  config,
  configBackup,
}: ProfileReplacement): Promise<void> {
  const id = `${process.pid}-${randomUUID()}`;
  const inProduction = (name: string) => path.join(productionUserDataDir, name);
  const staged: { readonly file: string; readonly target: string }[] = [];
  const stage = (name: string): string => {
    const file = inProduction(`.profile-migration-${id}-${staged.length}`);
    staged.push({ file, target: inProduction(name) });
    return file;
  };
  const swaps: Swap[] = [];

  await mkdir(productionUserDataDir, { recursive: true });
  try {
    for (const name of PAGE_STORAGE_FOLDERS) {
      const source = path.join(legacyDevelopmentUserDataDir, name);
      if (entryStatus(source)) await copyEntry(source, stage(name));
    }
    await writeNewFile(stage('desktop-config.backup.json'), configBackup);
    await writeNewFile(stage('desktop-config.json'), config);
    for (const { file, target } of staged) {
      swaps.push(await swap(file, target, inProduction(`.profile-rollback-${id}-${swaps.length}`)));
    }
  } catch (error) {
    // One that cannot be put back keeps its copy, and does not keep the others.
    for (const done of swaps.reverse()) await undo(done).catch(() => undefined);
    throw error;
  } finally {
    for (const { file } of staged) await rm(file, { recursive: true, force: true });
  }
  for (const { previous } of swaps) {
    // The new state holds, whether or not the old one goes.
    if (previous) await rm(previous, { recursive: true, force: true }).catch(() => undefined);
  }
}
