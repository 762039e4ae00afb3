/** What the shell uses of Chromium's DevTools protocol, and reads of it. */

interface TargetInfo {
  readonly targetId: string;
  readonly type: string;
  readonly url: string;
  readonly openerId?: string;
}

export interface BrowserBounds {
  readonly left?: number;
  readonly top?: number;
  readonly width?: number;
  readonly height?: number;
  readonly windowState?: 'normal' | 'minimized' | 'maximized' | 'fullscreen';
}

interface ScreenInfo {
  readonly availLeft: number;
  readonly availTop: number;
  readonly availWidth: number;
  readonly availHeight: number;
}

type Nothing = Readonly<Record<string, never>>;

/** What goes in and what comes out. */
export interface Commands {
  'Target.getTargets': [Nothing, { readonly targetInfos: readonly TargetInfo[] }];
  'Target.setDiscoverTargets': [{ discover: true }, Nothing];
  'Target.attachToTarget': [{ targetId: string; flatten: true }, { readonly sessionId: string }];
  'Target.setAutoAttach': [
    { autoAttach: true; waitForDebuggerOnStart: true; flatten: true },
    Nothing,
  ];
  'Target.activateTarget': [{ targetId: string }, Nothing];
  'Target.closeTarget': [{ targetId: string }, Nothing];
  'Browser.close': [Nothing, Nothing];
  'Browser.getWindowForTarget': [
    { targetId: string },
    { readonly windowId: number; readonly bounds: BrowserBounds },
  ];
  'Browser.setWindowBounds': [{ windowId: number; bounds: BrowserBounds }, Nothing];
  'Emulation.getScreenInfos': [Nothing, { readonly screenInfos: readonly ScreenInfo[] }];
  'Fetch.enable': [
    { patterns: readonly { urlPattern: string; resourceType?: 'Document' }[] },
    Nothing,
  ];
  'Fetch.continueRequest': [{ requestId: string }, Nothing];
  'Fetch.failRequest': [{ requestId: string; errorReason: 'Aborted' }, Nothing];
  'Fetch.fulfillRequest': [
    {
      requestId: string;
      responseCode: number;
      responseHeaders: readonly { name: string; value: string }[];
      body: string;
    },
    Nothing,
  ];
  'Input.dispatchKeyEvent': [
    { type: string; key: string; code: string; modifiers: number; text?: string },
    Nothing,
  ];
  'Page.enable': [Nothing, Nothing];
  'Page.setLifecycleEventsEnabled': [{ enabled: true }, Nothing];
  'Page.addScriptToEvaluateOnNewDocument': [{ source: string; worldName?: string }, Nothing];
  'Page.createIsolatedWorld': [
    { frameId: string; worldName: string },
    { readonly executionContextId: number },
  ];
  'Page.navigate': [{ url: string }, { readonly loaderId?: string; readonly errorText?: string }];
  'Page.resetNavigationHistory': [Nothing, Nothing];
  'Page.handleJavaScriptDialog': [{ accept: boolean }, Nothing];
  'Page.printToPDF': [
    { paperWidth: number; paperHeight: number; printBackground: true; preferCSSPageSize: true },
    { readonly data: string },
  ];
  'Runtime.enable': [Nothing, Nothing];
  'Runtime.addBinding': [{ name: string; executionContextName?: string }, Nothing];
  'Runtime.runIfWaitingForDebugger': [Nothing, Nothing];
  'Runtime.evaluate': [
    {
      expression: string;
      awaitPromise: true;
      returnByValue: true;
      userGesture: true;
      contextId?: number;
    },
    {
      readonly result: { readonly value?: unknown };
      readonly exceptionDetails?: {
        readonly text: string;
        readonly exception?: { readonly description?: string; readonly value?: unknown };
      };
    },
  ];
}

export interface Events {
  'Target.targetCreated': [{ readonly targetInfo: TargetInfo }];
  'Target.attachedToTarget': [{ readonly sessionId: string }];
  'Target.targetDestroyed': [{ readonly targetId: string }];
  'Fetch.requestPaused': [
    {
      readonly requestId: string;
      readonly frameId: string;
      readonly request: { readonly url: string };
    },
  ];
  'Page.frameStartedNavigating': [{ readonly frameId: string; readonly navigationType: string }];
  'Page.frameStoppedLoading': [{ readonly frameId: string }];
  'Page.lifecycleEvent': [
    { readonly frameId: string; readonly loaderId: string; readonly name: string },
  ];
  'Page.windowOpen': [{ readonly url: string }];
  'Inspector.targetCrashed': [Nothing];
  'Page.javascriptDialogOpening': [{ readonly type: string }];
  'Runtime.bindingCalled': [{ readonly name: string; readonly payload: string }];
}
