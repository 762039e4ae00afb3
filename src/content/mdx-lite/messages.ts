import { messageCatalog, type Translator } from '../../../public/i18n.js';

export const MDX_MESSAGES = messageCatalog({
  'component.error': ['Failed to render MDX component: {message}', 'MDX 组件渲染失败：{message}'],
  'component.rest': [
    'Only the beginning is shown here: the rest is too much to draw.',
    '此处仅显示开头部分，其余内容过多，无法绘制。',
  ],
  'decision.kicker': ['Decision', '决策'],
  'flow.ariaLabel': ['Flow diagram', '流程图'],
  'chart.unit': ['Unit: {unit}', '单位：{unit}'],
  'dataset.controls': ['Dataset time interval', '数据集时间区间'],
  'dataset.loading': ['Loading dataset…', '正在加载数据集……'],
  'dataset.day': ['Day', '日'],
  'dataset.week': ['Week', '周'],
  'dataset.month': ['Month', '月'],
  'dataset.quarter': ['Quarter', '季度'],
});

export type MdxTranslator = Translator<keyof typeof MDX_MESSAGES.en>;
