import { writeFile } from 'node:fs/promises';
import path from 'node:path';
import { renderMarkdown } from '../src/content/markdown/renderer.js';
import { type Benchmark, compareRuns, medianTime } from './benchmark.js';
import { largeRepository } from './support/large-repository.js';

const SECTION = `## Section

Some *text* with a [link](other.md#part), \`code\` and **more text** as people write it.

- one item
- another item

| Name | Value |
| --- | ---: |
| first | 1 |

`;

const SOURCE = SECTION.repeat(Math.ceil(100_000 / SECTION.length));
const FILE = 'large.md';

/** The document's file and the query that names it to the server. */
async function openDocument(): Promise<{
  readonly file: string;
  readonly ask: (route: string) => string;
}> {
  const { root, address } = await largeRepository();
  const file = path.join(root, FILE);
  await writeFile(file, SOURCE);
  return { file, ask: (route) => `${address}${route}?file=${FILE}` };
}

/** Reads an answer to its end; what the page makes of it is not the server's time. */
async function wholeAnswer(request: Promise<Response>): Promise<void> {
  const { ok, status, body } = await request;
  if (!ok) throw new Error(`The server answered ${status}.`);
  await body?.pipeTo(new WritableStream());
}

export const readDocument: Benchmark = {
  name: 'Asking for a document of 100 KB',
  goal: 'at most 30 ms more than rendering it',
  async measure() {
    const { ask } = await openDocument();
    const asking = () => wholeAnswer(fetch(`${ask('/api/document')}&lineButtons=late`));
    const rendering = () =>
      renderMarkdown(SOURCE, { currentFile: FILE, currentRepo: 'r', withoutLineButtons: true });
    const { difference, text } = await compareRuns(Array(25).fill(asking), rendering);
    return { result: `${difference.toFixed(1)} ms more, ${text}`, ok: difference <= 30 };
  },
};

export const saveDocument: Benchmark = {
  name: 'Saving a document of 100 KB',
  goal: 'answered in less than 20 ms',
  async measure() {
    const { ask } = await openDocument();
    const save = {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ source: SOURCE }),
    };
    const time = await medianTime(() => wholeAnswer(fetch(ask('/api/document'), save)));
    return { result: `${time.toFixed(1)} ms`, ok: time < 20 };
  },
};

export const watchDocument: Benchmark = {
  name: 'Hearing that another program changed the open document',
  goal: 'in less than 80 ms',
  async measure() {
    const { file, ask } = await openDocument();
    const events = (await fetch(ask('/api/watch'))).body?.getReader();
    let change = 0;
    const time = await medianTime(async () => {
      change += 1;
      await writeFile(file, `${SOURCE}${change}\n`);
      await events?.read();
    });
    await events?.cancel();
    return { result: `${time.toFixed(1)} ms`, ok: time < 80 };
  },
};
