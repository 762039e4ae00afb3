import { expect, test } from 'vitest';
import { useTestServer } from '../testing/test-server.js';

test('raw files come as they are; one that could run scripts gets no rights here', async () => {
  const server = await useTestServer({
    'a.png': 'picture',
    'a.svg': '<svg/>',
    'a.HTML': '<p>',
    'a.md': '',
  });
  const sandbox = { 'content-security-policy': 'sandbox allow-scripts' };
  const image = await server.ask('/raw?file=a.png');
  expect(image).toMatchObject({ text: 'picture', headers: { 'content-type': 'image/png' } });
  expect(image.headers).not.toMatchObject(sandbox);
  expect(await server.ask('/raw?file=a.svg')).toMatchObject({ text: '<svg/>', headers: sandbox });
  expect(await server.ask('/raw?file=a.HTML')).toMatchObject({ headers: sandbox });
  expect(await server.ask('/raw')).toMatchObject({
    status: 400,
    text: 'Missing file query parameter',
  });
  expect(await server.ask('/raw?file=a.md')).toMatchObject({ status: 500 });
});

test.each(['/api/open-source', '/api/reveal-path'])(
  'an image with the address %s starts no program',
  async (target) => {
    const server = await useTestServer();
    expect(await server.ask(target)).toMatchObject({ status: 405 });
  },
);
