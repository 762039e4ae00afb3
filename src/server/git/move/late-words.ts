import { readFileSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { overwriteFile } from '../../file-changes.js';
import { runGitCommand } from '../git-command.js';
import { type FileMoves, filesWrittenLate } from './file-moves.js';

/** Gives a file also what was written to another one since both had the text of the base. */
async function mergeInto(target: string, base: string, other: string): Promise<void> {
  const merged = `${base} merged`;
  for (let isDone = false; !isDone;) {
    const earlier = readFileSync(target);
    await writeFile(merged, earlier);
    await runGitCommand(path.dirname(base), [
      'merge-file',
      '--quiet',
      '--union',
      merged,
      base,
      other,
    ]);
    isDone = overwriteFile({ file: target, earlier, content: await readFile(merged) });
  }
}

/**
 * Who has a file open writes to it also after another one has taken its place, and goes on in the new
 * one. What came late is brought there. `commit` holds the old files as they were. Never rejects: the
 * move itself is over.
 */
export async function keepLateWords(moves: FileMoves, commit: string): Promise<void> {
  for (const { path: file, target, earlier } of filesWrittenLate(moves)) {
    try {
      const command = ['cat-file', '--filters', `${commit}:${file}`];
      const base = path.join(moves.folder, 'before');
      await writeFile(base, (await runGitCommand(moves.repoRoot, command)).stdout);
      await mergeInto(target, base, earlier);
    } catch {
      // The new file has gone as well, or holds no text.
    }
  }
}
