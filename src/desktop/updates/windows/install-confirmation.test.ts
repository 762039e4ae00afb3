import { expect, test, vi } from 'vitest';
import { confirmWindowsAppLaunch, windowsInstallConfirmationPath } from './install-confirmation.js';

const localAppData = 'C:\\Users\\Ann\\AppData\\Local';

test.each([
  [`--corvane-install-confirm=${localAppData}\\Corvane\\.launch-confirm-12.json`, true],
  [`--tessen-install-confirm=${localAppData}/corvane/.LAUNCH-confirm-12.json`, true],
  [`--corvane-install-confirm=${localAppData}\\Corvane\\.launch-confirm-x.json`, false],
  [`--corvane-install-confirm=${localAppData}\\Corvane\\app\\.launch-confirm-1.json`, false],
  [`--corvane-install-confirm=C:\\.launch-confirm-12.json`, false],
  ['--repo', false],
])('%s names a confirmation: %s', (argument, isConfirmation) => {
  const file = windowsInstallConfirmationPath(['--x', argument], { localAppData });
  expect(file !== '').toBe(isConfirmation);
});

test('a version that cannot confirm its start does not count as started', async () => {
  const move = vi.fn();
  const confirming = confirmWindowsAppLaunch({
    args: [`--corvane-install-confirm=${localAppData}\\Corvane\\.launch-confirm-12.json`],
    localAppData,
    execPath: `${localAppData}\\Corvane\\app\\Corvane.exe`,
    system: { move, writeText: () => Promise.reject(new Error('The disk is full.')) },
  });
  await expect(confirming).rejects.toThrow('The disk is full.');
  expect(move).not.toHaveBeenCalled();
});
