import { appendFile, mkdir, rename, rm, utimes } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import { createRandom } from '../../../testing/random.js';
import { runGitCommand } from '../git-command.js';
import { committedTexts } from '../testing/busy-repository.js';
import { createGitFixture, type GitFixture } from '../testing/git-fixture.js';
import { syncSelectedFiles } from './git-sync.js';

const ROUNDS = 6;

/** By hand: GIT_RUN_SECONDS=600 for a long run, GIT_RUN_SEED=… to begin with a seed that failed. */
const seconds = Number(process.env['GIT_RUN_SECONDS'] ?? 3);
const firstSeed = Number(process.env['GIT_RUN_SEED'] ?? 1);

/** A hook of the writer refuses the commit, or one of the remote the push. */
const REFUSALS = ['commit', 'push'] as const;

async function runSeed(seed: number, { user, colleague, originRoot, folder }: GitFixture) {
  const random = createRandom(seed);
  const origin = {
    git: async (...args: string[]) => (await runGitCommand(originRoot, args)).stdout,
  };
  const steps: string[] = [];
  /** The words of files that are to be published, by their names. */
  const waiting = new Map<string, readonly string[]>();
  const takenBack = new Set<string>();
  /** Files that somebody staged since the last sync. */
  const staged = new Set<string>();
  let count = 0;
  const newWord = () => `w${(count += 1)}x`;
  const ownRules = path.join(folder, 'own-rules');
  await appendFile(ownRules, '*.own\n');
  // Git knows the second of a commit, no less.
  await utimes(ownRules, 0, 0);
  await user.git('config', 'core.excludesFile', ownRules);
  await mkdir(path.join(user.root, '.git/info'), { recursive: true });

  const newName = (ending: string) =>
    `${random.pick(['', 'docs/', `docs/${newWord()}/`])}${newWord()}.${ending}`;
  const addRule = (place: string, rule: string) => {
    steps.push(`  ${place}: ${rule}`);
    return appendFile(path.join(user.root, place), `${rule}\n`);
  };
  const edit = async (file: string) => {
    const words = [...(waiting.get(file) ?? []), newWord()];
    // Long enough for Git to know it under another name.
    await user.write(file, `${words[0]}\n`.repeat(9) + words.join('\n'));
    waiting.set(file, words);
  };
  const create = async (ending: string) => {
    const file = newName(ending);
    await edit(file);
    return file;
  };
  const takeBack = (file: string) => {
    for (const word of waiting.get(file) ?? []) takenBack.add(word);
    waiting.delete(file);
  };
  const ignore = async (file: string) => {
    if (staged.has(file)) return;
    const { dir, base } = path.posix.parse(file);
    const rules = await user.read('.gitignore');
    if (rules.includes(`!${base}\n`)) {
      await user.write('.gitignore', rules.replace(`!${base}\n`, ''));
    } else {
      const [place, rule] = random.pick([
        ['.gitignore', `/${file}`],
        ['.gitignore', base],
        ['.gitignore', /w\d+x$/.test(dir) ? `${dir}/` : base],
        [path.posix.join(dir, '.gitignore'), `/${base}`],
        [file.endsWith('.md') ? '.git/info/exclude' : '.gitignore', `/${file}`],
      ]);
      await addRule(place, rule);
    }
    takeBack(file);
  };
  const giveNewName = async (file: string) => {
    const name = newName('md');
    await mkdir(path.dirname(path.join(user.root, name)), { recursive: true });
    const isTracked = (await user.git('ls-files', file)) !== '';
    if (isTracked && random.chance(0.5)) await user.git('mv', file, name);
    else await rename(path.join(user.root, file), path.join(user.root, name));
    waiting.set(name, waiting.get(file) ?? []);
    waiting.delete(file);
    if (staged.has(file)) staged.add(name);
    return name;
  };

  const acts: Readonly<Record<string, (file: string) => Promise<unknown>>> = {
    edit,
    ignore,
    create: () => create('md'),
    giveNewName,
    ignoreUnderNewName: async (file) => ignore(await giveNewName(file)),
    addIgnored: async () => {
      const file = await create(random.pick(['own', 'pdf']));
      await user.git('add', '--force', file);
      staged.add(file);
    },
    addWithRule: async () => {
      await addRule('.gitignore', `!${path.posix.basename(await create('pdf'))}`);
    },
    remove: async (file) => {
      await rm(path.join(user.root, file));
      takeBack(file);
    },
    colleaguePublishes: async () => {
      await colleague.git('pull', '--quiet');
      await colleague.publish({ [newName('md')]: '' });
    },
  };

  for (let round = 1; round <= ROUNDS; round += 1) {
    for (let rest = random.below(5); rest >= 0; rest -= 1) {
      const files = [...waiting.keys()];
      const file = files[random.below(files.length)] ?? (await create('md'));
      const [name = '', act] = Object.entries(acts)[random.below(Object.keys(acts).length)] ?? [];
      steps.push(`${name} ${file}`);
      await act?.(file);
    }
    await create('md');
    const isRefused = round < ROUNDS && random.chance(0.7);
    const step = random.pick(REFUSALS);
    const git: typeof runGitCommand = (cwd, args, options) =>
      isRefused && args.includes(step)
        ? Promise.reject(new Error('refused'))
        : runGitCommand(cwd, args, options);
    const options = { gitRunner: git, commandRunner: git, allChanges: true };
    const result = await syncSelectedFiles({ repo: await user.info(), ...options });
    steps.push(isRefused ? `refused: ${step}` : 'published');
    const where = `seed ${seed}:\n${steps.join('\n')}\n`;
    expect(result, where).toMatchObject(isRefused ? { step } : { ok: true });
    const published = new Set((await committedTexts(origin)).match(/w\d+x/g));
    expect(
      [...takenBack].filter((word) => published.has(word)),
      where,
    ).toEqual([]);
    if (!isRefused || step === 'push') staged.clear();
    if (isRefused) continue;
    const missing = [...waiting].filter(([, words]) => !published.has(words.at(-1) ?? ''));
    expect(missing, where).toEqual([]);
    waiting.clear();
  }
}

test(
  'what was taken back never leaves, and nothing else stays behind',
  { timeout: (seconds + 60) * 1000 },
  async () => {
    const end = Date.now() + seconds * 1000;
    for (let seed = firstSeed; seed === firstSeed || Date.now() < end; seed += 1) {
      const fixture = await createGitFixture({ files: { '.gitignore': '*.pdf\n' } });
      try {
        await runSeed(seed, fixture);
      } finally {
        await fixture.remove();
      }
    }
  },
);
