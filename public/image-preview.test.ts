import { expect, test } from 'vitest';
import { imageLoadFailureMessage } from './image-preview.js';

const LOCAL = 'File missing, path incorrect, or image format could not be decoded';
const REMOTE = 'Network unavailable, access denied, or the link has expired';

test.each([
  [{ src: '/raw?repo=docs&file=img%2Fa%20b.png' }, 'img/a b.png', LOCAL],
  [{ src: ' HTTPS://Example.org/x y.png ' }, 'https://example.org/x%20y.png', REMOTE],
  [{ src: '//cdn.example/x.png' }, 'http://cdn.example/x.png', REMOTE],
  [{ src: 'data:image/png;base64,xx', alt: ' Map ' }, 'Map', LOCAL],
  [{ src: 'data:image/png;base64,xx' }, 'Inline image', LOCAL],
  [{ src: '../img/{reason}.png', alt: 'Map' }, '../img/{reason}.png', LOCAL],
  [{ src: 'http://[', alt: 'Map' }, 'http://[', REMOTE],
  [{ alt: 'Map' }, 'Map', LOCAL],
  [{}, 'Unknown image', LOCAL],
])('%j is named %j', (image, label, reason) => {
  expect(imageLoadFailureMessage(image, 'fr')).toBe(`Image failed to load: ${label} (${reason})`);
});

test('a note without a locale is Chinese', () => {
  expect(imageLoadFailureMessage({})).toContain('未知图片');
});
