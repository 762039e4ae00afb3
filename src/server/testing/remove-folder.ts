import { rm } from 'node:fs/promises';

/** Also while a process that just ended leaves its last files there. */
export const removeFolder = (folder: string): Promise<void> =>
  rm(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
