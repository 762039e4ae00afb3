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
import { state } from './state.js';
import { startApp } from './testing/running-app.js';
import { macShipItJobLabelForBuildInfo, macUpdateCachePaths } from './updates/mac/updater-cache.js';
import { zipArchive } from './updates/testing/zip-archive.js';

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

test('an installed app tells numbers of its use, and starts the next version when it quits', async () => {
  const { user, folder } = await useGitFixture({ files: { 'a.md': '# A\n' } });
  const startedFile = path.join(folder, 'started');
  const program = `#!/bin/sh\nprintf '%s\\n' "$@" > '${startedFile}.part'\nmv '${startedFile}.part' '${startedFile}'\n`;
  const archive = zipArchive([{ name: 'Corvane 3.1.0/Corvane.exe', text: program }]);
  const service = await useHostedService('3.1.0', `win32-${process.arch}`, archive);
  const localAppData = path.join(folder, 'Local App Data');
  pretendInstalledBuild(path.join(localAppData, 'Corvane/app/Corvane.exe'), service.url);
  vi.stubEnv('LOCALAPPDATA', localAppData);
  const userDataDir = path.join(folder, 'tessen');
  await saveDesktopUsageAnalyticsEnabled({ userDataDir, enabled: true });

  const workingFolder = process.cwd();
  onTestFinished(() => process.chdir(workingFolder));
  await mkdir(path.dirname(process.execPath), { recursive: true });
  process.chdir(path.dirname(process.execPath));
  const { shell, asked } = await startApp(folder, {
    args: ['--repo', user.root],
    build: { packaged: true, platform: 'win32', version: '3.0.1' },
  });
  // Else the next version could not take that folder.
  expect(process.cwd()).toBe(folder);
  expect(shell.choose('File', 'Check for Updates...')).toBe(true);
  await expect.poll(() => state.desktopUpdateStatus.state).toBe('downloaded');
  const prepared = 'Corvane/updates/3.1.0/extracted/Corvane 3.1.0/Corvane.exe';
  await chmod(path.join(localAppData, prepared), 0o755);

  shell.quit();
  await expect.poll(() => shell.calls).toContainEqual(['exit', 0]);
  const started = await vi.waitFor(() => readFile(startedFile, 'utf8'), 10_000);
  expect(started.trim().split('\n')).toEqual([
    `--corvane-update-wait-pid=${process.pid}`,
    '--repo',
    user.root,
  ]);
  expect(asked).toEqual([]);

  const told = service.told.join('\n');
  expect(told).toContain('"launch_count":1');
  expect(told).toContain('"repository_open_count":1');
  expect(told).toContain('"state":"downloaded"');
  for (const name of [hostname(), folder, path.basename(user.root), 'a.md']) {
    expect(told).not.toContain(name);
  }
});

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

  shell.quit();
  await expect.poll(() => shell.calls).toContainEqual(['updater.quitAndInstall']);
  expect(JSON.parse(await readFile(stateFile, 'utf8'))).toEqual({
    ...staged,
    useUpdateBundleName: false,
  });
  expect(shell.calls).not.toContainEqual(['exit', 0]);
  shell.tellUpdater('error', new Error('It cannot be installed.'));
  await expect.poll(() => shell.calls).toContainEqual(['exit', 0]);
});
