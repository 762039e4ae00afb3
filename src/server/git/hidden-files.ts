import { appendFile, mkdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { commonGitFolder } from '../repository/head-files.js';
import { ifAvailable } from '../repository/paths.js';

const REASON =
  '# Hidden before ignore rules from the remote changed. Remove a line to share its file.';

function excludeFile(repoRoot: string): string {
  return path.join(commonGitFolder(repoRoot), 'info/exclude');
}

function excludePattern(file: string): string {
  const literal = file.replaceAll(/[\\*?[\]]/g, String.raw`\$&`).replaceAll(/[\r\n]/g, '?');
  return `/${literal.replace(/ $/, String.raw`\ `)}`;
}

/** Hides files from Git in this repository alone. */
export async function hideFiles(repoRoot: string, files: readonly string[]): Promise<void> {
  const isHidden = await hiddenFileTest(repoRoot);
  const patterns = files.filter((file) => !isHidden(file)).map(excludePattern);
  if (patterns.length === 0) return;
  const exclude = excludeFile(repoRoot);
  await mkdir(path.dirname(exclude), { recursive: true });
  await appendFile(exclude, `\n${[REASON, ...patterns].join('\n')}\n`);
}

/**
 * Knows the files that were hidden so. With Git any ".gitignore" has the last word, and a colleague's
 * may show them again; they are published when somebody here removes the line or adds the file.
 */
export async function hiddenFileTest(repoRoot: string): Promise<(file: string) => boolean> {
  const text = await ifAvailable(readFile(excludeFile(repoRoot), 'utf8'), '');
  let isOurs = false;
  const patterns = text.split(/\r?\n/).filter((line) => {
    isOurs = line === REASON || (isOurs && line.startsWith('/'));
    return isOurs;
  });
  const hidden = new Set(patterns);
  return (file) => hidden.size > 0 && hidden.has(excludePattern(file));
}
