import { chromium } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { htmlDataUrl } from '../src/desktop/pages/start-pages.js';
import { findBrowser } from '../src/desktop/shell/chromium/installed-browsers.js';
import {
  showInstallProgressScript,
  windowsInstallProgressHtml,
} from '../src/desktop/updates/windows/install-progress.js';

test('the window of an installation shows each step, and texts only as text', async () => {
  const browser = await chromium.launch({ executablePath: findBrowser() });
  onTestFinished(() => browser.close());
  const page = await browser.newPage({ viewport: { width: 520, height: 320 } });
  const options = { version: '3.0.2<i>', mode: 'redirect', language: 'en' } as const;
  await page.goto(htmlDataUrl(windowsInstallProgressHtml(options)));
  await expect.poll(() => page.title()).toBe('Corvane Start');
  await expect.poll(() => page.innerText('h1')).toBe('Starting Corvane 3.0.2<i>');
  await expect.poll(() => page.innerText('.figures')).toMatch(/Starting…\s*3%/);

  const step = {
    phase: 'copying',
    percent: 150,
    title: '<b>A</b>',
    message: 'B',
    stage: '',
  } as const;
  await page.evaluate(showInstallProgressScript({ ...step, detail: 'C' }));
  await expect.poll(() => page.innerText('main')).toMatch(/<b>A<\/b>\s+B\s+C/);
  await expect.poll(() => page.innerText('.figures')).toMatch(/B\s*100%/);
  await page.evaluate(showInstallProgressScript(step));
  await expect.poll(() => page.locator('#detail').isVisible()).toBe(false);
});
