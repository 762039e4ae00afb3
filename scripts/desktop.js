// Starts the desktop app: in its own shell on macOS and Windows, elsewhere in a window of Chromium.
import { spawn } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import './user-folder.js';

/** @param {string} name */
const fileAt = (name) => new URL(`../${name}`, import.meta.url);

if (process.platform === 'darwin' || process.platform === 'win32') {
  // Its launcher fetches the program at the first start.
  const launcher = fileURLToPath(fileAt('node_modules/electron/cli.js'));
  const app = fileURLToPath(fileAt('dist/src/desktop/main-electron.js'));
  spawn(process.execPath, [launcher, app, ...process.argv.slice(2)], { stdio: 'inherit' }).on(
    'exit',
    (code) => process.exit(code ?? 1),
  );
} else {
  await import(fileAt('dist/src/desktop/main-chromium.js').href);
}
