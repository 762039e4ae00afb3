import { appendFile, mkdir } from 'node:fs/promises';
import path from 'node:path';
import { type PrivateIndex, runOnIndex } from '../git-index.js';

const REASON =
  '# Hidden before ignore rules from the remote changed. Remove a line to share its file.';

/** What Git ignores; a folder that is ignored as a whole ends with "/". */
export async function listIgnoredFiles(index: PrivateIndex): Promise<readonly string[]> {
  const options = ['--others', '--ignored', '--exclude-standard', '--directory', '-z'];
  return (await runOnIndex(index, ['ls-files', ...options])).split('\0').filter(Boolean);
}

function excludePattern(file: string): string {
  const literal = file.replaceAll(/[\\*?[\]]/g, String.raw`\$&`).replaceAll(/[\r\n]/g, '?');
  return `/${literal.replace(/ $/, String.raw`\ `)}`;
}

/**
 * Keeps hidden in this repository what other ignore rules would now show: the next sync of
 * everything would publish it, and nobody here chose that.
 */
export async function keepIgnored(index: PrivateIndex, ignored: readonly string[]): Promise<void> {
  if (ignored.length === 0) return;
  const untracked = ['ls-files', '--others', '--exclude-standard', '-z'];
  const visible = (await runOnIndex(index, untracked)).split('\0').filter(Boolean);
  const isVisible = (entry: string) =>
    visible.some((file) => file === entry || (entry.endsWith('/') && file.startsWith(entry)));
  const shown = ignored.filter(isVisible);
  if (shown.length === 0) return;
  const location = await runOnIndex(index, ['rev-parse', '--git-path', 'info/exclude']);
  const exclude = path.resolve(index.repoRoot, location.trim());
  await mkdir(path.dirname(exclude), { recursive: true });
  await appendFile(exclude, `\n${[REASON, ...shown.map(excludePattern)].join('\n')}\n`);
}
