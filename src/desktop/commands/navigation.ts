import { fileAddress, readFileAddress } from '../../../public/file-address.js';
import {
  REPOSITORY_PANEL_CLOSE_URL,
  REPOSITORY_PANEL_OPEN_URL,
  REPOSITORY_PANEL_REMOVE_URL,
  REPOSITORY_PANEL_REORDER_URL,
  REPOSITORY_PANEL_SHOW_URL,
  REPOSITORY_PANEL_SWITCH_URL,
} from '../../../public/repository-panel.js';
import { SHOW_WORKBENCH_URL } from '../pages/start-pages.js';
import { mayLeaveWorkbench } from '../repository/leave-workbench.js';
import {
  removeRepositoryFromPanel,
  reorderRepositoriesFromPanel,
  showRepositoryPanel,
  switchRepositoryFromPanel,
} from '../repository/panel-actions.js';
import { chooseAndOpenRepository, showWorkbenchAgain } from '../repository/workspace.js';
import { openWorktreeFromAction } from '../repository/worktree-switch.js';
import type { Page, ShellWindow } from '../shell/types.js';
import { liveMainWindow, state } from '../state.js';

const OPEN_WORKTREE_URL = 'corvane://open-worktree';
const INSTALL_UPDATE_URL = 'corvane://install-update';

type Action = (query: URLSearchParams) => unknown;

/** What pages ask for by an address: it is carried out, and no page loads. */
const ACTIONS: ReadonlyMap<string, Action> = new Map<string, Action>([
  [REPOSITORY_PANEL_SHOW_URL, () => showRepositoryPanel()],
  [REPOSITORY_PANEL_CLOSE_URL, noteClosedPanel],
  [REPOSITORY_PANEL_SWITCH_URL, (query) => switchRepositoryFromPanel(query.get('id') ?? '')],
  [REPOSITORY_PANEL_REMOVE_URL, (query) => removeRepositoryFromPanel(query.get('id') ?? '')],
  [REPOSITORY_PANEL_REORDER_URL, (query) => reorderRepositoriesFromPanel(query.getAll('id'))],
  [
    REPOSITORY_PANEL_OPEN_URL,
    () => {
      noteClosedPanel();
      return chooseAndOpenRepository();
    },
  ],
  [SHOW_WORKBENCH_URL, showWorkbenchAgain],
  [OPEN_WORKTREE_URL, (query) => openWorktreeFromAction(query.get('path') ?? '')],
  [INSTALL_UPDATE_URL, () => state.updateController?.handleUpdateAction()],
]);

function noteClosedPanel(): void {
  state.isRepositoryPanelOpen = false;
}

function parseUrl(address: string): URL | null {
  return URL.canParse(address) ? new URL(address) : null;
}

function actionOf(address: string): (() => unknown) | null {
  const url = parseUrl(address);
  const action = url && ACTIONS.get(`${url.protocol}//${url.host}`);
  return action ? () => action(url.searchParams) : null;
}

export function isDesktopActionUrl(address: string): boolean {
  return actionOf(address) !== null;
}

/** Answers whether the address is one of an action. */
export function handleDesktopAction(address: string): boolean {
  const action = actionOf(address);
  if (!action) return false;
  Promise.resolve(action()).catch((error: unknown) => {
    console.error(`Could not carry out ${address}`, error);
  });
  return true;
}

/** Where an address leads: within the shown page's own site, out of the app, or nowhere. */
export function classifyDesktopNavigation({
  currentUrl,
  targetUrl,
}: {
  readonly currentUrl: string;
  readonly targetUrl: string;
}): 'internal' | 'external' | 'blocked' {
  const target = parseUrl(targetUrl);
  if (!target) return 'blocked';
  const isWeb = target.protocol === 'http:' || target.protocol === 'https:';
  if (isWeb && target.origin === parseUrl(currentUrl)?.origin) return 'internal';
  return isWeb || target.protocol === 'mailto:' ? 'external' : 'blocked';
}

/**
 * The server's one page is the workbench, which shows files in frames: without it the window would have no
 * way back, and a file with scripts could lead it to other sites.
 */
function addressInWorkbench(url: string): string {
  const address = readFileAddress(url);
  return address ? address.origin + fileAddress({ ...address, pathname: '/' }) : url;
}

/** Goes to another address of the shown page's site, which covers the workbench then. */
async function loadInMainWindow(page: Page, url: string): Promise<void> {
  if (!(await mayLeaveWorkbench()) || state.isRepositoryTransitioning) return;
  // A workbench that was left saves no more, so it does not stay where nothing else came.
  if (!(await page.load(url))) await showWorkbenchAgain();
}

/** Loads what the main window shows once more, with the text in it saved before. */
export async function reloadMainPage(): Promise<void> {
  const page = liveMainWindow()?.page;
  if (page && !state.isRepositoryTransitioning) await loadInMainWindow(page, page.url());
}

function openAddress(targetUrl: string): void {
  const page = liveMainWindow()?.page;
  if (!page) return;
  const report = (error: unknown) => console.error(`Could not open ${targetUrl}`, error);
  switch (classifyDesktopNavigation({ currentUrl: page.url(), targetUrl })) {
    case 'internal':
      loadInMainWindow(page, addressInWorkbench(targetUrl)).catch(report);
      break;
    case 'external':
      state.shell.openExternal(targetUrl).catch(report);
      break;
    case 'blocked':
      break;
  }
}

export function handleDesktopNavigation(targetUrl: string): void {
  if (!handleDesktopAction(targetUrl)) openAddress(targetUrl);
}

/** No page leads the window anywhere by itself, or opens another one. */
export function guardNavigation({ page }: ShellWindow): void {
  // The workbench asks for no action so, but a link in a shown HTML file could.
  page.onOpenWindow(openAddress);
  page.onNavigate((targetUrl) => {
    handleDesktopNavigation(targetUrl);
    return false;
  });
}
