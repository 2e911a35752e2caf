/*
 * Checks what keeps projects private: closing folders, striking tokens out of streams, and holding
 * a port on both loopback addresses. The folder and port tests use the real disk and network, so
 * they depend on permission bits and on IPv6.
 */
import { once } from 'node:events';
import { chmodSync, statSync } from 'node:fs';
import { createServer } from 'node:http';
import { Readable } from 'node:stream';
import { text } from 'node:stream/consumers';
import { afterAll, expect, test } from 'vitest';
import { createWorkshop } from '../service/testing/served-project.ts';
import { listenOnLoopback } from './listen-on-loopback.ts';
import { ensurePrivateFolder, streamWithoutTokens } from './secrets.ts';

const workshop = createWorkshop();
afterAll(workshop.close);

// `VIMBREL` is closed for its name despite its content, `empty` because nothing is in it. `Videos`
// holds a file of someone else's, and `tmp`, though empty, has the sticky bit.
test.each<[name: string, files: Record<string, string>, before: number, after: number]>([
  ['VIMBREL', { 'settings.json': '' }, 0o755, 0o700],
  ['empty', {}, 0o755, 0o700],
  ['Videos', { 'theirs.mp4': '' }, 0o775, 0o775],
  ['tmp', {}, 0o1777, 0o1777],
])('only a folder of the application’s own is closed: %s', async (name, files, before, after) => {
  const folder = workshop.write(files, name);
  chmodSync(folder, before);
  await ensurePrivateFolder(folder);
  expect(statSync(folder).mode & 0o7777).toBe(after);
});

test('a stream loses its tokens, wherever its parts end', async () => {
  const line = (token: string) =>
    `한글 http://m1x.localhost:4000/${token}/files/a.png #bridge=http%3A%2F%2F127.0.0.1%3A4000%2F${token}%2F`;
  const bytes = Buffer.from(line('xZlZrWyHw_9f8udla3jm8oo-'));
  // Cuts at every byte, so also inside the token and inside a Korean letter of three bytes.
  for (let cut = 0; cut <= bytes.length; cut++) {
    const parts = Readable.from([bytes.subarray(0, cut), bytes.subarray(cut)]);
    expect(await text(streamWithoutTokens(parts))).toBe(line('[redacted]'));
  }
});

test('a port that another program has on the IPv6 address is taken', async ({ skip }) => {
  const other = createServer().listen(0, '::1');
  await once(other, 'listening').catch(() => skip('This machine has no IPv6'));
  const { port } = other.address() as { port: number };
  const server = createServer((_, response) => response.end('ours'));
  // The IPv4 half succeeds first and is closed again when the IPv6 half fails, so the same server
  // can listen once more below.
  await expect(listenOnLoopback(server, port)).rejects.toMatchObject({ code: 'EADDRINUSE' });
  other.close();
  const free = await listenOnLoopback(server);
  // Reaches the server through its IPv6 twin, which passes connections on.
  expect(await (await fetch(`http://[::1]:${free}/`)).text()).toBe('ours');
  server.close().closeAllConnections();
});
