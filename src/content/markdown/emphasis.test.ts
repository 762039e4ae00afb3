import { expect, test } from 'vitest';
import { renderMarkdown } from './renderer.js';

test.each([
  ['**结论：**继续', '<strong>结论：</strong>继续'],
  ['**注意：**API', '<strong>注意：</strong>API'],
  ['**「A」**と**「B」**です', '<strong>「A」</strong>と<strong>「B」</strong>です'],
  ['~~旧版。~~新版', '<s>旧版。</s>新版'],
  ['单价*（数量+1）*折扣', '单价*（数量+1）*折扣'],
  ['张**、李**、王**', '张**、李**、王**'],
  ['2**8（**重点**）', '2**8（<strong>重点</strong>）'],
  ['**Note:**text', '**Note:**text'],
])('stars beside Chinese and Japanese signs: %s', (source, html) => {
  expect(renderMarkdown(source)).toContain(`<p>${html}</p>`);
});
