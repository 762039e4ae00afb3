import { messageCatalog, type Translator } from '../../../../public/i18n.js';

export const SOURCE_EDITOR_COMPONENT_MESSAGES = messageCatalog({
  'toolbar.label': ['Component tools', '组件工具栏'],
  'toolbar.source': ['Edit component source', '编辑组件源码'],
  'toolbar.close': ['Close component tools', '关闭组件工具栏'],
  'datatable.search': ['Search', '搜索'],
  'datatable.freeze': ['Freeze first column', '冻结首列'],
  'datatable.sticky': ['Sticky header', '固定表头'],
  'datatable.copy': ['Copy CSV', '复制 CSV'],
  'chart.type': ['Chart type', '图表类型'],
  'chart.type.auto': ['Auto type', '自动类型'],
  'chart.type.line': ['Line', '折线图'],
  'chart.type.bar': ['Bar', '柱状图'],
  'chart.type.grouped-bar': ['Grouped bar', '分组柱状图'],
  'chart.type.stacked-bar': ['Stacked bar', '堆叠柱状图'],
  'chart.type.combo': ['Combo', '组合图'],
  'chart.type.combo-dual-axis': ['Dual axis', '双轴组合图'],
  'chart.labels': ['Value labels', '数值标签'],
  'decision.status': ['Decision status', '决策状态'],
  'decision.status.none': ['No status', '无状态'],
  'decision.status.accepted': ['Accepted', '已采纳'],
  'decision.status.proposed': ['Proposed', '提议中'],
  'decision.status.rejected': ['Rejected', '已拒绝'],
  'decision.status.superseded': ['Superseded', '已取代'],
});

export type ComponentMessageKey = keyof typeof SOURCE_EDITOR_COMPONENT_MESSAGES.en;

export type ComponentTranslator = Translator<ComponentMessageKey>;
