// A program of its own: it runs when the app has ended, and replaces it.
import { installPreparedMacDevelopmentHandoff, launchAndConfirmMacApp } from './handoff-install.js';
import { readHandoffReady } from './handoff-ready.js';

function requiredValue(args: readonly string[], option: string): string {
  const index = args.indexOf(option);
  const value = index === -1 ? '' : (args[index + 1] ?? '');
  if (value === '' || value.startsWith('--')) throw new Error(`${option} requires a value.`);
  return value;
}

try {
  const args = process.argv.slice(2);
  const readyFile = requiredValue(args, '--install-ready');
  const waitForProcessId = Number(requiredValue(args, '--wait-pid'));
  const { [requiredValue(args, '--script-mode-variable')]: _, ...environment } = process.env;
  await installPreparedMacDevelopmentHandoff({
    ready: await readHandoffReady(readyFile),
    readyFile,
    waitForProcessId,
    launchApp: (appPath, launchArgs) =>
      launchAndConfirmMacApp(appPath, { args: launchArgs, environment }),
    onReplacing() {
      // Who shuts the machine down sends these first, and leaves the seconds that are still needed.
      for (const signal of ['SIGHUP', 'SIGTERM'] as const) process.on(signal, () => undefined);
    },
  });
} catch (error) {
  console.error(error instanceof Error ? (error.stack ?? error.message) : error);
  process.exitCode = 1;
}
