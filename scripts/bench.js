// Runs the benchmarks in bench/, all or those whose names hold the given words, and prints what each
// one measured beside its goal.
import { mkdir, readdir, rm } from 'node:fs/promises';
import path from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import * as esbuild from 'esbuild';
import './plain-git.js';

const root = fileURLToPath(new URL('..', import.meta.url));
const output = path.join(root, 'node_modules/.cache/bench');
const words = process.argv.slice(2);

const sources = (await readdir(path.join(root, 'bench')))
  .filter((name) => name.endsWith('.ts') && name !== 'benchmark.ts')
  .filter((name) => words.length === 0 || words.some((word) => name.includes(word)));

await rm(output, { recursive: true, force: true });
await mkdir(output, { recursive: true });
await esbuild.build({
  absWorkingDir: root,
  entryPoints: sources.map((name) => `bench/${name}`),
  outdir: output,
  bundle: true,
  splitting: true,
  packages: 'external',
  platform: 'node',
  format: 'esm',
  target: 'node20',
});

let missed = 0;
for (const source of sources) {
  const file = path.join(output, source.replace(/\.ts$/, '.js'));
  const module = await import(pathToFileURL(file).href);
  for (const benchmark of Object.values(module)) {
    const { result, ok } = await benchmark.measure();
    if (!ok) missed += 1;
    console.log(
      `${ok ? 'ok    ' : 'MISSED'} ${benchmark.name}: ${result} (goal: ${benchmark.goal})`,
    );
  }
}
if (missed > 0) process.exitCode = 1;
