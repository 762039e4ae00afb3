import { unescapeMarkdown } from '../../../../src/content/html-escape.js';
import { transformDestination } from '../../../../src/content/markdown/repository-links.js';
import type { LiveLinkClick, LiveMarkdownLink } from '../../../../src/types/source-editor.js';
import { readFileAddress } from '../../../file-address.js';
import {
  documentFromAddress,
  isDocumentLink,
  markdownLink,
  type WrittenLink,
  writtenLink,
} from '../../../markdown-link.js';
import { canEditCurrentDocument } from '../../core/edit-right.js';
import type { ApiAnswer } from '../../core/requests.js';
import { t } from '../../core/start-values.js';
import { state } from '../../core/state.js';
import { showCopyToast } from '../../core/toast.js';
import { lineOfFragment } from '../../document/fragment.js';
import {
  isTargetStillThere,
  openLiveToolbar,
  rewriteTarget,
  sourceLineText,
} from '../../editing/live-toolbar.js';
import { type DocumentTarget, navigateDocumentLocation } from '../open-document.js';
import { clearLineSelection } from '../select-lines.js';
import { askForLink, externalLink, linkToDocument } from './links.js';

export function selectLiveLink({ line, element, event: _event, ...link }: LiveLinkClick): void {
  const lineText = sourceLineText(line);
  if (lineText === null || !canEditCurrentDocument()) return;
  clearLineSelection();
  state.sourceEditor?.clearLiveContextSelection();
  openLiveToolbar({ kind: 'link', line, lineText, element, link });
}

/** Where a link leads, without what only Markdown needs around it. */
function addressOf({ href }: LiveMarkdownLink): string {
  return unescapeMarkdown(href.replace(/^<(.*)>$/, '$1'));
}

/** The link to a document or to the web. */
async function linkTo(title: string, address: string): Promise<ApiAnswer<WrittenLink>> {
  const { origin } = window.location;
  // The server knows the page's addresses in full only.
  if (documentFromAddress(address, origin))
    return linkToDocument(new URL(address, origin).href, title);
  const isDocument = address === '' || isDocumentLink(address);
  return isDocument ? linkToDocument(address, title) : externalLink(title, address);
}

export async function editActiveLiveLink(): Promise<void> {
  const { liveEditTarget: target } = state;
  if (target?.kind !== 'link') return;
  const { link, lineText } = target;
  const address = addressOf(link);
  const fields = {
    title: t('link.editTitle'),
    message: t('link.editHelp'),
    titleValue: link.text,
    linkValue: address,
    linkPlaceholder: t('link.placeholder'),
  };
  const next = await askForLink(fields, async (title, newAddress) => {
    // Another title is no reason to write the address otherwise, or to refuse it.
    const isSame = title !== '' && newAddress === address;
    if (!isSame) return linkTo(title, newAddress);
    return { ok: true, data: { text: writtenLink(title, '').text, href: link.href } };
  });
  if (!next || !isTargetStillThere(target)) return;
  const { from } = link;
  const textTo = from + 1 + next.text.length;
  const destinationTo = textTo + 2 + next.href.length;
  // What follows the address is the hint that some links have.
  const rest = lineText.slice(link.destinationTo, link.to);
  const isRewritten = rewriteTarget(target, {
    ...target,
    lineText:
      lineText.slice(0, from) + markdownLink(next).slice(0, -1) + rest + lineText.slice(link.to),
    link: {
      ...next,
      from,
      to: destinationTo + rest.length,
      textFrom: from + 1,
      textTo,
      destinationFrom: textTo + 2,
      destinationTo,
    },
  });
  if (isRewritten) showCopyToast(t('link.updated'));
}

/** The file of the repository that a link leads to; null for the web and for what is no link. */
function repositoryTarget(address: string): DocumentTarget | null {
  const { editorPath: currentFile, currentRepo } = state;
  const { origin } = window.location;
  const page = documentFromAddress(address, origin);
  if (page && (page.repo === '' || page.repo === currentRepo)) {
    return { path: page.file, hash: page.hash };
  }
  if (/^(?:[a-z][a-z\d+.-]*:|\/\/)/i.test(address)) return null;
  if (address.startsWith('#')) return { path: currentFile, hash: address };
  const shown = transformDestination(address, { currentFile, currentRepo }, 'link');
  const target = readFileAddress(shown, origin);
  if (!target?.file) return null;
  return { path: target.file, repo: target.repo || currentRepo, hash: target.hash };
}

export async function openActiveLiveLink({ newTab }: { readonly newTab: boolean }): Promise<void> {
  const { liveEditTarget: target, sourceEditor, editorPath } = state;
  if (target?.kind !== 'link') return;
  const address = addressOf(target.link);
  const file = repositoryTarget(address);
  const line = file?.path === editorPath && file.hash ? lineOfFragment(file.hash) : null;
  if (line !== null && !newTab) {
    sourceEditor?.scrollToLine(line);
    sourceEditor?.bringCursorIntoSight();
  } else if (file) {
    await navigateDocumentLocation(file, { behavior: newTab ? 'foreground' : 'current' });
  } else if (!/^(?:https?:|mailto:|tel:|\/\/)/i.test(address)) {
    // Any other scheme could run with the rights of this page.
    showCopyToast(t('link.invalidUrl'));
  } else if (newTab) {
    window.open(address, '_blank', 'noopener');
  } else {
    window.location.assign(address);
  }
}
