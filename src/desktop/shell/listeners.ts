import type { Listener, Off } from './types.js';

export interface Listeners<Events extends Record<keyof Events, readonly unknown[]>> {
  readonly on: <Name extends keyof Events>(event: Name, listener: Listener<Events[Name]>) => Off;
  readonly tell: <Name extends keyof Events>(event: Name, ...args: Events[Name]) => void;
}

export function createListeners<
  Events extends Record<keyof Events, readonly unknown[]>,
>(): Listeners<Events> {
  const listening: { [Name in keyof Events]?: Set<Listener<Events[Name]>> } = {};
  return {
    on: (event, listener) => {
      const listeners = (listening[event] ??= new Set());
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    tell: (event, ...args) => {
      for (const listener of listening[event] ?? []) listener(...args);
    },
  };
}
