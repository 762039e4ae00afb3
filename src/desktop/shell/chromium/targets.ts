import { once } from 'node:events';
import { isDeepStrictEqual } from 'node:util';
import { canBeHeld } from '../reachable.js';
import type { Box, WindowPlace } from '../types.js';
import type { DevTools } from './devtools.js';
import type { Target } from './page.js';
import { type RunningChromium, startChromium } from './program.js';

/** The pages of one Chromium, which runs as long as one of them is open. */
interface Targets {
  readonly browser: () => Promise<DevTools>;
  /** Starts Chromium with the window that `open` will give first. */
  readonly launch: () => void;
  /** Opens a window without the controls of a browser; `onGone` hears when it is closed. */
  readonly open: (place: WindowPlace, onGone: () => void) => Promise<Target>;
  readonly activate: (target: Target) => void;
  readonly close: (target: Target) => void;
  readonly stop: () => Promise<void>;
}

interface TargetOptions {
  readonly folder: () => string;
  readonly headless: boolean;
  /** Called with the address of a link that its user has opened in a new window or tab. */
  readonly onNewWindow: (url: string) => void;
  /** Called when Chromium ends before it has shown anything. */
  readonly onFailedStart: (reason: string) => void;
}

/** Empty for a Chromium that does not tell. */
async function screensOf({ session }: Target): Promise<readonly Box[]> {
  return session.send('Emulation.getScreenInfos', {}).then(
    ({ screenInfos }) =>
      screenInfos.map(({ availLeft, availTop, availWidth, availHeight }) => ({
        x: availLeft,
        y: availTop,
        width: availWidth,
        height: availHeight,
      })),
    () => [],
  );
}

/** Chromium may start before the place is known. It takes the last one then, which is mostly right. */
async function placeWindow(
  devTools: DevTools,
  target: Target,
  { x, y, width, height }: WindowPlace,
): Promise<void> {
  const { targetId } = target;
  const { windowId, bounds: last } = await devTools.send('Browser.getWindowForTarget', {
    targetId,
  });
  const hasPlace =
    x !== undefined &&
    y !== undefined &&
    canBeHeld({ x, y, width, height }, await screensOf(target));
  const bounds = { ...(hasPlace && { left: x, top: y }), width, height };
  if (isDeepStrictEqual({ ...last, ...bounds }, last)) return;
  // A maximised window cannot be placed.
  await devTools.send('Browser.setWindowBounds', { windowId, bounds }).catch(() => undefined);
}

/**
 * A PDF whose script shows dialogs without end would hold the whole window, and the next one that shows it.
 * Chromium's viewer runs scripts where the browser's settings allow them, and none where it finds no settings.
 */
async function keepPdfScriptsOff(devTools: DevTools, { session }: Target): Promise<void> {
  session.on('Target.attachedToTarget', ({ sessionId }) => {
    const frame = devTools.speakWith(sessionId);
    const source = 'delete chrome.contentSettings';
    void Promise.allSettled([
      frame.send('Page.enable', {}),
      frame.send('Page.addScriptToEvaluateOnNewDocument', { source }),
      frame.send('Runtime.runIfWaitingForDebugger', {}),
    ]);
  });
  await session.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
  });
}

export function createTargets({
  folder,
  headless,
  onNewWindow,
  onFailedStart,
}: TargetOptions): Targets {
  let running: RunningChromium | null = null;
  const wanted: ((targetId: string) => void)[] = [];
  const opened = new Map<string, { readonly target: Target; readonly onGone: () => void }>();

  const start = (): DevTools => {
    const chromium = startChromium({ folder: folder(), headless });
    const { devTools } = chromium;
    running = chromium;
    let hasShown = false;
    chromium.process.on('error', ({ message }) => {
      onFailedStart(
        `Corvane needs Chromium, or another browser of its kind. Install one, or name its program in CORVANE_CHROMIUM. (${message})`,
      );
    });
    chromium.process.on('close', () => {
      const isWanted = running === chromium;
      if (isWanted) running = null;
      if (isWanted && !hasShown) {
        onFailedStart(`Chromium could not open a window: ${chromium.complaint()}`);
      }
      const left = [...opened.values()];
      opened.clear();
      for (const { onGone } of left) onGone();
    });
    devTools.on('Target.targetCreated', ({ targetInfo }) => {
      const { targetId, type, url, openerId } = targetInfo;
      if (type !== 'page') return;
      hasShown = true;
      const take = wanted.shift();
      if (take) {
        take(targetId);
        return;
      }
      devTools.send('Target.closeTarget', { targetId }).catch(() => undefined);
      // What a script has opened, its page tells by itself.
      if (openerId === undefined) onNewWindow(url);
    });
    devTools.on('Target.targetDestroyed', ({ targetId }) => {
      const closed = opened.get(targetId);
      opened.delete(targetId);
      closed?.onGone();
    });
    return devTools;
  };

  const tellBrowser = (method: 'Target.activateTarget' | 'Target.closeTarget') => {
    return ({ targetId }: Target) => {
      running?.devTools.send(method, { targetId }).catch(() => undefined);
    };
  };

  return {
    browser: async () => {
      if (!running) throw new Error('Chromium is gone.');
      return running.devTools;
    },
    launch: start,
    open: async (place, onGone) => {
      const created = new Promise<string>((resolve) => void wanted.push(resolve));
      const [opener] = opened.values();
      const devTools = running?.devTools ?? start();
      if (opener) {
        const features = `popup,noopener,width=${place.width},height=${place.height}`;
        await opener.target.session.send('Runtime.evaluate', {
          expression: `void window.open('about:blank', '', '${features}')`,
          awaitPromise: true,
          returnByValue: true,
          userGesture: true,
        });
      } else {
        await devTools.send('Target.setDiscoverTargets', { discover: true });
      }
      const targetId = await created;
      const target = { targetId, session: await devTools.attach(targetId) };
      await Promise.all([
        placeWindow(devTools, target, place),
        keepPdfScriptsOff(devTools, target),
      ]);
      opened.set(targetId, { target, onGone });
      return target;
    },
    activate: tellBrowser('Target.activateTarget'),
    close: tellBrowser('Target.closeTarget'),
    stop: async () => {
      if (!running) return;
      const { process, devTools } = running;
      running = null;
      const exited = once(process, 'close');
      await devTools.send('Browser.close', {}).catch(() => undefined);
      await exited;
    },
  };
}
