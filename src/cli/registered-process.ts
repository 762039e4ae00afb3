import type { SystemCommand } from '../server/documents/system-open.js';
import { runExternalCommand, textProperty } from '../server/external-command.js';
import { isPortAvailable } from '../server/http/listen.js';
import { isProcessAlive } from '../server/process-alive.js';
import { comesTrue } from './comes-true.js';
import { isCurrentServer } from './running-servers.js';
import { readServerRecord, readServerRecords } from './server-record.js';

const PATIENCE = { timeoutMs: 1500, intervalMs: 100 };

/** A server that is asked to end may finish its changes first. */
const END_PATIENCE = { ...PATIENCE, timeoutMs: 11_000 };

export function tcpPortOwnerCommand(
  platform: NodeJS.Platform,
  pid: number,
  port: number,
): SystemCommand {
  if (platform === 'win32') return { program: 'netstat', args: ['-ano', '-p', 'tcp'] };
  return {
    program: 'lsof',
    args: ['-nP', '-a', '-p', String(pid), `-iTCP:${port}`, '-sTCP:LISTEN'],
  };
}

export function tellsTcpPortOwner(
  platform: NodeJS.Platform,
  output: string,
  pid: number,
  port: number,
): boolean {
  if (platform !== 'win32') return output.trim() !== '';
  return output.split('\n').some((line) => {
    const [protocol = '', address = '', , state = '', owner] = line.trim().split(/\s+/);
    return (
      protocol.toUpperCase() === 'TCP' &&
      state.toUpperCase() === 'LISTENING' &&
      owner === String(pid) &&
      address.endsWith(`:${port}`)
    );
  });
}

export function processCommandLineCommand(platform: NodeJS.Platform, pid: number): SystemCommand {
  if (platform !== 'win32') return { program: 'ps', args: ['-p', String(pid), '-o', 'command='] };
  const script = `(Get-CimInstance Win32_Process -Filter "ProcessId = ${pid}").CommandLine`;
  return { program: 'powershell.exe', args: ['-NoProfile', '-NonInteractive', '-Command', script] };
}

/** Recognises the launcher by its own file or by the link that a package manager makes to it. */
export function corvaneCommandLineLooksLikeCorvane(commandLine: string): boolean {
  const text = commandLine.toLowerCase().replaceAll('\\', '/');
  return /[/\s](?:src\/cli\/corvane\.js|\.?bin\/(?:corvane|pallisk|tessen))(?=["\s]|$)/.test(text);
}

async function outputOf({ program, args }: SystemCommand): Promise<string> {
  return runExternalCommand(program, args).then(
    ({ stdout }) => stdout,
    () => '',
  );
}

/** Whether a recorded process still runs: its number may have gone to another program. */
async function isLauncher(pid: number): Promise<boolean> {
  if (!Number.isInteger(pid) || pid <= 0 || !isProcessAlive(pid)) return false;
  const commandLine = await outputOf(processCommandLineCommand(process.platform, pid));
  return corvaneCommandLineLooksLikeCorvane(commandLine);
}

/** The launcher that was recorded for the port, when it still runs and still holds it. */
async function registeredCorvaneProcessOnPort(
  repoRoot: string,
  port: number,
): Promise<number | null> {
  const { platform } = process;
  const pid = Number((await readServerRecord(repoRoot, port))?.pid);
  if (!(await isLauncher(pid))) return null;
  const owners = await outputOf(tcpPortOwnerCommand(platform, pid, port));
  return tellsTcpPortOwner(platform, owners, pid, port) ? pid : null;
}

/** Nothing is left to do where the process has ended. */
function signalProcess(pid: number, signal: 'SIGCONT' | 'SIGTERM' | 'SIGKILL'): void {
  try {
    process.kill(pid, signal);
  } catch (error) {
    if (textProperty(error, 'code') !== 'ESRCH') throw error;
  }
}

/** After Ctrl+Z a server holds its port, but answers nobody. */
export async function wakeRegisteredCorvaneProcesses(repoRoot: string): Promise<void> {
  if (process.platform === 'win32') return;
  for (const record of await readServerRecords(repoRoot)) {
    const pid = Number(record.pid);
    if (await isLauncher(pid)) signalProcess(pid, 'SIGCONT');
  }
}

/** Ends a process; answers whether its port came free in time. */
async function endProcess(
  pid: number,
  signal: 'SIGTERM' | 'SIGKILL',
  port: number,
): Promise<boolean> {
  signalProcess(pid, signal);
  return comesTrue(() => isPortAvailable(port), END_PATIENCE);
}

/** Makes a port free that a launcher of the same repository holds without serving it any more. */
export async function stopRegisteredCorvaneProcessOnPort(
  repoRoot: string,
  port: number,
): Promise<boolean> {
  const pid = await registeredCorvaneProcessOnPort(repoRoot, port);
  if (pid === null || pid === process.pid) return false;
  // One that still answers is only slow, or began at the same moment as this one.
  if (await comesTrue(() => isCurrentServer(port, repoRoot), PATIENCE)) return false;
  return (await endProcess(pid, 'SIGTERM', port)) || endProcess(pid, 'SIGKILL', port);
}
