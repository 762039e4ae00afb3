import { createSettingsBridge, SETTINGS_BRIDGE, SETTINGS_CHANNELS } from '../../settings/bridge.js';
import { errorText } from '../../texts/error-text.js';
import type { Session } from './devtools.js';

const ASK = 'askCorvaneShell';
const HEAR = 'hearCorvaneShell';

const BRIDGE_SCRIPT = `{
  const ask = window.${ASK};
  delete window.${ASK};
  const asked = new Map();
  const listening = new Map();
  const request = (channel, payload) =>
    new Promise((resolve, reject) => {
      const id = asked.size + 1;
      asked.set(id, { resolve, reject });
      ask(JSON.stringify({ id, channel, payload }));
    });
  const onPush = (channel, listener) => {
    const listeners = listening.get(channel) ?? new Set();
    listening.set(channel, listeners.add(listener));
    return () => void listeners.delete(listener);
  };
  const hear = ({ id, channel, payload, error }) => {
    if (channel) for (const listener of listening.get(channel) ?? []) listener(payload);
    else if (error === undefined) asked.get(id).resolve(payload);
    else asked.get(id).reject(new Error(error));
  };
  const bridge = (${createSettingsBridge.toString()})(
    { request, onPush },
    ${JSON.stringify(SETTINGS_CHANNELS)},
  );
  Object.defineProperty(window, '${HEAR}', { value: hear });
  Object.defineProperty(window, '${SETTINGS_BRIDGE}', { value: bridge });
}`;

type Answer = { readonly payload: unknown } | { readonly error: string };

/** What the shell runs in a page with a bridge, to tell it something. */
export function pushScript(channel: string, payload: unknown): string {
  return `${HEAR}(${JSON.stringify({ channel, payload })})`;
}

/** Gives every page of this session its bridge to the program. */
export async function installBridge(
  session: Session,
  answer: (channel: string, payload: unknown) => unknown,
): Promise<void> {
  const reply = async (text: string) => {
    const { id, channel, payload } = JSON.parse(text);
    const answered: Answer = await Promise.resolve()
      .then(() => answer(channel, payload))
      .then(
        (result) => ({ payload: result }),
        (error: unknown) => ({ error: errorText(error) }),
      );
    await session.send('Runtime.evaluate', {
      expression: `${HEAR}(${JSON.stringify({ id, ...answered })})`,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    });
  };
  session.on('Runtime.bindingCalled', ({ name, payload }) => {
    if (name === ASK) reply(payload).catch(() => undefined);
  });
  await session.send('Runtime.enable', {});
  await session.send('Runtime.addBinding', { name: ASK });
  await session.send('Page.addScriptToEvaluateOnNewDocument', { source: BRIDGE_SCRIPT });
}
