import { state } from '../state.js';
import type { ConfigWrite, DesktopConfig } from './config.js';

type Write = (now: Required<ConfigWrite>) => Promise<DesktopConfig>;

/** Every write of the configuration goes through here: the app works from what was written last. */
export async function writeConfig(write: Write): Promise<DesktopConfig> {
  const config = await write({
    userDataDir: state.shell.path('userData'),
    repoRoot: state.activeServer?.repoRoot ?? '',
  });
  state.desktopRepositoryState = config;
  return config;
}

/** Answers whether it was written. Where it fails the app goes on: it costs a memory and not the work. */
export async function writeConfigIfPossible(write: Write): Promise<boolean> {
  try {
    await writeConfig(write);
    return true;
  } catch (error) {
    console.error('Could not save the settings', error);
    return false;
  }
}
