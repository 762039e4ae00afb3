// Whoever gets a printed or copied text does not have this page: its links lead to the code host then.
import { githubFileUrl } from '../../file-actions.js';
import { readFileAddress } from '../../file-address.js';
import { repositoryById } from '../core/edit-right.js';
import { elements } from '../core/elements.js';
import { state } from '../core/state.js';

const ledOutside = new Map<Element, string>();

export function leadLinksOutside(): void {
  const blobRoot = repositoryById(state.currentRepo)?.githubBlobRoot;
  if (!blobRoot) return;
  for (const link of elements.documentContent.querySelectorAll('a[href^="/"]')) {
    const href = link.getAttribute('href') ?? '';
    const { file = '', hash = '' } = readFileAddress(href, window.location.origin) ?? {};
    if (!file) continue;
    ledOutside.set(link, href);
    link.setAttribute('href', githubFileUrl(blobRoot, file) + hash);
  }
}

export function leadLinksBack(): void {
  for (const [link, href] of ledOutside) link.setAttribute('href', href);
  ledOutside.clear();
}
