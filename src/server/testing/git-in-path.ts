import { mkdir, writeFile } from 'node:fs/promises';
import path from 'node:path';

/** Makes a folder with a `git` that runs other commands first; answers the PATH that finds it. */
export async function pathWithGit(folder: string, before: string): Promise<string> {
  const script = ['#!/bin/bash', 'PATH=${PATH#*:}', before, 'exec git "$@"', ''].join('\n');
  await mkdir(folder);
  await writeFile(path.join(folder, 'git'), script, { mode: 0o755 });
  return [folder, process.env['PATH']].join(path.delimiter);
}
