import type {
  MarkdownDocumentPayload,
  OtherFilePayload,
  TextFilePayload,
} from '../../../../src/types/documents.js';
import { createElement } from '../../../create-element.js';
import { attachImageLoadState } from '../../../image-preview.js';
import { parseJsonAsWritten } from '../../../json-value.js';
import { apiUrl } from '../../core/requests.js';
import { t } from '../../core/start-values.js';
import { state } from '../../core/state.js';
import { csvPreview } from './csv-table.js';
import { formatBytes } from './format-bytes.js';
import { jsonTreeNode } from './json-tree.js';
import { externalFileMessage } from './messages.js';
import { ndjsonPreviewElement } from './ndjson-records.js';

type ReadonlyFilePayload = Exclude<TextFilePayload | OtherFilePayload, MarkdownDocumentPayload>;

/** The file's bytes; the address changes with them, or the browser keeps showing the old picture. */
function rawAddress({ path, sourceHash }: ReadonlyFilePayload): string {
  return apiUrl('/raw', { file: path, v: sourceHash });
}

function imagePreview(file: OtherFilePayload): HTMLElement {
  const image = createElement('img', '', { alt: file.title || file.path });
  const figure = createElement('figure', 'file-preview file-preview-image', {}, [image]);
  attachImageLoadState(image, { locale: state.locale });
  image.src = rawAddress(file);
  return figure;
}

function framePreview(file: OtherFilePayload): HTMLElement {
  return createElement('iframe', `file-preview-frame is-${file.kind}`, {
    title: file.title || file.path,
    src: rawAddress(file),
    // A page of its own origin reaches neither the workbench nor the server.
    sandbox: file.kind === 'html' ? 'allow-scripts' : null,
  });
}

function closedFileLabel({ kind, extension }: OtherFilePayload): string {
  if (kind === 'symlink') return t('file.symlink');
  if (kind === 'submodule') return 'Git Submodule';
  if (extension.length <= 1) return t('file.unknownType');
  return t('file.extension', { extension: extension.slice(1).toUpperCase() });
}

function closedFileMessage(file: OtherFilePayload): HTMLElement {
  const values = { label: closedFileLabel(file), size: formatBytes(file.size) };
  return externalFileMessage(
    t('readonly.unsupportedTitle'),
    t('readonly.unsupportedDetail', values),
  );
}

function codePreview(text: string, language: string, notice = ''): HTMLElement {
  const code = createElement('code', `language-${language}`, {}, [text]);
  return createElement('section', 'file-preview-code', {}, [
    ...(notice ? [createElement('p', 'file-preview-notice', {}, [notice])] : []),
    createElement('pre', '', {}, [code]),
  ]);
}

function jsonPreview({ text, parseError }: TextFilePayload): HTMLElement {
  try {
    const tree = jsonTreeNode(parseJsonAsWritten(text));
    return createElement('section', 'file-preview-json', {}, [tree]);
  } catch {
    return codePreview(text, 'json', parseError || t('json.parseFallback'));
  }
}

/** What a file that is no document looks like. */
export function readonlyPreviewElement(file: ReadonlyFilePayload): HTMLElement {
  switch (file.kind) {
    case 'image':
      return imagePreview(file);
    case 'pdf':
    case 'html':
      return framePreview(file);
    case 'unsupported':
    case 'symlink':
    case 'submodule':
      return closedFileMessage(file);
    case 'csv':
    case 'json':
    case 'ndjson':
    case 'yaml':
    case 'text':
    case 'code':
      return textPreview(file);
  }
}

function textPreview(file: TextFilePayload): HTMLElement {
  if (file.textTruncated) {
    const size = formatBytes(file.textLimitBytes);
    return externalFileMessage(t('readonly.tooLargeTitle'), t('readonly.tooLargeDetail', { size }));
  }
  switch (file.kind) {
    case 'csv':
      return csvPreview(file.text);
    case 'json':
      return jsonPreview(file);
    case 'ndjson':
      return ndjsonPreviewElement(file.text);
    case 'yaml':
    case 'text':
    case 'code':
      return codePreview(file.text, file.kind, file.parseError);
  }
}
