import { createTranslator, type Locale, messageCatalog } from '../../public/i18n.js';

/** The server's answers to the user; a check that only a faulty caller fails speaks English. */
const SERVER_MESSAGES = messageCatalog({
  accessDenied: [
    'This computer does not allow it: the rights to this file or folder are missing.',
    '没有此文件或文件夹的访问权限。',
  ],
  diskFull: ['The disk is full.', '磁盘已满。'],
  diskReadOnly: [
    'Nothing can be written here: the disk or folder is read-only.',
    '无法写入：此磁盘或文件夹是只读的。',
  ],
  documentChanged: [
    'This document was changed elsewhere in the meantime, so it was not saved.',
    '文档已在别处修改，因此没有保存。',
  ],
  documentConflict: [
    'A document with this name already exists. Choose another name.',
    '同名文档已经存在，请换一个名称。',
  ],
  documentTooLong: [
    'This document is too long for a preview. Its source is all there.',
    '文档过长，无法预览。源文本完整无缺。',
  ],
  documentRenameConflict: ['Target document already exists: {path}', '目标文档已存在：{path}'],
  fileHeld: [
    'Another program holds this file at the moment, perhaps to copy it.',
    '另一个程序正占用此文件，可能正在复制它。',
  ],
  fileMissing: ['This file or folder does not exist.', '文件或文件夹不存在。'],
  gitFailed: ['Git refused it: {reason}', 'Git 拒绝了此操作：{reason}'],
  gitLocked: [
    'Another program is working with Git here, or was stopped in the middle. If none is at work any more, delete {file}.',
    '其他程序正在使用 Git，或在中途被停止。如果已经没有程序在使用，请删除 {file}。',
  ],
  imageIgnored: [
    'Git ignores such pictures in {folder}, so nobody else would see this one. Save it where Git does not ignore it, and insert it from there.',
    'Git 会忽略 {folder} 中的此类图片，其他人将看不到它。请将图片保存到 Git 不会忽略的位置，再从那里插入。',
  ],
  imageTypeUnsupported: ['Unsupported image type: {type}', '不支持的图片类型：{type}'],
  jsonParseError: [
    'JSON parsing failed. The original text is shown.',
    'JSON 解析失败，已按原始文本显示。',
  ],
  linkRepositoryUnavailable: [
    'Repository is not available: {repository}',
    '仓库不可用：{repository}',
  ],
  linkTargetRequired: ['Enter a target document.', '请输入目标文档。'],
  linkTargetUnavailable: ['The target document is not available.', '目标文档不可用。'],
  nameTooLong: ['The name is too long.', '名称过长。'],
  shareUnavailable: ['Could not create a share link.', '无法生成分享链接。'],
  textNotReceived: ['The text did not arrive as a whole.', '文字没有完整送达。'],
});

export type ServerMessageKey = keyof typeof SERVER_MESSAGES.en;

export type ServerMessageValues = Readonly<Record<string, string | null | undefined>>;

/** Fills `{name}` placeholders; one without a value becomes empty. */
export function fillServerMessage(template: string, values: ServerMessageValues = {}): string {
  return template.replace(/\{([A-Za-z]+)\}/g, (_, name: string) =>
    Object.hasOwn(values, name) ? (values[name] ?? '') : '',
  );
}

export function localizedServerMessage(
  locale: Locale,
  key: ServerMessageKey,
  values?: ServerMessageValues,
): string {
  return fillServerMessage(createTranslator(SERVER_MESSAGES, locale)(key), values);
}
