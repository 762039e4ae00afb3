import { navigateDocumentTab, type TabBehavior } from '../../../document-tabs.js';
import { treeAncestorDirectories } from '../../../tree-state.js';
import { showAppDialog } from '../../core/dialog.js';
import { canEditCurrentRepo } from '../../core/edit-right.js';
import { untilNobodyIsDisturbed } from '../../core/page-cover.js';
import {
  documentNameWithoutExtension,
  parentDirectoryPath,
  pathBasename,
} from '../../core/paths.js';
import { t } from '../../core/start-values.js';
import { state } from '../../core/state.js';
import { showCopyToast } from '../../core/toast.js';
import { type EarlyKeys, expectKeys, latestKeys } from '../../document/early-keys.js';
import { focusActiveDocumentSurface } from '../../document/focus.js';
import { ensureSourceEditor } from '../../editing/editor-host.js';
import { openTreeDirectories } from '../../sidebar/directory-states.js';
import { showTreeOperationFeedback } from '../../sidebar/tree-feedback.js';
import { applyDocumentTabState, currentTabStrip } from '../../tabs/tab-state.js';
import { goTo } from '../open-document.js';
import { loadGitStatus, loadTree } from '../refresh-repository.js';
import { setMode } from '../set-mode.js';
import { offerWords } from '../writing/offer-words.js';
import { requestFileOperation } from './request.js';

export interface NewEntryPlace {
  /** Empty for the repository's root. */
  readonly directoryPath?: string;
  /** The file beside which the new document is asked for. */
  readonly referencePath?: string;
}

interface CreatedEntry {
  readonly path: string;
}

/** Beside the document that was asked for last. */
export function newDocumentLocationFromCurrent(): NewEntryPlace {
  const referencePath = state.currentFile;
  return { directoryPath: parentDirectoryPath(referencePath), referencePath };
}

function newDocumentLocationMessage({
  directoryPath = '',
  referencePath = '',
}: NewEntryPlace): string {
  if (referencePath) {
    return t('newDocument.alongside', { name: documentNameWithoutExtension(referencePath) });
  }
  if (directoryPath) return t('newDocument.inDirectory', { name: pathBasename(directoryPath) });
  return t('newDocument.repoHome');
}

function mayCreate(): boolean {
  const isAllowed = canEditCurrentRepo();
  if (!isAllowed) showCopyToast(t('toast.cannotCreateDocument'));
  return isAllowed;
}

const paragraph = (...lines: readonly string[]) => lines.filter(Boolean).join('\n');

/** Asks for a name until the server takes it, and opens the new document for writing. */
export async function promptNewDocument(place: NewEntryPlace = {}): Promise<void> {
  if (!mayCreate()) return;
  const keys: EarlyKeys = { inputs: [], text: '' };
  let entered: Readonly<Record<string, string>> = { name: '', format: 'md' };
  let error = '';
  let isExpected = true;
  for (;;) {
    const { confirmed, values } = await showAppDialog({
      isExpected,
      title: t('newDocument.title'),
      message: paragraph(newDocumentLocationMessage(place), error),
      fields: [
        {
          id: 'name',
          label: t('newDocument.name'),
          value: entered['name'] ?? '',
          placeholder: t('newDocument.namePlaceholder'),
        },
        {
          id: 'format',
          label: t('newDocument.format'),
          value: entered['format'] ?? '',
          options: [
            { value: 'md', label: t('newDocument.markdown') },
            { value: 'mdx', label: t('newDocument.mdx') },
          ],
        },
      ],
      confirmText: t('action.create'),
    });
    const askedAt = performance.now();
    if (!confirmed) {
      void offerWords(keys, askedAt);
      return;
    }
    entered = values;
    expectKeys(keys);
    state.awaited = 'new document';
    focusActiveDocumentSurface();
    const answer = await requestFileOperation<CreatedEntry>(
      '/api/create-document',
      { directory: place.directoryPath ?? '', name: values['name'], format: values['format'] },
      t('error.createDocumentRetry'),
    );
    if (answer.ok) {
      await showNewDocument(answer.data.path, keys);
      return;
    }
    error = answer.error;
    isExpected = await untilNobodyIsDisturbed(askedAt);
  }
}

async function beginWriting(): Promise<void> {
  // Without the editor, the change of the mode tells why.
  await ensureSourceEditor().catch(() => undefined);
  // Somebody may write elsewhere by now.
  setMode('live', { focus: false });
  // People write on below the title.
  const end = state.sourceEditor?.getValue().length ?? 0;
  state.sourceEditor?.selectText({ from: end, to: end });
}

/** `keys` holds what was typed for it since it was asked for. */
async function showNewDocument(path: string, keys: EarlyKeys): Promise<void> {
  openTreeDirectories(treeAncestorDirectories(path));
  await loadTree({ force: true }).catch(() => undefined);
  const open = (behavior: TabBehavior) =>
    navigateDocumentTab({ ...currentTabStrip(), location: { path }, behavior });
  if (keys === latestKeys()) {
    await goTo(() => open('foreground'), { keys, prepare: beginWriting });
  } else {
    // Somebody has asked for another document since.
    applyDocumentTabState(open('background'), { render: true, persist: true });
    void offerWords(keys, performance.now());
  }
  showCopyToast(t('toast.created', { path }));
}

export async function promptNewFolder({ directoryPath = '' }: NewEntryPlace = {}): Promise<void> {
  if (!mayCreate()) return;
  const place = directoryPath
    ? t('newFolder.inDirectory', { name: pathBasename(directoryPath) })
    : t('newFolder.repoHome');
  let name = '';
  let error = '';
  let isExpected = true;
  for (;;) {
    const { confirmed, value } = await showAppDialog({
      isExpected,
      title: t('newFolder.title'),
      message: paragraph(place, error),
      inputLabel: t('newFolder.name'),
      inputValue: name,
      confirmText: t('action.create'),
    });
    if (!confirmed) return;
    const askedAt = performance.now();
    name = value;
    const answer = await requestFileOperation<CreatedEntry>('/api/create-directory', {
      parentPath: directoryPath,
      name,
    });
    if (answer.ok) {
      const { path } = answer.data;
      openTreeDirectories(treeAncestorDirectories(path));
      await loadTree({ force: true });
      await loadGitStatus();
      showTreeOperationFeedback(path, 'directory');
      showCopyToast(t('toast.folderCreated', { path }));
      return;
    }
    error = answer.error;
    isExpected = await untilNobodyIsDisturbed(askedAt);
  }
}
