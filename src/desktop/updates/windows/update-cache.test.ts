import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { packedCode } from '../testing/packed-code.js';
import { LINK_MODE, zipArchive } from '../testing/zip-archive.js';
import { windowsUpdateWaitProcessId, withoutWindowsUpdateArguments } from './update-arguments.js';
import {
  cleanupWindowsUpdateCache,
  prepareWindowsAppUpdate,
  windowsPreparedUpdateLaunch,
} from './update-cache.js';

async function useFolder(): Promise<string> {
  const localAppData = await mkdtemp(path.join(tmpdir(), 'corvane-windows-cache-'));
  onTestFinished(() => rm(localAppData, { recursive: true }));
  return localAppData;
}

/** A feed's package on a real server, which counts its downloads. */
async function serveArchive(archive: Buffer) {
  const downloads: string[] = [];
  const server = createServer((request, response) => {
    downloads.push(request.url ?? '');
    response.end(archive);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void server.close());
  const address: AddressInfo | string | null = server.address();
  const port = typeof address === 'object' ? address?.port : undefined;
  const sha256 = createHash('sha256').update(archive).digest('hex');
  const manifest = (version: string, zip: object = {}) => ({
    version,
    files: { zip: { url: `http://127.0.0.1:${port}/`, sha256, size: archive.length, ...zip } },
  });
  return { manifest, downloads };
}

const app = (folder = '', code = 'code') => [
  { name: `${folder}Corvane.exe`, text: 'program' },
  { name: `${folder}resources/app.asar`, text: code },
];

test('a release is downloaded once, however often it is asked for', async () => {
  const localAppData = await useFolder();
  const packed = packedCode('3.0.2');
  const { manifest, downloads } = await serveArchive(zipArchive(app('Corvane-win32-x64/', packed)));
  const wanted = { manifest: manifest('3.0.2 '), localAppData };
  const updates = path.join(localAppData, 'Corvane/updates');

  const [first, second] = await Promise.all([
    prepareWindowsAppUpdate(wanted),
    prepareWindowsAppUpdate(wanted),
  ]);
  expect(second).toBe(first);
  expect(first.executable).toBe(
    path.join(updates, '3.0.2/extracted/Corvane-win32-x64/Corvane.exe'),
  );
  const code = path.join(first.sourceRoot, 'resources/app.asar');
  expect(await readFile(code, 'utf8')).toBe(packed);

  // The next start finds it, and removes what else lies there.
  await writeFile(path.join(updates, 'stray'), '');
  expect(await prepareWindowsAppUpdate(wanted)).toEqual(first);
  expect(await readdir(updates)).toEqual(['3.0.2']);
  expect(downloads).toHaveLength(1);

  // A marker that leads elsewhere is not believed.
  const readyFile = path.join(updates, '3.0.2/ready.json');
  const ready: object = JSON.parse(await readFile(readyFile, 'utf8'));
  await writeFile(readyFile, JSON.stringify({ ...ready, sourceDirectory: '..' }));
  await writeFile(path.join(updates, '3.0.2/Corvane.exe'), '');
  await prepareWindowsAppUpdate(wanted);
  expect(downloads).toHaveLength(2);

  // Without a file that an antivirus program took, it would not start at any quit.
  await rm(code);
  await prepareWindowsAppUpdate(wanted);
  expect(existsSync(code)).toBe(true);
});

test.each([
  ['another digest', app(), { sha256: '0'.repeat(64) }, /SHA-256 verification failed/],
  ['another size', app(), { size: 1 }, /file size verification failed/],
  ['no digest', app(), { sha256: '' }, /missing a valid ZIP artifact/],
  ['two apps', [...app('a/'), ...app('b/')], {}, /does not contain one complete/],
  ['the old app', app('', packedCode('3.0.1')), {}, /3\.0\.2 holds Corvane 3\.0\.1/],
  ['a way out', [...app(), { name: '../../../gone.txt', text: '' }], {}, /relative path/],
  ['a drive', [...app(), { name: 'C:/gone.txt', text: '' }], {}, /absolute path/],
  ['a link', [{ name: 'x', text: '/etc', mode: LINK_MODE }, ...app('x/')], {}, /holds a link: x/],
])('a package with %s is refused and leaves nothing', async (_, entries, zip, message) => {
  const localAppData = await useFolder();
  const { manifest } = await serveArchive(zipArchive(entries));
  const preparing = prepareWindowsAppUpdate({ manifest: manifest('3.0.2', zip), localAppData });
  await expect(preparing).rejects.toThrow(message);
  const files = await readdir(localAppData, { recursive: true, withFileTypes: true });
  expect(files.filter((entry) => !entry.isDirectory())).toEqual([]);
  expect(existsSync(path.join(localAppData, 'Corvane/updates/3.0.2'))).toBe(false);
});

test('a version cannot name a folder elsewhere', async () => {
  const localAppData = await useFolder();
  const { manifest } = await serveArchive(zipArchive(app()));
  const preparing = prepareWindowsAppUpdate({ manifest: manifest('../3.0.2'), localAppData });
  await expect(preparing).rejects.toThrow('Invalid Windows update version.');
});

test.each([
  ['3.0.1', ['3.0.3'], true],
  ['3.0', ['3.0.0', '3.0.2', '3.0.2-rc.1', '3.0.3', '3.0.4.1', 'stray'], false],
  ['3.0.3', [], true],
  ['', null, true],
])('a clean-up of version "%s" keeps %j', async (currentVersion, left, isComplete) => {
  const localAppData = await useFolder();
  const updates = path.join(localAppData, 'Corvane/updates');
  for (const name of ['3.0.0', '3.0.2', '3.0.2-rc.1', '3.0.3', '3.0.4.1']) {
    await mkdir(path.join(updates, name), { recursive: true });
  }
  await writeFile(path.join(updates, 'stray'), '');
  expect(await cleanupWindowsUpdateCache({ localAppData, currentVersion })).toBe(isComplete);
  expect(existsSync(updates) ? await readdir(updates) : null).toEqual(left);
});

test('a clean-up leaves a release alone that is being prepared', async () => {
  const localAppData = await useFolder();
  const { manifest } = await serveArchive(zipArchive(app()));
  const preparing = prepareWindowsAppUpdate({ manifest: manifest('3.0.2'), localAppData });
  const cleaning = cleanupWindowsUpdateCache({ localAppData, currentVersion: '3.0.1' });
  const next = prepareWindowsAppUpdate({ manifest: manifest('3.0.3'), localAppData });
  expect(await cleaning).toBe(true);
  await preparing;
  expect(existsSync((await next).executable)).toBe(true);
});

test('the new version waits for this one, and does not open its link again', async () => {
  const started: (readonly string[])[] = [];
  await windowsPreparedUpdateLaunch({
    prepared: { version: '', sha256: '', archivePath: '', sourceRoot: '', executable: 'x.exe' },
    currentProcessId: 42,
    args: ['--tessen-update-wait-pid=7', '--repo', 'C:\\notes', 'corvane://open?repo=x'],
    spawnProcess: async (program, args) => started.push([program, ...args]),
  });
  expect(started).toEqual([['x.exe', '--corvane-update-wait-pid=42', '--repo', 'C:\\notes']]);
});

test.each([
  ['--pallisk-update-wait-pid=4242', 4242],
  ['--corvane-update-wait-pid=12ab', 12],
  ['--corvane-update-wait-pid=0', null],
  ['--corvane-update-wait-pid=', null],
  ['--other=5', null],
])('%s names the process %s', (argument, pid) => {
  expect(windowsUpdateWaitProcessId(['--repo', argument])).toBe(pid);
  expect(withoutWindowsUpdateArguments([argument]).length).toBe(argument === '--other=5' ? 1 : 0);
});
