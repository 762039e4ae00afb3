import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import type { OtherStart } from '../other-start.js';
import { lockInstance } from './instance-lock.js';

test.runIf(process.platform === 'linux')(
  'a second start hands over what it was given',
  async () => {
    const folder = `/data/${randomUUID()}`;
    const others: OtherStart[] = [];
    const first = { argv: ['corvane'], folder: '/a' };
    const second = { argv: ['corvane', '--repo', '.'], folder: '/b' };
    const lock = lockInstance(folder, first, (other) => void others.push(other));
    const refused = lockInstance(folder, second, () => undefined);
    expect(await refused.handedOver).toBe(true);
    expect([lock.isHeld, refused.isHeld, others]).toEqual([true, false, [second]]);
    const late = lockInstance(folder, second, () => undefined);
    lock.release();
    expect(await late.handedOver).toBe(false);
    const next = lockInstance(folder, second, () => undefined);
    expect(next.isHeld).toBe(true);
    next.release();
  },
);
