/*
 * Runs `findUncopied` against the browser's real storage, once for each place where the bytes may
 * lie: an entry on the private disk, a package, and a folder. The cases look for the same
 * four-byte film, known by its size and checksum, and the media registered on the way are
 * forgotten after each test.
 */
import { afterEach, expect, test } from 'vitest';
import { testProject } from '#core/document/testing.ts';
import { crc32 } from '#core/formats/crc32.ts';
import { craftZip } from '#core/formats/testing/craft-zip.ts';
import { forgetMedia } from '#core/media/media-store.ts';
import type { KnownFile } from '../media/known-file.ts';
import { privateFolder } from '../media/private-disk.ts';
import type { FoundBackup } from './backup.ts';
import type { ProjectPlace } from './project-place.ts';
import { findUncopied } from './uncopied-files.ts';

const film = new TextEncoder().encode('film');
const known: KnownFile = { type: 'video/mp4', size: film.length, crc: crc32(film) };
/**
 * With neither folder nor file, the search at the project's place comes back empty, so only the
 * private disk can supply the film.
 */
const nowhere: ProjectPlace = { folder: null, file: null, paths: [], state: undefined };

/**
 * Both names describe the same file. In the folder case `gone` has no file behind it, and that
 * must not keep `film` from being found.
 */
const found = (file: KnownFile, place = nowhere) =>
  findUncopied({
    ...{ key: 'current', project: testProject([]), media: {}, savedAt: 1, dirty: true, fileName: 'Film' },
    ...{ projectNameIsDefault: false, blobs: new Map(), place },
    missing: new Map([
      ['gone', file],
      ['film', file],
    ]),
  } satisfies FoundBackup);

afterEach(() => forgetMedia([]));

async function write(folder: FileSystemDirectoryHandle, name: string, content: Uint8Array) {
  const file = await folder.getFileHandle(name, { create: true });
  const stream = await file.createWritable();
  await stream.write(content.slice());
  // What was written reaches the file only when the stream closes.
  await stream.close();
  return file;
}

test('a film without a copy is read from the private disk, also when the person gave that up before', async () => {
  const folder = (await privateFolder('vimbrel-opened'))!;
  const entry = 'left by a crash';
  await write(folder, entry, new TextEncoder().encode('a film in a package'));
  // The second round finds the film only if forgetting the first round's media has left the entry
  // on the disk.
  for (let attempt = 0; attempt < 2; attempt++) {
    // The film starts after the two bytes of "a ", so bytes 2 to 6 of the entry read "film".
    const place = { folder: 'vimbrel-opened', entry, start: 2 } as const;
    const bytes = (await found({ ...known, place })).get('film')!;
    expect([await bytes.text(), bytes.type]).toEqual(['film', 'video/mp4']);
    forgetMedia([]);
    // Nobody reads it any more once its lock is free.
    await navigator.locks.request(`vimbrel-opened/${entry}`, () => {});
  }
  await folder.removeEntry(entry);
});

test('a film without a copy is read from the package or the folder that the person had open', async () => {
  const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle('Project', {
    create: true,
  });
  const other = new TextEncoder().encode('note');
  // Both entries are four bytes long, so size alone can't tell them apart: the checksum has to
  // pick the film.
  const file = await write(
    folder,
    'Film.vbrv',
    craftZip([
      { name: 'other.mp4', data: other, crc: crc32(other) },
      { name: 'film.mp4', data: film, crc: crc32(film) },
    ]),
  );
  await write(folder, 'film.mp4', film);
  // `copied` is listed in the folder but isn't missing, so it is skipped before its file is looked
  // for.
  const paths = ['copied', 'gone', 'film'].map((name): [string, string] => [name, `${name}.mp4`]);
  for (const place of [
    { ...nowhere, file },
    { ...nowhere, folder, paths },
  ]) {
    expect(await (await found(known, place)).get('film')!.text()).toBe('film');
    // A known size of 3 matches neither the package's entry nor the folder's file, both of 4
    // bytes, so nothing may be returned.
    expect((await found({ ...known, size: 3 }, place)).size).toBe(0);
  }
});
