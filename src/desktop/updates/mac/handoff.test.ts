import { createHash } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { cp, mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { readDesktopConfig, saveDesktopDevelopmentHandoff } from '../../configuration/config.js';
import { developmentHandoffReceiptForManifest } from '../development-handoff.js';
import { type RunTool, runMacTool } from './app-bundle.js';
import { installPreparedMacDevelopmentHandoff, launchAndConfirmMacApp } from './handoff-install.js';
import { readHandoffReady } from './handoff-ready.js';
import {
  macAppBundlePathFromExecutable,
  prepareMacDevelopmentHandoffUpdate,
} from './handoff-update.js';

const TEAM = vi.hoisted(() => {
  const team = 'AB12CD34EF';
  // The program reads it when it loads, and other test files share this process.
  vi.resetModules();
  process.env['CORVANE_MAC_TEAM_IDENTIFIER'] = team;
  return team;
});
afterAll(() => {
  delete process.env['CORVANE_MAC_TEAM_IDENTIFIER'];
  vi.resetModules();
});

const ENDED_PROCESS = 2 ** 22 + 1;
const identity = { version: '3.0.2', buildId: 'b42', commit: 'abcdef1' };
const feed = { releaseTrack: 'internal', channel: 'internal-stable', platform: 'darwin-universal' };

let folder = '';
/** What the system lists of the app's processes. */
let processes = '';
beforeEach(async () => {
  processes = '';
  folder = await mkdtemp(path.join(tmpdir(), 'corvane-handoff-'));
  // Installers that are killed leave there what they put aside.
  vi.stubEnv('TMPDIR', folder);
  onTestFinished(async () => {
    vi.unstubAllEnvs();
    await rm(folder, { recursive: true });
  });
});

interface FakeApp {
  readonly version: string;
  readonly team?: string;
  /** What its program does. */
  readonly script?: string;
}

async function writeApp(appPath: string, { version, team = TEAM, script = 'sleep 3' }: FakeApp) {
  const contents = path.join(appPath, 'Contents');
  const archive = path.join(contents, 'Resources/app.asar');
  await mkdir(archive, { recursive: true });
  await mkdir(path.join(contents, 'MacOS'));
  const info = {
    CFBundleShortVersionString: version,
    CFBundleIdentifier: 'com.velquist.tessen',
    CFBundleExecutable: 'Tessen',
  };
  await writeFile(path.join(contents, 'Info.plist'), JSON.stringify(info));
  await writeFile(path.join(contents, 'team'), team);
  const program = `#!/bin/sh\necho ${version} $@ >> '${folder}/started'\n${script}\n`;
  await writeFile(path.join(contents, 'MacOS/Tessen'), program, { mode: 0o755 });
  const buildInfo = { ...identity, version, distribution: 'official', releaseTrack: 'internal' };
  await writeFile(path.join(archive, 'corvane-build-info.json'), JSON.stringify(buildInfo));
}

/** What macOS brings along, as far as it is asked for here; a package is the text of its path. */
const macTools: RunTool = async (program, args) => {
  const answer = (stdout: string) => ({ stdout, stderr: '' });
  const last = args.at(-1) ?? '';
  switch (path.basename(program)) {
    case 'codesign': {
      const others = (await readdir(last)).filter((name) => name !== 'Contents');
      if (others.length > 0) throw new Error('unsealed contents present in the bundle root');
      const team = await readFile(path.join(last, 'Contents/team'), 'utf8');
      const requirement = args[args.indexOf('-R') + 1] ?? '';
      if (args[0] !== '--verify')
        return answer(`Identifier=com.velquist.tessen\nTeamIdentifier=${team}`);
      if (requirement.startsWith('=') && requirement.includes(`[subject.OU] = "${team}"`))
        return answer('');
      throw new Error('test-requirement: code failed to satisfy specified code requirement(s)');
    }
    case 'PlistBuddy': {
      const info: Record<string, string> = JSON.parse(await readFile(last, 'utf8'));
      return answer(`${info[(args[1] ?? '').replace('Print:', '')]}\n`);
    }
    case 'ditto': {
      const [from = '', to = ''] = args.slice(-2);
      const source = args[0] === '-x' ? await readFile(from, 'utf8') : from;
      await cp(source, to, { recursive: true });
      return answer('');
    }
    case 'ps':
      return answer(processes);
    default:
      return runMacTool(program, args);
  }
};

/** An installed development build, and the internal one that takes its place. */
async function useHandoff(next: Partial<FakeApp> = {}) {
  const targetAppPath = path.join(folder, 'Applications/Corvane.app');
  const userDataDir = path.join(folder, 'user');
  const packed = path.join(folder, 'packed');
  await writeApp(targetAppPath, { version: '3.0.1' });
  await writeApp(path.join(packed, 'Tessen.app'), { version: identity.version, ...next });
  const sha256 = createHash('sha256').update(packed).digest('hex');
  const zip = { url: 'https://feed.example/app.zip', sha256, size: packed.length };
  const manifest = { ...feed, ...identity, files: { zip } };
  const handoff = developmentHandoffReceiptForManifest(manifest);
  if (!handoff) throw new Error('The manifest names no build.');
  await saveDesktopDevelopmentHandoff({ userDataDir, handoff });
  let downloads = 0;
  const fetchFn: typeof fetch = async () => {
    downloads += 1;
    return new Response(packed);
  };
  const options = { manifest, handoff, userDataDir, targetAppPath, fetchFn, run: macTools };
  return { ...options, countDownloads: () => downloads, launchArgs: ['--repo', '/notes'] };
}

async function install(
  readyFile: string,
  run: RunTool,
  { onReplacing = () => {}, confirmationMs = 100 } = {},
) {
  await installPreparedMacDevelopmentHandoff({
    ready: await readHandoffReady(readyFile),
    readyFile,
    waitForProcessId: ENDED_PROCESS,
    onReplacing,
    run,
    launchApp: (appPath, args) =>
      launchAndConfirmMacApp(appPath, { args, environment: process.env, run, confirmationMs }),
  });
}

const installedInfo = ({ targetAppPath }: { readonly targetAppPath: string }) =>
  readFile(path.join(targetAppPath, 'Contents/Info.plist'), 'utf8');

const started = async () =>
  (await readFile(path.join(folder, 'started'), 'utf8')).trim().split('\n');

test('the internal build takes the place of the development build', async () => {
  const handoff = await useHandoff();
  const [prepared, same] = await Promise.all([
    prepareMacDevelopmentHandoffUpdate(handoff),
    prepareMacDevelopmentHandoffUpdate(handoff),
  ]);
  expect(same).toBe(prepared);
  expect(await prepareMacDevelopmentHandoffUpdate(handoff)).toEqual(prepared);
  expect(handoff.countDownloads()).toBe(1);

  const infoFile = path.join(handoff.targetAppPath, 'Contents/Info.plist');
  const onReplacing = vi.fn(() => readFileSync(infoFile, 'utf8'));
  await install(prepared.readyFile, macTools, { onReplacing });
  expect(onReplacing.mock.results).toMatchObject([{ value: expect.stringContaining('3.0.1') }]);
  await expect.poll(started).toEqual(['3.0.2 --repo /notes']);
  const config = await readDesktopConfig(handoff);
  expect(config.developmentHandoff).toBeUndefined();
  expect(await readdir(path.join(handoff.userDataDir, 'updates/development-handoff'))).toEqual([]);
});

test('whatever fails, one whole version is there and has been started', async () => {
  const handoff = await useHandoff();
  const { targetAppPath } = handoff;
  let isInstalled = false;
  for (let failing = 0; !isInstalled; failing += 1) {
    const { readyFile } = await prepareMacDevelopmentHandoffUpdate(handoff);
    let calls = 0;
    const run: RunTool = (program, args) => {
      calls += 1;
      return calls === failing + 1 ? Promise.reject(new Error('broken')) : macTools(program, args);
    };
    isInstalled = await install(readyFile, run).then(
      () => true,
      () => false,
    );
    const version = isInstalled ? '3.0.2' : '3.0.1';
    await expect.poll(async () => (await started()).at(-1)).toContain(version);
    expect(await readdir(targetAppPath)).toEqual(['Contents']);
    expect(await installedInfo(handoff)).toContain(version);
    const { developmentHandoff } = await readDesktopConfig(handoff);
    expect(developmentHandoff === undefined).toBe(isInstalled);
  }
});

test.each<[string, (program: string, target: boolean) => boolean]>([
  ['while it copies', (program) => program === 'ditto'],
  ['before it looks at the new contents', (program, target) => program === 'codesign' && target],
  ['before it deletes the old ones', (program) => program === '/bin/rm'],
])(
  'killed %s, the installer leaves a whole version, and the next ends the job',
  async (_, isLast) => {
    const handoff = await useHandoff();
    const { targetAppPath } = handoff;
    const { readyFile } = await prepareMacDevelopmentHandoffUpdate(handoff);
    await new Promise<void>((kill, reject) => {
      const run: RunTool = async (program, args) => {
        const answer = await macTools(program, args);
        if (!isLast(program, args.at(-1) === targetAppPath)) return answer;
        kill();
        return new Promise(() => undefined);
      };
      install(readyFile, run).catch(reject);
    });
    expect(await installedInfo(handoff)).toMatch(/3\.0\.[12]/);

    await saveDesktopDevelopmentHandoff(handoff);
    await install((await prepareMacDevelopmentHandoffUpdate(handoff)).readyFile, macTools);
    expect(handoff.countDownloads()).toBe(1);
    expect(await installedInfo(handoff)).toContain('3.0.2');
    expect(await readdir(targetAppPath)).toEqual(['Contents']);
  },
);

test.each([
  ['while it is copied', 'ditto', '3.0.1'],
  ['once it is in place', 'codesign', '3.0.2'],
])('an app that the user starts %s goes on running', async (_, tool, version) => {
  const handoff = await useHandoff({ script: 'exit 3' });
  const { targetAppPath } = handoff;
  const { readyFile } = await prepareMacDevelopmentHandoffUpdate(handoff);
  const run: RunTool = (program, args) => {
    if (program === tool && (tool === 'ditto' || args.at(-1) === targetAppPath)) {
      processes = `  7 ${targetAppPath}/Contents/MacOS/Tessen\n`;
    }
    return macTools(program, args);
  };
  const isInstalled = await install(readyFile, run).then(
    () => true,
    () => false,
  );
  expect(isInstalled).toBe(version === '3.0.2');
  expect(await installedInfo(handoff)).toContain(version);
  expect(await readdir(targetAppPath)).toEqual(['Contents']);
  // Else the package waits for the next quit.
  expect(existsSync(readyFile)).toBe(!isInstalled);
  const { developmentHandoff } = await readDesktopConfig(handoff);
  expect(developmentHandoff === undefined).toBe(isInstalled);
});

test.each([0, 3])('a build that ends at once with %i gives way to the old one', async (code) => {
  const handoff = await useHandoff({ script: `exit ${code}` });
  const { readyFile } = await prepareMacDevelopmentHandoffUpdate(handoff);
  // On a busy machine it takes a while until it has begun and ended.
  await expect(install(readyFile, macTools, { confirmationMs: 1000 })).rejects.toThrow(
    'exited before startup confirmation',
  );
  await expect.poll(started).toEqual(['3.0.2 --repo /notes', '3.0.1 --repo /notes']);
  // It is fetched again, instead of tried again at the next quit.
  await prepareMacDevelopmentHandoffUpdate(handoff);
  expect(handoff.countDownloads()).toBe(2);
});

test.each([
  ['of somebody else', { team: 'ZZ99ZZ99ZZ' }, 'failed to satisfy'],
  ['of another version', { version: '3.0.3' }, 'does not match the handoff target identity'],
])('a package %s is refused and removed', async (_, next, message) => {
  const handoff = await useHandoff(next);
  await expect(prepareMacDevelopmentHandoffUpdate(handoff)).rejects.toThrow(message);
  expect(await readdir(path.join(handoff.userDataDir, 'updates/development-handoff'))).toEqual([]);
});

test('for an app that could not be replaced nothing is fetched', async () => {
  const handoff = await useHandoff();
  // On another volume.
  vi.stubEnv('TMPDIR', '/dev');
  await expect(prepareMacDevelopmentHandoffUpdate(handoff)).rejects.toThrow('same volume');
  expect(handoff.countDownloads()).toBe(0);
});

test('a ready file counts only where the app wrote it', async () => {
  const { readyFile } = await prepareMacDevelopmentHandoffUpdate(await useHandoff());
  const elsewhere = path.join(folder, 'ready.json');
  await cp(readyFile, elsewhere);
  await expect(readHandoffReady(elsewhere)).rejects.toThrow('handoff ready path');
  const ready: object = JSON.parse(await readFile(readyFile, 'utf8'));
  await writeFile(readyFile, JSON.stringify({ ...ready, launchArgs: Array(65).fill('') }));
  await expect(readHandoffReady(readyFile)).rejects.toThrow('launch arguments');
  await writeFile(
    readyFile,
    JSON.stringify({ ...ready, sourceAppPath: path.join(folder, 'packed/Tessen.app') }),
  );
  await expect(readHandoffReady(readyFile)).rejects.toThrow('App path');
});

test('the bundle of a running program is known by its place', () => {
  const bundle = '/Applications/My notes.app';
  expect(macAppBundlePathFromExecutable(`${bundle}/Contents/MacOS/Pallisk`)).toBe(bundle);
  expect(() => macAppBundlePathFromExecutable('/usr/bin/node')).toThrow('not running from');
});
