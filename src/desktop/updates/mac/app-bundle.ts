import { realpath } from 'node:fs/promises';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { textProperty, runExternalCommand } from '../../../server/external-command.js';

export const OFFICIAL_INTERNAL_MAC_BUNDLE_ID = 'com.velquist.tessen';
export const OFFICIAL_MAC_BUNDLE_ID = OFFICIAL_INTERNAL_MAC_BUNDLE_ID;
export const OFFICIAL_INTERNAL_MAC_EXECUTABLE_NAME = 'Tessen';
export const OFFICIAL_MAC_EXECUTABLE_NAME = OFFICIAL_INTERNAL_MAC_EXECUTABLE_NAME;
/** What the app's executable was called under each of its names. */
export const MAC_EXECUTABLE_NAMES: readonly string[] = [
  'Corvane',
  'Pallisk',
  OFFICIAL_MAC_EXECUTABLE_NAME,
];
/** Set when the program is built. Without it no app counts as official. */
export const OFFICIAL_MAC_TEAM_IDENTIFIER = process.env['CORVANE_MAC_TEAM_IDENTIFIER'] ?? '';

/** Runs one of the system's programs. */
export type RunTool = (
  program: string,
  args: readonly string[],
) => Promise<{ readonly stdout: string; readonly stderr: string }>;

/** The list of all processes is long. */
const MAX_TOOL_OUTPUT = 16 * 1024 * 1024;

/** The tool's own words say best why it failed. */
export const runMacTool: RunTool = async (program, args) => {
  try {
    return await runExternalCommand(program, args, { maxBuffer: MAX_TOOL_OUTPUT });
  } catch (error) {
    const output = textProperty(error, 'stderr').trim() || textProperty(error, 'stdout').trim();
    throw output === '' ? error : new Error(output, { cause: error });
  }
};

interface ExpectedSignature {
  readonly expectedBundleId?: string;
  readonly expectedTeamIdentifier?: string;
}

/** Whether an app may take the official one's place: by who signed it, not by what it says of itself. */
export async function verifySignedMacApp(
  appPath: string,
  {
    expectedBundleId = OFFICIAL_INTERNAL_MAC_BUNDLE_ID,
    expectedTeamIdentifier = OFFICIAL_MAC_TEAM_IDENTIFIER,
    run = runMacTool,
  }: ExpectedSignature & { readonly run?: RunTool } = {},
): Promise<void> {
  const isOfficial = async () => {
    if (!/^[A-Z0-9]+$/.test(expectedTeamIdentifier)) return false;
    const requirement = [
      '=anchor apple generic',
      `identifier "${expectedBundleId}"`,
      `certificate leaf[subject.OU] = "${expectedTeamIdentifier}"`,
    ].join(' and ');
    const verification = ['--verify', '--deep', '--strict', '--verbose=2', '-R', requirement];
    await run('codesign', [...verification, appPath]);
    const { stdout, stderr } = await run('codesign', ['-dv', '--verbose=4', appPath]);
    const lines = `${stdout}\n${stderr}`.split(/\r?\n/);
    return (
      lines.includes(`Identifier=${expectedBundleId}`) &&
      lines.includes(`TeamIdentifier=${expectedTeamIdentifier}`)
    );
  };
  if (!(await isOfficial())) {
    throw new Error('The App is not signed as the official Velquist Corvane');
  }
}

async function readInfo(appPath: string, key: string, run: RunTool): Promise<string> {
  const infoFile = path.join(appPath, 'Contents', 'Info.plist');
  const { stdout } = await run('/usr/libexec/PlistBuddy', ['-c', `Print:${key}`, infoFile]);
  return stdout.trim();
}

export function readMacAppVersion(appPath: string, run = runMacTool): Promise<string> {
  return readInfo(appPath, 'CFBundleShortVersionString', run);
}

export function readMacAppBundleId(appPath: string, run = runMacTool): Promise<string> {
  return readInfo(appPath, 'CFBundleIdentifier', run);
}

export function readMacAppExecutableName(appPath: string, run = runMacTool): Promise<string> {
  return readInfo(appPath, 'CFBundleExecutable', run);
}

/** Nobody replaces an app that runs. Nothing is wrong then: it will end, and be replaced, another time. */
export class MacAppRunningError extends Error {
  override readonly name = 'MacAppRunningError';
}

interface MacAppProcessOptions {
  readonly excludedProcessIds?: readonly number[];
  readonly run?: RunTool;
}

export async function runningMacAppProcessIds(
  appPath: string,
  { excludedProcessIds = [], run = runMacTool }: MacAppProcessOptions = {},
): Promise<number[]> {
  const resolved = path.resolve(appPath);
  const roots = [resolved, await realpath(resolved).catch(() => resolved)];
  // Without "ww" long paths are cut.
  const { stdout } = await run('ps', ['-axwwo', 'pid=,command=']);
  return stdout.split('\n').flatMap((line) => {
    const [, id, command = ''] = /^\s*(\d+)\s+(.+)$/.exec(line) ?? [];
    const isOfApp = roots.some((root) => command.startsWith(`${root}/Contents/`));
    return isOfApp && !excludedProcessIds.includes(Number(id)) ? [Number(id)] : [];
  });
}

export async function waitForMacAppProcessesExit(
  appPath: string,
  {
    timeoutMs = 15_000,
    pollMs = 100,
    ...options
  }: MacAppProcessOptions & { readonly timeoutMs?: number; readonly pollMs?: number } = {},
): Promise<void> {
  const end = performance.now() + timeoutMs;
  for (;;) {
    const running = await runningMacAppProcessIds(appPath, options);
    if (running.length === 0) return;
    if (performance.now() >= end) {
      const ids = running.join(', ');
      throw new MacAppRunningError(`Timed out waiting for Corvane App processes to exit: ${ids}`);
    }
    await wait(pollMs);
  }
}
