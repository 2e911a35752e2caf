/*
 * Starts `servePages` once on a small site in a temporary folder and asks it over real HTTP. A
 * file beside the site, which dots or a link could lead to, holds the word that no answer may
 * contain. The tests only read, so they share the server and its files. At the end the server
 * closes before its folder is removed.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type PageServer, servePages } from './page-server.ts';

const folder = mkdtempSync(join(tmpdir(), 'pages-'));
const site = join(folder, 'site');
let server: PageServer;

beforeAll(async () => {
  mkdirSync(join(site, 'edit'), { recursive: true });
  writeFileSync(join(folder, 'secret.txt'), 'secret');
  writeFileSync(join(site, 'edit/index.html'), '<p>editor');
  // Ten bytes, each digit at its own offset, so a body shows which bytes were sent.
  writeFileSync(join(site, 'a b.css'), '0123456789');
  writeFileSync(join(site, 'empty.js'), '');
  writeFileSync(join(site, '404.html'), 'nothing here');
  // The link's own path lies inside the site; only its resolved target shows that it leads out.
  symlinkSync(join(folder, 'secret.txt'), join(site, 'link.txt'));
  server = await servePages(site);
});
afterAll(async () => {
  await server.close();
  rmSync(folder, { recursive: true });
});

/** Sends the path as it is: `fetch` would resolve its dots first. */
function ask(path: string, headers: Record<string, string> = {}, method = 'GET') {
  // The port is known only once the server runs, so it is read from the address at each call.
  const { port } = new URL(server.address);
  return new Promise<{ status: number; headers: NodeJS.Dict<string | string[]>; body: string }>(
    (resolve, reject) => {
      request({ host: '127.0.0.1', port, path, headers, method }, async (answer) => {
        resolve({ status: answer.statusCode!, headers: answer.headers, body: await text(answer) });
      })
        .on('error', reject)
        .end();
    },
  );
}

// The query is no part of the file's name. A missing script gets the site's `404.html`, and so the
// type of that page and not of a script.
test.each([
  ['/edit/', 200, 'text/html; charset=utf-8', '<p>editor'],
  ['/a%20b.css?v=1', 200, 'text/css; charset=utf-8', '0123456789'],
  ['/empty.js', 200, 'text/javascript; charset=utf-8', ''],
  ['/missing.js', 404, 'text/html; charset=utf-8', 'nothing here'],
])('%s is answered with its type', async (path, status, type, body) => {
  const answer = await ask(path);
  expect(answer).toMatchObject({ status, body });
  expect(answer.headers['content-type']).toBe(type);
});

// URL parsing resolves `..` and `%2e%2e` but leaves `%2f` as it is, so those paths turn into `../`
// only when decoded later. `%00` decodes to a null character, and a lone `%` can't be decoded at
// all.
test.each([
  '/../secret.txt',
  '/..%2fsecret.txt',
  '/edit/..%2f..%2fsecret.txt',
  '/%2e%2e/secret.txt',
  '/link.txt',
  '/a%00b',
  '/%',
])('%s leads to no file outside', async (path) => {
  const { status, body } = await ask(path);
  expect(status).toBeGreaterThanOrEqual(400);
  expect(body).not.toContain('secret');
});

test.each([
  ['bytes=2-4', 206, '234', 'bytes 2-4/10'],
  ['bytes=7-', 206, '789', 'bytes 7-9/10'],
  ['bytes=8-99', 206, '89', 'bytes 8-9/10'],
  ['bytes=-2', 206, '89', 'bytes 8-9/10'],
  ['bytes=10-', 416, '', 'bytes */10'],
  ['bytes=4-2', 416, '', 'bytes */10'],
  ['lines=1-2', 200, '0123456789', undefined],
])('the range %s', async (range, status, body, contentRange) => {
  const answer = await ask('/a%20b.css', { range });
  expect(answer).toMatchObject({ status, body });
  expect(answer.headers['content-range']).toBe(contentRange);
});

test('only reading is allowed', async () => {
  expect(await ask('/a%20b.css', {}, 'HEAD')).toMatchObject({ status: 200, body: '' });
  expect(await ask('/a%20b.css', {}, 'POST')).toMatchObject({ status: 405 });
});
