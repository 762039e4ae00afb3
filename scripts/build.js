// Builds the program into dist/, which mirrors the sources: a relative import that holds in the
// sources holds in the build too. `--watch` rebuilds on every change.
import { copyFile, mkdir, readdir, readFile, rename, rm } from 'node:fs/promises';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import * as esbuild from 'esbuild';

const root = fileURLToPath(new URL('..', import.meta.url));
const watch = process.argv.includes('--watch');

// A server may run from dist/ meanwhile: it is only replaced by a whole new one.
const output = watch ? 'dist' : 'node_modules/.cache/dist';

/** The scripts that the page loads as one file each, by their name in dist/public. */
const bundles = {
  app: 'public/app/main.ts',
  'mermaid-renderer.bundle': 'src/client/mermaid-renderer.ts',
  'source-editor.bundle': 'src/client/source-editor/index.ts',
};

/** @param {string} folder @param {boolean} recursive */
async function modulesIn(folder, recursive) {
  const entries = await readdir(path.join(root, folder), { recursive });
  return entries
    .filter((name) => name.endsWith('.ts') && !/\.(test|d)\.ts$/.test(name))
    .map((name) => path.join(folder, name));
}

const programModules = (await modulesIn('src', true)).filter(
  (name) => !/[/\\](client|renderer|types|testing)[/\\]/.test(name),
);
const isProgram = (/** @type {string} */ name) =>
  /[/\\](corvane|main-(chromium|electron))\.ts$/.test(name);

/**
 * Modules look for files beside themselves, and a bundle has them all in its program's folder.
 * @type {esbuild.Plugin}
 */
const ownAddresses = {
  name: 'own-addresses',
  setup(build) {
    build.onLoad({ filter: /\.ts$/ }, async ({ path: file }) => {
      const place = path.relative(path.join(root, 'src/desktop'), file).replaceAll('\\', '/');
      const address = `new URL(${JSON.stringify(place)}, import.meta.url).href`;
      const text = await readFile(file, 'utf8');
      return { contents: text.replaceAll('import.meta.url', address), loader: 'ts' };
    });
  },
};

/** @type {esbuild.BuildOptions} */
const common = {
  absWorkingDir: root,
  format: 'esm',
  target: 'es2023',
  // Without it every Chinese text is written as escapes and doubles in size.
  charset: 'utf8',
  logLevel: 'warning',
  // Who signs the official app for macOS is known where it is built.
  define: {
    'process.env.CORVANE_MAC_TEAM_IDENTIFIER': JSON.stringify(
      process.env['CORVANE_MAC_TEAM_IDENTIFIER'] ?? '',
    ),
  },
};

/**
 * Hundreds of files would hold up its start.
 * @param {string} folder @returns {esbuild.BuildOptions}
 */
const program = (folder) => ({
  ...common,
  entryPoints: programModules.filter((name) => isProgram(name) && name.includes(folder)),
  outdir: `${output}/src/${folder}`,
  bundle: true,
  splitting: true,
  packages: 'external',
  platform: 'node',
  plugins: [ownAddresses],
});

/** @type {esbuild.BuildOptions[]} */
const builds = [
  {
    ...common,
    entryPoints: programModules.filter((name) => !isProgram(name)),
    outbase: '.',
    outdir: output,
  },
  {
    ...common,
    // The server has addresses for some of them only: each holds what it needs.
    entryPoints: await modulesIn('public', false),
    outdir: `${output}/public`,
    bundle: true,
  },
  program('cli'),
  program('desktop'),
  {
    ...common,
    entryPoints: bundles,
    outdir: `${output}/public`,
    bundle: true,
    minify: true,
    // The server has no address for a map of its own.
    sourcemap: watch && 'inline',
  },
  {
    ...common,
    // A sandboxed page takes nothing else as its bridge than one CommonJS file.
    entryPoints: ['src/desktop/shell/electron/settings-bridge.ts'],
    outdir: `${output}/src/desktop/shell/electron`,
    outExtension: { '.js': '.cjs' },
    format: 'cjs',
    bundle: true,
    external: ['electron'],
  },
  {
    ...common,
    // A page from a file address runs no module scripts.
    entryPoints: { renderer: 'src/desktop/settings/renderer/main.ts' },
    outdir: `${output}/src/desktop/settings`,
    format: 'iife',
    bundle: true,
    minify: true,
  },
  {
    ...common,
    entryPoints: [
      'src/desktop/pages/styles.css',
      'src/desktop/settings/styles.css',
      'src/desktop/updates/windows/install-progress.css',
    ],
    outdir: `${output}/src/desktop`,
    outbase: 'src/desktop',
    bundle: true,
    minify: true,
    loader: { '.svg': 'dataurl' },
  },
  {
    ...common,
    entryPoints: { styles: 'public/styles/index.css' },
    // Safari wants its prefix before some properties.
    target: 'safari17.4',
    outdir: `${output}/public`,
    bundle: true,
    loader: { '.svg': 'dataurl' },
    // Nested rules are written out, without lists in `:is()`: browsers file a rule under the class or
    // element at its end, and try one that ends in a list on every element of the page.
    supported: { nesting: false, 'is-pseudo-class': false },
    logOverride: { 'unsupported-css-nesting': 'silent' },
  },
];

const pages = ['public/index.html', 'src/desktop/settings/index.html'];

async function copyPages() {
  for (const file of [...pages, 'package.json']) {
    await mkdir(path.dirname(path.join(root, output, file)), { recursive: true });
    await copyFile(path.join(root, file), path.join(root, output, file));
  }
}

await rm(path.join(root, output), { recursive: true, force: true });
await copyPages();

if (watch) {
  const { watch: watchFile } = await import('node:fs');
  for (const page of pages) watchFile(path.join(root, page), () => void copyPages());
  const contexts = await Promise.all(builds.map((options) => esbuild.context(options)));
  await Promise.all(contexts.map((context) => context.watch()));
} else {
  await Promise.all(builds.map((options) => esbuild.build(options)));
  const replaced = path.join(root, `${output}-replaced`);
  await rm(replaced, { recursive: true, force: true });
  await rename(path.join(root, 'dist'), replaced).catch(() => undefined);
  await rename(path.join(root, output), path.join(root, 'dist'));
  await rm(replaced, { recursive: true, force: true });
}
