import { readFile as readWithCallback } from 'node:fs';
import { promisify } from 'node:util';

/** Takes less than half the time of its namesake in `node:fs/promises`: some read thousands of files. */
export const readFile = promisify(readWithCallback);
