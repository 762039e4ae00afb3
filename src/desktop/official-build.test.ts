import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { chmod, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { hostname, tmpdir } from 'node:os';
import path from 'node:path';
import { text } from 'node:stream/consumers';
import { pathToFileURL } from 'node:url';
import { expect, onTestFinished, test, vi } from 'vitest';
import { BUILD_INFO, normalizeBuildInfo } from '../build-info.js';
import { useGitFixture } from '../server/git/testing/use-git-fixture.js';
import { listeningPort } from '../server/http/listen.js';
import { saveDesktopUsageAnalyticsEnabled } from './configuration/config.js';
import { corvaneDeepLinkUrl } from './links/deep-links.js';
import type { MemoryShell } from './shell/memory.js';
import { state } from './state.js';
import { pretendOpenRepository } from './testing/open-repository.js';
import { startApp } from './testing/running-app.js';
import { macShipItJobLabelForBuildInfo, macUpdateCachePaths } from './updates/mac/updater-cache.js';
import { zipArchive } from './updates/testing/zip-archive.js';
import { withoutWindowsUpdateArguments } from './updates/windows/update-arguments.js';

/** The hosted service on this machine: it has one release, and takes down what the app tells of its use. */
async function useHostedService(
  version: string,
  platform: string,
  archive: Buffer = Buffer.alloc(0),
) {
  const told: string[] = [];
  const service = createServer((request, response) => {
    const base = `http://${request.headers.host}`;
    const zip = {
      url: `${base}/package.zip`,
      sha256: createHash('sha256').update(archive).digest('hex'),
      size: archive.length,
    };
    const feed = { releaseTrack: 'public', channel: 'stable', platform };
    switch (request.url ?? '') {
      case `/updates/stable/${platform}/latest.json`:
        response.end(JSON.stringify({ ...feed, version, files: { zip } }));
        break;
      case '/package.zip':
        response.end(archive);
        break;
      case '/events':
        void text(request).then((body) => {
          told.push(body);
          response.writeHead(204).end();
        });
        break;
      default:
        response.writeHead(404).end();
    }
  });
  service.listen(0, '127.0.0.1');
  await once(service, 'listening');
  onTestFinished(() => void service.close());
  return { url: `http://127.0.0.1:${listeningPort(service)}`, told };
}

/** Makes this process an installed official build, as far as the app can tell. */
function pretendInstalledBuild(program: string, serviceUrl: string): void {
  const build = { ...BUILD_INFO };
  const { execPath } = process;
  Object.assign(
    BUILD_INFO,
    normalizeBuildInfo({ version: '3.0.1', buildId: 'b1', distribution: 'official' }),
  );
  process.execPath = program;
  vi.stubEnv('CORVANE_UPDATE_BASE_URL', `${serviceUrl}/updates`);
  vi.stubEnv('CORVANE_TELEMETRY_ENDPOINT', `${serviceUrl}/events`);
  vi.stubEnv('CI', '');
  onTestFinished(() => {
    Object.assign(BUILD_INFO, build);
    process.execPath = execPath;
    vi.unstubAllEnvs();
  });
}

/** An installed app on Windows, and a newer version that writes down how it is started. */
async function useWindowsUpdate(folder: string) {
  const startedFile = path.join(folder, 'started');
  const program = `#!/bin/sh\nprintf '%s\\n' "$@" > '${startedFile}.part'\nmv '${startedFile}.part' '${startedFile}'\n`;
  const archive = zipArchive([
    { name: 'Corvane 3.1.0/Corvane.exe', text: program },
    { name: 'Corvane 3.1.0/ffmpeg.dll', text: 'library' },
  ]);
  const service = await useHostedService('3.1.0', `win32-${process.arch}`, archive);
  const localAppData = path.join(folder, 'Local App Data');
  pretendInstalledBuild(path.join(localAppData, 'Corvane/app/Corvane.exe'), service.url);
  vi.stubEnv('LOCALAPPDATA', localAppData);
  await mkdir(path.dirname(process.execPath), { recursive: true });
  const prepared = path.join(localAppData, 'Corvane/updates/3.1.0/extracted/Corvane 3.1.0');
  const prepare = async (shell: MemoryShell) => {
    expect(shell.choose('File', 'Check for Updates...')).toBe(true);
    await expect.poll(() => state.desktopUpdateStatus.state).toBe('downloaded');
    await chmod(path.join(prepared, 'Corvane.exe'), 0o755);
  };
  return {
    prepared,
    prepare,
    told: service.told,
    start: (args: readonly string[] = []) =>
      startApp(folder, { args, build: { packaged: true, platform: 'win32', version: '3.0.1' } }),
    /** Quits with the update, and answers the arguments that the newer version gets. */
    update: async (shell: MemoryShell): Promise<readonly string[]> => {
      await prepare(shell);
      shell.quit();
      await expect.poll(() => shell.calls).toContainEqual(['exit', 0]);
      const started = await vi.waitFor(() => readFile(startedFile, 'utf8'), 10_000);
      return started.trim().split('\n');
    },
  };
}

test('an installed app tells numbers of its use, and starts the next version when it quits', async () => {
  const { user, folder } = await useGitFixture({ files: { 'a.md': '# A\n' } });
  const { told, start, update } = await useWindowsUpdate(folder);
  const userDataDir = path.join(folder, 'tessen');
  await saveDesktopUsageAnalyticsEnabled({ userDataDir, enabled: true });

  const workingFolder = process.cwd();
  onTestFinished(() => process.chdir(workingFolder));
  process.chdir(path.dirname(process.execPath));
  const { shell, asked } = await start(['--repo', user.root]);
  // Else the next version could not take that folder.
  expect(process.cwd()).toBe(folder);
  expect(await update(shell)).toEqual([
    `--corvane-update-wait-pid=${process.pid}`,
    '--repo',
    user.root,
  ]);
  expect(asked).toEqual([]);

  const events = told.join('\n');
  expect(events).toContain('"launch_count":1');
  expect(events).toContain('"repository_open_count":1');
  expect(events).toContain('"state":"downloaded"');
  for (const name of [hostname(), folder, path.basename(user.root), 'a.md']) {
    expect(events).not.toContain(name);
  }
});

test('a folder that a link names while the app quits is not opened after Cancel, an update and a start', async () => {
  const { user, folder } = await useGitFixture();
  const { start, update } = await useWindowsUpdate(folder);
  const link = corvaneDeepLinkUrl({ repoRoot: user.root });
  const quitting = await start();
  pretendOpenRepository('/notes', {
    close: async () => quitting.shell.tell('second-instance', ['corvane', link], folder),
  });
  quitting.shell.quit();
  await expect.poll(() => quitting.shell.calls).toContainEqual(['exit', 0]);
  const relaunch = quitting.shell.calls.find(([operation]) => operation === 'relaunch');

  const { shell, asked } = await start(String(relaunch?.[1]).split(','));
  expect(asked).toEqual(['Open a folder that Corvane does not know?']);
  const next = await start(withoutWindowsUpdateArguments(await update(shell)));
  expect(next.asked).toEqual([]);
  expect(state.activeServer).toBeNull();
});

test.each(['Corvane.exe', 'ffmpeg.dll'])(
  '"Restart" brings the app back where %s is lost',
  async (file) => {
    const { folder } = await useGitFixture();
    const { prepared, start, prepare } = await useWindowsUpdate(folder);
    const { shell } = await start();
    await prepare(shell);
    await rm(path.join(prepared, file));
    await state.updateController?.handleUpdateAction();
    expect(shell.calls.slice(-2)).toEqual([
      ['relaunch', []],
      ['exit', 0],
    ]);
  },
);

test('on macOS the system’s updater gets the next version, and replaces the app where it stands', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'corvane-official-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const service = await useHostedService('3.1.0', 'darwin-universal');
  const app = path.join(folder, 'My Apps/Notes.app');
  pretendInstalledBuild(path.join(app, 'Contents/MacOS/Corvane'), service.url);
  vi.stubEnv('HOME', folder);
  const log = vi.spyOn(console, 'log').mockImplementation(() => undefined);
  onTestFinished(() => log.mockRestore());
  const jobLabel = macShipItJobLabelForBuildInfo(BUILD_INFO);
  const { updateRoot, stateFile } = macUpdateCachePaths({ homeDir: folder, jobLabel });
  const staged = {
    updateBundleURL: pathToFileURL(path.join(updateRoot, 'update.a/Corvane.app')).href,
    targetBundleURL: pathToFileURL(app).href,
  };
  await mkdir(updateRoot, { recursive: true });
  await writeFile(stateFile, JSON.stringify({ ...staged, useUpdateBundleName: true }));

  const { shell } = await startApp(folder, {
    build: { packaged: true, platform: 'darwin', version: '3.0.1' },
  });
  expect(shell.choose('Corvane', 'Check for Updates...')).toBe(true);
  const feed = `${service.url}/updates/stable/darwin-universal/releases/3.0.1`;
  await expect.poll(() => shell.calls).toContainEqual(['updater.setFeed', feed]);
  shell.tellUpdater('downloaded', 'Corvane 3.1.0', '');

  const restarting = state.updateController?.handleUpdateAction();
  await expect.poll(() => shell.calls).toContainEqual(['updater.quitAndInstall']);
  expect(JSON.parse(await readFile(stateFile, 'utf8'))).toEqual({
    ...staged,
    useUpdateBundleName: false,
  });
  expect(shell.calls).not.toContainEqual(['exit', 0]);
  shell.tellUpdater('error', new Error('It cannot be installed.'));
  await restarting;
  expect(shell.calls.slice(-2)).toEqual([
    ['relaunch', []],
    ['exit', 0],
  ]);
});
