import path from 'node:path';
import { CORVANE_SUPPORTED_PROTOCOLS } from '../../product-identity.js';
import type { SchemeRunner, Shell } from '../shell/types.js';

/** From the sources, the system has to start the shell's own program with the app's script. */
function developmentRunner({ packaged, argv }: Shell): SchemeRunner | undefined {
  const script = argv.slice(1).find((arg) => !arg.startsWith('-'));
  if (packaged || script === undefined) return undefined;
  return { program: process.execPath, args: [path.resolve(script)] };
}

/** Has the system bring links of the app here; answers whether it will bring all of them. */
export function registerDesktopProtocol(shell: Shell): boolean {
  const runner = developmentRunner(shell);
  const results = CORVANE_SUPPORTED_PROTOCOLS.map((scheme) =>
    shell.registerScheme(scheme, ...(runner ? [runner] : [])),
  );
  return results.every(Boolean);
}
