import { messageCatalog, type Translator } from '../../../../public/i18n.js';

export const SOURCE_EDITOR_TABLE_MESSAGES = messageCatalog({
  'toolbar.label': ['Table formatting', '表格格式'],
  'toolbar.close': ['Close table tools', '关闭表格工具栏'],
  'format.bold': ['Bold', '粗体'],
  'format.italic': ['Italic', '斜体'],
  'format.strikethrough': ['Strikethrough', '删除线'],
  'format.clear': ['Clear text formatting', '清除文字格式'],
  'palette.textColor': ['Text color', '文字颜色'],
  'palette.highlight': ['Text highlight', '文字高亮'],
  'color.green': ['Positive green', '正向绿色'],
  'color.red': ['Risk red', '风险红色'],
  'color.orange': ['Warning orange', '提醒橙色'],
  'color.blue': ['Information blue', '信息蓝色'],
  'color.gray': ['Neutral gray', '中性灰色'],
  'color.clear': ['Clear text color', '清除文字颜色'],
  'highlight.green': ['Green highlight', '绿色高亮'],
  'highlight.red': ['Red highlight', '红色高亮'],
  'highlight.orange': ['Orange highlight', '橙色高亮'],
  'highlight.blue': ['Blue highlight', '蓝色高亮'],
  'highlight.gray': ['Gray highlight', '灰色高亮'],
  'highlight.clear': ['Clear text highlight', '清除文字高亮'],
  'align.left': ['Align selected columns left', '选中列左对齐'],
  'align.center': ['Align selected columns center', '选中列居中对齐'],
  'align.right': ['Align selected columns right', '选中列右对齐'],
  'cell.edit': ['Edit table cell source', '编辑表格单元格源码'],
  'column.drag': ['Drag to reorder the selected column', '拖动调整选中列的顺序'],
});

export type TableTranslator = Translator<keyof typeof SOURCE_EDITOR_TABLE_MESSAGES.en>;
