/*
 * Checks where the control socket lies on Linux, macOS and Windows, how a folder that others can
 * write to is avoided, and what a request makes of different answers. The path table works on
 * fixed values. The two tests after it make real folders and loosen their permissions, and the
 * last group talks to a small server on a socket of its own. They remove their folders at the end.
 */
import { randomUUID } from 'node:crypto';
import { chmodSync, mkdtempSync, rmSync, statSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, describe, expect, test } from 'vitest';
import { claimSocketPath, controlRequest, controlSocketPath, type SocketPlace } from './control-socket.ts';
import { listenAlone } from './listen-alone.ts';

/**
 * It has 5 + 115 = 120 bytes, over the limit of 99, while its first 99 still fit exactly.
 */
const long = `/run/${'a'.repeat(115)}`;

// Windows keeps even the long path, as the limit applies elsewhere only. The folder in the last
// row is named after the first 16 hex digits of the SHA-256 of `long`, so changing `long` changes
// it.
test.each<[SocketPlace, string]>([
  [{ platform: 'linux' }, '/home/min/.config/VIMBREL/vimbrel.sock'],
  [{ platform: 'linux', env: { XDG_CONFIG_HOME: '/etc/min' } }, '/etc/min/VIMBREL/vimbrel.sock'],
  [{ platform: 'darwin' }, '/home/min/Library/Application Support/VIMBREL/vimbrel.sock'],
  [{ platform: 'win32', user: 'Min Jun/2' }, '\\\\.\\pipe\\vimbrel-Min_Jun_2'],
  [{ platform: 'win32', env: { VIMBREL_SOCKET: long } }, long],
  [{ platform: 'linux', env: { VIMBREL_SOCKET: long.slice(0, 99) } }, long.slice(0, 99)],
  [{ platform: 'linux', env: { VIMBREL_SOCKET: long } }, '/tmp/vimbrel-cb42bac838d7902d/app.sock'],
])('%j', (place, path) => {
  // The row comes last and overrides these values; the empty `env` keeps the machine's own
  // settings out.
  expect(controlSocketPath({ home: '/home/min', tmp: '/tmp', env: {}, ...place })).toBe(path);
});

test('a socket whose usual path is too long lies where no other user could have put one', async () => {
  // The random part gives another hash on each run, and so a new folder among the temporary files.
  const socketPath = controlSocketPath({ env: { VIMBREL_SOCKET: `/${randomUUID()}${long}` } });
  const place = dirname(socketPath);
  const server = createServer((_, response) => response.end('[1]'));
  try {
    await listenAlone(server, socketPath);
    expect(statSync(place).mode & 0o777).toBe(0o700);
    expect(await controlRequest('GET', '/', { socketPath })).toEqual([1]);

    // Opening the folder to everybody has the effect of another user's folder without a second
    // account. Both the asking and the listening side must refuse it.
    chmodSync(place, 0o777);
    await expect(controlRequest('GET', '/', { socketPath })).rejects.toThrow('Another user can write to');
    await expect(listenAlone(createServer(), socketPath)).rejects.toThrow('Another user can write to');
  } finally {
    server.close();
    rmSync(place, { recursive: true });
  }
});

test('a folder that another user has made first keeps nobody from listening, and the tool finds the one that is taken', async () => {
  const home = mkdtempSync(join(tmpdir(), 'home-'));
  const place = { env: { VIMBREL_SOCKET: join(home, 'a'.repeat(115)) } };
  const made = [dirname(await claimSocketPath(place))];
  try {
    // The first round spoils the folder named after the hash, the second the one that the link
    // leads to. Each claim must take a new folder, and the tool must find it through the link.
    for (const _ of ['the usual one', 'the one that was taken instead']) {
      const others = made.at(-1)!;
      chmodSync(others, 0o777);
      const path = await claimSocketPath(place);
      made.push(dirname(path));
      expect(path).not.toContain(others);
      expect([controlSocketPath(place), await claimSocketPath(place)]).toEqual([path, path]);
    }
  } finally {
    for (const folder of [home, ...made]) rmSync(folder, { recursive: true });
  }
});

describe('a request to the application', () => {
  const folder = mkdtempSync(join(tmpdir(), 'control-'));
  const socketPath = join(folder, 'app.sock');
  // The path sets the answer: `/422/text` gives status 422 with that text. The text is encoded, as
  // a slash in it would cut it short.
  const server = createServer((request, response) => {
    if (request.url === '/silent') return;
    if (request.url === '/ending') return void request.socket.destroy();
    const [, status, text] = request.url!.split('/');
    response.writeHead(Number(status)).end(decodeURIComponent(text!));
  }).listen(socketPath);
  afterAll(() => {
    server.close();
    server.closeAllConnections();
    rmSync(folder, { recursive: true });
  });
  const failing = (path: string, options = {}) =>
    controlRequest('GET', path, { socketPath, ...options }).catch(({ message, code, details }) => ({
      message,
      code,
      details,
    }));

  test('answers with JSON', async () => {
    expect(await controlRequest('GET', '/200/[1]', { socketPath })).toEqual([1]);
    expect(await controlRequest('GET', '/200/', { socketPath })).toBeNull();
  });

  test('fails with what the application says', async () => {
    const busy = { error: 'Busy', more: 1 };
    expect(await failing(`/422/${encodeURIComponent(JSON.stringify(busy))}`)).toEqual({
      message: 'Busy',
      details: busy,
    });
    // Text that isn't JSON becomes the message itself; an empty answer leaves only the status to
    // tell.
    expect(await failing('/500/broken')).toMatchObject({ message: 'broken' });
    expect(await failing('/500/')).toMatchObject({ message: 'App request failed (500)' });
    expect(await failing('/silent', { timeout: 20 })).toMatchObject({ code: 'APP_TIMEOUT' });
    expect(await failing('/ending')).toMatchObject({ code: 'APP_NOT_RUNNING' });
    expect(await failing('/', { socketPath: join(folder, 'none.sock') })).toMatchObject({
      code: 'APP_NOT_RUNNING',
    });
  });
});
