import { isForInputMethod } from '../../../../public/input-method.js';
import { isKeyboardShortcutsHelpShortcut } from '../../../../public/keyboard-shortcuts.js';
import { normalizeExternalUrl } from '../external-url.js';
import { patchOf, showColors, showFontSize, systemDark } from './controls.js';
import { elements } from './elements.js';
import { showError } from './error-box.js';
import { goToArticle, showCurrentArticle } from './help.js';
import { applyUpdate, currentPreferences } from './model.js';
import { choose } from './saving.js';
import { showSection } from './sections.js';
import { hasShell, shell } from './shell.js';
import { showLanguage } from './text.js';
import { checkForUpdates } from './update-check.js';

function closeSettings(): void {
  shell.close().catch(() => showError('returnFailed'));
}

/** The same keys as in the app's menu, for a shell that does not take them first. */
function handleKey(event: KeyboardEvent): void {
  if (isForInputMethod(event) || event.altKey) return;
  const hasCommand = event.metaKey || event.ctrlKey;
  let run: () => void;
  if (event.key === 'Escape') run = closeSettings;
  else if (hasCommand && !event.shiftKey && event.key === ',') run = () => showSection('general');
  else if (isKeyboardShortcutsHelpShortcut(event)) run = () => showSection('shortcuts');
  else return;
  event.preventDefault();
  event.stopImmediatePropagation();
  run();
}

/** No link ever moves this page. */
function handleLink(event: MouseEvent): void {
  const link = event.target instanceof Element && event.target.closest('a');
  if (!link) return;
  event.preventDefault();
  const url = normalizeExternalUrl(link.getAttribute('href'));
  if (url) shell.openExternal(url).catch(() => showError('openLinkFailed'));
}

function buttonOf({ target }: Event): HTMLButtonElement | null {
  return target instanceof Element ? target.closest('button') : null;
}

elements.sectionNav.addEventListener('click', (event) => {
  const button = buttonOf(event);
  if (button) showSection(button.dataset['section']);
});
elements.helpNav.addEventListener('click', (event) => {
  const button = buttonOf(event);
  if (button) goToArticle(button);
});
// Scroll events come once for each frame.
elements.content.addEventListener('scroll', showCurrentArticle, { passive: true });
elements.back.addEventListener('click', closeSettings);
elements.fontSize.addEventListener('input', showFontSize);
elements.checkForUpdates.addEventListener('click', () => void checkForUpdates());
document.addEventListener('keydown', handleKey, { capture: true });
document.addEventListener('click', handleLink);
document.addEventListener('change', ({ target }) => {
  const choice = patchOf(target);
  if (choice) choose(choice);
});
systemDark.addEventListener('change', () => showColors(currentPreferences()));

if (hasShell) {
  // On macOS the window's buttons lie over the page.
  document.documentElement.classList.toggle('is-mac-window', navigator.platform.includes('Mac'));
  shell.onShow(applyUpdate);
} else {
  showLanguage(navigator.language);
  showError('desktopOnly');
}
