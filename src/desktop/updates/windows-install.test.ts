import { expect, test } from 'vitest';
import { LOCAL_APP_DATA, useWindowsMachine } from './testing/windows-machine.js';
import { bootstrapWindowsApp, type WindowsInstallProgress } from './windows-install.js';
import {
  windowsAppBootstrapPlan,
  type WindowsBootstrapOptions,
  windowsBootstrapNeedsExclusiveLock,
  type WindowsInstallPlan,
} from './windows-install-plan.js';
import type { InstallSystem } from './windows-install-system.js';
import { cleanupLegacyWindowsInstallationAfterRename } from './windows-upkeep.js';

const HOME = `${LOCAL_APP_DATA}\\Corvane`;
const APP = `${HOME}\\app`;
const PACKAGE = `${HOME}\\updates\\3.0.2\\extracted`;
const READY = `${HOME}\\updates\\3.0.2\\ready.json`;

type Machine = Awaited<ReturnType<typeof useWindowsMachine>>;

function planOf({ system }: Machine, options: Partial<WindowsBootstrapOptions> = {}) {
  return windowsAppBootstrapPlan({
    platform: 'win32',
    isPackaged: true,
    portable: false,
    execPath: `${PACKAGE}\\Corvane.exe`,
    localAppData: LOCAL_APP_DATA,
    args: [
      '--corvane-update-wait-pid=12',
      '--corvane-install-confirm=C:\\of-the-last-update',
      '--repo',
      'C:\\notes',
      'corvane://open?repo=x',
    ],
    processId: 99,
    version: '3.0.2',
    system,
    ...options,
  });
}

function installPlan(machine: Machine, options?: Partial<WindowsBootstrapOptions>) {
  const plan = planOf(machine, options);
  if (plan.status === 'current') throw new Error('There is nothing to install.');
  return plan;
}

/** A machine with an older version and a newer package. */
async function useUpdate(behaviour?: 'works' | 'ends' | 'hangs'): Promise<Machine> {
  const machine = await useWindowsMachine();
  await machine.writeApp(APP, '3.0.1');
  await machine.write(`${HOME}\\install-state.json`, '{"version":"3.0.1"}');
  await machine.writeApp(PACKAGE, '3.0.2', behaviour);
  await machine.write(READY, '{}');
  return machine;
}

test.each<[string, string, string, Partial<WindowsBootstrapOptions>]>([
  ['its own place', '3.0.1', 'current', { execPath: `${APP.toLowerCase()}/corvane.EXE` }],
  ['a portable folder', '3.0.1', 'current', { portable: true }],
  ['another system', '3.0.1', 'current', { platform: 'darwin' }],
  ['a newer package', '3.0.1', 'update', {}],
  ['the same package', '3.0.2', 'redirect', {}],
  ['a beta of the same', '3.0.2', 'redirect', { version: '3.0.2-beta.1' }],
  ['an older package', '3.1.0', 'outdated', {}],
  ['a package beside unknown files', '', 'update', {}],
])('started from %s beside version "%s" the app is "%s"', async (_, installed, status, options) => {
  const machine = await useWindowsMachine();
  await machine.writeApp(APP, installed);
  await machine.write(`${HOME}\\install-state.json`, JSON.stringify({ version: installed }));
  expect(planOf(machine, options).status).toBe(status);
});

test('an installation without its program is repaired', async () => {
  const machine = await useWindowsMachine();
  await machine.write(`${APP}\\resources\\app.asar`, '3.0.2');
  await machine.write(`${HOME}\\install-state.json`, '{"version":"3.0.2"}');
  expect(planOf(machine)).toMatchObject({ status: 'update', installedVersion: '' });
});

test('an update waits for the old app, replaces it and starts', async () => {
  const machine = await useUpdate();
  const seen: WindowsInstallProgress[] = [];
  const plan = installPlan(machine);
  expect(windowsBootstrapNeedsExclusiveLock(plan)).toBe(false);
  await bootstrapWindowsApp({
    plan,
    system: machine.system,
    onProgress: async (progress) => seen.push(progress),
  });
  expect(seen.map(({ phase, percent }) => `${phase} ${percent}`)).toEqual([
    'waiting 5',
    'copying 12',
    'switching 76',
    'starting 88',
    'complete 100',
  ]);
  expect(seen[0]?.title).toBe('Updating Corvane 3.0.2');
  expect(machine.started).toEqual([
    `3.0.2 --corvane-install-confirm=${plan.confirmFile} --repo C:\\notes`,
  ]);
  expect(await machine.wholeVersion(APP)).toBe('3.0.2');
  expect(await machine.read(`${HOME}\\install-state.json`)).toContain('"version": "3.0.2"');
  for (const rest of [plan.stagingRoot, plan.previousRoot, plan.confirmFile]) {
    expect(machine.system.exists(rest)).toBe(false);
  }
});

test.each(['ends', 'hangs'] as const)('a version that %s gives way to the old one', async (how) => {
  const machine = await useUpdate(how);
  const installing = bootstrapWindowsApp({ plan: installPlan(machine), system: machine.system });
  await expect(installing).rejects.toThrow(how === 'ends' ? 'exited before' : 'Timed out');
  expect(await machine.wholeVersion(APP)).toBe('3.0.1');
  expect(await machine.read(`${HOME}\\install-state.json`)).toContain('3.0.1');
  // The package is fetched again, instead of tried again.
  expect(machine.system.exists(READY)).toBe(false);
});

/** Counts what changes the machine. */
function interrupted(
  system: InstallSystem,
  perform: (step: number, work: () => Promise<void>) => Promise<void>,
): InstallSystem {
  let step = 0;
  const counted =
    <Args extends readonly string[]>(work: (...args: Args) => Promise<void>) =>
    (...args: Args) =>
      perform((step += 1), () => work(...args));
  return {
    ...system,
    writeText: counted(system.writeText),
    makeFolder: counted(system.makeFolder),
    copyFolder: counted(system.copyFolder),
    move: counted(system.move),
    remove: counted(system.remove),
  };
}

async function tryUpdate(plan: WindowsInstallPlan, system: InstallSystem): Promise<boolean> {
  return bootstrapWindowsApp({ plan, system }).then(
    () => true,
    () => false,
  );
}

test('whichever step fails, one whole version is in place', async () => {
  let isUndisturbed = false;
  for (let failing = 1; !isUndisturbed; failing += 1) {
    const machine = await useUpdate();
    isUndisturbed = true;
    const system = interrupted(machine.system, async (step, work) => {
      if (step !== failing) return work();
      isUndisturbed = false;
      throw new Error('EBUSY');
    });
    const isInstalled = await tryUpdate(installPlan(machine), system);
    expect(await machine.wholeVersion(APP), `step ${failing}`).toBe(
      isInstalled ? '3.0.2' : '3.0.1',
    );
  }
});

test('wherever the machine stops, one whole version is left, and the package ends the job', async () => {
  let isUndisturbed = false;
  for (let last = 0; !isUndisturbed; last += 1) {
    const machine = await useUpdate();
    isUndisturbed = true;
    const system = interrupted(machine.system, async (step, work) => {
      if (step <= last) return work();
      isUndisturbed = false;
      throw new Error('The machine is off.');
    });
    const plan = installPlan(machine);
    await tryUpdate(plan, system);
    const left = async () =>
      (await machine.wholeVersion(APP)) || (await machine.wholeVersion(plan.previousRoot));
    expect(await left(), `after step ${last}`).not.toBe('');

    // Windows gives the numbers of its processes again.
    const copyFolder = () => Promise.reject(new Error('The disk is full.'));
    await tryUpdate(installPlan(machine), { ...machine.system, copyFolder });
    expect(await left(), `after step ${last}, and another failure`).not.toBe('');

    const again = installPlan(machine, { processId: 100 });
    expect(await tryUpdate(again, machine.system)).toBe(true);
    expect(await machine.wholeVersion(APP)).toBe('3.0.2');
  }
});

test('a second installer changes nothing while the app runs', async () => {
  const machine = await useUpdate();
  const plan = installPlan(machine);
  const installing = bootstrapWindowsApp({ plan, system: machine.system, takeLock: () => false });
  await expect(installing).rejects.toMatchObject({ code: 'WINDOWS_INSTALL_APP_RUNNING' });
  expect(machine.system.exists(plan.stagingRoot)).toBe(false);
});

test('an installation under an earlier name is replaced, but no folder that only has the name', async () => {
  for (const isInstallation of [true, false]) {
    const machine = await useWindowsMachine();
    const legacy = `${LOCAL_APP_DATA}\\Pallisk`;
    await machine.write(`${legacy}\\app\\${isInstallation ? 'Pallisk.exe' : 'notes.txt'}`, '');
    await machine.writeApp(PACKAGE, '3.0.2');
    const plan = installPlan(machine);
    expect(plan).toMatchObject({ status: 'update', legacy: { name: 'Pallisk' } });
    await bootstrapWindowsApp({ plan, system: machine.system });
    expect(machine.system.exists(legacy)).toBe(!isInstallation);
  }
});

test('an older package only starts what is installed', async () => {
  const machine = await useUpdate();
  await machine.write(`${HOME}\\install-state.json`, '{"version":"3.1.0"}');
  const seen: WindowsInstallProgress[] = [];
  await bootstrapWindowsApp({
    plan: installPlan(machine),
    system: machine.system,
    onProgress: async (progress) => seen.push(progress),
  });
  expect(seen[0]?.message).toContain('A newer Corvane 3.1.0 is already installed.');
  expect(machine.started).toEqual(['3.0.1 --repo C:\\notes']);
});

test('the installed app removes what it left under earlier names', async () => {
  const machine = await useUpdate();
  const { system } = machine;
  await machine.write(`${LOCAL_APP_DATA}\\Tessen\\install-state.json`, '{}');
  await machine.write(`${LOCAL_APP_DATA}\\Pallisk\\notes.txt`, 'of somebody else');
  const clean = (execPath: string) =>
    cleanupLegacyWindowsInstallationAfterRename(
      { localAppData: LOCAL_APP_DATA },
      { execPath, system },
    );
  expect(await clean(`${PACKAGE}\\Corvane.exe`)).toBe(false);
  expect(await clean(`${APP}\\Corvane.exe`)).toBe(true);
  expect(system.exists(`${LOCAL_APP_DATA}\\Tessen`)).toBe(false);
  expect(system.exists(`${LOCAL_APP_DATA}\\Pallisk`)).toBe(true);
});
