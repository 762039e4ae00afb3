import { insertNewlineAndIndent } from '@codemirror/commands';
import type { StateCommand } from '@codemirror/state';
import { expect, test } from 'vitest';
import { renderMarkdown } from '../../../content/markdown/renderer.js';
import { pastesFit } from '../insertion/pasted-lines.js';
import { continueMarkup } from '../markdown-syntax.js';
import { backspaceAtMarker, deleteBeforeMarker, enterAtMarker } from '../markers/marker-keys.js';
import { stateOf } from '../testing/written-text.js';
import { moveItem } from './move-item.js';
import { belongingsStay } from './removed-lines.js';
import { reorder } from './reorder.js';

/** An item as it is published: its own texts, and the items in it. */
interface Item {
  readonly texts: string[];
  readonly items: Item[];
}

function published(text: string): { readonly items: Item[]; readonly texts: readonly string[] } {
  const open: Item[] = [{ texts: [], items: [] }];
  const texts: string[] = [];
  const html = renderMarkdown(text).replace(/<button.*?<\/button>/g, '');
  for (const [, tag, content = ''] of html.matchAll(/<(\/?\w+)[^>]*>([^<]*)/g)) {
    if (tag === 'li') {
      const item = { texts: [], items: [] };
      open.at(-1)?.items.push(item);
      open.push(item);
    } else if (tag === '/li') {
      open.pop();
    }
    const words = content.trimEnd().replace('[ ] ', '');
    if (words === '') continue;
    open.at(-1)?.texts.push(words);
    texts.push(words);
  }
  return { items: open[0]?.items ?? [], texts };
}

/** By hand: `LISTS=300 SEED=7 npx vitest run published-lists`. */
let seed = Number(process.env['SEED'] ?? 1);

/** From 0 to 1, the same in every run. */
function random(): number {
  seed = (seed * 48271) % 2147483647;
  return seed / 2147483647;
}

const MARKERS: readonly ((index: number) => string)[] = [
  () => '- ',
  (index) => `${index + 1}. `,
  () => '- [ ] ',
  () => '1. ',
  () => '*   ',
  (index) => `${index + 1}) `,
  (index) => `${index + 8}. `,
];

/** A list as people write it: nested by a step, or else as deep as its text, and with more in its items. */
function randomList(step: string, margin = '', name = 'item'): string[] {
  // A step that is less than a marker nests nothing, and right below a text lists begin with 1.
  const markers = MARKERS.slice(0, step !== '' ? 3 : margin === '' ? undefined : -1);
  const markerOf = markers[Math.floor(random() ** 2 * markers.length)] ?? (() => '- ');
  const isLoose = random() < 0.2;
  return Array.from({ length: Math.ceil(random() * 4) }, (_, index) => {
    const marker = markerOf(index);
    const inner = margin + (step || ' '.repeat(marker.replace('[ ] ', '').length));
    const ownName = `${name}${index}`;
    return [
      `${margin}${marker}${ownName};`,
      ...(random() < 0.15 ? ['', `${inner}more`] : []),
      ...(random() < 0.1 ? ['', `${inner}> said`] : []),
      ...(random() < 0.15 ? ['', `${inner}~~~`, `${inner}  code`, `${inner}~~~`] : []),
      ...(name.length < 7 && random() < 0.4 ? randomList(step, inner, ownName) : []),
      ...(isLoose ? [''] : []),
    ];
  }).flat();
}

/** Items from the outermost one inwards, each with its place in its list. */
interface ListPlace {
  readonly list: Item[];
  readonly index: number;
}

function pathTo(list: Item[], text: string): readonly ListPlace[] {
  for (const [index, { texts, items }] of list.entries()) {
    const inner = texts[0] === text ? [] : pathTo(items, text);
    if (texts[0] === text || inner.length > 0) return [{ list, index }, ...inner];
  }
  return [];
}

const enter: StateCommand = (target) =>
  [enterAtMarker, continueMarkup, insertNewlineAndIndent].some((command) => command(target));

const write: StateCommand = ({ state, dispatch }) => {
  dispatch(state.update(state.replaceSelection('new')));
  return true;
};

const lineAbove: StateCommand = ({ state, dispatch }) => {
  const { from } = state.doc.lineAt(state.selection.main.head);
  dispatch(state.update({ selection: { anchor: from - 1 } }));
  return true;
};

const cutLine: StateCommand = ({ state, dispatch }) => {
  const { from, to } = state.doc.lineAt(state.selection.main.head);
  const changes = { from, to: Math.min(to + 1, state.doc.length) };
  dispatch(state.update({ changes, userEvent: 'delete.cut' }));
  return true;
};

const pasteItems: StateCommand = ({ state, dispatch }) => {
  const change = state.replaceSelection('    1. one\n       - two');
  dispatch(state.update(change, { userEvent: 'input.paste' }));
  return true;
};

function press(text: string, position: number, keys: readonly StateCommand[]): string {
  let state = stateOf(`${text.slice(0, position)}|${text.slice(position)}`, [
    belongingsStay,
    pastesFit,
  ]);
  for (const key of keys) {
    key({
      state,
      dispatch: (transaction) => {
        ({ state } = transaction);
      },
    });
  }
  return state.doc.toString();
}

const COUNT = Number(process.env['LISTS'] ?? 20);

const LISTS = Array.from({ length: COUNT }, (_, index) => {
  const lines = randomList(['', '    ', '\t', '   '][index % 4] ?? '');
  const text = index % 4 !== 2 && random() < 0.2 ? lines.map((line) => `> ${line}`) : lines;
  return ['Above', '', ...text, ...(random() < 0.5 ? ['', 'Below'] : [])].join('\n');
});

test.each<[string, readonly StateCommand[], (path: readonly ListPlace[]) => void]>([
  [
    'Tab moves an item into the one above',
    [moveItem('indent')],
    ([...path]) => {
      const { list = [], index = 0 } = path.at(-1) ?? {};
      if (index > 0) list[index - 1]?.items.push(...list.splice(index, 1));
    },
  ],
  [
    'Shift+Tab moves an item out, and those below into it',
    [moveItem('outdent')],
    (path) => {
      const [outer, inner] = path.slice(-2);
      const [item, ...below] = (inner && inner.list.splice(inner.index)) ?? [];
      if (!item) return;
      item.items.push(...below);
      outer?.list.splice(outer.index + 1, 0, item);
    },
  ],
  [
    'Alt+ArrowUp moves an item past the one above, or the one around it',
    [reorder('above')],
    (path) => {
      const [outer, inner] = path.slice(-2);
      const { list = [], index = 0 } = path.at(-1) ?? {};
      const item = list.splice(index, 1);
      if (index === 0 && inner) outer?.list.splice(outer.index, 0, ...item);
      else list.splice(Math.max(0, index - 1), 0, ...item);
    },
  ],
  [
    'Alt+ArrowDown moves an item past the one below, or the one around it',
    [reorder('below')],
    (path) => {
      const [outer, inner] = path.slice(-2);
      const { list = [], index = 0 } = path.at(-1) ?? {};
      const item = list.splice(index, 1);
      if (index === list.length && inner) outer?.list.splice(outer.index + 1, 0, ...item);
      else list.splice(index + 1, 0, ...item);
    },
  ],
  [
    'A line that is cut leaves what belonged to its item, one level out',
    [cutLine],
    (path) => {
      const [outer, inner] = path.slice(-2);
      const { list = [], index = 0 } = path.at(-1) ?? {};
      const [item] = list.splice(index, 1);
      if (inner) outer?.list[outer.index]?.texts.push(...(item?.texts.slice(1) ?? []));
      list.splice(index, 0, ...(item?.items ?? []));
    },
  ],
  [
    'Items that are pasted before the words of one come above it',
    [pasteItems],
    (path) => {
      const { list, index = 0 } = path.at(-1) ?? {};
      list?.splice(index, 0, { texts: ['one'], items: [{ texts: ['two'], items: [] }] });
    },
  ],
  [
    'Enter before the words makes room for an item above',
    [enter, lineAbove, write],
    (path) => path.at(-1)?.list.splice(path.at(-1)?.index ?? 0, 0, { texts: ['new'], items: [] }),
  ],
])('%s', (_name, keys, change) => {
  for (const text of LISTS) {
    for (const { 0: name, index } of text.matchAll(/item\d+;/g)) {
      const { items } = published(text);
      change(pathTo(items, name));
      const after = press(text, index, keys);
      expect(published(after).items, `${name} in\n${text}\n\n${after}`).toEqual(items);
    }
  }
});

test.each([
  ['Backspace before the words', [backspaceAtMarker], false],
  ['Enter, Backspace and a text', [enter, backspaceAtMarker, write], true],
  ['Enter on all levels and a text', [enter, enter, enter, enter, enter, write], true],
])('%s: no text becomes part of another', (_name, keys, isBehind) => {
  for (const text of LISTS) {
    const { texts } = published(text);
    for (const { 0: name, index } of text.matchAll(/item\d+;(?=\n[> \t]*[^\s>])/g)) {
      const after = press(text, isBehind ? index + name.length : index, keys);
      const place = texts.indexOf(name) + 1;
      const meant = isBehind ? texts.toSpliced(place, 0, 'new') : texts;
      expect(published(after).texts, `${name} in\n${text}\n\n${after}`).toEqual(meant);
    }
  }
});

test('Delete joins the words of two items, and no others', () => {
  for (const text of LISTS) {
    const { texts } = published(text);
    for (const match of text.matchAll(/(item\d+;)(?=\n[> \t]*(?:-|\d\.) (item\d+;))/g)) {
      const [, one = '', other = ''] = match;
      const after = press(text, match.index + one.length, [deleteBeforeMarker]);
      const meant = texts.toSpliced(texts.indexOf(one), 2, one + other);
      expect(published(after).texts, `${one} in\n${text}\n\n${after}`).toEqual(meant);
    }
  }
});

function without(items: readonly Item[], gone: ReadonlySet<string>): Item[] {
  return items.flatMap((item) => {
    const inner = without(item.items, gone);
    return gone.has(item.texts[0] ?? '') ? inner : [{ texts: item.texts, items: inner }];
  });
}

test.each([
  ['Lines that are deleted leave all others where they belong', false],
  ['Words that are joined take along what belonged to the last ones', true],
])('%s', (_name, isJoined) => {
  for (const text of LISTS) {
    const lines = [...text.matchAll(/^.*(item\d+;)$/gm)];
    for (const [index, line] of lines.entries()) {
      const count = Math.ceil(random() * 4);
      const next = lines[index + count];
      if (!next) continue;
      const names = lines.slice(index, index + count + 1).map(([, name = '']) => name);
      const from = line.index + (isJoined ? line[0].length : 0);
      const to = next.index + (isJoined ? next[0].indexOf('item') : 0);
      const marked = `${text.slice(0, from)}|${text.slice(from, to)}|${text.slice(to)}`;
      const state = stateOf(marked, belongingsStay);
      const { newDoc } = state.update(state.replaceSelection(''), { userEvent: 'delete' });

      const { items } = published(text);
      const [one, other] = [names[0], names.at(-1)].map((name = '') => {
        const { list = [], index: place = 0 } = pathTo(items, name).at(-1) ?? {};
        return list[place];
      });
      if (isJoined && one && other) {
        one.items.unshift(...other.items.splice(0));
        one.texts.splice(0, Infinity, names[0] + (names.at(-1) ?? ''), ...other.texts.slice(1));
      }
      const gone = new Set(isJoined ? names.slice(1) : names.slice(0, -1));
      const after = newDoc.toString();
      expect(published(after).items, `${marked}\n\n${after}`).toEqual(without(items, gone));
    }
  }
});
