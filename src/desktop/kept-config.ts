import type { DesktopConfig } from './config.js';
import { state } from './state.js';

/**
 * Takes over what a write of the configuration answers; answers whether it was written. Where the
 * write fails the app goes on: it costs a memory and not the work.
 */
export async function keepConfig(write: Promise<DesktopConfig>): Promise<boolean> {
  try {
    state.desktopRepositoryState = await write;
    return true;
  } catch (error) {
    console.error('Could not save the settings', error);
    return false;
  }
}
