import { createElement } from '../../../../public/create-element.js';
import { isRecord } from '../../../../public/json-value.js';
import { elements } from './elements.js';
import type { SettingsMessageKey } from './messages.js';
import { type StatusRow, statusRows } from './status-rows.js';
import { text } from './text.js';

function rowElement({ label, value, tone, url }: StatusRow): HTMLElement {
  const content = url ? createElement('a', '', { href: url }, [value]) : value;
  return createElement('div', '', {}, [
    createElement('dt', '', {}, [label]),
    createElement('dd', tone ? 'has-tone' : '', { 'data-tone': tone }, [content]),
  ]);
}

function showBlock(container: HTMLElement, block: unknown, emptyKey: SettingsMessageKey): void {
  const rows = statusRows(block).map(rowElement);
  container.replaceChildren(
    rows.length > 0
      ? createElement('dl', 'rows status-rows', {}, rows)
      : createElement('p', 'settings-empty', {}, [text(emptyKey)]),
  );
}

/** An empty status is still to come: then nothing is said to be missing. */
export function showStatus(value: unknown): void {
  const status = isRecord(value) ? value : {};
  const isComing = Object.keys(status).length === 0;
  elements.statusPanel.setAttribute('aria-busy', String(isComing));
  elements.updateActions.hidden = status['updatesEnabled'] !== true;
  showBlock(elements.appStatus, status['app'] ?? status['application'], 'noAppStatus');
  showBlock(
    elements.environmentStatus,
    status['environment'] ?? status['checks'],
    'noEnvironmentStatus',
  );
  showBlock(elements.repositoryStatus, status['repository'], 'noRepositoryStatus');
}
