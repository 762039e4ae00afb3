import { messageCatalog, type Translator } from '../../../public/i18n.js';

export const MARKDOWN_MESSAGES = messageCatalog({
  'sourceLine.select': ['Select line {line}', '选择第 {line} 行'],
  'sourceLine.selectRange': ['Select lines {start}-{end}', '选择第 {start}-{end} 行'],
  'sourceLine.gutter': ['Source line numbers', '源文件行号'],
  'mermaid.label': ['Mermaid diagram', 'Mermaid 图'],
  'mermaid.ariaLabel': ['Rendered Mermaid diagram', '已渲染的 Mermaid 图'],
  'mermaid.smartLayout': ['Smart view', '智能阅读'],
  'mermaid.fit': ['Fit width', '适应宽度'],
  'mermaid.zoomOut': ['Zoom out', '缩小'],
  'mermaid.zoomIn': ['Zoom in', '放大'],
  'mermaid.showSource': ['Show Mermaid source', '查看 Mermaid 源码'],
  'mermaid.showDiagram': ['Show diagram', '返回图形'],
  'mermaid.sourceLabel': ['Mermaid source', 'Mermaid 源码'],
  'mermaid.loading': ['Rendering diagram…', '正在渲染 Mermaid 图……'],
  'mermaid.error': [
    'Diagram could not be rendered. Open the source to inspect it.',
    'Mermaid 图无法渲染，请打开源码检查。',
  ],
});

export type MarkdownMessageKey = keyof typeof MARKDOWN_MESSAGES.en;

export type MarkdownTranslator = Translator<MarkdownMessageKey>;
