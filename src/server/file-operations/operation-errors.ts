import { createTranslator, messageCatalog } from '../../../public/i18n.js';
import { HttpStatusError } from '../../http-status-error.js';

export const FILE_OPERATION_MESSAGES = messageCatalog({
  pathRequired: ['Choose a repository file or directory.', '请选择仓库中的文件或文件夹。'],
  pathInvalid: ['The path is not a safe repository-relative path.', '路径不是安全的仓库相对路径。'],
  pathOutside: ['The path must stay inside the current repository.', '路径必须位于当前仓库内。'],
  fileUnavailable: ['The file is no longer available: {path}', '文件已不存在：{path}'],
  fileRegularOnly: ['Only regular files can be renamed or deleted.', '只能重命名或删除普通文件。'],
  directoryUnavailable: ['The directory is no longer available: {path}', '文件夹已不存在：{path}'],
  directoryOnly: ['Choose a directory.', '请选择一个文件夹。'],
  directoryNotEmpty: [
    'Only empty folders can be deleted. This folder contains other files or folders.',
    '只能删除空文件夹；此文件夹中仍有其他文件或文件夹。',
  ],
  placeholderModified: [
    'The folder placeholder is not empty, so the folder was not deleted.',
    '文件夹占位文件已有内容，因此没有删除该文件夹。',
  ],
  nameRequired: ['Enter a name.', '请输入名称。'],
  nameInvalid: [
    'The name contains characters that are not supported by the system.',
    '名称包含系统不支持的字符。',
  ],
  nameReserved: ['This name is reserved by the system.', '该名称为系统保留名称。'],
  nameUnchanged: ['The new name is the same as the current name.', '新名称与当前名称相同。'],
  targetConflict: ['An item with this name already exists: {path}', '同名项目已经存在：{path}'],
  folderIgnored: [
    'This folder would be ignored by Git because {path} is ignored. Choose another location or update .gitignore first.',
    'Git 会忽略这个文件夹，因为 {path} 已被忽略。请换一个位置，或先调整 .gitignore。',
  ],
  nameIgnored: [
    'Git ignores {path}, so nobody else would get it. Choose another name or location.',
    'Git 会忽略 {path}，其他人将收不到它。请换一个名称或位置。',
  ],
  linkProtected: [
    '{path} links to this file and is write-protected. Allow changes to it, then rename the file.',
    '{path} 中有指向此文件的链接，但它处于写保护状态。请先允许修改它，再重命名此文件。',
  ],
  stalePreview: [
    'The file or its references changed while the confirmation was open. Review the latest state and try again.',
    '确认期间文件或引用已经变化。请查看最新状态后重试。',
  ],
  deleteNeedsConfirmation: [
    'The current file contents are not recoverable from Git. Confirm the deletion again.',
    '当前文件内容无法从 Git 恢复，请再次确认删除。',
  ],
});

type Refusal = readonly [statusCode: number, message: keyof typeof FILE_OPERATION_MESSAGES.en];

const REFUSALS = {
  file_path_required: [400, 'pathRequired'],
  file_path_invalid: [400, 'pathInvalid'],
  file_path_symlinked: [400, 'pathInvalid'],
  file_path_outside_repository: [400, 'pathOutside'],
  file_unavailable: [404, 'fileUnavailable'],
  regular_file_required: [400, 'fileRegularOnly'],
  directory_unavailable: [404, 'directoryUnavailable'],
  directory_required: [400, 'directoryOnly'],
  directory_not_empty: [409, 'directoryNotEmpty'],
  directory_placeholder_modified: [409, 'placeholderModified'],
  file_name_required: [400, 'nameRequired'],
  file_name_invalid: [400, 'nameInvalid'],
  file_name_reserved: [400, 'nameReserved'],
  file_name_unchanged: [400, 'nameUnchanged'],
  file_target_conflict: [409, 'targetConflict'],
  file_name_ignored: [409, 'nameIgnored'],
  folder_marker_ignored: [409, 'folderIgnored'],
  file_link_protected: [409, 'linkProtected'],
  file_operation_stale: [409, 'stalePreview'],
  file_delete_unrecoverable_confirmation_required: [409, 'deleteNeedsConfirmation'],
} as const satisfies Readonly<Record<string, Refusal>>;

export type FileOperationErrorCode = keyof typeof REFUSALS;

interface OperationErrorDetails {
  /** What the message names. */
  readonly path?: string;
  readonly cause?: unknown;
}

export function operationError(
  code: FileOperationErrorCode,
  locale: string,
  { path = '', cause }: OperationErrorDetails = {},
): HttpStatusError {
  const [statusCode, message] = REFUSALS[code];
  const translate = createTranslator(FILE_OPERATION_MESSAGES, locale);
  return new HttpStatusError(statusCode, translate(message, { path }), code, { cause });
}
