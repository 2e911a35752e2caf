import { afterEach, expect, test, vi } from 'vitest';
import { testProject } from '#core/document/testing.ts';
import { crc32 } from '#core/formats/crc32.ts';
import { craftZip } from '#core/formats/testing/craft-zip.ts';
import { forgetMedia, registerMedia } from '#core/media/media-store.ts';
import { snapshotProjectFile } from '../export/file-sink.ts';
import type { KnownFile } from '../media/known-file.ts';
import { diskPart, diskPlace, privateFolder } from '../media/private-disk.ts';
import type { FoundBackup } from './backup.ts';
import type { ProjectPlace } from './project-place.ts';
import { findUncopied } from './uncopied-files.ts';

const film = new TextEncoder().encode('film');
const known: KnownFile = { type: 'video/mp4', size: film.length, crc: crc32(film) };
const nowhere: ProjectPlace = { folder: null, file: null, paths: [], state: undefined };

const found = (file: KnownFile, place = nowhere) =>
  findUncopied({
    ...{ project: testProject([]), media: {}, savedAt: 1, dirty: true, fileName: 'Film' },
    ...{ projectNameIsDefault: false, blobs: new Map(), place },
    missing: new Map([
      ['gone', file],
      ['film', file],
    ]),
  } satisfies FoundBackup);

afterEach(() => forgetMedia([]));

test('a film without a copy is read from the private disk, and its file there goes with it', async () => {
  const opened = await snapshotProjectFile(new Blob(['a ', film, ' in a package']));
  const place = diskPlace(diskPart(opened, 'video/mp4', 2, 6))!;
  const bytes = (await found({ ...known, place })).get('film')!;
  expect([await bytes.text(), bytes.type]).toEqual(['film', 'video/mp4']);

  forgetMedia([registerMedia(bytes)]);
  expect(await bytes.text()).toBe('film');
  forgetMedia([]);
  const folder = (await privateFolder('vimbrel-opened'))!;
  await vi.waitFor(() => expect(folder.getFileHandle(place.entry)).rejects.toThrow());
  expect((await found({ ...known, place })).size).toBe(0);
});

test('a film without a copy is read from the package or the folder that the person had open', async () => {
  const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle('Project', {
    create: true,
  });
  const write = async (name: string, content: Uint8Array) => {
    const file = await folder.getFileHandle(name, { create: true });
    const stream = await file.createWritable();
    await stream.write(content.slice());
    await stream.close();
    return file;
  };
  const other = new TextEncoder().encode('note');
  const file = await write(
    'Film.vbrv',
    craftZip([
      { name: 'other.mp4', data: other, crc: crc32(other) },
      { name: 'film.mp4', data: film, crc: crc32(film) },
    ]),
  );
  await write('film.mp4', film);
  const paths = ['copied', 'gone', 'film'].map((name): [string, string] => [name, `${name}.mp4`]);
  for (const place of [
    { ...nowhere, file },
    { ...nowhere, folder, paths },
  ]) {
    expect(await (await found(known, place)).get('film')!.text()).toBe('film');
    expect((await found({ ...known, size: 3 }, place)).size).toBe(0);
  }
});
