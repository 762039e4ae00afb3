import { existsSync, readdirSync } from 'node:fs';
import { appendFile, readdir } from 'node:fs/promises';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { isRecord, type JsonObject } from '../../../../public/json-value.js';
import type { Random } from '../../../testing/random.js';
import type { GitFixture } from './git-fixture.js';

/**
 * Waits, for a while at most, until the server moves files into place. A merge begins only while
 * nobody saves, and most can go wrong in the moments after that.
 */
export async function whenFilesMove(repoRoot: string, longest: number): Promise<void> {
  const moves = path.join(repoRoot, '.git/corvane-moves');
  const hasBegun = () =>
    existsSync(moves) &&
    readdirSync(moves).some((name) => existsSync(path.join(moves, name, 'journal.json')));
  for (const end = Date.now() + longest; Date.now() < end && !hasBegun();) await wait(2);
}

/** What a server answered, or null when it was killed before it could. */
interface ServerAnswer {
  readonly ok: boolean;
  readonly body: JsonObject;
}

/** Sends a request to whichever server runs at the moment. */
type AskServer = (address: string, body?: JsonObject) => Promise<ServerAnswer | null>;

export async function askServer(address: string, body?: JsonObject): Promise<ServerAnswer | null> {
  const post = {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
  };
  try {
    const response = await fetch(address, body && post);
    const text = await response.text();
    const value: unknown = text.startsWith('{') ? JSON.parse(text) : { error: text };
    return { ok: response.ok, body: isRecord(value) ? value : {} };
  } catch {
    return null;
  }
}

const PADDING = `\n${`${'.'.repeat(60)}\n`.repeat(12)}`;
/** User and agent have files of their own: nobody can keep them from overwriting each other. */
const FILES = {
  user: ['plan.md', 'notes/ideas.md'],
  agent: ['log.md', 'notes/agent.md'],
} as const;

/** The colleague has a line in each, far enough from the other for Git to merge them. */
export const BUSY_FILES: Readonly<Record<string, string>> = Object.fromEntries([
  ['links.md', '# Links\n'],
  ...Object.entries(FILES).flatMap(([person, files]) =>
    files.map((file) => [file, `${person}: ${PADDING}colleague: ${PADDING}`]),
  ),
]);

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

/**
 * People who all work at once: a user in the workbench, an agent beside it, and a colleague who
 * publishes. Each text holds a word of its own that can be looked for later.
 */
export function createBusyPeople({ user, colleague }: GitFixture, random: Random, ask: AskServer) {
  let words = 0;
  const newWord = (person: string) => `${person}${(words += 1)}x`;
  /**
   * The words of which one has to be there: the last one that was acknowledged, and those after it
   * that may have arrived although nobody said so. As long as none was, the empty word stands first.
   */
  const kept = new Map<string, readonly string[]>();
  const published = new Map<string, string>();
  const withLine = (text: string, person: string, word: string) =>
    text.replace(new RegExp(`^${person}: .*$`, 'm'), `${person}: ${word}`);

  async function save(place: string, file: string, word: string, change: (text: string) => string) {
    const address = `/api/document?file=${encodeURIComponent(file)}`;
    const present = await ask(address);
    const source = textOf(present?.body['source']);
    if (!present?.ok || source === '') return;
    const text = change(source);
    const body = { source: text, baseHash: textOf(present.body['sourceHash']) };
    kept.set(place, [...(kept.get(place) ?? ['']), word]);
    const answer = await ask(address, body);
    if (answer?.ok) kept.set(place, [word]);
  }

  async function editDocument() {
    const file = random.pick(FILES.user);
    const word = newWord('user');
    await save(`${file} user`, file, word, (text) => withLine(text, 'user', word));
  }

  async function writeDraft() {
    const word = newWord('draft');
    const created = await ask('/api/create-document', { directory: '', name: word });
    if (!created?.ok) return;
    const file = textOf(created.body['path']);
    await save(word, file, word, (text) => `${text}${word}\n`);
    await save(`link ${word}`, 'links.md', word, (text) => `${text}\n[${word}](${file})\n`);
    await wait(random.below(300));
    await rename(file, `moved ${word}.md`);
  }

  async function rename(file: string, name: string) {
    const request = { path: file, name };
    const preview = await ask('/api/rename-file', request);
    const fingerprint = textOf(preview?.body['fingerprint']);
    if (fingerprint !== '') await ask('/api/rename-file', { ...request, fingerprint });
  }

  async function renamePrivateFile() {
    const folder = random.pick(['', 'private/']);
    const files = await readdir(path.join(user.root, folder));
    const file = files.find((name) => name.startsWith('ignored'));
    const name = `ignored ${newWord('name')}.${random.pick(['log', 'md'])}`;
    if (file !== undefined) await rename(folder + file, name);
  }

  async function agentEdits() {
    const file = random.pick(FILES.agent);
    const word = newWord('agent');
    // What it read before it wrote could be older than the last merge, and nobody could tell.
    await appendFile(path.join(user.root, file), `${word}\n`);
    kept.set(word, [word]);
  }

  async function colleaguePublishes() {
    await colleague.git('fetch', '--quiet');
    await colleague.git('reset', '--quiet', '--hard', 'origin/main');
    const file = random.pick([...FILES.user, ...FILES.agent]);
    const word = newWord('colleague');
    const text = withLine(await colleague.read(file), 'colleague', word);
    const ignoreRules = random.pick(['', '*.log\n', '*.log\n!ignored*\n!/private/\n']);
    const rules = random.chance(0.3) ? { '.gitignore': ignoreRules } : {};
    // A sync may have been faster.
    const isPublished = await colleague
      .publish({ [file]: text, [`${word}.md`]: word, ...rules })
      .then(() => true)
      .catch(() => false);
    if (isPublished) published.set(file, word);
  }

  async function publishOrMerge() {
    const merge = () => ask('/api/git-merge-remote', { allowLocalChanges: true });
    const mergeInSteps = async () => {
      const prepared = await ask('/api/git-prepare-remote-merge', { allowLocalChanges: true });
      const preparationToken = textOf(prepared?.body['preparationToken']);
      await wait(random.below(200));
      await ask('/api/git-apply-prepared-remote-merge', { preparationToken });
    };
    const sync = () => ask('/api/git-sync', { allChanges: true });
    await random.pick<() => Promise<unknown>>([merge, merge, mergeInSteps, sync])();
  }

  return {
    kept,
    published,
    /** Works until the time is over. */
    async work(milliseconds: number): Promise<void> {
      const end = Date.now() + milliseconds;
      const repeat = async (act: () => Promise<unknown>, pause: () => Promise<void>) => {
        while (Date.now() < end) {
          await pause();
          await act();
        }
      };
      const edits = [editDocument, editDocument, writeDraft, agentEdits];
      await Promise.all([
        ...edits.map((edit) =>
          repeat(edit, async () => {
            await whenFilesMove(user.root, random.below(2 * milliseconds));
            await wait(random.below(50));
          }),
        ),
        repeat(renamePrivateFile, () => wait(random.below(1000))),
        repeat(colleaguePublishes, () => wait(random.below(1000))),
        repeat(publishOrMerge, () => wait(10)),
      ]);
    },
  };
}
