/// <reference types="@vitest/browser-playwright" />
import { beforeEach, describe, expect, test } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { dropAt, type EditorPage, openEditor, paste } from '../testing/editor-page.js';

const HEADER = ['| Task | Owner | Done |', '|---|:---:|---|'];
const ROWS = ['| **Write** | Ann | no |', '| Read | Bo | yes |', '|  | Cy ||'];
const DOCUMENT = ['# Plan', '', ...HEADER, ...ROWS, '', 'The end.'].join('\n');

/** The document with other table lines in place of some of its own. */
function withRows(...replacements: readonly (readonly [row: string, by: string])[]): string {
  return replacements.reduce((text, [row, by]) => text.replace(row, () => by), DOCUMENT);
}

function find(selector: string): HTMLElement {
  const element = document.querySelector<HTMLElement>(selector);
  if (!element) throw new Error(`The page has no "${selector}".`);
  return element;
}

function cell(row: number, column: number): HTMLElement {
  return find(`[data-live-table-row="${row}"][data-live-table-column="${column}"]`);
}

function press(action: string): Promise<void> {
  return userEvent.click(find(`[data-live-table-${action}]`));
}

const openField = () => document.querySelector<HTMLTextAreaElement>('.cm-live-table-cell-editor');
const selectedCells = () =>
  Array.from(document.querySelectorAll('.cm-live-table .is-selected'), (selected) =>
    selected.textContent?.trim(),
  );

let page: EditorPage;

beforeEach(async () => {
  page = await openEditor(DOCUMENT);
});

describe('an open cell', () => {
  test('is edited from click to text, and undone from there', async () => {
    await userEvent.click(cell(1, 0));
    expect(openField()?.value).toBe('**Write**');
    await userEvent.keyboard(' it | now{Enter}');
    expect(openField()).toBeNull();
    const edited = withRows([ROWS[0] ?? '', String.raw`| **Write** it \| now | Ann | no |`]);
    expect(page.changes).toEqual([edited]);
    await userEvent.keyboard('{Control>}z{/Control}');
    expect(page.editor.getValue()).toBe(DOCUMENT);
  });

  test('hands over to its neighbours, up to the ends of the table', async () => {
    await userEvent.click(cell(1, 0));
    await userEvent.keyboard('{Shift>}{Tab}{/Shift}?{Tab}1{Tab}2{Shift>}{Tab}{/Shift}3{Enter}');
    expect(page.editor.getValue()).toBe(
      withRows(
        [HEADER[0] ?? '', '| Task | Owner | Done? |'],
        [ROWS[0] ?? '', '| **Write**13 | Ann2 | no |'],
      ),
    );
    await userEvent.click(cell(3, 2));
    await userEvent.keyboard('x{Tab}');
    expect(openField()).toBeNull();
    expect(selectedCells()).toEqual(['x']);
  });

  test('takes back what was written before, while nothing is typed in it', async () => {
    await userEvent.click(cell(1, 0));
    await userEvent.keyboard(' it{Tab}a{Control>}z{/Control}');
    expect([openField()?.value, page.changes.length]).toEqual(['Ann', 1]);
    await userEvent.keyboard('{Control>}z{/Control}');
    expect([page.editor.getValue(), selectedCells()]).toEqual([DOCUMENT, ['Write']]);
    await userEvent.keyboard('!{Enter}');
    expect(page.editor.getValue()).toBe(withRows(['**Write**', '**Write**!']));

    await userEvent.click(find('.cm-line:last-child'));
    await userEvent.keyboard('{End}?');
    await userEvent.click(cell(1, 0));
    await userEvent.keyboard('{Control>}z{/Control}!');
    expect(page.editor.getValue()).toBe(`${withRows(['**Write**', '**Write**!'])}!`);
  });

  test('is given up with Escape, which leaves the cursor below the table', async () => {
    await userEvent.click(cell(1, 1));
    await userEvent.keyboard('a{Escape}');
    expect([cell(1, 1).textContent, selectedCells(), page.changes]).toEqual(['Ann', [], []]);
    await userEvent.keyboard('Below');
    expect(page.editor.getValue()).toBe(DOCUMENT.replace('\n\nThe end', '\n\nBelow\n\nThe end'));
  });

  test('takes a line break, and goes on below it', async () => {
    await userEvent.click(cell(1, 1));
    await userEvent.keyboard('{Shift>}{Enter}{/Shift}and Bo{Enter}');
    expect(page.changes).toEqual([DOCUMENT.replace('Ann', 'Ann<br>and Bo')]);
  });

  test('takes a picture behind its words, also when those go on before it is there', async () => {
    let answer = (_tag: string) => {};
    const stored = new Promise<string>((resolve) => (answer = resolve));
    page = await openEditor(DOCUMENT, { onPasteImage: () => stored });
    await userEvent.click(cell(1, 1));
    await userEvent.keyboard(' Lee');
    paste(page, '', new File(['x'], 'a.png', { type: 'image/png' }));
    await userEvent.keyboard(' Jr.{Shift>}{Tab}{/Shift} it{Enter}');
    answer('<img src="a|b.png">');
    const row = String.raw`| **Write** it | Ann Lee Jr. <img src="a\|b.png"> | no |`;
    await expect.poll(() => page.editor.getValue()).toBe(withRows([ROWS[0] ?? '', row]));
    await userEvent.keyboard('!{Enter}');
    expect(page.editor.getValue()).toContain('| **Write** it! | Ann Lee');
  });

  test('leaves its keys to an input method', async () => {
    await userEvent.click(cell(1, 1));
    for (const key of ['Enter', 'Escape', 'Tab', 'ArrowDown']) {
      // Safari sends the last one after the composition.
      for (const composing of [{ isComposing: true }, { keyCode: 229 }]) {
        const init = { key, ...composing, bubbles: true, cancelable: true };
        expect(openField()?.dispatchEvent(new KeyboardEvent('keydown', init))).toBe(true);
      }
    }
    expect(openField()?.value).toBe('Ann');
  });

  test.each<[event: string, leave: () => unknown]>([
    ['the focus goes elsewhere', () => openField()?.blur()],
    ['the mode changes', () => page.setMode('source')],
    ['editing is switched off', () => page.editor.setEditable(false)],
    ['the page clears the selection', () => page.editor.clearLiveContextSelection()],
    ['another cell is pressed', () => userEvent.click(cell(2, 2))],
    ['its own edge is pressed', () => userEvent.click(cell(1, 1), { position: { x: 5, y: 3 } })],
    ['a tool is pressed', () => press('align-action="center"')],
    ['the tools are closed', () => press('toolbar-close')],
  ])('keeps what was typed when %s', async (_event, leave) => {
    await userEvent.click(cell(1, 1));
    await userEvent.keyboard('a');
    await leave();
    await expect.poll(() => page.editor.getValue()).toContain('| **Write** | Anna | no |');
  });

  test('is saved while somebody types on', async () => {
    await userEvent.click(cell(1, 1));
    await userEvent.keyboard(' and ');
    page.editor.saveOpenCell();
    expect(page.changes).toEqual([DOCUMENT.replace('Ann', 'Ann and')]);
    await expect.poll(() => document.activeElement === openField()).toBe(true);
    await userEvent.keyboard('Bo{Enter}');
    expect(page.editor.getValue()).toBe(DOCUMENT.replace('Ann', 'Ann and Bo'));
  });

  test('moves along while others write above it and in its table', async () => {
    await userEvent.click(cell(2, 0));
    await userEvent.keyboard('y');
    const newer = `Others were here.\n\n${withRows([ROWS[0] ?? '', '| New | Di | no |\n| Write | Ed | no |'])}`;
    page.editor.setValue(newer, { preserveSelection: true });
    await expect.poll(() => document.activeElement === openField()).toBe(true);
    await userEvent.keyboard('{ArrowLeft}il{Enter}');
    expect(page.editor.getValue()).toBe(newer.replace('Read', 'Readily'));
  });
});

test('an open cell follows its column, and keeps what others write in it', async () => {
  const typeWhile = async (newer: string) => {
    await userEvent.click(cell(1, 0));
    await userEvent.keyboard(' now');
    page.editor.setValue(newer, { preserveSelection: true });
    await expect.poll(() => document.activeElement).not.toBe(document.body);
    await userEvent.keyboard('!');
  };
  const numbered = DOCUMENT.replace(/^\|(?!-)/gm, '| 1 |').replace('|---', '|---|---');
  await typeWhile(numbered.replace('Write**', 'Write** it'));
  await userEvent.keyboard('{Enter}');
  expect(page.editor.getValue()).toBe(numbered.replace('Write**', 'Write** it now!'));

  page = await openEditor(DOCUMENT);
  const shorter = DOCUMENT.replace(/^\|[^|]*/gm, '');
  await typeWhile(shorter);
  expect(page.editor.getValue()).toBe(shorter.replace('\n\nThe', '\n\n**Write** now!\n\nThe'));
});

describe('a text that is typed while others delete its row', () => {
  const type = async (newer: string) => {
    await userEvent.click(cell(2, 0));
    await userEvent.keyboard('i');
    page.editor.setValue(newer, { preserveSelection: true });
    await expect.poll(() => page.editor.getValue()).toContain('Read');
  };

  test.each([
    ['in the middle', [ROWS[0], ROWS[2]], 1],
    ['at the end', [ROWS[0]], 1],
    ['alone', [], 0],
  ])('brings the row back %s, and stays open', async (_place, rows, index) => {
    const withTable = (lines: readonly unknown[]) =>
      ['# Plan', '', ...HEADER, ...lines, '', 'The end.'].join('\n');
    await type(withTable(rows));
    await userEvent.keyboard('ly{Enter}');
    expect(page.editor.getValue()).toBe(
      withTable(rows.toSpliced(index, 0, '| Readily | Bo | yes |')),
    );
  });

  test.each(['{Escape}', '{Backspace}{Enter}'])('takes the row along with %s', async (keys) => {
    const newer = withRows([`${ROWS[1]}\n`, '']);
    await type(newer);
    await userEvent.keyboard(keys);
    expect([page.editor.getValue(), openField()]).toEqual([newer, null]);
  });

  test('takes the row along when a cell below is pressed, which then opens', async () => {
    const newer = withRows([`${ROWS[1]}\n`, '']);
    await type(newer);
    await userEvent.keyboard('{Backspace}');
    await userEvent.click(cell(3, 1));
    await userEvent.keyboard('!{Enter}');
    expect(page.editor.getValue()).toBe(newer.replace('Cy', 'Cy!'));
  });

  test('begins below the table where nothing was typed before', async () => {
    const newer = withRows([`${ROWS[1]}\n`, '']);
    await userEvent.click(find('.cm-line:last-child'));
    await userEvent.click(cell(2, 0));
    page.editor.setValue(newer, { preserveSelection: true });
    await expect.poll(openField).toBeNull();
    await userEvent.keyboard('Read');
    expect(page.editor.getValue()).toBe(newer.replace('\n\nThe', '\n\nRead\n\nThe'));
  });

  test('stands for itself where the table is gone', async () => {
    await type('# Plan\n\nThe end.');
    await userEvent.keyboard('ly');
    expect(page.editor.getValue()).toBe('# Plan\n\nReadily\n\nThe end.');
  });
});

test("a cell's menu leaves the keys to the text", async () => {
  await userEvent.click(find('.cm-line:last-child'));
  await userEvent.keyboard('{End} A');
  await userEvent.click(cell(1, 0), { button: 'right' });
  await userEvent.keyboard('B');
  expect(page.editor.getValue()).toBe(`${DOCUMENT} AB`);
});

describe('selected cells', () => {
  test('take keys in place of the text at the cursor', async () => {
    await userEvent.dragAndDrop(cell(1, 0), cell(2, 1));
    expect(selectedCells()).toEqual(['Write', 'Ann', 'Read', 'Bo']);
    // What is typed goes into the first one.
    await userEvent.keyboard('x{Enter}');
    const typed = [ROWS[0] ?? '', '| **Write**x | Ann | no |'] as const;
    expect(page.changes).toEqual([withRows(typed)]);

    await userEvent.keyboard('{ArrowDown}{ArrowDown}{ArrowRight}{ArrowRight}');
    await expect.poll(selectedCells).toEqual(['']);
    await userEvent.keyboard('{ArrowUp}!{Enter}');
    const both = withRows(typed, [ROWS[1] ?? '', '| Read | Bo | yes! |']);
    expect(page.editor.getValue()).toBe(both);
  });

  test('are left for the next column to the left in a Hebrew table', async () => {
    page = await openEditor('| אחד | שתיים | שלוש |\n|---|---|---|\n| 1 | 2 | 3 |');
    await userEvent.dragAndDrop(cell(1, 0), cell(1, 1));
    await userEvent.keyboard('{ArrowLeft}');
    await expect.poll(selectedCells).toEqual(['3']);
  });

  test('take the words of an input method', async () => {
    await userEvent.dragAndDrop(cell(1, 1), cell(2, 1));
    const { send } = cdp();
    const firstKey = { type: 'rawKeyDown', key: 'Process', windowsVirtualKeyCode: 229 } as const;
    await send('Input.dispatchKeyEvent', firstKey);
    await send('Input.imeSetComposition', { text: 'ni', selectionStart: 2, selectionEnd: 2 });
    await send('Input.insertText', { text: '你' });
    await userEvent.keyboard('{Enter}');
    expect(page.changes).toEqual([DOCUMENT.replace('Ann', 'Ann你')]);
  });

  test('stay the same when a menu of the system took the release of the press', async () => {
    const [from, to] = [cell(1, 1), cell(3, 1)].map((at) => at.getBoundingClientRect());
    const tell = (type: string, buttons: number, at?: DOMRect) =>
      cell(1, 1).dispatchEvent(
        new PointerEvent(type, {
          bubbles: true,
          buttons,
          clientX: (at?.x ?? 0) + 9,
          clientY: (at?.y ?? 0) + 9,
        }),
      );
    tell('pointerdown', 1, from);
    tell('pointermove', 0, to);
    expect(selectedCells()).toEqual(['Ann']);
  });

  test('take an emoji from the list of the system, which has no key', async () => {
    await userEvent.dragAndDrop(cell(1, 1), cell(2, 1));
    await cdp().send('Input.insertText', { text: '✅' });
    await userEvent.keyboard('{Enter}');
    expect(page.changes).toEqual([DOCUMENT.replace('Ann', 'Ann✅')]);
  });

  test('are left by keys that lead further than a row', async () => {
    await userEvent.click(cell(1, 1));
    await userEvent.keyboard('{Enter}{End}');
    await expect.poll(selectedCells).toEqual(['no']);
    await userEvent.keyboard('{Shift>}{Home}{/Shift}');
    await expect.poll(selectedCells).toEqual(['Write', 'Ann', 'no']);
    await userEvent.keyboard('{Control>}{ArrowRight}{/Control}');
    await expect.poll(selectedCells).toEqual([]);
    await userEvent.keyboard('!');
    expect(page.editor.getValue()).toBe(DOCUMENT.replace('The', 'The!'));
  });

  test('are left for their neighbours with Tab', async () => {
    await userEvent.click(cell(1, 1));
    await userEvent.keyboard('{Enter}{Tab}');
    await expect.poll(selectedCells).toEqual(['no']);
    await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
    await expect.poll(selectedCells).toEqual(['Ann']);
  });

  test.each(['{Delete}', '{Backspace}', '{Control>}x{/Control}'])(
    'are emptied by %s, and by no other text',
    async (keys) => {
      await userEvent.dragAndDrop(cell(1, 0), cell(2, 1));
      await userEvent.keyboard(keys);
      const emptied = withRows([ROWS[0] ?? '', '|  |  | no |'], [ROWS[1] ?? '', '|  |  | yes |']);
      expect(page.changes).toEqual([emptied]);
      await userEvent.keyboard('{Control>}z{/Control}');
      expect(page.editor.getValue()).toBe(DOCUMENT);
    },
  );

  test('give the keys to what is dropped into the text', async () => {
    await userEvent.click(cell(1, 1));
    await userEvent.keyboard(' Lee');
    dropAt(page, DOCUMENT.length, ' Soon');
    await userEvent.keyboard('{End}!');
    expect(page.editor.getValue()).toBe(`${DOCUMENT.replace('Ann', 'Ann Lee')} Soon!`);
  });

  test('come back as they were where they are pasted', async () => {
    await userEvent.dragAndDrop(cell(1, 0), cell(2, 0));
    await userEvent.cut();
    await userEvent.click(cell(2, 1));
    await userEvent.paste();
    expect(page.editor.getValue()).toBe(
      withRows(
        [ROWS[0] ?? '', '|  | Ann | no |'],
        [ROWS[1] ?? '', '|  | **Write** | yes |'],
        [ROWS[2] ?? '', '|  | Read ||'],
      ),
    );
    await userEvent.keyboard('{Control>}zz{/Control}');
    expect(page.editor.getValue()).toBe(DOCUMENT);
  });

  test.each([
    ['a\tb\r\n"c\n""d"""\te|f\r\n', '', ['| a | b | no |', String.raw`| c<br>"d" | e\|f | yes |`]],
    ['a\nb', '<table><tr><td>a<tr><td>b</table>', ['| a | Ann | no |', '| b | Bo | yes |']],
    ['a\nb', '<p>a<p>b', ['| **Write**a b | Ann | no |', ROWS[1]]],
    ['1\t2\t3\t4', '', ['| **Write**1\t2\t3\t4 | Ann | no |', ROWS[1]]],
  ])('take %j from elsewhere cell by cell as far as they reach', async (text, html, rows) => {
    await userEvent.click(cell(1, 0));
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', text);
    clipboardData.setData('text/html', html);
    const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
    // What nobody takes goes into the field.
    if (openField()?.dispatchEvent(event)) document.execCommand('insertText', false, text);
    await userEvent.keyboard('{Enter}');
    expect(page.editor.getValue().split('\n').slice(4, 6)).toEqual(rows);
  });

  test('are copied, and what is pasted goes into one of them', async () => {
    await userEvent.dragAndDrop(cell(1, 0), cell(2, 1));
    const clipboardData = new DataTransfer();
    const copy = new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true });
    document.activeElement?.dispatchEvent(copy);
    expect(clipboardData.getData('text/plain')).toBe('Write\tAnn\nRead\tBo');

    await userEvent.click(find('.cm-line:last-child'));
    await userEvent.keyboard('{Shift>}{Home}{/Shift}');
    await userEvent.copy();
    await userEvent.click(cell(1, 2));
    await userEvent.keyboard('{Enter}');
    await userEvent.paste();
    await userEvent.keyboard('{Enter}');
    expect(page.changes).toEqual([withRows([ROWS[0] ?? '', '| **Write** | Ann | noThe end. |'])]);
  });

  test('are formatted from the toolbar, each press a step of its own', async () => {
    await userEvent.dragAndDrop(cell(1, 0), cell(2, 0));
    expect(find('.is-bold').getAttribute('aria-pressed')).toBe('mixed');
    await press('format-action="bold"');
    await press('menu-toggle="text-color"');
    await press('color-action="#dc2626"');
    await press('align-action="right"');
    const red = '<span style="color: #dc2626;">';
    expect(page.editor.getValue()).toBe(
      withRows(
        ['|---|', '|---:|'],
        ['**Write**', `**${red}Write</span>**`],
        ['Read', `**${red}Read</span>**`],
      ),
    );
    await expect.poll(selectedCells).toEqual(['Write', 'Read']);
    await userEvent.keyboard('{Control>}zz{/Control}');
    expect(page.editor.getValue()).toBe(withRows(['Read', '**Read**']));
  });

  test('lose their colours again', async () => {
    await userEvent.dragAndDrop(cell(1, 0), cell(2, 0));
    for (const palette of ['text-color', 'highlight']) {
      const action = palette.replace('text-', '');
      for (const choice of [`${action}-action^="#"`, `${action}-action="clear"`]) {
        await press(`menu-toggle="${palette}"`);
        await press(choice);
      }
    }
    expect(page.changes).toHaveLength(4);
    expect(page.editor.getValue()).toBe(DOCUMENT);
  });

  test('of one column carry it to another place', async () => {
    await userEvent.click(cell(1, 0));
    expect(find('.cm-live-table-column-handle').hidden).toBe(true);
    await userEvent.dragAndDrop(cell(1, 0), cell(3, 0));
    await userEvent.dragAndDrop(find('.cm-live-table-column-handle'), cell(1, 2));
    expect(page.editor.getValue().split('\n').slice(2, 7)).toEqual([
      '| Owner | Done | Task |',
      '|:---:|---|---|',
      '| Ann | no | **Write** |',
      '| Bo | yes | Read |',
      '| Cy ||  |',
    ]);
    expect(selectedCells()).toEqual(['Write', 'Read', '']);
  });

  test('end with a press on the text', async () => {
    await userEvent.click(cell(1, 0));
    await userEvent.click(find('.cm-line:last-child'));
    expect([selectedCells(), find('.cm-live-table-format-toolbar').hidden]).toEqual([[], true]);
  });

  test('have no tools in a document that may not be changed', async () => {
    page.editor.setEditable(false);
    await userEvent.click(cell(1, 0));
    expect([selectedCells(), openField()]).toEqual([['Write'], null]);
    expect(find('.cm-live-table-format-toolbar').hidden).toBe(true);
  });
});

test('a table keeps its place while it is drawn anew', async () => {
  const columns = Array.from({ length: 12 }, (_, column) => `Column ${column}`).join(' | ');
  const separator = '---|'.repeat(12);
  const rows = Array.from({ length: 40 }, () => `| ${columns} |`).join('\n');
  page = await openEditor(`| ${columns} |\n|${separator}\n${rows}`);
  cell(30, 9).scrollIntoView({ block: 'center', inline: 'center' });
  const place = (): unknown => cell(30, 9).getBoundingClientRect().toJSON();
  const before = place();
  await userEvent.click(cell(30, 9));
  await userEvent.keyboard('0{Enter}');
  expect(place()).toEqual(before);
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(place()).toEqual(before);
});
