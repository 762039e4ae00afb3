import { readFileSync } from 'node:fs';
import { createInterface } from 'node:readline';
import type { Readable, Writable } from 'node:stream';
import { isMenu } from '../menus.js';
import type { Menu, MenuItem, MessageBox } from '../types.js';

interface Terminal {
  /** Null when nobody can answer any more, as from the next one. */
  readonly messageBox: (box: MessageBox) => Promise<number | null>;
  /** Empty when the user gives none. */
  readonly askForPath: (title: string, proposal?: string) => Promise<string | null>;
  readonly say: (text: string) => void;
  /** Whether it reads what is typed; dialogs that wait for an answer get none where it does not. */
  readonly listen: (isMeant: boolean) => void;
}

interface TerminalOptions {
  readonly input: Readable;
  readonly output: Writable;
  readonly menus: () => readonly Menu[];
  readonly chooseItem: (labels: readonly string[]) => boolean;
  readonly press: (keys: string) => void;
}

interface Question {
  readonly text: string;
  /** False when the answer is none; null: nobody can answer any more. */
  readonly answer: (line: string | null) => boolean;
}

const LABEL_SEPARATOR = ' > ';

function menuLines(items: readonly MenuItem[], path: readonly string[] = []): readonly string[] {
  return items.flatMap((item) => {
    if (item === 'separator') return [];
    const labels = [...path, item.label];
    if (isMenu(item)) return menuLines(item.items, labels);
    return 'role' in item || item.enabled ? [`menu ${labels.join(LABEL_SEPARATOR)}`] : [];
  });
}

/** Whether what is typed in the terminal is meant for this program. The system stops others that read it. */
export function hasTerminal(): boolean {
  const status = readFileSync('/proc/self/stat', 'utf8');
  const [, , group, , , foreground] = status.slice(status.lastIndexOf(')') + 2).split(' ');
  return group === foreground;
}

/**
 * Dialogs and menu of an app whose windows have neither. Each line that is typed answers the dialog
 * that came first; "menu" lists the items, "menu File > Export PDF..." chooses one, and
 * "key Control+O" presses a key.
 */
export function createTerminal({
  input,
  output,
  menus,
  chooseItem,
  press,
}: TerminalOptions): Terminal {
  const questions: Question[] = [];
  let isOpen = true;

  const say = (text: string) => void output.write(`${text}\n`);
  const ask = (question: Question) => {
    if (!isOpen) {
      question.answer(null);
      return;
    }
    questions.push(question);
    if (questions.length === 1) say(question.text);
  };
  const answer = (line: string) => {
    if (questions[0]?.answer(line) !== false) questions.shift();
    if (questions[0]) say(questions[0].text);
  };

  const lines = createInterface({ input });
  lines.on('line', (line) => {
    const [, command, rest = ''] = /^(menu|key)(?: (.*))?$/.exec(line) ?? [];
    if (command === 'key') press(rest);
    else if (command !== 'menu') answer(line);
    else if (rest === '') say(menuLines(menus()).join('\n'));
    else if (!chooseItem(rest.split(LABEL_SEPARATOR))) say(`There is no "${rest}" now.`);
  });
  const listen = (isMeant: boolean) => {
    isOpen = isMeant && input.readable;
    if (isOpen) input.resume();
    else {
      input.pause();
      for (const question of questions.splice(0)) question.answer(null);
    }
  };
  lines.on('close', () => listen(false));
  // "nohup" gives a program an input that cannot be read.
  lines.on('error', () => listen(false));

  return {
    say,
    listen,
    messageBox: ({ message, detail, buttons }) =>
      new Promise((resolve) => {
        const choices = buttons.map((label, index) => `[${index + 1}] ${label}`).join('  ');
        ask({
          text: [message, detail, choices].filter(Boolean).join('\n'),
          answer: (line) => {
            const index = line === null ? null : Number(line) - 1;
            if (index !== null && buttons[index] === undefined) return false;
            resolve(index);
            return true;
          },
        });
      }),
    askForPath: (title, proposal = '') =>
      new Promise((resolve) => {
        ask({
          text: `${title}${proposal && ` [${proposal}]`}: type a path, or nothing to cancel`,
          answer: (line) => {
            resolve(line && line.trim());
            return true;
          },
        });
      }),
  };
}
