import type { DocumentPayload } from '../../../../src/types/documents.js';
import type { BranchStatePayload } from '../../../../src/types/repository.js';
import type { SlashCommand } from '../../../../src/types/source-editor.js';
import { markdownLink } from '../../../markdown-link.js';
import { recordTelemetryFeature } from '../../../telemetry.js';
import { currentDocumentRequest, isCurrentDocumentRequest } from '../../core/current-document.js';
import { showAppDialog } from '../../core/dialog.js';
import { apiUrl, noAnswer, postJson } from '../../core/requests.js';
import { t } from '../../core/start-values.js';
import { state } from '../../core/state.js';
import { showCopyToast } from '../../core/toast.js';
import { moveShownDocument } from '../../core/unsaved-text.js';
import { followMovedFiles } from '../files/follow-rename.js';
import { applyBranchProtectionPayload } from '../protect-branch.js';
import { refreshCurrentDocument } from '../refresh-document.js';
import { loadTree } from '../refresh-repository.js';
import { askForExternalLink, askForLink, linkToDocument } from './links.js';
import { flushPendingSourceSync, holdSaves } from './save.js';

const MARKDOWN_EXTENSION = /\.md$/i;

const ignoreFailure = () => undefined;

function recordSlashCommandTelemetry({ requiresMdx }: SlashCommand): void {
  recordTelemetryFeature('editing.slash_command', {
    command_category: requiresMdx ? 'mdx_component' : 'markdown',
  });
}

async function isRenameWanted(command: SlashCommand, currentPath: string): Promise<boolean> {
  const nextPath = currentPath.replace(MARKDOWN_EXTENSION, '.mdx');
  const component = command.title || command.label;
  const { confirmed } = await showAppDialog({
    title: t('dialog.renameMdxTitle'),
    message: [
      t('dialog.renameMdxLead'),
      t('dialog.renameMdxQuestion', { currentPath, nextPath, component }),
      t('dialog.renameMdxWarning'),
    ].join('\n'),
    confirmText: t('action.renameAndInsert'),
  });
  return confirmed;
}

type RenameAnswer = DocumentPayload & BranchStatePayload;

/** Gives the shown document the extension ".mdx", everywhere the page knows its name. */
async function renameShownDocument(path: string): Promise<void> {
  await flushPendingSourceSync();
  const fallbackError = t('error.rename');
  const url = apiUrl('/api/rename-document', { file: path, locale: state.locale });
  const renamed = await holdSaves(async () => {
    const body = { extension: '.mdx' };
    const answer = await postJson<RenameAnswer>(url, body, { fallbackError }).catch(
      noAnswer(fallbackError),
    );
    if (answer.ok) moveShownDocument(path, answer.data.path);
    return answer;
  });
  if (!renamed.ok) throw new Error(renamed.error);

  const { data } = renamed;
  applyBranchProtectionPayload(data).catch(ignoreFailure);
  await followMovedFiles([{ from: path, to: data.path }]);
  await refreshCurrentDocument().catch(ignoreFailure);
  await loadTree({ force: true }).catch(ignoreFailure);
}

/** Components only mean something in an ".mdx" document, so a Markdown one is renamed for them. */
export async function ensureSlashCommandAllowed(command: SlashCommand): Promise<boolean> {
  const path = state.currentDocument?.path ?? '';
  if (command.requiresMdx && MARKDOWN_EXTENSION.test(path)) {
    const request = currentDocumentRequest();
    if (!(await isRenameWanted(command, path))) {
      recordTelemetryFeature('editing.markdown_to_mdx', { result: 'cancel' });
      return false;
    }
    if (!isCurrentDocumentRequest(request)) return false;
    try {
      await renameShownDocument(path);
    } catch (error) {
      recordTelemetryFeature('editing.markdown_to_mdx', { result: 'error' });
      showCopyToast((error instanceof Error && error.message) || t('error.rename'));
      return false;
    }
    recordTelemetryFeature('editing.markdown_to_mdx', { result: 'success' });
    showCopyToast(t('toast.renamedMdx'));
  }
  recordSlashCommandTelemetry(command);
  return true;
}

async function askForDocumentLink(): Promise<string> {
  const request = currentDocumentRequest();
  const fields = {
    title: t('link.repositoryTitle'),
    message: t('link.repositoryHelp'),
    linkPlaceholder: 'docs/example.md',
    confirmText: t('link.insert'),
  };
  const link = await askForLink(fields, (title, target) => linkToDocument(target, title));
  return link && isCurrentDocumentRequest(request) ? markdownLink(link) : '';
}

/** The text of a command that the page makes itself; empty for nothing. */
export async function runSlashCommand({ custom }: SlashCommand): Promise<string> {
  if (custom === 'link') return askForExternalLink('https://');
  return custom === 'doclink' ? askForDocumentLink() : '';
}
