interface Run<Result> {
  readonly request: string;
  readonly result: Promise<Result>;
}

/** Work on folders, of which each takes one piece at a time. */
interface SingleRuns<Result> {
  /** The same request shares the run and its result; another one waits until the folder is free. */
  readonly run: (folder: string, request: string, work: () => Promise<Result>) => Promise<Result>;
  /** Ends, whatever comes out, with the work that runs on the folder now. */
  readonly settled: (folder: string) => Promise<void>;
}

export function createSingleRuns<Result>(): SingleRuns<Result> {
  const runs = new Map<string, Run<Result>>();

  const settled: SingleRuns<Result>['settled'] = async (folder) => {
    await runs.get(folder)?.result.catch(() => undefined);
  };

  const run: SingleRuns<Result>['run'] = async (folder, request, work) => {
    const running = runs.get(folder);
    if (running?.request === request) return running.result;
    if (running) {
      await settled(folder);
      return run(folder, request, work);
    }
    const result = work().finally(() => runs.delete(folder));
    runs.set(folder, { request, result });
    return result;
  };

  return { run, settled };
}
