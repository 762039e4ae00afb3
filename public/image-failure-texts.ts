/** Stand here so that the editor, a script of its own, need not bring all texts of the workbench. */
export const IMAGE_FAILURE_TEXTS = {
  'image.remoteFailure': [
    'Network unavailable, access denied, or the link has expired',
    '网络不可用、没有访问权限或链接已失效',
  ],
  'image.localFailure': [
    'File missing, path incorrect, or image format could not be decoded',
    '文件不存在、路径错误或图片格式无法解码',
  ],
  'image.failure': [
    'Image failed to load: {label} ({reason})',
    '图片加载失败：{label}（{reason}）',
  ],
  'image.inline': ['Inline image', '内嵌图片'],
  'image.unknown': ['Unknown image', '未知图片'],
} as const;
