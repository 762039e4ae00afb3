import { expect, onTestFinished } from 'vitest';
import { startWorkbench, type Workbench, type WorkbenchOptions } from './start-workbench.js';

/** A workbench for the running test; an error that the page did not catch fails it. */
export async function openWorkbench(options: WorkbenchOptions): Promise<Workbench> {
  const workbench = await startWorkbench(options);
  onTestFinished(async () => {
    await workbench.close();
    expect(workbench.errors).toEqual([]);
  });
  return workbench;
}
