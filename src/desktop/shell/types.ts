/** Ends a subscription. */
export type Off = () => void;

export type Listener<Args extends readonly unknown[]> = (...args: Args) => void;

/** In the pixels that pages count in. */
export interface Size {
  readonly width: number;
  readonly height: number;
}

export interface Box extends Size {
  readonly x: number;
  readonly y: number;
}

/** Where a window stands; without `x` and `y` the system finds it a place. */
export interface WindowPlace extends Size {
  readonly x?: number;
  readonly y?: number;
}

/** What can happen to the application, with what its listeners are told. */
export interface ShellEvents {
  'open-url': [url: string];
  /** Another start while this one holds the lock: its whole `process.argv` and its working folder. */
  'second-instance': [argv: readonly string[], folder: string];
  'all-windows-closed': [];
  /** Only on macOS: the icon in the Dock was clicked. */
  activate: [];
  lock: [];
  unlock: [];
  suspend: [];
  resume: [];
}

/**
 * The application shell: windows with web pages, dialogs, the menu and the system around them. It is
 * all that the desktop process knows of its platform, and no module but an adapter knows more.
 */
export interface Shell {
  /** Runs as an installed application, not from the sources. */
  readonly packaged: boolean;
  readonly version: string;
  readonly systemVersion: string;
  /** This start as `process.argv` has it, the program first. */
  readonly argv: readonly string[];

  /** What the user prefers, best first; may be empty. */
  languages(): readonly string[];
  locale(): string;
  systemDark(): boolean;

  path(name: 'appData' | 'userData' | 'sessionData' | 'documents'): string;
  /** Only before the shell is ready. */
  setPath(name: 'userData' | 'sessionData', folder: string): void;
  /** One lock for each user-data folder, so the folder has to be set first. */
  lockInstance(): boolean;
  unlockInstance(): void;
  /** `runner` starts the program where it has no executable of its own. */
  registerScheme(scheme: string, runner?: SchemeRunner): boolean;

  ready(): Promise<void>;
  on<Name extends keyof ShellEvents>(event: Name, listener: Listener<ShellEvents[Name]>): Off;
  /** Asks `onQuit` first. */
  quit(): void;
  /** Asks nobody. */
  exit(code: number): void;
  /** Starts the application anew once this process has ended. */
  relaunch(args: readonly string[]): void;
  /** Decides whenever the application is about to quit, whoever wants it to. */
  onQuit(mayQuit: () => boolean): void;

  /** Free of the system's own bars. Empty when the shell cannot tell. */
  screens(): readonly Box[];
  createWindow(options: WindowOptions): ShellWindow;
  /** With the bridge, the view's page can ask this process what the settings need. */
  createView(options?: { readonly settingsBridge?: true }): ShellView;
  /** Answers what a page asks through its bridge; a rejection reaches the page as one. */
  onRequest(channel: string, answer: (from: Page, payload: unknown) => unknown): Off;

  setMenu(menus: readonly Menu[]): void;
  /** Absent where the platform has no such panel. */
  readonly setAboutPanel?: (texts: AboutPanel) => void;

  /** Answers the index of the chosen button. */
  messageBox(box: MessageBox, over?: ShellWindow): Promise<number>;
  errorBox(title: string, text: string): Promise<void>;
  /** Empty when the user cancels. */
  chooseFolder(title: string, over?: ShellWindow): Promise<string>;
  /** Empty when the user cancels. */
  chooseSaveFile(proposal: SaveProposal, over?: ShellWindow): Promise<string>;

  openExternal(url: string): Promise<void>;
  copyText(text: string): void;
  idleSeconds(): number;
  screenLocked(idleLimitSeconds: number): boolean;

  readonly mac?: MacServices;
  readonly windows?: WindowsServices;
  /** Node's own, which takes a packed application archive for the plain file that it is. */
  readonly files: typeof import('node:fs');
}

export interface SchemeRunner {
  readonly program: string;
  readonly args: readonly string[];
}

interface AboutPanel {
  readonly applicationName: string;
  readonly applicationVersion: string;
  /** The build's, which some systems put in brackets behind the other. */
  readonly version: string;
  readonly copyright: string;
}

export interface MessageBox {
  readonly type: 'info' | 'question' | 'warning' | 'error';
  readonly message: string;
  readonly detail?: string;
  readonly buttons: readonly string[];
  readonly defaultId?: number;
  /** The answer when the box is closed without a choice. */
  readonly cancelId?: number;
}

export interface SaveProposal {
  readonly title: string;
  readonly path: string;
  readonly type: { readonly name: string; readonly extension: string };
}

export interface MacServices {
  getDefault(key: string): unknown;
  setDefault(key: string, value: boolean): void;
  /** Set to "1", it makes the application's executable run a script like Node. */
  readonly scriptModeVariable: string;
  readonly updater: MacUpdater;
}

export interface MacUpdaterEvents {
  none: [];
  available: [];
  downloaded: [releaseName: string, updateUrl: string];
  error: [error: Error];
}

export interface MacUpdater {
  setFeed(url: string): void;
  check(): void;
  quitAndInstall(): void;
  on<Name extends keyof MacUpdaterEvents>(
    event: Name,
    listener: Listener<MacUpdaterEvents[Name]>,
  ): Off;
}

export interface WindowsServices {
  /** Creates the link or replaces the one that is there. */
  writeShortcut(file: string, options: WindowsShortcut): boolean;
}

export interface WindowsShortcut {
  readonly target: string;
  readonly description: string;
  readonly icon: string;
  readonly iconIndex: number;
}

export interface WindowOptions extends WindowPlace {
  readonly title: string;
  readonly background: string;
  readonly minimum?: Size;
  /** On macOS the page reaches under the title bar, with the window's buttons at this place. */
  readonly macButtons?: { readonly x: number; readonly y: number };
  /** A window without a frame that the user can neither close nor resize; hidden until `show`. */
  readonly fixed?: true;
}

export interface WindowState {
  readonly bounds: Box;
  /** The bounds to which the window returns from being maximised, minimised or in full screen. */
  readonly normalBounds: Box;
  /** What the page has of it. */
  readonly content: Size;
  readonly maximized: boolean;
  readonly fullScreen: boolean;
  readonly minimized: boolean;
  readonly visible: boolean;
  readonly focused: boolean;
}

interface WindowChange {
  readonly title?: string;
  readonly background?: string;
  readonly maximized?: true;
  readonly fullScreen?: boolean;
  readonly minimized?: boolean;
  /** Shown in the taskbar, from 0 to 1; null takes it away. */
  readonly progress?: number | null;
}

export type WindowEvent =
  | 'resize'
  | 'focus'
  | 'blur'
  | 'show'
  | 'hide'
  | 'minimize'
  | 'restore'
  | 'closed';

export interface ShellWindow {
  readonly page: Page;
  /** Nothing else of a destroyed window may be called. */
  destroyed(): boolean;
  state(): WindowState;
  set(change: WindowChange): void;
  show(): void;
  focus(): void;
  /** Asks neither the page nor `onClose`. */
  destroy(): void;
  addView(view: ShellView): void;
  removeView(view: ShellView): void;
  on(event: WindowEvent, listener: () => void): Off;
  /** Decides when the user closes the window. */
  onClose(mayClose: () => boolean): void;
}

/** A page that is laid over the one of a window. */
export interface ShellView {
  readonly page: Page;
  setBounds(box: Box): void;
  close(): void;
}

/** A web page, apart from this process: it reaches nothing of it but what its bridge offers. */
export interface Page {
  url(): string;
  destroyed(): boolean;
  focus(): void;
  /** False when the address did not load. A page with unsaved text does not hold it up. */
  load(url: string): Promise<boolean>;
  /** Answers the script's value, awaited; rejects when it throws or the page goes away. */
  run(script: string): Promise<unknown>;
  /** Waits at most a second. */
  nextPaint(): Promise<void>;
  /** On A4, with backgrounds; a size that the page asks for wins. */
  printPdf(): Promise<Uint8Array>;
  /** Sends to the page's bridge. */
  push(channel: string, payload: unknown): void;
  onLoaded(listener: () => void): Off;
  /** Decides on the moves that the page itself asks for. */
  onNavigate(mayGo: (url: string) => boolean): void;
  /** No window opens: the listener does what is to be done with the address. */
  onOpenWindow(listener: (url: string) => void): void;
  /** Sees each key before the page and the menu; they do not see what is taken. */
  onKey(taken: (input: KeyInput) => boolean): void;
}

export interface KeyInput {
  readonly type: 'keyDown' | 'keyUp';
  readonly key: string;
  /** The physical key. */
  readonly code: string;
  readonly meta: boolean;
  readonly control: boolean;
  readonly shift: boolean;
  readonly alt: boolean;
}

export type MenuRole =
  | 'about'
  | 'hide'
  | 'hideOthers'
  | 'unhide'
  | 'quit'
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'selectAll'
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut';

export interface Menu {
  readonly label: string;
  readonly items: readonly MenuItem[];
}

/** What the menu does itself. */
export interface MenuCommand {
  readonly label: string;
  /** For example "CmdOrCtrl+Shift+B". */
  readonly accelerator?: string;
  readonly enabled: boolean;
  readonly click: () => void;
}

/** What the platform does, with its own keys. */
export interface MenuRoleItem {
  readonly label: string;
  readonly role: MenuRole;
}

export type MenuItem = Menu | MenuCommand | MenuRoleItem | 'separator';
