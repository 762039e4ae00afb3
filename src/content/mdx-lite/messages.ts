import type { MessageCatalog } from '../../../public/i18n.js';

export const MDX_MESSAGES: MessageCatalog = Object.freeze({
  en: Object.freeze({
    'component.error': 'Failed to render MDX component: {message}',
    'component.rest': 'Only the beginning is shown here: the rest is too much to draw.',
    'decision.kicker': 'Decision',
    'flow.ariaLabel': 'Flow diagram',
    'chart.unit': 'Unit: {unit}',
    'dataset.controls': 'Dataset time interval',
    'dataset.loading': 'Loading dataset…',
    'dataset.day': 'Day',
    'dataset.week': 'Week',
    'dataset.month': 'Month',
    'dataset.quarter': 'Quarter',
  }),
  'zh-CN': Object.freeze({
    'component.error': 'MDX 组件渲染失败：{message}',
    'component.rest': '此处仅显示开头部分，其余内容过多，无法绘制。',
    'decision.kicker': '决策',
    'flow.ariaLabel': '流程图',
    'chart.unit': '单位：{unit}',
    'dataset.controls': '数据集时间区间',
    'dataset.loading': '正在加载数据集……',
    'dataset.day': '日',
    'dataset.week': '周',
    'dataset.month': '月',
    'dataset.quarter': '季度',
  }),
});
