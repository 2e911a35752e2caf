/*
 * Checks what happens around a start with real files and sockets: reading the command line,
 * handing it to a run that is already there, taking over a socket and remembering projects. All
 * tests share one temporary folder, which is removed at the end, so each uses names of its own in
 * it. Its path is resolved at once, because the results are compared as plain strings.
 */
import { mkdirSync, mkdtempSync, realpathSync, renameSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { afterAll, expect, test, vi } from 'vitest';
import type { SecondStart } from '../host/host.ts';
import { listenAlone } from '../system/listen-alone.ts';
import { projectRootFor } from './project-root.ts';
import { openRecentProjects } from './recent-projects.ts';
import { claimInstance } from './single-instance.ts';
import { targetsIn } from './start-targets.ts';

const folder = realpathSync(mkdtempSync(join(tmpdir(), 'start-')));
afterAll(() => rmSync(folder, { recursive: true }));

test('a command line names folders and packages, from where it was typed', () => {
  mkdirSync(join(folder, 'typed/film'), { recursive: true });
  for (const name of ['a.VBRV', 'notes.txt']) writeFileSync(join(folder, 'typed', name), '');
  // `--new` falls out for its dash, `notes.txt` for its ending and `missing.vbrv` because nothing
  // is there. The absolute `folder` passes through `resolve` unchanged.
  const typed = ['film', '--new', 'a.VBRV', 'notes.txt', 'missing.vbrv', folder];
  expect(targetsIn({ arguments: typed, folder: join(folder, 'typed') })).toEqual([
    join(folder, 'typed/film'),
    join(folder, 'typed/a.VBRV'),
    folder,
  ]);
});

test('a second start hands its command line over, or follows a run that is ending', async () => {
  const first = { arguments: [], folder: '/' };
  const instance = await claimInstance(folder, first);
  const second: SecondStart = { arguments: ['영화'], folder: '/there' };
  // Nobody listens yet, so the start is put in the early list and answered as taken.
  expect(await claimInstance(folder, second)).toBeNull();
  const taken: SecondStart[] = [];
  // `push` returns the new length: the early start makes it 1 and is taken, while every later one
  // is refused with a 503 and tried again.
  instance!.onSecondStart((start) => taken.push(start) === 1);
  expect(taken).toEqual([second]);
  const following = claimInstance(folder, first);
  // More than two means that the following start was refused at least twice, so it is really
  // polling when the release comes.
  await vi.waitUntil(() => taken.length > 2, { timeout: 20_000 });
  await instance!.release();
  const next = await following;
  expect(next).not.toBeNull();
  await next!.release();
});

test('a live socket is nobody else’s', async () => {
  const path = join(folder, 'x.sock');
  const live = createServer();
  await listenAlone(live, path);
  await expect(listenAlone(createServer(), path)).rejects.toMatchObject({ code: 'EADDRINUSE' });
  live.close();
});

test('of several starts after a crash one takes over the socket', async () => {
  const path = join(folder, 'dead.sock');
  for (let round = 0; round < 20; round++) {
    const crashed = createServer();
    await listenAlone(crashed, path);
    // Closing a server removes its socket file. Moved aside meanwhile and then put back, the file
    // stays behind with nobody listening, as after a crash.
    renameSync(path, `${path}.left`);
    await new Promise((closed) => crashed.close(closed));
    renameSync(`${path}.left`, path);
    utimesSync(path, 0, 0);
    const starts = Array.from({ length: 8 }, () => createServer());
    const attempts = starts.map(async (server, turns) => {
      // The starts wait 0 to 7 turns of the event loop, so that they meet each other at different
      // steps of the takeover.
      for (let turn = 0; turn < turns; turn++) await setImmediate();
      await listenAlone(server, path);
    });
    // The losers reject, which is expected here, so all outcomes are awaited without failing.
    await Promise.allSettled(attempts);
    const listening = starts.filter((server) => server.listening);
    await Promise.all(listening.map((server) => new Promise((closed) => server.close(closed))));
    expect(listening).toHaveLength(1);
  }
});

test('one project has one path, however it is written', async () => {
  const stored = join(folder, 'Cafe\u0301');
  mkdirSync(stored);
  writeFileSync(join(stored, 'film.vbrv'), '');
  const file = join(stored, 'film.vbrv');
  expect(await projectRootFor(stored)).toBe(file);
  expect(await projectRootFor(join(stored, '../Cafe\u0301/film.vbrv'))).toBe(file);
});

test('the newest projects are remembered, each once', async () => {
  let changes = 0;
  const options = { folder, thumbnails: join(folder, 'thumbnails'), onChange: () => changes++ };
  const recent = openRecentProjects(options);
  // The limit of 30 leaves `/p2` to `/p31`. Renaming `/p9` only moves it to the front, `Here`
  // pushes `/p2` out, and forgetting `/p31` leaves 29.
  for (let n = 0; n < 32; n++) recent.remember(`/p${n}`, `P${n}`);
  recent.remember('/p9', 'Renamed');
  recent.remember(folder, 'Here');
  recent.storeThumbnail(folder, Buffer.from('png'));
  recent.forget('/p31');
  const again = openRecentProjects(options);
  expect(again.entries).toHaveLength(29);
  expect(again.entries.slice(0, 3).map(({ name }) => name)).toEqual(['Here', 'Renamed', 'P30']);
  expect((await again.list()).slice(0, 2)).toMatchObject([
    { exists: false, thumbnail: 'data:image/png;base64,cG5n' },
    { exists: false, thumbnail: null },
  ]);
  // 32 + 2 remembered and 1 forgotten; storing a thumbnail does not count as a change of the list.
  expect(changes).toBe(35);
});
