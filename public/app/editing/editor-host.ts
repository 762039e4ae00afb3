// The one editor of the page. Its script is as large as the page itself, so it comes when somebody
// writes, and every document is shown in the same editor.
import type { MarkdownRenderOptions } from '../../../src/types/documents.js';
import type {
  ImageLineAction,
  SourceEditor,
  SourceEditorOptions,
} from '../../../src/types/source-editor.js';
import { canEditDocumentData } from '../core/edit-right.js';
import { elements } from '../core/elements.js';
import { freshPictureAddress } from '../core/picture-address.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';

export type ImageAttributes = Readonly<Record<string, string | undefined>>;

interface EditorScript {
  readonly createSourceEditor: (options: SourceEditorOptions) => SourceEditor;
  /** Null for a line that holds anything else than one image. */
  readonly imageLineAttributes: (lineText: string) => ImageAttributes | null;
  readonly imageLineForAction: (
    lineText: string,
    action: ImageLineAction,
    options?: { readonly caption?: string },
  ) => string;
}

/** What the page does when the editor reports something. */
export type EditorCallbacks = Omit<
  SourceEditorOptions,
  | 'parent'
  | 'doc'
  | 'label'
  | 'locale'
  | 'language'
  | 'theme'
  | 'getDocumentPath'
  | 'getRenderOptions'
>;

let callbacks: EditorCallbacks = {};
let pendingScript: Promise<EditorScript> | null = null;

export function connectSourceEditor(editorCallbacks: EditorCallbacks): void {
  callbacks = editorCallbacks;
}

/** A script that could not be loaded is asked for again the next time. */
export async function loadEditorScript(): Promise<EditorScript> {
  const address = new URL('source-editor.bundle.js', import.meta.url).href;
  const script: Promise<EditorScript> = (pendingScript ??= import(/* @vite-ignore */ address));
  try {
    return await script;
  } catch (error) {
    pendingScript = null;
    throw error;
  }
}

/** For a page that has nothing else to do, so that nobody waits later. */
export function preloadEditor(): void {
  loadEditorScript().catch(() => undefined);
}

function documentRenderOptions(): MarkdownRenderOptions {
  const { currentDocument, currentRepo, locale } = state;
  return {
    currentFile: currentDocument?.path ?? '',
    currentRepo,
    locale,
    assetAddress: freshPictureAddress,
  };
}

/** Makes the editor, unless there is one. */
export async function ensureSourceEditor(): Promise<void> {
  const { createSourceEditor } = await loadEditorScript();
  state.sourceEditor ??= createSourceEditor({
    ...callbacks,
    parent: elements.sourceEditor,
    label: t('aria.sourceEditor'),
    locale: state.locale,
    theme: state.theme,
    getDocumentPath: () => state.currentDocument?.path ?? '',
    getRenderOptions: documentRenderOptions,
  });
}

/** Gives the editor the shown document, or nothing where that cannot be edited. */
export function showDocumentInEditor({
  highlightChanges = false,
}: { readonly highlightChanges?: boolean } = {}): void {
  const { sourceEditor, currentDocument, editorPath } = state;
  if (!sourceEditor) return;
  const isEditable = currentDocument?.kind === 'markdown' && canEditDocumentData(currentDocument);
  state.editorPath = currentDocument?.path ?? '';
  const preserveSelection = state.editorPath === editorPath;
  const text = isEditable ? (currentDocument.source ?? '') : '';
  sourceEditor.setValue(text, { preserveSelection, highlightChanges });
  applySourceEditorDocumentChangeBaseline();
  // A document that was renamed has its pictures and links beside its new place.
  if (!preserveSelection) sourceEditor.setMode(state.mode);
}

/** Tells the editor what the unpublished changes are measured against. */
function applySourceEditorDocumentChangeBaseline(): void {
  const { sourceEditor, currentDocument } = state;
  const { changeBaselineSource, changeBaselineAvailable = false } =
    currentDocument?.kind === 'markdown' ? currentDocument : {};
  sourceEditor?.setDocumentChangeBaseline({
    source: changeBaselineSource,
    available: changeBaselineAvailable,
    showDeletions: state.showDeletedChanges,
  });
}

/**
 * Takes over what stands in an open table cell. Whoever brings another document or text does it
 * first: later it would go into that. The cell stays open, since its writer may go on until then.
 */
export function commitOpenCell(): void {
  state.sourceEditor?.saveOpenCell();
}
