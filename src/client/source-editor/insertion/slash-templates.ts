import type { SlashTranslator } from './slash-messages.js';

/** Where the cursor goes. */
export const CURSOR = '{{cursor}}';

function fenced(language: string, lines: readonly string[]): readonly string[] {
  return [`\`\`\`${language}`, ...lines, '```'];
}

/** A component with a line for each attribute, whose first one is the title. */
function component(
  name: string,
  attributes: Readonly<Record<string, string>>,
  body: readonly string[],
): string {
  const lines = Object.entries({ title: CURSOR, ...attributes }).map(
    ([attribute, value]) => `  ${attribute}="${value}"`,
  );
  return [`<${name}`, ...lines, '>', ...body, `</${name}>`].join('\n');
}

export function frontmatterTemplate(today: string): string {
  return `---
title: ${CURSOR}
domain: 
type: 
owner: 
last_updated: ${today}
canonical: false
---
`;
}

export const quoteTemplate = (): string => `> ${CURSOR}`;

export const codeTemplate = (): string => fenced('text', [CURSOR]).join('\n');

export function dataTableTemplate(_today: string, translate: SlashTranslator): string {
  const rows = ['name,value,status', `${translate('datatable.example')},1,active`];
  return component('DataTable', {}, fenced('csv', rows));
}

export function timelineTemplate(_today: string, translate: SlashTranslator): string {
  const milestone = {
    date: '2026-07-04',
    title: translate('timeline.exampleTitle'),
    body: translate('timeline.exampleBody'),
    status: 'active',
  };
  return component('Timeline', {}, fenced('json', ['[', `  ${JSON.stringify(milestone)}`, ']']));
}

export function chartTemplate(): string {
  return component(
    'Chart',
    { type: 'line', x: 'month', series: 'value', unit: '' },
    fenced('csv', ['month,value', '2026-06,100', '2026-07,120']),
  );
}

export function decisionTemplate(_today: string, translate: SlashTranslator): string {
  const labels = ['decision.rowDecision', 'decision.rowReason', 'decision.rowTradeoff'] as const;
  const rows = labels.map((key) => `${translate(key)},`);
  return component(
    'DecisionBox',
    { status: 'proposed', owner: '' },
    fenced('csv', ['label,value', ...rows]),
  );
}

export function metricsTemplate(_today: string, translate: SlashTranslator): string {
  const [label, note] = [translate('metrics.exampleLabel'), translate('metrics.exampleNote')];
  const rows = ['label,value,delta,note,status', `${label},0,,${note},neutral`];
  return component('MetricGrid', {}, fenced('csv', rows));
}

export function flowTemplate(_today: string, translate: SlashTranslator): string {
  return component(
    'FlowDiagram',
    {},
    fenced('json', [
      '{',
      '  "nodes": [',
      `    {"id": "start", "label": "${translate('flow.start')}", "type": "start"},`,
      `    {"id": "done", "label": "${translate('flow.done')}", "type": "end"}`,
      '  ],',
      '  "edges": [',
      '    {"from": "start", "to": "done"}',
      '  ]',
      '}',
    ]),
  );
}
