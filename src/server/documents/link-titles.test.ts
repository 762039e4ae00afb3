import { once } from 'node:events';
import { createServer, type RequestListener } from 'node:http';
import { gzipSync } from 'node:zlib';
import { expect, onTestFinished, test } from 'vitest';
import { listeningPort } from '../http/listen.js';
import { externalLinkTitlePayload, titleFromHtml } from './link-titles.js';
import { isPublicAddress } from './public-page.js';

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
  [`<title>${'x'.repeat(179)}🙂 and more</title>`, 'x'.repeat(179)],
  ['<title>never closed', ''],
  ['<meta name="description" content="text">', ''],
])('the title of %j is %j', (html, title) => {
  expect(titleFromHtml(html)).toBe(title);
});

test.each(['<meta ', '<meta "', '<title ', '<title>', `<meta '"`, '<meta content="'])(
  'a page that repeats %j does not hold up the server',
  (piece) => {
    const start = process.cpuUsage();
    titleFromHtml(piece.repeat(256_000 / piece.length));
    expect(process.cpuUsage(start).user).toBeLessThan(500_000);
  },
);

test('a title comes from where the redirects lead, of a page that never ends too', async () => {
  // As servers send it: each byte for itself.
  const chineseAddress = Buffer.from('/中文').toString('latin1');
  const site = await useWebsite((request, response) => {
    if (request.url === '/old') response.writeHead(302, { Location: '/new' }).end();
    else if (request.url === '/') response.writeHead(302, { Location: chineseAddress }).end();
    else if (request.url === encodeURI('/中文')) {
      response.writeHead(200, { 'Content-Encoding': 'gzip' });
      response.end(gzipSync('<title>Packed</title>'));
    } else if (request.url === '/new') response.write(`<title>New</title>${' '.repeat(300_000)}`);
    else response.writeHead(404).end('<title>Not found</title>');
  });
  const titleOf = (url: string) => externalLinkTitlePayload(url, { mayAsk: () => true });
  expect(await titleOf(` ${site}/old `)).toEqual({ url: `${site}/new`, title: 'New' });
  expect(await titleOf(site)).toMatchObject({ title: 'Packed' });
  expect(await titleOf(`${site}/x`)).toEqual({ url: `${site}/x`, title: '' });
});

test('a link makes the server ask no machine of the inner network, also not by a redirect', async () => {
  const asked: unknown[] = [];
  const site = await useWebsite(({ url, headers }, response) => {
    asked.push(url);
    const inner = `http://localhost:${headers.host?.split(':')[1]}/inner`;
    response.writeHead(302, { Location: inner }).end();
  });
  const url = `${site}/outer`;
  expect(await externalLinkTitlePayload(url)).toEqual({ url, title: '' });
  expect(asked).toEqual([]);
  // The first address passes for a public one; the name in the redirect does not.
  const outerOnly = [true];
  await externalLinkTitlePayload(url, { mayAsk: () => outerOnly.pop() ?? false });
  expect(asked).toEqual(['/outer']);
});

test('addresses of this machine and of inner networks are not public', () => {
  const inner =
    `127.0.0.1 0.0.0.0 10.1.2.3 172.31.0.1 192.168.1.1 169.254.169.254 100.100.0.1 ::1 ::
    fd00::1 fe80::1 ::ffff:127.0.0.1 ::ffff:a00:1`.split(/\s+/);
  const outer = ['93.184.215.14', '172.32.0.1', '2606:2800:21f::1', '::ffff:5db8:d70e'];
  expect([...inner, ...outer].filter(isPublicAddress)).toEqual(outer);
});

test('only web addresses are asked, and one that does not answer has no title', async () => {
  await expect(externalLinkTitlePayload('file:///etc/passwd')).rejects.toMatchObject({
    statusCode: 400,
  });
  const url = 'http://127.0.0.1:1/';
  expect(await externalLinkTitlePayload(url)).toEqual({ url, title: '' });
});
