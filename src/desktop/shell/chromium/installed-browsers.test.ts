import { expect, test } from 'vitest';
import { browserPlaces } from './installed-browsers.js';

test.each<[string, Readonly<Record<string, string>>, ...string[]]>([
  ['linux', { PATH: '/usr/bin:/snap/bin' }, '/snap/bin/chromium', '/usr/bin/google-chrome'],
  [
    'darwin',
    { PATH: '/usr/bin' },
    '/usr/bin/chromium',
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  ],
  [
    'win32',
    { ProgramFiles: 'C:\\Programs', LOCALAPPDATA: 'C:\\Ann' },
    'C:\\Ann\\Google\\Chrome\\Application\\chrome.exe',
    'C:\\Programs\\Microsoft\\Edge\\Application\\msedge.exe',
  ],
])('on %s browsers are looked for where they usually are', (platform, environment, ...places) => {
  const found = browserPlaces(platform, environment, '/home/ann');
  const order = places.map((place) => found.indexOf(place));
  expect(order).not.toContain(-1);
  expect(order).toEqual(order.toSorted((one, other) => one - other));
});
