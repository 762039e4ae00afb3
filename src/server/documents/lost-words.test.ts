import path from 'node:path';
import { expect, test, vi } from 'vitest';
import { createRandom } from '../../testing/random.js';
import { mergeRemoteChanges } from '../git/remote/git-remote-apply.js';
import { syncSelectedFiles } from '../git/sync/git-sync.js';
import { useGitFixture } from '../git/testing/use-git-fixture.js';

/** By hand: LOST_WORDS_SEEDS=500 for many runs, LOST_WORDS_SEED=… to begin with one that failed. */
const firstSeed = Number(process.env['LOST_WORDS_SEED'] ?? 1);
const seeds = Number(process.env['LOST_WORDS_SEEDS'] ?? 8);
const STEPS = 12;

const TEXT = 'Mine:\n\n\nTypo\n\n\nYours:\n';

test.each(Array.from({ length: seeds }, (_, index) => firstSeed + index))(
  'whatever Git does to a file, its writer misses the words that are nowhere else, and no others (%i)',
  async (seed) => {
    const random = createRandom(seed);
    const { user, colleague } = await useGitFixture({ files: { 'a.md': TEXT } });
    const { root } = user;
    const git = (...args: string[]) => user.git(...args);
    const file = path.join(root, 'a.md');
    await git('branch', 'other');
    let server = await import('./saved-words.js');
    const words = new Set<string>();

    const save = async (text: string) => {
      const earlier = await user.read('a.md');
      await user.write('a.md', text);
      server.noteSave(root, file, earlier, text);
    };
    const publish = async (change: (text: string) => string) => {
      await colleague.git('pull', '--quiet', '--rebase');
      await colleague.publish({ 'a.md': change(await colleague.read('a.md')) });
    };
    const steps: Readonly<Record<string, () => Promise<unknown>>> = {
      async write() {
        const word = `word${words.size}.`;
        words.add(word);
        await save((await user.read('a.md')).replace('Mine:', `Mine: ${word}`));
      },
      publish: () => publish((text) => text.replace(/Yours:.*/, `Yours: ${random.below(1e6)}`)),
      async 'both correct the same'() {
        await publish((text) => text.replace('Typo', 'Type').replace(/Yours:.*/, 'Yours: typed'));
        words.add('Type');
        await save((await user.read('a.md')).replace('Typo', 'Type'));
      },
      commit: () => git('commit', '--quiet', '--all', '--message', 'Work'),
      stash: () => git('stash', '--quiet'),
      pop: () => git('stash', 'pop', '--quiet'),
      reset: () => git('reset', '--quiet', '--hard'),
      'reset a commit': () => git('reset', '--quiet', '--hard', 'HEAD~'),
      'switch away': () => git('switch', '--quiet', 'other'),
      'switch back': () => git('switch', '--quiet', 'main'),
      pull: () => git('pull', '--quiet', '--rebase', '--autostash'),
      push: () => git('push', '--quiet'),
      sync: async () => syncSelectedFiles({ repo: await user.info(), allChanges: true }),
      merge: async () => mergeRemoteChanges({ repo: await user.info(), allowLocalChanges: true }),
      async restart() {
        vi.resetModules();
        server = await import('./saved-words.js');
      },
    };

    const done: string[] = [];
    for (let step = 0; step < STEPS; step += 1) {
      const names = Object.keys(steps);
      const name = names[random.below(names.length)] ?? '';
      done.push(name);
      // Git refuses what does not fit.
      await steps[name]?.().catch(() => undefined);
      const text = await user.read('a.md');
      const lost: string[] = [];
      for (const word of words) {
        const search = ['log', '-1', '--format=%H', `-S${word}`, 'HEAD', '--remotes'];
        if (!text.includes(word) && (await git(...search)) === '') lost.push(word);
      }
      const found = await server.findTakenBack(root, file, text);
      const source = found === null || found === 'outdated' ? '' : found.source;
      const message = done.join(', ');
      expect(source !== '', message).toBe(lost.length > 0);
      for (const word of lost) expect(source, message).toContain(word);
      if (source !== '') await save(source);
    }
  },
);
