import { readFile } from 'node:fs/promises';
import * as esbuild from 'esbuild';
import { type Browser, chromium, type Page } from 'playwright';
import { findBrowser } from '../src/desktop/shell/chromium/installed-browsers.js';

const ORIGIN = 'http://editor.invalid';

const MARKUP = `<!doctype html>
  <link rel="stylesheet" href="/styles.css">
  <body style="margin: 0">
    <div class="is-live-mode" style="height: 100vh">
      <div class="source-editor"></div>
    </div>`;

/** A page that holds nothing but an editor, with what `editor-page-script` puts into its window. */
export interface EditorPage {
  readonly page: Page;
  readonly browser: Browser;
  /** What the page failed with, thrown or logged. */
  readonly errors: readonly string[];
}

export async function openEditorPage(args: readonly string[] = []): Promise<EditorPage> {
  const { outputFiles } = await esbuild.build({
    entryPoints: ['e2e/editor-page-script.ts'],
    bundle: true,
    minify: true,
    write: false,
  });
  const browser = await chromium.launch({ executablePath: findBrowser(), args: [...args] });
  const page = await browser.newPage({ viewport: { width: 1000, height: 800 } });
  const errors: string[] = [];
  page.on('pageerror', (error) => errors.push(String(error.stack)));
  page.on('console', (message) => {
    if (message.type() === 'error') errors.push(message.text());
  });
  // Where a link in a text leads there is nothing, and the page stays.
  await page.route(`${ORIGIN}/**`, (route) => route.fulfill({ status: 204 }));
  await page.route(`${ORIGIN}/`, (route) =>
    route.fulfill({ contentType: 'text/html', body: MARKUP }),
  );
  await page.route(`${ORIGIN}/styles.css`, async (route) =>
    route.fulfill({ contentType: 'text/css', body: await readFile('dist/public/styles.css') }),
  );
  await page.goto(ORIGIN);
  await page.addScriptTag({ content: outputFiles[0]?.text ?? '' });
  return { page, browser, errors };
}
