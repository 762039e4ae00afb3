import { rename, rm } from 'node:fs/promises';
import path from 'node:path';
import type { Random } from '../../../testing/random.js';
import type { GitFixture, TestClone } from './git-fixture.js';

/** Lines between those that the user and the colleague edit keep their changes apart. */
const PADDING = Array.from({ length: 12 }, (_, line) => `${line} ${'.'.repeat(40)}`).join('\n');

export const SHARED_DOCUMENTS = ['plan.md', 'notes/ideas.md'] as const;

export function sharedDocument(): string {
  return `user: \n${PADDING}\nboth: \n${PADDING}\ncolleague: \n`;
}

function withLine(text: string, owner: string, word: string): string {
  return text.replace(new RegExp(`^${owner}: .*$`, 'm'), `${owner}: ${word}`);
}

/** Edits by a user and a colleague, each with a word of its own that can be looked for later. */
export function createBusyRepository({ user, colleague }: GitFixture, random: Random) {
  /** The last word of the user in each document, by an own name that survives renames. */
  const saved = new Map<string, string>();
  const published = new Map<string, string>();
  const drafts = new Map<string, string>();
  /** Commits that only people may replace. */
  const byHand = new Set<string>();
  let words = 0;
  const newWord = (author: string) => `${author}${(words += 1)}x`;

  async function editShared() {
    const file = random.pick(SHARED_DOCUMENTS);
    const line = random.chance(0.1) ? 'both' : 'user';
    const word = newWord('user');
    const text = withLine(await user.read(file).catch(() => ''), line, word);
    // Git may be in the middle of writing the file.
    if (!text.includes(word)) return;
    await user.write(file, text);
    saved.set(`${file} ${line}`, word);
  }

  async function writeDraft() {
    const word = newWord('draft');
    const file = `draft ${word}.md`;
    await user.write(file, `${word}\n${PADDING}\n`);
    drafts.set(word, file);
    saved.set(word, word);
  }

  async function moveOrRemoveDraft() {
    const [draft] = drafts;
    if (!draft) return;
    const [word, file] = draft;
    drafts.delete(word);
    if (random.chance(0.5)) {
      saved.delete(word);
      await rm(path.join(user.root, file), { force: true });
    } else {
      const target = `moved ${word}.md`;
      await rename(path.join(user.root, file), path.join(user.root, target)).catch(() => undefined);
    }
  }

  const attempt = (...args: string[]) => user.git(...args).catch(() => '');
  const commitByHand = async (...args: readonly string[]) => {
    await user.git(...args, '--quiet', '-m', 'By hand');
    byHand.add(await user.git('rev-parse', 'HEAD'));
  };
  const edit = () => random.pick([editShared, editShared, writeDraft, moveOrRemoveDraft])();

  async function switchBranch() {
    const current = await user.git('branch', '--show-current');
    if (current !== 'main') await attempt('switch', '--quiet', 'main');
    else if (await attempt('branch', '--list', 'side')) await attempt('switch', '--quiet', 'side');
    else await attempt('switch', '--quiet', '--create', 'side');
  }

  return {
    saved,
    published,
    byHand,
    edit,
    /** One thing that the user or an agent does beside the workbench. */
    async interfere(): Promise<void> {
      const act = random.pick([
        edit,
        edit,
        edit,
        () => attempt('add', '--all'),
        () => commitByHand('commit', '--all').catch(() => undefined),
        switchBranch,
      ]);
      await act();
    },
    /** Finishes what the workbench leaves to a person: histories that went apart. */
    async reconcile(): Promise<void> {
      if ((await user.git('branch', '--show-current')) !== 'main') await switchBranch();
      await user.git('fetch', '--quiet');
      const counts = await user.git('rev-list', '--left-right', '--count', 'HEAD...origin/main');
      if (counts.split('\t').includes('0')) return;
      await user.git('add', '--all');
      await commitByHand('commit', '--allow-empty');
      await commitByHand('merge', '-X', 'ours', 'origin/main');
      await user.git('push', '--quiet', 'origin', 'HEAD');
    },
    async actOfColleague(): Promise<void> {
      await colleague.git('fetch', '--quiet');
      await colleague.git('reset', '--quiet', '--hard', 'origin/main');
      const file = random.pick(SHARED_DOCUMENTS);
      const word = newWord('colleague');
      const text = withLine(await colleague.read(file), 'colleague', word);
      const both = random.chance(0.1) ? withLine(text, 'both', newWord('colleague')) : text;
      await colleague.publish({ [file]: both, [`from colleague ${word}.md`]: word });
      published.set(file, word);
    },
  };
}

/** Every text in the history of every branch, tag and recovery ref. */
export async function committedTexts(clone: Pick<TestClone, 'git'>): Promise<string> {
  return clone.git('log', '--all', '--format=', '--patch', '-m', '--text', '--no-renames');
}
