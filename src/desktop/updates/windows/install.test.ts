import { expect, test, vi } from 'vitest';
import {
  windowsAppBootstrapPlan,
  type WindowsBootstrapOptions,
  windowsBootstrapNeedsExclusiveLock,
  type WindowsInstallPlan,
} from './install-plan.js';
import type { InstallSystem } from './install-system.js';
import { bootstrapWindowsApp, type WindowsInstallProgress } from './install.js';
import { type AppBehaviour, LOCAL_APP_DATA, useWindowsMachine } from './testing/machine.js';
import { cleanupLegacyWindowsInstallationAfterRename, removeSpareAppsOfWindows } from './upkeep.js';

const HOME = `${LOCAL_APP_DATA}\\Corvane`;
const APP = `${HOME}\\app`;
const PACKAGE = `${HOME}\\updates\\3.0.2\\extracted`;
const OLDER_PACKAGE = 'C:\\Users\\Ann\\Desktop\\Corvane-3.0.1';
const READY = `${HOME}\\updates\\3.0.2\\ready.json`;

type Machine = ReturnType<typeof useWindowsMachine>;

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
function useUpdate(behaviour?: AppBehaviour): Machine {
  const machine = useWindowsMachine();
  machine.writeApp(APP, '3.0.1');
  machine.write(`${HOME}\\install-state.json`, '{"version":"3.0.1"}');
  machine.writeApp(PACKAGE, '3.0.2', behaviour);
  machine.write(READY, '{}');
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
  const machine = useWindowsMachine();
  machine.writeApp(APP, installed);
  machine.write(`${HOME}\\install-state.json`, JSON.stringify({ version: installed }));
  expect(planOf(machine, options).status).toBe(status);
});

test('an installation without its program is repaired', async () => {
  const machine = useWindowsMachine();
  machine.write(`${APP}\\resources\\app.asar`, '3.0.2');
  machine.write(`${HOME}\\install-state.json`, '{"version":"3.0.2"}');
  expect(planOf(machine)).toMatchObject({ status: 'update', installedVersion: '' });
});

test('an update waits for the old app, replaces it and starts', async () => {
  const machine = useUpdate();
  const seen: WindowsInstallProgress[] = [];
  const plan = installPlan(machine);
  expect(windowsBootstrapNeedsExclusiveLock(plan)).toBe(false);
  await bootstrapWindowsApp({ ...machine, plan, onProgress: (progress) => seen.push(progress) });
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
  expect(machine.wholeVersion(APP)).toBe('3.0.2');
  expect(machine.read(`${HOME}\\install-state.json`)).toContain('"version": "3.0.2"');
  for (const rest of [plan.stagingRoot, plan.previousRoot, plan.confirmFile]) {
    expect(machine.system.exists(rest)).toBe(false);
  }
});

test.each(['ends', 'hangs'] as const)('a version that %s gives way to the old one', async (how) => {
  const machine = useUpdate(how);
  const installing = bootstrapWindowsApp({ ...machine, plan: installPlan(machine) });
  await expect(installing).rejects.toThrow(how === 'ends' ? 'exited before' : 'Timed out');
  expect(machine.wholeVersion(APP)).toBe('3.0.1');
  expect(machine.read(`${HOME}\\install-state.json`)).toContain('3.0.1');
  // The package is fetched again, instead of tried again.
  expect(machine.system.exists(READY)).toBe(false);
});

/** Asks before each step that changes the machine, and in the middle of those that take long. */
function interrupted(system: InstallSystem, beforeStep: (step: number) => void): InstallSystem {
  let step = 0;
  const counted =
    <Args extends readonly unknown[], Result>(work: (...args: Args) => Promise<Result>) =>
    async (...args: Args) => {
      beforeStep((step += 1));
      return work(...args);
    };
  const copyFolder = counted(system.copyFolder);
  const remove = counted(system.remove);
  return {
    ...system,
    writeText: counted(system.writeText),
    makeFolder: counted(system.makeFolder),
    // Half an app is a program without the rest.
    async copyFolder(from, to) {
      await copyFolder(`${from}\\Corvane.exe`, `${to}\\Corvane.exe`);
      await copyFolder(from, to);
    },
    async remove(file) {
      await remove(`${file}\\resources`);
      await remove(file);
    },
    move: counted(system.move),
    start: counted(system.start),
  };
}

/** Another program has a file of the old version open, so that its folder cannot be moved back. */
function holdPreviousApp(system: InstallSystem): InstallSystem {
  const isGoingBack = (from: string, to: string) => from.includes('.previous-') && to === APP;
  const move: InstallSystem['move'] = async (from, to) => {
    if (isGoingBack(from, to)) throw new Error('EPERM');
    return system.move(from, to);
  };
  return { ...system, move };
}

async function install(
  machine: Machine,
  plan: WindowsInstallPlan,
  system = machine.system,
): Promise<boolean> {
  return bootstrapWindowsApp({ ...machine, plan, system }).then(
    () => true,
    () => false,
  );
}

test('whichever step fails, one whole version is in place', async () => {
  let isUndisturbed = false;
  for (let failing = 1; !isUndisturbed; failing += 1) {
    const machine = useUpdate();
    isUndisturbed = true;
    const system = interrupted(machine.system, (step) => {
      if (step !== failing) return;
      isUndisturbed = false;
      throw new Error('EBUSY');
    });
    const isInstalled = await install(machine, installPlan(machine), system);
    expect(machine.wholeVersion(APP), `step ${failing}`).toBe(isInstalled ? '3.0.2' : '3.0.1');
  }
});

/** An update to a version with this behaviour, on a machine that stops after so many steps. */
async function stopUpdate(behaviour: AppBehaviour, isHeld: boolean, lastStep: number) {
  const machine = useUpdate(behaviour);
  // An earlier update could not delete it.
  machine.writeApp(`${HOME}\\.previous-5`, '2.9.0');
  let hasStopped = false;
  const files = isHeld ? holdPreviousApp(machine.system) : machine.system;
  const system = interrupted(files, (step) => {
    if (step <= lastStep) return;
    hasStopped = true;
    throw new Error('The machine is off.');
  });
  await install(machine, installPlan(machine), system);
  machine.end();
  return { machine, hasStopped };
}

test.each([
  ['works', false],
  ['ends', false],
  ['hangs', false],
  ['ends', true],
] as const)(
  'wherever the machine stops on the way to a version that %s (old one held: %s), a package brings one that works',
  async (behaviour, isHeld) => {
    const copyFolder = () => Promise.reject(new Error('The disk is full.'));
    const older = { execPath: `${OLDER_PACKAGE}\\Corvane.exe`, version: '3.0.0', processId: 100 };
    const versions = behaviour === 'works' ? ['3.0.1', '3.0.2'] : ['3.0.1'];
    let hasStopped = true;
    for (let last = 0; hasStopped; last += 1) {
      for (const [name, options, trouble] of [
        ['an older package', older, {}],
        // Windows gives the numbers of its processes again.
        ['the same on a full disk', {}, { copyFolder }],
      ] as const) {
        const stopped = await stopUpdate(behaviour, isHeld, last);
        const { machine } = stopped;
        ({ hasStopped } = stopped);
        machine.writeApp(OLDER_PACKAGE, '3.0.0');
        await install(machine, installPlan(machine, options), { ...machine.system, ...trouble });
        machine.end();
        expect(versions, `step ${last}, then ${name}`).toContain(machine.wholeVersion(APP));

        const isInstalled = await install(machine, installPlan(machine, { processId: 101 }));
        expect(isInstalled).toBe(behaviour === 'works');
        expect(machine.wholeVersion(APP)).toBe(versions.at(-1));
        // Each is as large as the app.
        expect(machine.system.list(HOME).join()).not.toContain('.installing-');
      }
    }
  },
);

test('wherever the machine stops, the app that runs afterwards leaves no copy beside it', async () => {
  const execPath = `${APP}\\Corvane.exe`;
  let hasStopped = true;
  for (let last = 0; hasStopped; last += 1) {
    const stopped = await stopUpdate('works', false, last);
    ({ hasStopped } = stopped);
    const { system, wholeVersion } = stopped.machine;
    const copies = async () => {
      await removeSpareAppsOfWindows({ localAppData: LOCAL_APP_DATA }, { execPath, system });
      return system.list(HOME).filter((name) => /^\.(?:previous|installing)/.test(name));
    };
    if (wholeVersion(APP) === '') continue;
    // Until then the old version may have to come back.
    const isUntried = system.exists(`${APP}\\install-state.json`);
    expect(await copies(), `step ${last}`).toHaveLength(isUntried ? 1 : 0);
    await system.start(execPath, []);
    expect(await copies(), `step ${last}`).toEqual([]);
  }
});

test.each<[string, string, AppBehaviour | 'runs' | 'lacks files', string]>([
  ['the same version', '3.0.2', 'works', '3.0.2'],
  ['the same version', '3.0.2', 'lacks files', '3.0.2'],
  ['a newer one', '3.1.0', 'works', '3.1.0'],
  ['a newer one', '3.1.0', 'runs', '3.1.0'],
  ['a newer one that only takes long today', '3.1.0', 'hangs', '3.1.0'],
  ['a newer one', '3.1.0', 'ends', '3.0.2'],
])('beside %s, %s, which %s, a package leaves %s', async (_, installed, state, left) => {
  const machine = useWindowsMachine();
  const hasBehaviour = state !== 'runs' && state !== 'lacks files';
  machine.writeApp(APP, installed, hasBehaviour ? state : 'works');
  machine.write(`${HOME}\\install-state.json`, JSON.stringify({ version: installed }));
  // An update could not delete it: that one worked all the same.
  machine.writeApp(`${HOME}\\.previous-5`, '3.0.0');
  machine.writeApp(PACKAGE, '3.0.2');
  if (state === 'lacks files') await machine.system.remove(`${APP}\\resources`);
  if (state === 'runs') await machine.system.start(`${APP}\\Corvane.exe`, []);
  expect(await install(machine, installPlan(machine))).toBe(true);
  expect(machine.wholeVersion(APP)).toBe(left);
});

test('an app that the user starts first is the new version, started', async () => {
  const machine = useUpdate();
  const start: InstallSystem['start'] = async (program, args) => {
    await machine.system.start(program, ['by the user']);
    return machine.system.start(program, args);
  };
  expect(await install(machine, installPlan(machine), { ...machine.system, start })).toBe(true);
  expect(machine.started[0]).toBe('3.0.2 by the user');
  expect(machine.read(`${HOME}\\install-state.json`)).toContain('"version": "3.0.2"');
  expect(machine.wholeVersion(APP)).toBe('3.0.2');
});

test('an older package that is started while the newer app quits replaces nothing', async () => {
  const machine = useUpdate();
  machine.write(`${HOME}\\install-state.json`, '{"version":"3.1.0"}');
  await machine.system.start(`${APP}\\Corvane.exe`, []);
  const start: InstallSystem['start'] = async (program, args) => {
    const app = await machine.system.start(program, args);
    machine.end();
    return app;
  };
  expect(await install(machine, installPlan(machine), { ...machine.system, start })).toBe(true);
  expect(machine.wholeVersion(APP)).toBe('3.0.1');
});

test('a second installer changes nothing while the app runs', async () => {
  const machine = useUpdate();
  await machine.system.start(`${APP}\\Corvane.exe`, []);
  const plan = installPlan(machine);
  const installing = bootstrapWindowsApp({ ...machine, plan });
  await expect(installing).rejects.toMatchObject({ code: 'WINDOWS_INSTALL_APP_RUNNING' });
  expect(machine.system.exists(plan.stagingRoot)).toBe(false);
  expect(machine.system.exists(READY)).toBe(true);
});

test.each([
  'C:\\Users\\Ann\\downloads',
  'C:\\Users\\Ann\\OneDrive\\Desktop',
  'C:\\Users\\安娜\\OneDrive\\桌面',
  'D:\\Documents\\',
  'C:\\Users\\Ann',
  'D:\\',
])('nothing is copied out of %s', async (folder) => {
  const machine = useWindowsMachine();
  const plan = installPlan(machine, { execPath: `${folder}\\Corvane.exe` });
  const installing = bootstrapWindowsApp({ ...machine, plan });
  await expect(installing).rejects.toMatchObject({ code: 'WINDOWS_INSTALL_AMONG_USER_FILES' });
  expect(machine.system.exists(HOME)).toBe(false);
});

test('an installation under an earlier name is replaced, but no folder that only has the name', async () => {
  for (const isInstallation of [true, false]) {
    const machine = useWindowsMachine();
    const legacy = `${LOCAL_APP_DATA}\\Pallisk`;
    machine.write(`${legacy}\\app\\${isInstallation ? 'Pallisk.exe' : 'notes.txt'}`, '');
    machine.writeApp(PACKAGE, '3.0.2');
    const plan = installPlan(machine);
    expect(plan).toMatchObject({ status: 'update', legacy: { name: 'Pallisk' } });
    await bootstrapWindowsApp({ ...machine, plan });
    expect(machine.system.exists(legacy)).toBe(!isInstallation);
  }
});

test('an older package only starts what is installed, also when that fails at first', async () => {
  const machine = useUpdate();
  machine.write(`${HOME}\\install-state.json`, '{"version":"3.1.0"}');
  const seen: WindowsInstallProgress[] = [];
  const start = vi.fn(machine.system.start).mockRejectedValueOnce(new Error('spawn EBUSY'));
  await bootstrapWindowsApp({
    ...machine,
    system: { ...machine.system, start },
    plan: installPlan(machine),
    onProgress: (progress) => seen.push(progress),
  });
  expect(seen[0]?.message).toContain('A newer Corvane 3.1.0 is already installed.');
  expect(machine.started).toEqual([expect.stringMatching(/^3\.0\.1 .* --repo C:\\notes$/)]);
});

test('the installed app removes what it left under earlier names', async () => {
  const machine = useUpdate();
  const { system } = machine;
  machine.write(`${LOCAL_APP_DATA}\\Tessen\\install-state.json`, '{}');
  machine.write(`${LOCAL_APP_DATA}\\Pallisk\\notes.txt`, 'of somebody else');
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
