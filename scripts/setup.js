// Brings a fresh clone into a state in which it runs: installs the packages when they are missing or
// older than the lock file, builds, and for tests sees to a browser. Uses nothing but Node itself,
// since it runs before anything is installed.
import { spawnSync } from 'node:child_process';
import { existsSync, statSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));

/** @param {string} name */
function modifiedAt(name) {
  return statSync(path.join(root, name), { throwIfNoEntry: false })?.mtimeMs ?? 0;
}

/** @param {string} command @param {readonly string[]} args */
function run(command, args) {
  const result = spawnSync(command, args, {
    cwd: root,
    stdio: 'inherit',
    // npm is a command script on Windows, which only a shell starts.
    shell: process.platform === 'win32',
  });
  if (result.status !== 0) process.exit(result.status ?? 1);
}

async function ensureBrowser() {
  // The app looks for it in the same places.
  const built = new URL(
    '../dist/src/desktop/shell/chromium/installed-browsers.js',
    import.meta.url,
  );
  const { findBrowser } = await import(built.href);
  if (findBrowser()) return;
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    run('apt-get', ['update', '-qq']);
    run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', 'chromium']);
    return;
  }
  run('npx', ['playwright', 'install', 'chromium']);
}

if (modifiedAt('node_modules/.package-lock.json') < modifiedAt('package-lock.json')) {
  run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error']);
}
// Only now is there what it needs.
await import('./build.js');
if (process.argv.includes('--tests')) await ensureBrowser();
