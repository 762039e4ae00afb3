import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { element } from '../../../../public/testing/element.js';
import { type EditorPage, openEditor } from '../testing/editor-page.js';

const CHART = '<Chart x="Month" series="A">\n| Month | A |\n| --- | --- |\n| Jan | 3 |\n</Chart>';
const DECISION = '<DecisionBox decisionStatus="accepted">\nYes\n</DecisionBox>';

let page: EditorPage;

const chart = () => element('.cm-live-block-preview-chart');
const decision = () => element('.cm-live-block-preview-decisionbox');
const toolbarOf = (preview: HTMLElement) => preview.querySelector<HTMLElement>('[role=toolbar]');
const selected = () => Array.from(document.querySelectorAll('.cm-live-block-preview.is-selected'));
const press = (preview: HTMLElement) => userEvent.click(preview, { position: { x: 20, y: 20 } });
const tag = () =>
  page.editor
    .getValue()
    .split('\n')
    .find((line) => line.startsWith('<'));

beforeEach(async () => {
  page = await openEditor(`text\n\n${CHART}\n\n${DECISION}\n\nend`);
  page.editor.focus();
});

test('a pressed component is selected, and keys leave the text at the cursor alone', async () => {
  page.view.contentDOM.blur();
  await press(chart());
  expect(selected()).toEqual([chart()]);
  expect(toolbarOf(chart())?.hidden).toBe(false);
  await userEvent.keyboard('x{Backspace}{Delete}{Enter}');
  expect(page.changes).toEqual([]);

  await press(decision());
  expect(selected()).toEqual([decision()]);
  await userEvent.keyboard('{Escape}');
  expect(selected()).toEqual([]);
  expect(page.editor.hasFocus()).toBe(true);
  await userEvent.keyboard('x');
  expect(page.changes.at(-1)).toContain(`${DECISION}\n\nx\n\n`);
});

test('a control rewrites the tag, and the component stays selected, also when that is undone', async () => {
  await press(chart());
  const labels = () => element('.cm-live-block-preview-chart [data-live-component-control=labels]');
  expect(labels().ariaPressed).toBe('true');
  await userEvent.click(labels());
  expect(tag()).toBe('<Chart x="Month" series="A" labels="none">');
  expect(labels().ariaPressed).toBe('false');
  await expect.poll(selected).toEqual([chart()]);
  await userEvent.click(labels());
  expect(tag()).toBe('<Chart x="Month" series="A">');
  await userEvent.keyboard('{Control>}z{/Control}{Delete}');
  expect(tag()).toBe('<Chart x="Month" series="A" labels="none">');
  expect(page.changes.at(-1)).toBe(page.changes[0]);
  await expect.poll(selected).toEqual([chart()]);
});

test('who takes back words from a tool goes on there', async () => {
  await userEvent.keyboard('{Control>}{Home}{/Control}one');
  await press(decision());
  element('select[data-live-component-control=status]').focus();
  await userEvent.keyboard('{Control>}z{/Control}two');
  expect(page.editor.getValue()).toMatch(/^twotext\n/);
});

test('a press elsewhere takes the keys from no tool that goes with it', async () => {
  await press(decision());
  element('select[data-live-component-control=status]').focus();
  document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  await userEvent.keyboard('on');
  expect(page.editor.getValue()).toContain('\n\non\n\nend');
});

test('a new status takes the place of the old name for it', async () => {
  await press(decision());
  await userEvent.selectOptions(element('select[data-live-component-control=status]'), 'rejected');
  expect(page.editor.getValue()).toContain('<DecisionBox status="rejected">');
});

test('the source is edited where it stands', async () => {
  await press(decision());
  await userEvent.click(element('.cm-live-block-preview-decisionbox .is-source'));
  await userEvent.keyboard('!');
  expect(page.editor.getValue()).toContain('"accepted">!\nYes');
});

test('lines above move the selection along, and its component can go', async () => {
  await press(decision());
  page.view.dispatch({ changes: { from: 0, insert: 'new\n' } });
  await expect.poll(selected).toEqual([decision()]);
  expect(decision().dataset['liveBlockStart']).toBe('10');
  // Others write, too.
  page.editor.setValue(`newer\n${page.editor.getValue()}`, { preserveSelection: true });
  await expect.poll(selected).toEqual([decision()]);
  expect(decision().dataset['liveBlockStart']).toBe('11');
  page.editor.replaceDocument('text');
  await userEvent.keyboard('x');
  expect(page.editor.getValue()).toContain('x');
});

test('a document that cannot be edited selects no component', async () => {
  page.editor.setEditable(false);
  await press(chart());
  expect(selected()).toEqual([]);
});
