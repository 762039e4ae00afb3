import path from 'node:path';
import { DEVELOPMENT_USER_DATA_ARG, requestedDevelopmentUserDataDir } from './profile/user-data.js';
import type { Shell } from './shell/types.js';

type OwnStart = Pick<Shell, 'packaged' | 'argv'>;

/** From the sources, the shell's own program has to be started with the app's script. */
export function developmentScript({ packaged, argv }: OwnStart): readonly string[] {
  const script = packaged ? undefined : argv.slice(1).find((arg) => !arg.startsWith('-'));
  return script === undefined ? [] : [path.resolve(script)];
}

/** What another start of this app begins with, whatever it shall open. */
export function ownArguments(start: OwnStart): readonly string[] {
  const userData = requestedDevelopmentUserDataDir(start.argv, process.env);
  return [
    ...developmentScript(start),
    ...(userData === '' ? [] : [`${DEVELOPMENT_USER_DATA_ARG}=${userData}`]),
  ];
}
