export const WINDOWS_UPDATE_WAIT_ARGUMENT = '--corvane-update-wait-pid=';
/** Also those of the app's earlier names. */
export const WINDOWS_UPDATE_WAIT_ARGUMENTS: readonly string[] = [
  WINDOWS_UPDATE_WAIT_ARGUMENT,
  '--pallisk-update-wait-pid=',
  '--tessen-update-wait-pid=',
];

function isUpdateWaitArgument(argument: string): boolean {
  return WINDOWS_UPDATE_WAIT_ARGUMENTS.some((prefix) => argument.startsWith(prefix));
}

/** The process that has to end before an update may be installed. */
export function windowsUpdateWaitProcessId(args: readonly string[]): number | null {
  const argument = args.find(isUpdateWaitArgument) ?? '';
  const pid = Number.parseInt(argument.slice(argument.indexOf('=') + 1), 10);
  return pid > 0 ? pid : null;
}

export function withoutWindowsUpdateArguments(args: readonly string[]): string[] {
  return args.filter((argument) => !isUpdateWaitArgument(argument));
}
