import type { Shell } from './types.js';

/** The system whose app this shell is, under its name in Node. */
export function shellPlatform({ mac, windows }: Pick<Shell, 'mac' | 'windows'>): string {
  if (mac) return 'darwin';
  return windows ? 'win32' : process.platform;
}
