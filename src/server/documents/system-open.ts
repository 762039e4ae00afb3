import { spawn } from 'node:child_process';
import path from 'node:path';

export interface SystemCommand {
  readonly program: string;
  readonly args: readonly string[];
  /** Windows: the arguments are quoted already. */
  readonly verbatim?: boolean;
}

/**
 * An argument of the Windows command interpreter. A caret takes the meaning from the character after
 * it, but not within quotes, where "%" still counts; so the quotes get one too.
 */
function commandInterpreterArgument(value: string): string {
  return `"${value}"`.replace(/[()[\]%!^"`<>&|;, *?=]/g, '^$&');
}

/** What opens a file in the program that the system has for it. */
export function openerCommand(platform: NodeJS.Platform, absolutePath: string): SystemCommand {
  if (platform === 'darwin') return { program: 'open', args: [absolutePath] };
  if (platform !== 'win32') return { program: 'xdg-open', args: [absolutePath] };
  // The first argument of "start" in quotes is a window's title.
  const command = `"start "" ${commandInterpreterArgument(absolutePath)}"`;
  return { program: 'cmd.exe', args: ['/d', '/s', '/c', command], verbatim: true };
}

/** What shows a folder, or a file in its folder. */
export function fileManagerCommand(
  platform: NodeJS.Platform,
  absolutePath: string,
  isDirectory: boolean,
): SystemCommand {
  if (platform === 'darwin') {
    return { program: 'open', args: isDirectory ? [absolutePath] : ['-R', absolutePath] };
  }
  if (platform === 'win32') {
    const args = isDirectory ? [absolutePath] : ['/select,', absolutePath];
    return { program: 'explorer', args };
  }
  const folder = isDirectory ? absolutePath : path.posix.dirname(absolutePath);
  return { program: 'xdg-open', args: [folder] };
}

/** Starts a program that outlives the server; nobody waits for it or hears that it is missing. */
export function startDetached({ program, args, verbatim = false }: SystemCommand): void {
  spawn(program, args, {
    detached: true,
    stdio: 'ignore',
    windowsVerbatimArguments: verbatim,
  })
    .on('error', () => undefined)
    .unref();
}

export function openSourceFile(absolutePath: string): void {
  startDetached(openerCommand(process.platform, absolutePath));
}

export function revealPathInFileManager(absolutePath: string, isDirectory: boolean): void {
  startDetached(fileManagerCommand(process.platform, absolutePath, isDirectory));
}
