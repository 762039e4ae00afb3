import { SETTINGS_CHANNELS } from '../../settings/bridge.js';
import type { Page, ShellView } from '../types.js';
import { installBridge, pushScript } from './bridge.js';
import { createChromiumPage, type Target } from './page.js';

interface ChromiumView extends ShellView {
  /** Closes its window until something is to be seen again. */
  readonly hide: () => void;
}

interface ViewSurroundings {
  readonly open: (onGone: () => void) => Promise<Target>;
  readonly close: (target: Target) => void;
  readonly activate: (target: Target) => void;
  /** What the program answers to the view's page. */
  readonly answer: (from: Page, channel: string, payload: unknown) => unknown;
}

/** A view in a window of its own. Each time it is shown it opens anew, with the address it had. */
export function createBridgedView({
  open,
  close,
  activate,
  answer,
}: ViewSurroundings): ChromiumView {
  let isClosed = false;
  let target: Promise<Target> | null = null;
  let shown: Promise<unknown> | null = null;

  /** What the page's own button for it says. */
  const tellClosed = async () => answer(page, SETTINGS_CHANNELS.action, { type: 'close' });

  const openTarget = (): Promise<Target> => {
    const onGone = () => {
      // Otherwise the app has hidden it, and may have opened another by now.
      if (target !== opening) return;
      leave();
      tellClosed().catch(() => undefined);
    };
    const opening = open(onGone).then(async (opened) => {
      await installBridge(opened.session, (channel, payload) => answer(page, channel, payload));
      return opened;
    });
    return opening;
  };
  const leave = () => {
    target = null;
    shown = null;
    inner.leave();
  };
  const hide = () => {
    const shownTarget = target;
    leave();
    shownTarget?.then(close, () => undefined);
  };

  const inner = createChromiumPage({
    target: () => (target ??= openTarget()),
    destroyed: () => isClosed,
    focus: () => undefined,
    mayClose: () => true,
    onState: () => undefined,
  });
  const whenShown = () => (shown ??= inner.load(inner.url()));
  const page: Page = {
    ...inner,
    load: (url) => {
      const loading = inner.load(url);
      shown = loading;
      return loading;
    },
    run: async (script) => {
      await whenShown();
      return inner.run(script);
    },
    push: (channel, payload) => void page.run(pushScript(channel, payload)).catch(() => undefined),
    focus: () => {
      void whenShown().then(() => target?.then(activate));
    },
  };

  return {
    page,
    setBounds: () => undefined,
    hide,
    close: () => {
      isClosed = true;
      hide();
    },
  };
}

/** A view without a bridge cannot be shown; callers go on without it. */
export function createMissingView(): ChromiumView {
  const page = createChromiumPage({
    target: () => Promise.reject(new Error('Chromium lays nothing over a page.')),
    destroyed: () => false,
    focus: () => undefined,
    mayClose: () => true,
    onState: () => undefined,
  });
  return { page, setBounds: () => undefined, hide: () => undefined, close: () => undefined };
}
