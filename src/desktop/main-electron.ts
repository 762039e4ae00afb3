import { createElectronShell } from './shell/electron/electron-shell.js';
import { startDesktop } from './start-up.js';

startDesktop(createElectronShell());
