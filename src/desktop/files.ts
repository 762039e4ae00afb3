import { randomUUID } from 'node:crypto';
import { open, rename, rm } from 'node:fs/promises';
import path from 'node:path';
import { HELD_FILE_PATIENCE_MS, whenFree } from '../server/when-free.js';

/** Moves a file or a folder, also when another program lets go of it a moment later. */
export async function moveWhenFree(
  from: string,
  to: string,
  { move = rename, patienceMs = HELD_FILE_PATIENCE_MS } = {},
): Promise<void> {
  await whenFree(() => move(from, to), patienceMs);
}

/** Fails when there is a file already. */
export async function writeNewFile(file: string, content: string | Uint8Array): Promise<void> {
  const handle = await open(file, 'wx', 0o600);
  try {
    await handle.writeFile(content);
    // Else a power cut could leave the new name with nothing behind it.
    await handle.sync();
  } finally {
    await handle.close();
  }
}

/** Gives a file new content at once: whoever reads it finds the old text or the new one, whole. */
export async function replaceFile(file: string, content: string | Uint8Array): Promise<void> {
  const name = `.${path.basename(file)}.${process.pid}.${randomUUID()}.tmp`;
  const beside = path.join(path.dirname(file), name);
  try {
    await writeNewFile(beside, content);
    await moveWhenFree(beside, file);
  } finally {
    await rm(beside, { force: true });
  }
}
