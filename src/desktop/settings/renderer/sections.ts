import { normalizeSettingsSection } from '../sections.js';
import { elements } from './elements.js';
import { showCurrentArticle } from './help.js';

export function showSection(name: unknown): void {
  const section = normalizeSettingsSection(name);
  for (const button of elements.sectionNav.querySelectorAll<HTMLElement>('[data-section]')) {
    if (button.dataset['section'] === section) button.setAttribute('aria-current', 'page');
    else button.removeAttribute('aria-current');
  }
  for (const panel of elements.content.querySelectorAll<HTMLElement>('[data-panel]')) {
    panel.hidden = panel.dataset['panel'] !== section;
  }
  elements.helpNav.hidden = section !== 'help';
  elements.content.scrollTop = 0;
  requestAnimationFrame(() => {
    elements.content.focus({ preventScroll: true });
    showCurrentArticle();
  });
}
