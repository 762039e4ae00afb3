import { chooseUserData } from './profile/user-data.js';
import { createElectronShell } from './shell/electron/electron-shell.js';
import { startDesktop } from './start-up.js';

const shell = createElectronShell();
chooseUserData(shell);
startDesktop(shell);
