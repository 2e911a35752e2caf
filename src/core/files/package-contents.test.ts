import { expect, test } from 'vitest';
import { crc32 } from '../formats/crc32.ts';
import { craftZip, join, text } from '../formats/testing/craft-zip.ts';
import { createZipWriter } from '../formats/zip.ts';
import { archiveRefusal } from '../formats/zip-reader.ts';
import { readPackageContents } from './package-contents.ts';

const film = Uint8Array.from({ length: 300_000 }, (_, at) => (at * at) % 251);
/** Longer than what a disk loses at once. */
const saved = (day: number) =>
  text(JSON.stringify({ note: 'n'.repeat(9000), savedAt: `2026-01-0${day}T00:00:00.000Z` }));

/** Reads an archive whose disk loses all from one place to the end, and the rest of that sector. */
async function contents(archive: Uint8Array, lost: number) {
  const read = async (at: number, length: number) => {
    if (at + length > lost - (lost % 4096)) throw new Error('EIO: i/o error, read');
    return archive.subarray(at, at + length);
  };
  const entries = await readPackageContents(read, archive.length);
  return Object.fromEntries(
    Array.from(entries, ([name, { start, size }]) => [name, crc32(archive.subarray(start, start + size))]),
  );
}

async function written(files: [string, Uint8Array][]): Promise<Uint8Array> {
  const parts: Uint8Array[] = [];
  const zip = createZipWriter((part) => parts.push((part as Uint8Array).slice()));
  // The size of one that is streamed is known, and its checksum stands behind it.
  for (const [name, data] of files) await zip.addStream(name, data.length, [data]);
  await zip.finish();
  return join(parts);
}

const crafted = (files: [string, Uint8Array][]) =>
  craftZip(files.map(([name, data]) => ({ name, data, crc: crc32(data) })));

test.each([
  ['streamed', written],
  ['checked before', crafted],
])(
  'a package of entries that were %s is read where a disk fails at its list of contents',
  async (_how, write) => {
    const file = join([
      // An earlier save with its own list, and room that was emptied.
      await write([['project.vimbrel', saved(1)]]),
      film.subarray(9),
      // A full disk has put the last document before an older one.
      await write([['project.vimbrel', saved(2)]]),
      await write([
        ['project.vimbrel', saved(1)],
        ['media/a.mp4', film],
        ['media/b.mp4', film],
      ]),
    ]);
    const found = await contents(file, file.length - 90);
    expect(Object.keys(found)).toEqual(['project.vimbrel', 'media/a.mp4', 'media/b.mp4']);
    expect([found['project.vimbrel'], found['media/a.mp4']]).toEqual(
      [saved(2), film].map((data) => crc32(data)),
    );
    // A file that nobody can read is not searched to its end.
    await expect(contents(file, 0)).rejects.toThrow('EIO');
  },
);

test('an archive that is damaged, and not its disk, is refused as before', async () => {
  const file = crafted([['project.vimbrel', saved(1)]]);
  await expect(contents(file.subarray(0, -5), 2 ** 20)).rejects.toMatchObject({ code: 'INVALID_ARCHIVE' });
});

test.each([
  ['half an archive', crafted([['project.vimbrel', saved(1)]]).subarray(0, 4000), '파일의 뒷부분이 없습니다'],
  ['a document of its own', text(' {"layers": []}'), '빔브렐 프로젝트 파일이 아니거나'],
  ['a text of two bytes a letter', text('\0{\0"'), '빔브렐 프로젝트 파일이 아니거나'],
])('people read of %s what is wrong with it', async (_what, file, refusal) => {
  const error = await contents(file, 2 ** 20).catch((reason: Error) => reason);
  expect(archiveRefusal((error as Error).message)).toContain(refusal);
});
