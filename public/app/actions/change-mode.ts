import { rememberPresentPlace } from './resume-place.js';
import { setMode } from './set-mode.js';
import { syncSourceToDisk } from './writing/save.js';

/** The user's choice of a mode. What was typed is saved at once, so that Preview shows it. */
export function changeMode(mode: string): void {
  setMode(mode);
  // A copy of this tab begins with what was remembered last.
  rememberPresentPlace();
  void syncSourceToDisk();
}
