import { expect, test } from 'vitest';
import { buildRemoteMergeAgentPrompt } from './git-remote-results.js';

const repo = { id: 'notes', root: '/src/notes', branch: 'main' };

test('the prompt tells an agent where the merge stands', () => {
  const prompt = buildRemoteMergeAgentPrompt({
    repo,
    files: ['a.md', 'b.md'],
    step: 'advance branch',
    error: 'cannot lock ref',
    recoveryRef: 'refs/corvane/recovery/1',
  });
  expect(prompt).toBe(`Please finish this Corvane remote merge:

Repository: notes
Repository path: /src/notes
Current branch: main
Recovery ref: refs/corvane/recovery/1
Affected files:
- a.md
- b.md

Failed step: advance branch
Error output:
cannot lock ref

Goals:
1. Preserve every uncommitted local change.
2. Merge origin/main into the local workspace and resolve conflicts.
3. Leave the result uncommitted and do not push it.`);
  expect(buildRemoteMergeAgentPrompt({ repo, language: 'zh' })).toContain(
    '当前分支：main\n涉及文件：\n\n失败步骤：merge remote\n错误输出：\n\n\n目标：',
  );
});
