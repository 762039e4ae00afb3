import { CompletionContext, type CompletionResult } from '@codemirror/autocomplete';
import { EditorState } from '@codemirror/state';
import { expect, test } from 'vitest';
import { mdxLiteComponentBlockAtLines } from '../../../content/mdx-lite/syntax.js';
import { markdownSyntax } from '../markdown-syntax.js';
import {
  slashCommandCompletionSource,
  slashCommandsForLocale,
  slashCommandTemplate,
} from './slash-commands.js';

async function offered(doc: string, locale = 'en'): Promise<string[] | null> {
  const state = EditorState.create({
    doc,
    extensions: markdownSyntax,
  });
  const source = slashCommandCompletionSource({ locale });
  const result: CompletionResult | null = await source(
    new CompletionContext(state, doc.length, true),
  );
  return result && result.options.map(({ label }) => label);
}

test.each([
  ['/table', ['/datatable']],
  ['text\n  /MDX', ['/datatable', '/timeline', '/chart', '/decision', '/metrics', '/flow']],
  ['/block', ['/quote', '/code']],
  ['/doc', ['/frontmatter', '/doclink']],
  ['text\n\n/doc', ['/doclink']],
  ['see /table', null],
  ['/usr/bin', null],
  ['```\n/metrics', null],
  ['---\ntitle: a\n/code', null],
  ['---\ntitle: a\n---\n/code', ['/code']],
])('offers for %j: %j', async (doc, labels) => {
  expect(await offered(doc)).toEqual(labels);
});

test('inserts texts of the locale, with the cursor where typing goes on', () => {
  const inserted = (locale: string) =>
    slashCommandsForLocale(locale).map((command) => {
      const { text, cursorOffset } = slashCommandTemplate(command, '2026-01-02');
      return `${text.slice(0, cursorOffset)}|${text.slice(cursorOffset)}`;
    });
  const [frontmatter, quote, code, , , table, timeline, chart, decision, metrics, flow] =
    inserted('en');
  expect(frontmatter).toBe(
    '---\ntitle: |\ndomain: \ntype: \nowner: \nlast_updated: 2026-01-02\ncanonical: false\n---\n',
  );
  expect([quote, code]).toEqual(['> |', '```text\n|\n```']);
  expect(chart).toBe(
    '<Chart\n  title="|"\n  type="line"\n  x="month"\n  series="value"\n  unit=""\n>\n```csv\nmonth,value\n2026-06,100\n2026-07,120\n```\n</Chart>',
  );
  expect(timeline).toContain(
    '[\n  {"date":"2026-07-04","title":"Milestone","body":"Add details","status":"active"}\n]',
  );
  expect(flow).toContain('    {"id": "start", "label": "Start", "type": "start"},\n');
  for (const component of [table, timeline, chart, decision, metrics, flow]) {
    expect(mdxLiteComponentBlockAtLines((component ?? '').split('\n'))).not.toBe(null);
  }
  expect(inserted('zh_TW')[5]).toContain('\n示例,1,active\n');
});
