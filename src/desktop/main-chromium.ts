import { createChromiumShell } from './shell/chromium/chromium-shell.js';
import { startDesktop } from './start-up.js';

// One step that fails must not end the app with all that is open in it.
process.on('unhandledRejection', (error) => console.error(error));

startDesktop(createChromiumShell({ headless: process.argv.includes('--headless') }));
