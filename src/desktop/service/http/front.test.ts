/*
 * Checks what a request meets on its way to a file: its origin, the secret in the address, the
 * resolving of paths, byte ranges, caching and the limit on bodies. One server is started for all
 * tests and shared by them, so they must not alter what the others read; only the last one writes,
 * and it makes a new folder.
 */
import { request } from 'node:http';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { createWorkshop, PIXEL, type Served } from '../testing/served-project.ts';

const workshop = createWorkshop();
let service: Served;
beforeAll(async () => {
  const root = workshop.write({
    'project.vimbrel': { layers: [] },
    'media/a.png': PIXEL,
    'sub/project.json': '{}',
  });
  service = await workshop.serve(root);
});
afterAll(workshop.close);

/** A request as it stands, without a client that tidies its path. */
const raw = (path: string) =>
  new Promise<number>((resolve, reject) => {
    const { port } = new URL(service.base);
    // `fetch` would resolve `..` and `%2e%2e` before sending, and the service would never see
    // them. Here the path goes out unchanged.
    request({ host: '127.0.0.1', port, path }, (response) => {
      // Drains the body, which nobody reads, so that the connection is released.
      response.resume();
      resolve(response.statusCode!);
    })
      .on('error', reject)
      .end();
  });

test('only the application’s own pages may call, and programs without an origin', async () => {
  const from = (Origin: string) => service.call('GET', 'revision', { headers: { Origin } });
  const own = await from('app://vimbrel');
  expect(own.status).toBe(200);
  expect(own.headers.get('access-control-allow-origin')).toBe('app://vimbrel');
  const foreign = await from('https://example.org');
  expect([foreign.status, foreign.text]).toEqual([403, 'Origin not allowed']);
  expect(foreign.headers.get('access-control-allow-origin')).toBeNull();
  // Without an `Origin` header the request counts as a program's and is let through.
  const program = await service.call('GET', 'revision');
  expect(program.status).toBe(200);
  // Else a film that was played would be refused to the page that reads it, out of the browser's cache.
  expect([own, program].map(({ headers }) => headers.get('vary'))).toEqual(['Origin', 'Origin']);
});

test('the address carries a secret', async () => {
  // Differs from the token in the last character only, so a comparison of length or beginning
  // would not be enough.
  const other = `${service.token.slice(0, -1)}${service.token.endsWith('A') ? 'B' : 'A'}`;
  for (const token of ['', 'x', other]) expect(await raw(`/${token}/revision`)).toBe(404);
  expect(await raw(`/${service.token}/revision`)).toBe(200);
  const preflight = await service.call('OPTIONS', 'anything/at/all');
  expect(preflight.status).toBe(204);
  // Browsers may ask for this header before they let a page reach a local address.
  expect(preflight.headers.get('access-control-allow-private-network')).toBe('true');
});

describe('a path is refused', () => {
  test.each([
    ['../secret', 403],
    ['media/%2e%2e/%2e%2e/secret', 403],
    ['%2Fetc%2Fpasswd', 400],
    ['media/%00', 400],
    ['project.vimbrel', 403],
    ['PROJECT.VIMBREL', 403],
    ['media/../project.vimbrel', 403],
    ['sub/project.json', 403],
    ['.vimbrel-source.json', 403],
    ['missing.png', 404],
    ['media/%zz', 500],
  ])('files/%s', async (path, status) => {
    // `sub/project.json` exists and is refused all the same: protected names hold in every folder.
    // Encoded dots are judged after decoding, like plain ones.
    expect(await raw(`/${service.token}/files/${path}`)).toBe(status);
  });
});

describe('byte ranges', () => {
  const size = PIXEL.length;
  // The last two columns cut the expected body out of the picture, with the end excluded. Several
  // ranges at once are answered with the whole file, and a suffix longer than the file means all
  // of it.
  test.each([
    ['bytes=0-', 206, 0, size],
    ['bytes=2-4', 206, 2, 5],
    ['bytes=2-99999', 206, 2, size],
    ['bytes=-3', 206, size - 3, size],
    ['bytes=-99999', 206, 0, size],
    ['bytes=0-1,4-5', 200, 0, size],
    ['', 200, 0, size],
    ['bytes=-0', 416, 0, 0],
    ['bytes=5-2', 416, 0, 0],
    [`bytes=${size}-`, 416, 0, 0],
  ])('%s', async (Range, status, start, end) => {
    const { bytes, headers, ...answer } = await service.call('GET', 'files/media/a.png', {
      headers: { Range },
    });
    expect(answer.status).toBe(status);
    expect(bytes).toEqual(PIXEL.subarray(start, end));
    // The header counts its end in: `bytes=2-4` is `subarray(2, 5)` here and `2-4` there.
    if (status === 206) expect(headers.get('content-range')).toBe(`bytes ${start}-${end - 1}/${size}`);
    if (status === 416) expect(headers.get('content-range')).toBe(`bytes */${size}`);
  });

  test('only versioned addresses may be kept', async () => {
    const plain = await service.call('GET', 'files/media/a.png');
    // Plain paths can come to hold other bytes, so they must not be stored; an address with `v`
    // can be kept.
    const versioned = await service.call('GET', 'files/media/a.png?v=1');
    expect(plain.headers.get('cache-control')).toBe('no-store');
    expect(versioned.headers.get('cache-control')).toContain('immutable');
  });
});

test('a body over its limit is refused with an answer', async () => {
  // The JSON is 15 characters long, and blanks after it are still valid, so the body has exactly
  // the wanted length.
  const folder = (length: number) =>
    service.call('POST', 'folder', { body: `{"path":"made"}${' '.repeat(length - 15)}` });
  // 16 MB is 16,777,216 bytes. Exactly that many pass, and one more is refused with a readable
  // answer instead of a broken connection.
  expect((await folder(16 * 2 ** 20)).status).toBe(200);
  const refused = await folder(16 * 2 ** 20 + 1);
  expect([refused.status, refused.text]).toEqual([413, 'Too large: the request is over 16 MB']);
});
