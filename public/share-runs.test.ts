import { once } from 'node:events';
import { expect, test } from 'vitest';
import { shareRuns } from './share-runs.js';

test('those who ask during a run share the next one, also after a failure', async () => {
  const runs: string[] = [];
  const end = new EventTarget();
  const ask = shareRuns(async (question: string) => {
    runs.push(question);
    await once(end, question);
    if (question === 'first') throw new Error('failed');
    return question;
  });

  const early = Promise.allSettled([ask('first'), ask('second')]);
  await Promise.resolve();
  const late = Promise.all([ask('third'), ask('fourth')]);
  end.dispatchEvent(new Event('first'));
  expect((await early).map(({ status }) => status)).toEqual(['rejected', 'rejected']);
  end.dispatchEvent(new Event('third'));
  expect(await late).toEqual(['third', 'third']);
  expect(runs).toEqual(['first', 'third']);
});
