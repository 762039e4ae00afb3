import { chooseUserData } from './profile/user-data.js';
import { createChromiumShell } from './shell/chromium/chromium-shell.js';

// One step that fails must not end the app with all that is open in it.
process.on('unhandledRejection', (error) => console.error(error));

const shell = createChromiumShell({ headless: process.argv.includes('--headless') });
chooseUserData(shell);
// Chromium takes longest to come up: it does while the app itself loads.
if (shell.lockInstance()) shell.launch();
const { startDesktop } = await import('./start-up.js');
startDesktop(shell);
