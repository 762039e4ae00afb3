import {
  addAgentContextItem,
  agentContextLinesIn,
  agentContextReferenceLabel,
  createAgentContextItem,
  formatAgentContextMarkdown,
  removeAgentContextItem,
} from '../../agent-context.js';
import { copyAndTell } from '../core/clipboard.js';
import { shownSourceLines } from '../core/current-document.js';
import { isMarkdownDocument, repositoryById } from '../core/edit-right.js';
import { elements } from '../core/elements.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { showCopyToast } from '../core/toast.js';
import { setSelectedLines, showSelectedLines } from '../document/line-selection.js';
import { currentWorktree } from '../repository/worktrees.js';
import {
  keepAgentContextItems,
  renderAgentContext,
  setAgentContextPopoverOpen,
} from '../sidebar/agent-context.js';
import { navigateDocumentLocation } from './open-document.js';
import { clearLineSelection, updateLineSelectionUi } from './select-lines.js';

export function addCurrentSelectionToAgentContext(): void {
  const { currentDocument, selectedLines, agentContextItems: items } = state;
  if (!currentDocument || selectedLines.size === 0 || !isMarkdownDocument()) return;
  const worktree = currentWorktree();
  const item = createAgentContextItem({
    repoId: state.currentRepo,
    repoName: repositoryById(state.currentRepo)?.name ?? '',
    worktreeId: state.currentWorktreeId,
    worktreeName: worktree?.name ?? '',
    branch: state.currentRepoBranch || currentDocument.branch,
    revision: worktree?.head ?? '',
    path: currentDocument.path,
    selectedLines,
    sourceLines: shownSourceLines(),
  });
  if (!item) return;
  const isKnown = items.some(({ id }) => id === item.id);
  keepAgentContextItems(addAgentContextItem(items, item), item.id);
  clearLineSelection();
  setAgentContextPopoverOpen(true, { focus: true });
  showCopyToast(t(isKnown ? 'toast.contextUpdated' : 'toast.contextAdded'));
}

async function locateItem(id: string): Promise<void> {
  const item = state.agentContextItems.find((candidate) => candidate.id === id);
  if (!item) return;
  state.activeAgentContextItemId = id;
  const load = await navigateDocumentLocation({ path: item.path });
  const lines = load === 'shown' ? agentContextLinesIn(item, shownSourceLines()) : [];
  if (lines.length === 0 && load !== null) showCopyToast(t('toast.sourceNotFound'));
  if (lines.length === 0) return;
  setSelectedLines(lines);
  updateLineSelectionUi();
  showSelectedLines();
  renderAgentContext();
  elements.agentContextClose.focus();
  showCopyToast(
    t('toast.located', {
      reference: agentContextReferenceLabel({ path: item.path, selectedLines: lines }),
    }),
  );
}

function removeItem(id: string): void {
  const items = removeAgentContextItem(state.agentContextItems, id);
  const { activeAgentContextItemId: activeId } = state;
  keepAgentContextItems(items, activeId === id ? (items.at(-1)?.id ?? '') : activeId);
  elements.agentContextClose.focus();
  showCopyToast(t('toast.contextRemoved'));
}

export function handleAgentContextListClick({ target }: MouseEvent): void {
  const button = target instanceof Element ? target.closest<HTMLElement>('button') : null;
  const { agentContextAction: action, agentContextId: id = '' } = button?.dataset ?? {};
  if (action === 'remove') removeItem(id);
  else if (action === 'locate') void locateItem(id);
}

export function clearAgentContextItems(): void {
  keepAgentContextItems([], '');
  elements.agentContextClose.focus();
  showCopyToast(t('toast.contextCleared'));
}

export async function copyAgentContext(): Promise<void> {
  const { agentContextItems: items } = state;
  if (items.length === 0) return;
  const { length: count } = items;
  await copyAndTell(formatAgentContextMarkdown(items), t('toast.contextCopied', { count }));
}
