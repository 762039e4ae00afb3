import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { onTestFinished, vi } from 'vitest';
import type { DrivenBrowser } from './driven-browser.js';
import { freePort } from './terminal.js';

const CONTROL = '\uE009';

/** Starts the driver of WebKitGTK's own small browser, on a display that nobody sees. */
async function startDriver(): Promise<string> {
  const display = spawn('Xvfb', ['-displayfd', '1'], { stdio: ['ignore', 'pipe', 'ignore'] });
  onTestFinished(() => void display.kill());
  const [number] = await once(display.stdout, 'data');
  const port = await freePort();
  const driver = spawn('WebKitWebDriver', [`--port=${port}`], {
    env: { ...process.env, DISPLAY: `:${String(number).trim()}` },
    stdio: 'ignore',
  });
  onTestFinished(() => void driver.kill());
  return `http://127.0.0.1:${port}/session`;
}

async function send<Value>(method: string, address: string, body?: object): Promise<Value> {
  const response = await fetch(address, { method, body: body ? JSON.stringify(body) : null });
  const text = await response.text();
  if (!response.ok) throw new Error(text);
  return JSON.parse(text).value;
}

export async function startWebKit(): Promise<DrivenBrowser> {
  const sessions = await startDriver();
  const start = () =>
    send<{ readonly sessionId: string }>('POST', sessions, { capabilities: {} }).catch(() => null);
  const { sessionId } = await vi.waitUntil(start, { timeout: 60_000 });
  const session = `${sessions}/${sessionId}`;
  onTestFinished(() => send('DELETE', session));

  const act = (type: string, actions: readonly object[]) =>
    send<void>('POST', `${session}/actions`, { actions: [{ type, id: type, actions }] });
  const down = (value: string) => ({ type: 'keyDown', value });
  const up = (value: string) => ({ type: 'keyUp', value });
  return {
    open: (url) => send('POST', `${session}/url`, { url }),
    read: (expression) =>
      send('POST', `${session}/execute/sync`, { script: `return String(${expression})`, args: [] }),
    pressAt: (x, y) =>
      act('pointer', [
        { type: 'pointerMove', x, y },
        { type: 'pointerDown', button: 0 },
        { type: 'pointerUp', button: 0 },
      ]),
    type: (text) =>
      act(
        'key',
        Array.from(text).flatMap((key) => [down(key), up(key)]),
      ),
    typeWithControl: (key) => act('key', [down(CONTROL), down(key), up(key), up(CONTROL)]),
  };
}
