import { appendFile, mkdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { isExternalCommandExit } from '../external-command.js';
import { isFolderView } from '../repository/file-record.js';
import { commonGitFolder } from '../repository/head-files.js';
import { ifAvailable } from '../repository/paths.js';
import { type GitRunner, literalPath, runGitCommand } from './git-command.js';

const REASON =
  '# Hidden before ignore rules from the remote changed. Remove a line to share its file.';

function excludeFile(repoRoot: string): string {
  return path.join(commonGitFolder(repoRoot), 'info/exclude');
}

/** Names a file as Git's patterns do, also one whose name is not in UTF-8. */
export function pathPattern(file: string): string {
  return (
    file
      .replaceAll(/[\\*?[\]]/g, String.raw`\$&`)
      // Stands for bytes that are no letter, however many.
      .replaceAll('\uFFFD', '[^ -~]*')
  );
}

function excludePattern(file: string): string {
  const pattern = pathPattern(file).replaceAll(/[\r\n]/g, '?');
  return `/${pattern.replace(/ $/, String.raw`\ `)}`;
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

/** The folders that a file stands in, from the outermost on; they end with "/". */
export function foldersOf(file: string): readonly string[] {
  return Array.from(file.matchAll(/\//g), ({ index }) => file.slice(0, index + 1));
}

/**
 * Knows the files and folders that were hidden so, and tells by which of them a file is hidden; by none
 * with an empty text. With Git any ".gitignore" has the last word, and a colleague's may show them
 * again; they are published when somebody here removes the line or adds the file.
 */
export async function hiddenPlaces(repoRoot: string): Promise<(file: string) => string> {
  const text = await ifAvailable(readFile(excludeFile(repoRoot), 'utf8'), '');
  let isOurs = false;
  const patterns = text.split(/\r?\n/).filter((line) => {
    isOurs = line === REASON || (isOurs && line.startsWith('/'));
    return isOurs;
  });
  const hidden = new Set(patterns);
  const isHidden = (place: string) => hidden.size > 0 && hidden.has(excludePattern(place));
  return (file) => (isFolderView(file) ? file : ([file, ...foldersOf(file)].find(isHidden) ?? ''));
}

export async function hiddenFileTest(repoRoot: string): Promise<(file: string) => boolean> {
  const placeOf = await hiddenPlaces(repoRoot);
  return (file) => placeOf(file) !== '';
}

/**
 * What Git does with a path here, whether or not anything stands there: it has the file, would publish
 * it with the next sync, or leaves it to this computer alone.
 */
export async function pathVisibility(
  repoRoot: string,
  file: string,
  gitRunner: GitRunner = runGitCommand,
): Promise<'tracked' | 'shown' | 'hidden'> {
  try {
    const { stdout } = await gitRunner(repoRoot, ['ls-files', '-v', '-z', '--', literalPath(file)]);
    // Small letters and "S" mark files that Git was told to overlook.
    if (stdout !== '') return /^[a-zS]/.test(stdout) ? 'hidden' : 'tracked';
    const isHidden = await hiddenFileTest(repoRoot);
    if (isHidden(file)) return 'hidden';
    // This one command takes no other mark for a literal path.
    await gitRunner(repoRoot, ['check-ignore', '-q', '--', `./${file}`]);
    return 'hidden';
  } catch (error) {
    // With 128 it refuses what is not this repository's, such as paths in a submodule.
    if (isExternalCommandExit(error, 1, 128)) return 'shown';
    throw error;
  }
}
