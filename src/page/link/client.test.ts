/*
 * Checks how the page finds its service's address, what the client sends and makes of the answers,
 * how added files get free names, and how events reach their handlers. No network is used: the
 * client gets a scripted fetch that records each request and hands out prepared answers in turn. A
 * test must therefore list its answers in the order in which the client asks, including requests
 * that an operation makes on its own. The event stream is replaced in the same way, by a class
 * around a plain EventTarget.
 */
import { expect, test } from 'vitest';
import { addToFolder } from './add-media.ts';
import { connectBridge } from './client.ts';
import { type WatchHandlers, watchEvents } from './event-stream.ts';
import { bridgeBase, isBridgePath } from './service-address.ts';

/**
 * Ends with a slash because the client appends its routes directly, and cutting off this length
 * from a sent address leaves just the route.
 */
const BASE = 'http://127.0.0.1:4000/secret/';

// The leading # is optional and a missing final slash is added, so the first two cases give the
// same base. An empty address counts as none: null, not an error.
test.each([
  ['#bridge=http%3A%2F%2F127.0.0.1%3A4000%2Fsecret', BASE],
  ['bridge=http%3A%2F%2F127.0.0.1%3A4000%2Fsecret%2F', BASE],
  ['#bridge=http%3A%2F%2F%5B%3A%3A1%5D%3A4000%2Fs', 'http://[::1]:4000/s/'],
  ['#bridge=', null],
  ['#p=abc', null],
  ['', null],
])('the address in %s', (hash, base) => expect(bridgeBase(hash)).toBe(base));

// Being local isn't enough: https, another loopback number, a user name, a query or a fragment is
// refused too. The address is encoded first, so that its own ? and # stay inside the bridge value.
test.each([
  'https://127.0.0.1:4000/s',
  'http://127.0.0.2/s',
  'http://example.com/s',
  'http://localhost.example.com/s',
  'http://me@localhost/s',
  'http://localhost/s?a',
  'http://localhost/s#a',
])('no link reaches %s', (address) => {
  expect(() => bridgeBase(`#bridge=${encodeURIComponent(address)}`)).toThrow('이 컴퓨터');
});

// A broken percent escape and a text that doesn't parse as a URL fail with a message different
// from the one for foreign addresses.
test('a hash that is no address', () => {
  for (const hash of ['#bridge=%', '#bridge=nothing']) expect(() => bridgeBase(hash)).toThrow('올바르지');
});

test('what names a file of the project', () => {
  const paths = [
    'media/a.png',
    'a..b/c.png',
    '../a.png',
    'a/../b.png',
    '/a.png',
    'HTTPS://a/b.png',
    'blob:x',
    '',
  ];
  // Two dots matter only as a whole segment, so a..b passes and a/../b doesn't. A scheme is
  // recognised in capitals too.
  expect(paths.filter(isBridgePath)).toEqual(['media/a.png', 'a..b/c.png']);
});

interface Sent {
  address: string;
  method: string;
  headers: Record<string, string>;
  body: string;
}

/** A client whose service answers as it is told, in turn. */
function connect(...answers: (Response | Error)[]) {
  const sent: Sent[] = [];
  const client = connectBridge(BASE, {
    editorAuthorization: 'proof',
    async fetch(address, { method = 'GET', headers, body } = {}) {
      // Reading the body through a Response turns a Blob or a string into text that can be
      // compared.
      const text = body ? await new Response(body).text() : '';
      sent.push({ address: `${address}`, method, headers: headers as Record<string, string>, body: text });
      // Once the prepared answers run out, every further request succeeds with an empty 204.
      const answer = answers.shift() ?? new Response(null, { status: 204 });
      // Thrown instead of returned, as fetch does when no answer comes at all.
      if (answer instanceof Error) throw answer;
      return answer;
    },
  });
  return { client, sent };
}

/**
 * Without an argument the header is left out. Only the value 1 means merged, so a missing header
 * and 0 both read as false.
 */
const saved = (merged?: string) =>
  new Response(null, { headers: { ETag: '"2"', ...(merged && { 'X-Vimbrel-Merged': merged }) } });

test('a save names what it is based on, and takes the undo history along or leaves it', async () => {
  const { client, sent } = connect(saved(), saved('1'), saved('0'));
  const document = new Blob(['{"layers":[]}']);
  const first = await client.saveProject(document, { id: 'a', version: '"1"' });
  expect(first).toEqual({ version: '"2"', merged: false });
  const history = new Blob(['{"index":0}']);
  expect((await client.saveProject(document, { version: '"2"', history })).merged).toBe(true);
  expect((await client.saveProject(document, { history: null })).merged).toBe(false);
  // The three forms of history: left out, the key is missing from the envelope; a Blob goes in as
  // it is; null is written as a literal null.
  expect(sent.map(({ body }) => body)).toEqual([
    '{"format":"vimbrel-save","project":{"layers":[]}}',
    '{"format":"vimbrel-save","project":{"layers":[]},"history":{"index":0}}',
    '{"format":"vimbrel-save","project":{"layers":[]},"history":null}',
  ]);
  expect(sent.map(({ address }) => address.slice(BASE.length))).toEqual([
    'project?save=a',
    'project',
    'project',
  ]);
  expect(sent.map(({ headers }) => headers['If-Match'])).toEqual(['"1"', '"2"', undefined]);
  expect(sent[0]!.headers['X-Vimbrel-Editor']).toBe('proof');
});

test('what a person reads when the service refuses, is gone, or has a newer document', async () => {
  // One answer for each call below, in the same order. The fourth must meet the save, since 412
  // has its own meaning there.
  const { client } = connect(
    new Response('no room', { status: 507 }),
    new Response('Project save failed: ENOSPC: no space left on device, write', { status: 500 }),
    new TypeError('fetch failed'),
    new Response('', { status: 412 }),
    new Response('', { status: 404 }),
    new Response('{"index":0,"ent'),
  );
  await expect(client.revision()).rejects.toThrow('프로젝트 요청 실패: 507 no room');
  // Anchored at both ends: a known reason replaces the whole message, without the prefix and
  // status that the unknown 507 text keeps.
  await expect(client.revision()).rejects.toThrow(/^디스크에 남은 공간이 없습니다.$/);
  await expect(client.revision()).rejects.toThrow('프로젝트 폴더에 연결하지 못했습니다.');
  await expect(client.saveProject(new Blob())).rejects.toMatchObject({ changed: true });
  // A missing history (404) and one that was cut off both give null instead of failing.
  expect(await client.history()).toBeNull();
  expect(await client.history()).toBeNull();
});

test('media have connections of their own, and never the proof', async () => {
  const { client, sent } = connect(Response.json({ id: 'x', size: 1 }));
  await client.identity('media/a b#1.mp4');
  const { address, headers } = sent[0]!;
  // The path is a query value here, so its slash is encoded; in the file address below, the
  // slashes stay and only the segments are encoded.
  expect(address).toMatch(
    /^http:\/\/m\w+\.localhost:4000\/secret\/local\/identity\?path=media%2Fa%20b%231\.mp4$/,
  );
  expect(headers['X-Vimbrel-Editor']).toBeUndefined();
  // One path keeps its host across routes, while the other path gets a different one.
  expect(client.url('media/a b#1.mp4')).toBe(`${new URL(address).origin}/secret/files/media/a%20b%231.mp4`);
  expect(new URL(client.url('media/other.mp4')).host).not.toBe(new URL(address).host);
});

// In the third case the emoji takes two UTF-16 units and is dropped whole, never cut in half. A
// name that starts with its only dot has no extension, so its number goes to the end. The colon is
// replaced in a file name but kept in a folder.
test.each([
  ['a:b?.png', 'media', ['media/a_b_.png', 'media/a_b_-2.png']],
  ['.hidden', '', ['.hidden', '.hidden-2']],
  [`${'a'.repeat(79)}😀.png`, '', [`${'a'.repeat(79)}.png`]],
  [' .jpg', 'in/', ['in/media.jpg', 'in/media-2.jpg']],
  ['a.png', 'Day 1: sea', ['Day 1: sea/a.png']],
])('the free names for %s', async (name, folder, tried) => {
  const paths: string[] = [];
  // push returns the new length, so every name counts as taken until the last expected one.
  const create = async (path: string) => paths.push(path) === tried.length;
  expect(await addToFolder(name, folder, create)).toBe(tried.at(-1));
  expect(paths).toEqual(tried);
});

test('a copy that an earlier page has written is used again, but no other file of its name', async () => {
  const taken = () => new Response(null, { status: 412 });
  // The client asks in the order write, read, write, read. Both contents have four bytes, so their
  // size alone can't tell the foreign file from the copy.
  const { client } = connect(taken(), new Response('else'), taken(), new Response('same'));
  expect(await client.addMedia('a.png', new Blob(['same']), { reuse: true })).toBe('media/a-2.png');
});

test('files stay in the project', async () => {
  for (const folder of ['/a', 'a/../b', './a', 'a\\b', 'c:']) {
    await expect(addToFolder('a.png', folder, async () => true)).rejects.toThrow('Invalid asset folder');
  }
  // When no name is ever free, the search gives up with an error that names the file.
  await expect(addToFolder('a.png', '', async () => false)).rejects.toThrow('a.png');
});

test('events that can be read reach their handlers', () => {
  const events = new EventTarget();
  const heard: unknown[] = [];
  const hear = (name: string) => (value?: unknown) => heard.push(value === undefined ? name : [name, value]);
  const handlers: WatchHandlers = {
    change: hear('change'),
    command: hear('command'),
    connect: hear('connect'),
    disconnect: hear('disconnect'),
  };
  let isOpen = true;
  class Stream {
    /**
     * Bound, because addEventListener must run on the real EventTarget and not on this object.
     */
    addEventListener = events.addEventListener.bind(events);
    close() {
      isOpen = false;
    }
  }
  const stop = watchEvents('events', handlers, Stream as unknown as typeof EventSource);
  const send = (type: string, data = '{}') => events.dispatchEvent(Object.assign(new Event(type), { data }));
  send('open');
  send('change', '{"diskRevision":"2"}');
  // Data that is cut off is dropped without calling the handler, and the next command still
  // arrives.
  send('command', '{"id":');
  send('command', '{"id":"1"}');
  send('error');
  stop();
  expect(heard).toEqual([
    'connect',
    ['change', { diskRevision: '2' }],
    ['command', { id: '1' }],
    'disconnect',
  ]);
  expect(isOpen).toBe(false);
});
