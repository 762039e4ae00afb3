import {
  type AgentContextItem,
  agentContextItemLabel,
  agentContextReferenceLabel,
  agentContextScopeKey,
  moveAgentContextItems,
  readAgentContextItems,
  writeAgentContextItems,
} from '../../agent-context.js';
import { createElement } from '../../create-element.js';
import { elements } from '../core/elements.js';
import { borrowFocus, returnFocus } from '../core/kept-keys.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { setUiTooltip } from '../core/tooltips.js';

/** Null where the browser keeps nothing for this page. */
function agentContextSessionStorage(): Storage | null {
  try {
    return window.sessionStorage;
  } catch {
    return null;
  }
}

function currentScopeKey(): string {
  return agentContextScopeKey({ repoId: state.currentRepo, worktreeId: state.currentWorktreeId });
}

/** Every worktree has lines of its own. */
export function restoreAgentContextItemsForScopeChange(): void {
  const scopeKey = currentScopeKey();
  if (scopeKey === state.agentContextLoadedScopeKey) return;
  const items = readAgentContextItems({ storage: agentContextSessionStorage(), scopeKey });
  state.agentContextLoadedScopeKey = scopeKey;
  state.agentContextItems = items;
  state.activeAgentContextItemId = items.at(-1)?.id ?? '';
  setAgentContextPopoverOpen(false);
  renderAgentContext();
}

/** The lines stay for this page's life even where the browser stores nothing. */
export function keepAgentContextItems(items: readonly AgentContextItem[], activeId: string): void {
  state.agentContextItems = items;
  state.activeAgentContextItemId = activeId;
  const storage = agentContextSessionStorage();
  writeAgentContextItems({ storage, scopeKey: currentScopeKey(), items });
  renderAgentContext();
}

/** What was collected from a file goes along when it gets another name. */
export function replaceAgentContextPath(from: string, to: string): void {
  const { agentContextItems: items, activeAgentContextItemId: activeId } = state;
  if (!items.some(({ path }) => path === from)) return;
  const position = items.findIndex(({ id }) => id === activeId);
  const moved = moveAgentContextItems(items, from, to);
  keepAgentContextItems(moved, moved[position]?.id ?? '');
}

function itemElement(item: AgentContextItem): HTMLElement {
  const preview = item.sourceLines
    .map(({ text }) => text)
    .join('\n')
    .trim();
  const label = agentContextItemLabel(item);
  const action = (name: string) => ({
    type: 'button',
    'data-agent-context-action': name,
    'data-agent-context-id': item.id,
  });
  const open = createElement(
    'button',
    'agent-context-item-open',
    {
      ...action('locate'),
      'aria-label': t('agentContext.viewSource', { reference: agentContextReferenceLabel(item) }),
    },
    [
      createElement('span', 'agent-context-item-preview', {}, [
        preview || t('agentContext.emptyLine'),
      ]),
      createElement('span', 'agent-context-item-reference', {}, [label]),
    ],
  );
  const remove = createElement(
    'button',
    'agent-context-item-remove',
    { ...action('remove'), 'aria-label': t('agentContext.remove', { label }) },
    ['×'],
  );
  const active = item.id === state.activeAgentContextItemId ? ' is-active' : '';
  const attributes = { 'data-agent-context-id': item.id };
  return createElement('section', `agent-context-item${active}`, attributes, [open, remove]);
}

/** Draws the lines that the user has gathered for an agent. */
export function renderAgentContext(): void {
  const items = state.agentContextItems;
  const { length: count } = items;
  const title = t('agentContext.countTitle', { count });
  elements.agentContextToggleCount.textContent = String(count);
  elements.agentContextToggle.setAttribute('aria-label', title);
  setUiTooltip(elements.agentContextToggle, title);
  elements.agentContextList.replaceChildren(...items.map(itemElement));
  elements.agentContextList.hidden = count === 0;
  elements.agentContextEmpty.hidden = count > 0;
  elements.agentContextClear.disabled = count === 0;
  elements.agentContextCopy.disabled = count === 0;
  elements.agentContextCopy.textContent =
    count === 0 ? t('action.copySnippets') : t('action.copySnippetCount', { count });
}

export function setAgentContextPopoverOpen(
  isOpen: boolean,
  { focus = false }: { readonly focus?: boolean } = {},
): void {
  const { agentContextPopover: popover, agentContextToggle: toggle, agentContextWidget } = elements;
  if (isOpen) renderAgentContext();
  if (isOpen && popover.hidden) borrowFocus(agentContextWidget, toggle);
  popover.hidden = !isOpen;
  toggle.setAttribute('aria-expanded', String(isOpen));
  if (!isOpen) returnFocus(agentContextWidget);
  else if (focus) elements.agentContextClose.focus();
}

export function toggleAgentContextPopover(): void {
  setAgentContextPopoverOpen(elements.agentContextPopover.hidden !== false, { focus: true });
}

/** Whoever goes on elsewhere has done with it. */
export function handleAgentContextFocusIn({ target }: FocusEvent): void {
  const isInside = target instanceof Node && elements.agentContextWidget.contains(target);
  if (!isInside && !elements.agentContextPopover.hidden) setAgentContextPopoverOpen(false);
}
