import { existsSync } from 'node:fs';
import path from 'node:path';

/** The Chromium that the tests drive: the one named in the environment, else the one on the PATH. */
export function chromiumPath(): string {
  const named = process.env['CORVANE_CHROMIUM'];
  if (named) return named;
  const onPath = (process.env['PATH'] ?? '')
    .split(path.delimiter)
    .map((folder) => path.join(folder, 'chromium'))
    .find((candidate) => existsSync(candidate));
  return onPath ?? 'chromium';
}
