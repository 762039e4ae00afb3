import { createDocumentChangeModel } from '../public/document-changes.js';
import { type Benchmark, medianTime } from './benchmark.js';

const LINES = Array.from({ length: 10_000 }, (_, index) =>
  index % 4 === 0 ? '' : `Sentence ${index} of a long document, with ${index % 17} words in it.`,
);

function benchmark(name: string, goalTime: number, edited: readonly string[]): Benchmark {
  const texts = { baselineSource: LINES.join('\n'), currentSource: edited.join('\n') };
  return {
    name: `Compare a document of 10,000 lines with its baseline after ${name}`,
    goal: `less than ${goalTime} ms`,
    async measure() {
      const time = await medianTime(() => createDocumentChangeModel(texts), 75);
      return { result: `${time.toFixed(2)} ms`, ok: time < goalTime };
    },
  };
}

export const typedCharacter = benchmark(
  'one typed character',
  2,
  LINES.with(5001, `${LINES[5001]}x`),
);

export const rewrittenDocument = benchmark(
  'typing in a rewritten one',
  20,
  LINES.map((line, index) => (index % 3 === 0 ? line : line.replace('Sentence', 'A new sentence'))),
);

export const pastedSection = benchmark(
  'a pasted section of 500 lines',
  16,
  LINES.toSpliced(5000, 0, ...LINES.slice(2000, 2500)),
);
