import { createElectronShell } from './shell/electron/electron-shell.js';
import { startDesktop } from './start-up.js';
import { chooseUserData } from './user-data.js';

const shell = createElectronShell();
chooseUserData(shell);
startDesktop(shell);
