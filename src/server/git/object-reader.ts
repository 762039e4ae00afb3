// To start Git takes longer than to read a file of a commit, and the server stands still meanwhile. So
// one Git stays for a while and reads what is asked for next.
import { letGo, spawnApart } from '../talking-command.js';
import { gitEnvironmentIn } from './git-command.js';

/** On Windows nobody else can tidy up the repository's objects until it ends. */
const IDLE_MS = 20_000;

/** The text of a file; null for anything else. */
type Answer = string | null;

interface ObjectReader {
  readonly root: string;
  readonly read: (name: string) => Promise<Answer>;
  readonly end: () => void;
}

let current: ObjectReader | null = null;

/** Git answers with a line, which ends with the size of what it found, and then with that. */
async function* answersIn(output: AsyncIterable<Buffer>): AsyncGenerator<Answer, undefined> {
  let chunks: Buffer[] = [];
  let length = 0;
  let wanted = 1;
  for await (const chunk of output) {
    chunks.push(chunk);
    length += chunk.length;
    while (length >= wanted) {
      const bytes = Buffer.concat(chunks);
      const start = bytes.indexOf('\n') + 1;
      const line = bytes.toString('utf8', 0, start);
      const [, type, size = -1] = /^\w+ (\w+) (\d+)\n$/.exec(line) ?? [];
      const end = start + Number(size) + 1;
      wanted = start === 0 ? length + 1 : end;
      chunks = [bytes];
      if (length < wanted) break;
      yield type === 'blob' ? bytes.toString('utf8', start, end - 1) : null;
      chunks = [bytes.subarray(end)];
      length -= end;
      wanted = 1;
    }
  }
}

function startReader(root: string): ObjectReader {
  const git = spawnApart('git', ['cat-file', '--batch'], {
    cwd: root,
    env: gitEnvironmentIn(root),
  });
  git.stderr.resume();
  const end = () => {
    git.stdin.end();
    if (current === reader) current = null;
  };
  git.on('error', end);
  git.on('exit', end);
  git.stdin.on('error', end);
  // It keeps no program from ending, and ends with it.
  letGo(git);

  const answers = answersIn(git.stdout);
  const idle = setTimeout(end, IDLE_MS).unref();
  const reader: ObjectReader = {
    root,
    async read(name) {
      idle.refresh();
      git.stdin.write(`${name}\n`);
      return (await answers.next()).value ?? null;
    },
    end,
  };
  return reader;
}

/** Null where there is no such file, or Git has to say itself why it cannot tell. */
export async function readCommittedFile(
  root: string,
  commit: string,
  path: string,
): Promise<string | null> {
  // It would be two questions.
  const name = `${commit}:${path}`;
  if (name.includes('\n')) return null;
  if (current?.root !== root) current?.end();
  try {
    current ??= startReader(root);
    return await current.read(name);
  } catch {
    return null;
  }
}
