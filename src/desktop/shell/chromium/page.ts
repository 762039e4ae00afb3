import { reloadAfterCrash } from '../crashed-page.js';
import { createListeners } from '../listeners.js';
import { nextPaint } from '../next-paint.js';
import type { KeyInput, Page } from '../types.js';
import type { Session } from './devtools.js';
import { modifierBits } from './keys.js';
import { PAGE_SCRIPT, type PageMessage, SCRIPT_BINDING, SCRIPT_WORLD } from './page-script.js';
import type { Events } from './protocol.js';

/** Data addresses have no origin, which the page script needs; so their pages get one of their own. */
const DATA_PAGE = 'http://corvane.invalid/';

const A4_INCHES = { paperWidth: 8.27, paperHeight: 11.69 };

/** A page in Chromium, from when it is there. */
export interface Target {
  readonly targetId: string;
  readonly session: Session;
}

interface PageSurroundings {
  /** Asked again once the page has left. */
  readonly target: () => Promise<Target>;
  readonly destroyed: () => boolean;
  readonly focus: () => void;
  /** The user closes the window over text that is not saved. */
  readonly mayClose: () => boolean;
  readonly onState: (state: Extract<PageMessage, { kind: 'state' }>) => void;
}

export interface ChromiumPage extends Page {
  /** Like `run`, but out of reach of the page's own scripts. */
  readonly runApart: Page['run'];
  /** Presses a key as the user would, but asks the program first. */
  readonly press: (input: KeyInput) => Promise<void>;
  /** Its user wants an address in a window of its own. */
  readonly openWindow: (url: string) => void;
  /** The page is closed: what waits for it ends. */
  readonly leave: () => void;
}

async function evaluate(
  session: Session,
  expression: string,
  world: { readonly contextId?: number } = {},
): Promise<unknown> {
  const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
    expression,
    awaitPromise: true,
    returnByValue: true,
    userGesture: true,
    ...world,
  });
  if (!exceptionDetails) return result.value;
  const { text, exception } = exceptionDetails;
  throw new Error(exception?.description ?? text);
}

export function createChromiumPage({
  target,
  destroyed,
  focus,
  mayClose,
  onState,
}: PageSurroundings): ChromiumPage {
  const events = createListeners<{ loaded: [] }>();
  let url = '';
  let dataUrl = '';
  let mayGo = (_url: string) => true;
  let openWindow = (_url: string) => {};
  let takesKey = (_input: KeyInput) => false;

  /** The latest call of `load` that has not ended. */
  let ownLoad: object | null = null;
  /** Something is being loaded, be it by the user. */
  let isMoving = false;
  /** Nobody loads the page again or goes back: something leads the window to another one. */
  let isLedAway = false;
  let lastLoaded = '';
  let finishLoading = () => {};
  let prepared: Promise<Session> | null = null;

  const hear = (message: PageMessage) => {
    if (message.kind === 'state') onState(message);
    else if (mayGo(message.url)) void page.load(message.url);
  };

  const prepare = async (): Promise<Session> => {
    const { targetId, session } = await target();
    session.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === SCRIPT_BINDING) hear(JSON.parse(payload));
    });
    session.on(
      'Inspector.targetCrashed',
      reloadAfterCrash(() => page.load(url)),
    );
    session.on('Page.windowOpen', ({ url: wanted }) => openWindow(wanted));
    session.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
      isMoving = true;
      if (frameId === targetId) isLedAway = !ownLoad && navigationType === 'differentDocument';
    });
    session.on('Page.frameStoppedLoading', () => void (isMoving = false));
    session.on('Page.lifecycleEvent', ({ frameId, loaderId, name }) => {
      if (frameId !== targetId || name !== 'load') return;
      lastLoaded = loaderId;
      if (ownLoad) finishLoading();
      else if (url !== '') events.tell('loaded');
    });
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      // Who reloads the page is asked by Chromium itself; before the shell loads one, the app has asked.
      if (type !== 'beforeunload' || (isMoving && !ownLoad)) return;
      const accept = ownLoad !== null || mayClose();
      session.send('Page.handleJavaScriptDialog', { accept }).catch(() => undefined);
    });
    const answerRequest = async ({
      requestId,
      frameId,
      request,
    }: Events['Fetch.requestPaused'][0]) => {
      if (frameId === targetId && isLedAway) {
        await session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
        hear({ kind: 'navigate', url: request.url });
      } else if (request.url.startsWith(DATA_PAGE)) {
        const content = decodeURIComponent(dataUrl.slice(dataUrl.indexOf(',') + 1));
        await session.send('Fetch.fulfillRequest', {
          requestId,
          responseCode: 200,
          responseHeaders: [{ name: 'Content-Type', value: 'text/html; charset=utf-8' }],
          body: Buffer.from(content).toString('base64'),
        });
      } else {
        await session.send('Fetch.continueRequest', { requestId });
      }
    };
    session.on('Fetch.requestPaused', (paused) => {
      answerRequest(paused).catch(() => undefined);
    });
    const world = { name: SCRIPT_BINDING, executionContextName: SCRIPT_WORLD };
    const script = { source: PAGE_SCRIPT, worldName: SCRIPT_WORLD };
    await Promise.all([
      session.send('Page.enable', {}),
      session.send('Page.setLifecycleEventsEnabled', { enabled: true }),
      session.send('Runtime.enable', {}),
      session.send('Runtime.addBinding', world),
      session.send('Page.addScriptToEvaluateOnNewDocument', script),
      // The page script hears of no link in a PDF: the browser itself follows these.
      session.send('Fetch.enable', {
        patterns: [{ urlPattern: `${DATA_PAGE}*` }, { urlPattern: '*', resourceType: 'Document' }],
      }),
    ]);
    return session;
  };
  const connect = () => (prepared ??= prepare());

  const nextLoadingEnd = () =>
    new Promise<void>((resolve) => {
      finishLoading = resolve;
    });

  /** Answers whether the page arrived before another one was wanted. */
  const navigate = async (address: string, isWanted: () => boolean): Promise<boolean> => {
    const session = await connect();
    if (!isWanted()) return false;
    const isData = address.startsWith('data:');
    if (isData) dataUrl = address;
    const { loaderId, errorText } = await session.send('Page.navigate', {
      url: isData ? DATA_PAGE : address,
    });
    if (errorText) return false;
    const hasArrived = () => loaderId === undefined || loaderId === lastLoaded;
    while (isWanted() && !hasArrived()) await nextLoadingEnd();
    if (!isWanted()) return false;
    url = address;
    // No key shall lead back to a page that the app has left.
    await session.send('Page.resetNavigationHistory', {});
    return true;
  };

  const page: ChromiumPage = {
    url: () => url,
    destroyed,
    focus,
    load: async (address) => {
      const load = {};
      ownLoad = load;
      finishLoading();
      const isLoaded = await navigate(address, () => ownLoad === load).catch(() => false);
      if (ownLoad === load) ownLoad = null;
      if (isLoaded) events.tell('loaded');
      return isLoaded;
    },
    run: async (script) => evaluate(await connect(), script),
    runApart: async (script) => {
      const session = await connect();
      const { targetId: frameId } = await target();
      const world = { frameId, worldName: SCRIPT_WORLD };
      const { executionContextId } = await session.send('Page.createIsolatedWorld', world);
      return evaluate(session, script, { contextId: executionContextId });
    },
    nextPaint: () => nextPaint((script) => page.run(script)),
    printPdf: async () => {
      const session = await connect();
      const { data } = await session.send('Page.printToPDF', {
        ...A4_INCHES,
        printBackground: true,
        preferCSSPageSize: true,
      });
      return Buffer.from(data, 'base64');
    },
    push: () => undefined,
    onLoaded: (listener) => events.on('loaded', listener),
    onNavigate: (decide) => void (mayGo = decide),
    onOpenWindow: (listener) => void (openWindow = listener),
    onKey: (taken) => void (takesKey = taken),
    press: async (input) => {
      if (takesKey(input)) return;
      const session = await connect();
      const { key, code } = input;
      const stroke = { key, code, modifiers: modifierBits(input) };
      const isText = key.length === 1 && !input.control && !input.meta && !input.alt;
      await session.send('Input.dispatchKeyEvent', {
        ...stroke,
        type: 'keyDown',
        ...(isText && { text: key }),
      });
      await session.send('Input.dispatchKeyEvent', { ...stroke, type: 'keyUp' });
    },
    openWindow: (wanted) => openWindow(wanted),
    leave: () => {
      prepared = null;
      ownLoad = null;
      finishLoading();
    },
  };
  return page;
}
