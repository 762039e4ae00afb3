// What the page's panel of repositories asks for. Each action answers whether it did anything.
import path from 'node:path';
import type { RepositoryPanelPayload } from '../../../public/repository-panel.js';
import { reorderDesktopRepositories } from '../configuration/config.js';
import { writeConfigIfPossible } from '../configuration/kept-config.js';
import { sendRendererEvent } from '../pages/page-events.js';
import { state } from '../state.js';
import { focusMainWindow } from '../window/window.js';
import {
  desktopRepositoryPanelItems,
  desktopRepositoryRootForPanelId,
  desktopRepositoryRootsForPanelOrder,
} from './repository-panel.js';
import {
  chooseAndOpenRepository,
  closeCurrentRepository,
  forgetRepository,
  openKnownRepository,
  showWorkbenchAgain,
} from './workspace.js';

type PanelNotice = NonNullable<RepositoryPanelPayload['notice']>;

async function sendPanel(notice: PanelNotice | undefined): Promise<boolean> {
  const { openRepoRoots } = state.desktopRepositoryState;
  const activeRoot = state.activeServer?.repositoryRoot ?? '';
  const payload: RepositoryPanelPayload = {
    repositories: desktopRepositoryPanelItems(openRepoRoots, activeRoot),
    ...(notice && { notice }),
  };
  // A page that has just been loaded cleared it.
  state.isRepositoryPanelOpen = true;
  state.isRepositoryPanelOpen = await sendRendererEvent('tessen-desktop-repositories', payload);
  return state.isRepositoryPanelOpen;
}

export async function showRepositoryPanel({
  notice,
}: { readonly notice?: PanelNotice } = {}): Promise<boolean> {
  if (state.isRepositoryTransitioning) return false;
  if (!state.activeServer) return (await chooseAndOpenRepository()) === 'opened';
  state.settingsCenter?.hide();
  focusMainWindow();
  if (await sendPanel(notice)) return true;
  // The home page or a file covers the workbench.
  await showWorkbenchAgain();
  return state.activeServer !== null && !state.isRepositoryTransitioning && sendPanel(notice);
}

function rootForPanelId(id: string): string {
  if (state.isRepositoryTransitioning) return '';
  return desktopRepositoryRootForPanelId(state.desktopRepositoryState.openRepoRoots, id);
}

export async function switchRepositoryFromPanel(id: string): Promise<boolean> {
  const root = rootForPanelId(id);
  if (!state.isRepositoryTransitioning) state.isRepositoryPanelOpen = false;
  if (!root || root === state.activeServer?.repositoryRoot) return false;
  return openKnownRepository(root);
}

export async function removeRepositoryFromPanel(id: string): Promise<boolean> {
  const root = rootForPanelId(id);
  if (!root) return false;
  if (root === state.activeServer?.repositoryRoot) {
    await closeCurrentRepository();
    return true;
  }
  const isForgotten = await forgetRepository(root, root);
  state.rebuildMenu();
  const notice = { kind: 'removed', repository: path.basename(root) } as const;
  return showRepositoryPanel(isForgotten ? { notice } : {});
}

export async function reorderRepositoriesFromPanel(ids: readonly string[]): Promise<boolean> {
  if (state.isRepositoryTransitioning || !state.isRepositoryPanelOpen) return false;
  const { openRepoRoots } = state.desktopRepositoryState;
  const order = desktopRepositoryRootsForPanelOrder(openRepoRoots, ids);
  if (!order) return false;
  const isKept = await writeConfigIfPossible((now) =>
    reorderDesktopRepositories({ ...now, openRepoRoots: order }),
  );
  state.rebuildMenu();
  return isKept;
}
