import { expect, test } from 'vitest';
import { statusRows } from './status-rows.js';

const row = (label: string, value: string, tone: string | null = null, url = '') => ({
  label,
  value,
  tone,
  url,
});

test.each<[string, unknown, readonly object[]]>([
  [
    'a record keeps its order, and each row its tone',
    {
      branch: { label: 'Branch', value: ' main ', status: 'ok' },
      rules: { title: 'Rules', detail: 'None', status: ' Warning ' },
    },
    [row('Branch', 'main', 'ok'), row('Rules', 'None', 'warning')],
  ],
  [
    'a check says its message, and nothing when that is empty',
    [
      { label: 'Git', status: 'warn', message: 'Too old', value: '1.0' },
      { label: 'GitHub', status: 'warn', message: '' },
    ],
    [row('Git', 'Too old', 'warning')],
  ],
  [
    'rows without a label take their key or place',
    [{ status: 'failed' }, 'text', 7],
    [row('1', 'failed', 'error'), row('2', 'text')],
  ],
  [
    'plain texts',
    { defaultBranch: 'main', 'git-dir_path': '.git', none: ' ' },
    [row('Default Branch', 'main'), row('Git dir path', '.git')],
  ],
  [
    'only web and mail addresses lead somewhere',
    {
      site: { value: 'Notes', url: 'https://notes.example' },
      file: { value: 'Notes', url: 'file:///etc/passwd' },
    },
    [row('site', 'Notes', null, 'https://notes.example/'), row('file', 'Notes')],
  ],
  ['no block at all', 'text', []],
])('%s', (_name, block, rows) => {
  expect(statusRows(block)).toEqual(rows);
});
