import { createChromiumShell } from './shell/chromium/chromium-shell.js';
import { startDesktop } from './start-up.js';

startDesktop(createChromiumShell({ headless: process.argv.includes('--headless') }));
