import { mkdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { isRecord, type JsonObject } from '../../../public/json-value.js';
import { isMissingEntry } from '../../server/repository/paths.js';
import { replaceFile } from '../files.js';

export function desktopConfigPath(userDataDir: string): string {
  return path.join(userDataDir, 'desktop-config.json');
}

export function desktopConfigBackupPath(userDataDir: string): string {
  return path.join(userDataDir, 'desktop-config.backup.json');
}

/** Neither file can be read, so nothing may overwrite them. */
class DesktopConfigInvalidError extends Error {
  override readonly name = 'DesktopConfigInvalidError';
  readonly code = 'DESKTOP_CONFIG_INVALID';

  constructor(userDataDir: string, options: ErrorOptions) {
    const primary = path.resolve(desktopConfigPath(userDataDir));
    const backup = path.resolve(desktopConfigBackupPath(userDataDir));
    super(
      `Desktop config is invalid and no valid backup is available: ${primary} (backup: ${backup})`,
      options,
    );
  }
}

type ConfigFile =
  | { readonly state: 'valid'; readonly bytes: Buffer; readonly content: JsonObject }
  | { readonly state: 'invalid'; readonly error: unknown }
  | { readonly state: 'missing' };

async function inspect(file: string): Promise<ConfigFile> {
  let bytes: Buffer;
  try {
    bytes = await readFile(file);
  } catch (error) {
    if (isMissingEntry(error)) return { state: 'missing' };
    throw error;
  }
  try {
    const content: unknown = JSON.parse(bytes.toString());
    if (isRecord(content)) return { state: 'valid', bytes, content };
    throw new Error('Desktop config root must be a JSON object');
  } catch (error) {
    return { state: 'invalid', error };
  }
}

async function inspectBoth(userDataDir: string) {
  const primary = await inspect(desktopConfigPath(userDataDir));
  const backup = await inspect(desktopConfigBackupPath(userDataDir));
  const broken = [primary, backup].find((file) => file.state === 'invalid');
  if (broken && primary.state !== 'valid' && backup.state !== 'valid') {
    throw new DesktopConfigInvalidError(userDataDir, { cause: broken.error });
  }
  return { primary, backup };
}

interface StoredConfig {
  readonly content: JsonObject;
  /** As it lies on the disk. */
  readonly bytes: Buffer;
}

/** What was stored last, or before that when the file is damaged; null when there are no files yet. */
export async function readConfigFiles(userDataDir: string): Promise<StoredConfig | null> {
  const { primary, backup } = await inspectBoth(userDataDir);
  if (primary.state === 'valid') return primary;
  return backup.state === 'valid' ? backup : null;
}

/** The backup is written first, and only ever from a text that could be read. */
export async function writeConfigFiles(userDataDir: string, config: object): Promise<void> {
  await mkdir(userDataDir, { recursive: true });
  const { primary, backup } = await inspectBoth(userDataDir);
  const text = `${JSON.stringify(config, null, 2)}\n`;
  if (primary.state === 'valid') {
    await replaceFile(desktopConfigBackupPath(userDataDir), primary.bytes);
  } else if (backup.state === 'missing') {
    await replaceFile(desktopConfigBackupPath(userDataDir), text);
  }
  await replaceFile(desktopConfigPath(userDataDir), text);
}
