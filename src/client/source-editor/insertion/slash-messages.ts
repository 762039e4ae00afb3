import { messageCatalog, type MessageName, type Translator } from '../../../../public/i18n.js';

export const SOURCE_EDITOR_SLASH_MESSAGES = messageCatalog({
  'frontmatter.title': ['Document frontmatter', '文档 frontmatter'],
  'frontmatter.description': ['Insert document metadata', '插入文档元数据'],
  'quote.title': ['Quote', '引用'],
  'quote.description': ['Insert a block quote', '插入引用块'],
  'code.title': ['Code block', '代码块'],
  'code.description': ['Insert a fenced code block', '插入围栏代码块'],
  'link.title': ['External link', '外部链接'],
  'link.description': ['Insert an external Markdown link', '插入外部 Markdown 链接'],
  'doclink.title': ['Repository document link', '仓库文档链接'],
  'doclink.description': [
    'Link to another document in this repository',
    '链接到当前仓库中的其他文档',
  ],
  'datatable.title': ['DataTable', 'DataTable 数据表'],
  'datatable.description': ['Insert a CSV-backed data table', '插入由 CSV 数据驱动的数据表'],
  'datatable.example': ['Example', '示例'],
  'timeline.title': ['Timeline', 'Timeline 时间线'],
  'timeline.description': ['Insert a JSON-backed timeline', '插入由 JSON 数据驱动的时间线'],
  'timeline.exampleTitle': ['Milestone', '关键节点'],
  'timeline.exampleBody': ['Add details', '补充说明'],
  'chart.title': ['Chart', 'Chart 统计图表'],
  'chart.description': ['Insert a CSV-backed chart', '插入由 CSV 数据驱动的统计图表'],
  'decision.title': ['DecisionBox', 'DecisionBox 决策摘要'],
  'decision.description': ['Insert a structured decision summary', '插入结构化决策摘要'],
  'decision.rowDecision': ['Decision', '决策'],
  'decision.rowReason': ['Reason', '理由'],
  'decision.rowTradeoff': ['Trade-off', '代价'],
  'metrics.title': ['MetricGrid', 'MetricGrid 指标卡'],
  'metrics.description': ['Insert a metric card grid', '插入指标卡网格'],
  'metrics.exampleLabel': ['Core metric', '核心指标'],
  'metrics.exampleNote': ['Definition', '口径说明'],
  'flow.title': ['FlowDiagram', 'FlowDiagram 流程图'],
  'flow.description': ['Insert a JSON-backed flow diagram', '插入由 JSON 数据驱动的流程图'],
  'flow.start': ['Start', '开始'],
  'flow.done': ['Done', '完成'],
});

type SlashMessageKey = keyof typeof SOURCE_EDITOR_SLASH_MESSAGES.en;

export type SlashTranslator = Translator<SlashMessageKey>;

/** What stands behind the "/". */
export type SlashCommandName = MessageName<SlashMessageKey, '', '.description'>;
