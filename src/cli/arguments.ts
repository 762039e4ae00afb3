const DEFAULT_PORT = 4317;

export interface LaunchArguments {
  /** The document to open first, as the user wrote it; empty when none is named. */
  readonly file: string;
  readonly port: number;
  /** Whether the page opens in the browser. */
  readonly open: boolean;
}

export function parseArgs(args: readonly string[]): LaunchArguments {
  let file = '';
  let port = DEFAULT_PORT;
  let open = true;
  const remaining = args.values();
  for (const argument of remaining) {
    if (argument === '--host') {
      throw new Error('--host is no longer supported; Corvane only listens on localhost.');
    } else if (argument === '--port') {
      port = Number(remaining.next().value ?? DEFAULT_PORT);
    } else if (argument === '--no-open') {
      open = false;
    } else {
      file ||= argument;
    }
  }
  return { file, port, open };
}
