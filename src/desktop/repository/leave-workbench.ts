import { isRecord, trimmedText } from '../../../public/json-value.js';
import { runInPage } from '../pages/run-in-page.js';
import { setRepositoryTransitioning } from '../pages/transition-view.js';
import { liveMainWindow, state } from '../state.js';
import { desktopText } from '../texts/current-text.js';
import { ask } from '../window/dialogs.js';

/** A page that is no workbench has nothing to save. */
const SAVE_FUNCTION = `(how) => window.corvaneSaveEdits?.(how)`;

/** Longer than any save takes. A page that hangs keeps nobody from leaving. */
const PATIENCE_MS = 20_000;

interface SaveOptions {
  /** The page goes, so that it must not save any more once it has answered. */
  readonly isLeaving: boolean;
  readonly isTextDropped?: boolean;
}

interface SaveProblem {
  readonly file: string;
  readonly message: string;
}

async function savePage(how: SaveOptions, timeoutMs = PATIENCE_MS): Promise<SaveProblem | null> {
  const window = liveMainWindow();
  if (!window || !state.activeServer) return null;
  const problem = await runInPage(window.page, SAVE_FUNCTION, [how], { timeoutMs }).catch(
    () => null,
  );
  if (!isRecord(problem)) return null;
  return { file: trimmedText(problem.file), message: trimmedText(problem.message) };
}

async function saveOrAsk(timeoutMs?: number): Promise<boolean> {
  const problem = await savePage({ isLeaving: true }, timeoutMs);
  if (!problem) return true;
  // Who quits from the Dock or the taskbar may have the app hidden.
  liveMainWindow()?.show();
  const buttons = [desktopText('unsaved.stay'), desktopText('unsaved.leave')];
  const choice = await ask({
    type: 'warning',
    message: desktopText('unsaved.title', { file: problem.file }),
    detail: problem.message,
    buttons,
    defaultId: 0,
    cancelId: 0,
  });
  if (choice !== 1) return false;
  await savePage({ isLeaving: true, isTextDropped: true });
  return true;
}

let leaving: Promise<boolean> | null = null;

/**
 * To be asked before anything takes the place of the workbench, or its server away. The page writes
 * what was typed, and then saves no more. Where that fails the user decides: false means to stay.
 */
export function mayLeaveWorkbench(timeoutMs?: number): Promise<boolean> {
  leaving ??= saveOrAsk(timeoutMs).finally(() => {
    leaving = null;
  });
  return leaving;
}

/** Has the page write what was typed, before others look at the files. It stays. */
export async function saveWorkbenchText(): Promise<SaveProblem | null> {
  return savePage({ isLeaving: false });
}

/**
 * Takes the window for a change of its repository. Answers false while another change has it, when
 * the app quits, and when the user stays; nothing has happened then.
 */
export async function beginRepositoryTransition(): Promise<boolean> {
  if (state.isRepositoryTransitioning || state.isQuitting) return false;
  setRepositoryTransitioning(true);
  if ((await mayLeaveWorkbench()) && !state.isQuitting) return true;
  setRepositoryTransitioning(false);
  return false;
}
