import { CORVANE_SUPPORTED_PROTOCOLS } from '../../product-identity.js';
import { developmentScript } from '../own-start.js';
import type { Shell } from '../shell/types.js';

/** Has the system bring links of the app here; answers whether it will bring all of them. */
export function registerDesktopProtocol(shell: Shell): boolean {
  const args = developmentScript(shell);
  const runner = args.length > 0 ? [{ program: process.execPath, args }] : [];
  const results = CORVANE_SUPPORTED_PROTOCOLS.map((scheme) =>
    shell.registerScheme(scheme, ...runner),
  );
  return results.every(Boolean);
}
