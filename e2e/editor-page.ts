import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { type Browser, chromium, type Page } from 'playwright';
import type { SourceEditor } from '../src/types/source-editor.js';
import { chromiumPath } from '../src/desktop/shell/chromium/program.js';

const ORIGIN = 'http://editor.invalid';
const PUBLIC_FOLDER = path.resolve('dist/public');
const CONTENT_TYPES: Readonly<Record<string, string>> = {
  '.js': 'text/javascript',
  '.css': 'text/css',
};

const MARKUP = `<!doctype html>
  <link rel="stylesheet" href="/styles.css">
  <body style="margin: 0">
    <div class="is-live-mode" style="height: 100vh">
      <div class="source-editor"></div>
    </div>`;

/** A page that holds nothing but the built editor, as `window.editor`. */
export interface EditorPage {
  readonly page: Page;
  readonly browser: Browser;
  /** What the page failed with, thrown or logged. */
  readonly errors: readonly string[];
}

declare global {
  interface Window {
    editor: SourceEditor;
  }
}

export async function openEditorPage(args: readonly string[] = []): Promise<EditorPage> {
  const browser = await chromium.launch({ executablePath: chromiumPath(), args: [...args] });
  const page = await browser.newPage({ viewport: { width: 1000, height: 800 } });
  const errors: string[] = [];
  page.on('pageerror', (error) => errors.push(String(error.stack)));
  page.on('console', (message) => {
    if (message.type() === 'error') errors.push(message.text());
  });
  await page.route(`${ORIGIN}/**`, async (route) => {
    const { pathname } = new URL(route.request().url());
    const contentType = CONTENT_TYPES[path.extname(pathname)];
    await route.fulfill(
      contentType
        ? { contentType, body: await readFile(path.join(PUBLIC_FOLDER, pathname)) }
        : { contentType: 'text/html', body: MARKUP },
    );
  });
  await page.goto(ORIGIN);
  await page.evaluate(async (script) => {
    const { createSourceEditor } = await import(script);
    const parent = document.querySelector<HTMLElement>('.source-editor');
    window.editor = createSourceEditor({ parent, locale: 'en' });
  }, '/source-editor.bundle.js');
  return { page, browser, errors };
}
