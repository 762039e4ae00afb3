import { launch } from 'puppeteer-core';
import { onTestFinished } from 'vitest';
import { type DrivenBrowser, findCommand } from './driven-browser.js';

export async function startFirefox(): Promise<DrivenBrowser> {
  const browser = await launch({
    browser: 'firefox',
    executablePath: findCommand('firefox-esr'),
    timeout: 60_000,
    // How long after a press a page may begin to write to the clipboard; usually five seconds.
    extraPrefsFirefox: { 'dom.user_activation.transient.timeout': 500 },
  });
  onTestFinished(() => browser.close());
  const page = await browser.newPage();
  return {
    async open(address) {
      await page.goto(address);
    },
    read: async (expression) => String(await page.evaluate(expression)),
    pressAt: (x, y) => page.mouse.click(x, y),
    type: (text) => page.keyboard.type(text),
    async typeWithControl(key) {
      await page.keyboard.down('Control');
      await page.keyboard.type(key);
      await page.keyboard.up('Control');
    },
  };
}
