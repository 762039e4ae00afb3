import { mkdtemp, readFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { removeFolder } from '../../server/testing/remove-folder.js';
import { createMemoryShell, type MemoryShell } from '../shell/memory.js';
import { beginState, state } from '../state.js';
import { pretendOpenRepository } from '../testing/open-repository.js';
import { exportCurrentDocumentPdf, pdfFileName } from './pdf-export.js';

const METADATA = { path: 'docs/plan.v2.md', title: '', restoreMode: 'live' };

let folder = '';
let shell: MemoryShell;

beforeEach(async () => {
  folder = await mkdtemp(path.join(os.tmpdir(), 'corvane-pdf-'));
  shell = createMemoryShell({ folder });
  beginState(shell);
  state.mainWindow = shell.createWindow({ title: '', background: '', width: 1280, height: 860 });
  pretendOpenRepository('/notes');
  shell.answers.run = (script) => (script.includes('Prepare') ? METADATA : undefined);
  shell.answers.printPdf = () => Buffer.from('%PDF-');
});
afterEach(() => removeFolder(folder));

/** The dialogs that were shown, and whether the page was told to go on. */
const told = () =>
  shell.calls.flatMap(([operation, argument]) => {
    if (operation === 'messageBox') return [argument];
    return String(argument).includes('Finish') ? ['finished'] : [];
  });

test.each([
  ['a/b:c?', 'a-b-c-.pdf'],
  ['Report.PDF', 'Report.PDF'],
  ['  ', 'plan.v2.pdf'],
  ['...', 'Corvane Document.pdf'],
  ['One\n two', 'One- two.pdf'],
  ['文'.repeat(200), `${'文'.repeat(120)}.pdf`],
])('"%s" is saved as "%s"', (title, expected) => {
  expect(pdfFileName({ ...METADATA, title })).toBe(expected);
});

test('the document is printed to the chosen file, and the page has its mode back', async () => {
  const file = path.join(folder, 'plan.pdf');
  shell.answers.chooseSaveFile = (proposal) => {
    expect(proposal.path).toBe(path.join(folder, 'Documents', 'plan.v2.pdf'));
    return file;
  };
  await exportCurrentDocumentPdf();
  expect(await readFile(file, 'utf8')).toBe('%PDF-');
  expect(told()).toEqual(['finished']);
  expect(shell.calls.at(-1)?.[1]).toContain(JSON.stringify(METADATA));
});

test('who cancels changes nothing, and who fails hears of it', async () => {
  await exportCurrentDocumentPdf();
  expect(told()).toEqual(['finished']);

  shell.answers.chooseSaveFile = () => path.join(folder, 'missing', 'plan.pdf');
  await exportCurrentDocumentPdf();
  const failure = { message: 'Could not export PDF.', detail: expect.stringContaining('ENOENT') };
  expect(told()).toEqual(['finished', expect.objectContaining(failure), 'finished']);
});

test('another repository that opens meanwhile is not printed', async () => {
  shell.answers.chooseSaveFile = () => {
    pretendOpenRepository('/other');
    return path.join(folder, 'plan.pdf');
  };
  await exportCurrentDocumentPdf();
  expect(told()).toContainEqual(expect.objectContaining({ detail: 'Unknown PDF export error.' }));
  expect(shell.calls).not.toContainEqual(['page.printPdf']);
});

test('a text that cannot be saved is not printed, and the page tells why', async () => {
  shell.answers.run = () => ({ failure: 'The disk is full.' });
  await exportCurrentDocumentPdf();
  expect(told()).toEqual([expect.objectContaining({ detail: 'The disk is full.' })]);
});

test('without a document there is nothing to print', async () => {
  shell.answers.run = () => null;
  await exportCurrentDocumentPdf();
  expect(told()).toEqual([
    expect.objectContaining({ message: 'Open a document before exporting PDF.' }),
  ]);
});
