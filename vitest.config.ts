import { playwright } from '@vitest/browser-playwright';
import { chromium } from 'playwright';
import { defineConfig } from 'vitest/config';
import './scripts/plain-git.js';
import { findBrowser } from './src/desktop/shell/chromium/installed-browsers.js';

// Where no browser was installed, the set-up has fetched the one that Playwright brings.
const executablePath = findBrowser() || chromium.executablePath();
process.env['CORVANE_CHROMIUM'] = executablePath;

const editorPackages = 'autocomplete commands lang-markdown language search state view'
  .split(' ')
  .map((name) => `@codemirror/${name}`)
  .concat('@lezer/highlight', '@lezer/markdown');

// What a test waits for comes late on a busy machine, and many such waits make a test long.
const patience = {
  testTimeout: 600_000,
  hookTimeout: 60_000,
  expect: { poll: { timeout: 60_000 } },
};

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'unit',
          include: ['{src,public}/**/*.test.ts'],
          exclude: ['**/*.page.test.ts'],
          // One module registry for all files is five times as fast; tests clean up after themselves.
          pool: 'forks',
          isolate: false,
          ...patience,
        },
      },
      {
        publicDir: false,
        // Found only while a test runs, it would reload the page under that test.
        optimizeDeps: { include: ['markdown-it', 'mermaid', ...editorPackages] },
        test: {
          name: 'page',
          // Chromium and timed waits want the machine to themselves: one project after the other.
          sequence: { groupOrder: 1 },
          include: ['{src,public}/**/*.page.test.ts'],
          fileParallelism: false,
          ...patience,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath } }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        test: {
          name: 'e2e',
          sequence: { groupOrder: 2 },
          maxWorkers: 4,
          include: ['e2e/**/*.test.ts'],
          ...patience,
        },
      },
    ],
  },
});
