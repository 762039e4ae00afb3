import { once } from 'node:events';
import { createServer, type RequestListener } from 'node:http';
import { expect, onTestFinished, test } from 'vitest';
import { listeningPort } from '../http/listen.js';
import { externalLinkTitlePayload, titleFromHtml } from './link-titles.js';

async function useWebsite(listener: RequestListener): Promise<string> {
  const server = createServer(listener).listen(0, '127.0.0.1');
  await once(server, 'listening');
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  return `http://127.0.0.1:${listeningPort(server)}`;
}

test.each([
  ['<title lang="en">\n  One\n  title &amp; more\u00a0</title>', 'One title & more'],
  [
    `<meta content="Don't &quot;panic&quot;" property='og:title'><title>Other</title>`,
    'Don\'t "panic"',
  ],
  ['<meta name="og:title" content=""><TITLE>M&uuml;ller &#8211; C:\\!</TITLE>', 'Müller – C:\\!'],
  [`<title>${'x'.repeat(300)}</title>`, 'x'.repeat(180)],
  ['<title>never closed', ''],
  ['<meta name="description" content="text">', ''],
])('the title of %j is %j', (html, title) => {
  expect(titleFromHtml(html)).toBe(title);
});

test.each(['<meta ', '<meta "', '<title ', '<title>', `<meta '"`, '<meta content="'])(
  'a page that repeats %j does not hold up the server',
  (piece) => {
    const begin = performance.now();
    titleFromHtml(piece.repeat(256_000 / piece.length));
    expect(performance.now() - begin).toBeLessThan(500);
  },
);

test('a title comes from where the redirects lead, of a page that never ends too', async () => {
  const site = await useWebsite((request, response) => {
    if (request.url === '/old') response.writeHead(302, { Location: '/new' }).end();
    else if (request.url === '/new') response.write(`<title>New</title>${' '.repeat(300_000)}`);
    else response.writeHead(404).end('<title>Not found</title>');
  });
  expect(await externalLinkTitlePayload(` ${site}/old `)).toEqual({
    url: `${site}/new`,
    title: 'New',
  });
  expect(await externalLinkTitlePayload(`${site}/x`)).toEqual({ url: `${site}/x`, title: '' });
});

test('only web addresses are asked, and one that does not answer has no title', async () => {
  await expect(externalLinkTitlePayload('file:///etc/passwd')).rejects.toMatchObject({
    statusCode: 400,
  });
  const url = 'http://127.0.0.1:1/';
  expect(await externalLinkTitlePayload(url)).toEqual({ url, title: '' });
});
