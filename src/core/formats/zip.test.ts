/*
 * Checks the ZIP writer and reader against each other, against zlib and against the command-line
 * tools unzip and zipinfo, which have to be installed. Archives come either from the real writer,
 * through a helper that gathers its chunks in memory, or from a crafting helper that can state
 * false sizes, offsets and flags. The reader's synchronous and asynchronous forms are then held to
 * the same refusals. Only the test with outside tools touches the disk, in a temporary folder
 * shared through setup and teardown.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join as joinPath } from 'node:path';
import { crc32 as zlibCrc32 } from 'node:zlib';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { crc32, joinedCrc } from './crc32.ts';
import { craftZip, join, text } from './testing/craft-zip.ts';
import { createZipWriter, type ZipPart } from './zip.ts';
import {
  projectZipEntries,
  readZipDirectory,
  readZipDirectorySync,
  safeZipName,
  zipEntryName,
} from './zip-reader.ts';
import { endRecords } from './zip-records.ts';

let folder: string;
beforeAll(() => {
  folder = mkdtempSync(joinPath(tmpdir(), 'zip-'));
});
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * Copies the part, so a producer that reuses its buffer cannot change chunks already collected.
 */
const bytesOf = async (part: ZipPart) =>
  part instanceof Blob ? new Uint8Array(await part.arrayBuffer()) : part.slice();

async function written(build: (writer: ReturnType<typeof createZipWriter>) => Promise<void>) {
  const chunks: Uint8Array[] = [];
  // The writer awaits this sink before its next part, so chunks stay in order even when a Blob
  // takes time to read.
  const writer = createZipWriter(async (part) => chunks.push(await bytesOf(part)));
  await build(writer);
  const length = await writer.finish();
  const bytes = join(chunks);
  expect(bytes.length).toBe(length);
  return bytes;
}

test('the checksum is that of zlib, also continued from any point, and joined there', () => {
  const bytes = Uint8Array.from({ length: 1001 }, (_, index) => (index * 7919) >> 3);
  // Cuts 0 and 1001 leave one side empty; 7, 8 and 9 lie around an eight-byte boundary.
  for (const cut of [0, 1, 7, 8, 9, 500, 1000, 1001]) {
    const [start, end] = [bytes.subarray(0, cut), bytes.subarray(cut)];
    expect(crc32(end, crc32(start))).toBe(zlibCrc32(bytes));
    expect(joinedCrc(crc32(start), crc32(end), end.length)).toBe(zlibCrc32(bytes));
  }
});

test('other tools accept what is written: from memory, from a file, from a stream, with an empty entry', async () => {
  // A period of 251 does not divide power-of-two chunk sizes, so swapped chunks of such a size
  // would not go unnoticed.
  const film = new Uint8Array(3_000_000).map((_, index) => index % 251);
  const bytes = await written(async (zip) => {
    await zip.add('mimetype', text('application/x-vbrv'));
    await zip.add('media/영화.mp4', new Blob([film]));
    // A known checksum takes the other path for files: pieces pass unread and no descriptor
    // follows, unlike the Blob before it.
    await zip.add('media/known.mp4', new Blob([film]), zlibCrc32(film));
    await zip.addStream('media/parts.bin', 6, [text('abc'), text('def')]);
    await zip.add('empty', new Uint8Array());
  });
  const file = joinPath(folder, 'written.zip');
  writeFileSync(file, bytes);
  // Tests each entry's CRC; a failing exit status makes execFileSync throw.
  expect(execFileSync('unzip', ['-t', file]).toString()).toContain('No errors detected');
  expect(execFileSync('zipinfo', ['-1', file]).toString()).toContain('media/parts.bin\nempty\n');

  const directory = readZipDirectorySync(bytes);
  expect([...directory.keys()]).toEqual([
    'mimetype',
    'media/영화.mp4',
    'media/known.mp4',
    'media/parts.bin',
    'empty',
  ]);
  const entry = directory.get('media/parts.bin')!;
  // Reading the raw bytes at this range proves that start points past the local header to the data
  // itself.
  expect(bytes.subarray(entry.start, entry.start + entry.size)).toEqual(text('abcdef'));
  expect(directory.archiveSize).toBe(bytes.length);
});

describe('an entry whose length is not the one declared', () => {
  // In both cases one part gets through. "abc" fills the declared 3 bytes and "d" raises the total
  // to 4, which throws before it is written; "ab" is written and the total of 2 is caught after
  // the loop.
  test.each([
    ['longer', [text('abc'), text('d')], 1],
    ['shorter', [text('ab')], 1],
  ])('%s', async (_, parts, writes) => {
    let data = 0;
    const zip = createZipWriter((chunk) => {
      // The local header of "a" takes 30 + 1 = 31 bytes, so chunks under 10 bytes are data alone.
      if ((chunk as Uint8Array).length < 10) data++;
    });
    await expect(zip.addStream('a', 3, parts)).rejects.toThrow('ZIP 항목 크기가 맞지 않습니다.');
    expect(data).toBe(writes);
  });
});

test('ZIP64 fields appear from 4294967295 bytes and from 65535 entries on, and are read back', async () => {
  // A sink that keeps the headers and forgets the zeros between them.
  const GIANT = 0xffffffff;
  const kept: { at: number; bytes: Uint8Array }[] = [];
  let offset = 0;
  const zip = createZipWriter((part) => {
    const chunk = part as Uint8Array;
    // Even the last blocks of zeros are forgotten: 4294967295 bytes make 255 full blocks and one
    // of 16777215.
    if (chunk.length < 1_000_000) kept.push({ at: offset, bytes: chunk.slice() });
    offset += chunk.length;
  });
  // A single block is yielded again and again, so gigabytes pass through without being held.
  const block = new Uint8Array(0x1000000);
  function* zeros(size: number) {
    for (let left = size; left > 0; left -= block.length)
      yield block.subarray(0, Math.min(left, block.length));
  }
  // The made-up checksums 1 and 2 save computing real ones over gigabytes, as a known CRC is
  // written without a check.
  await zip.addStream('below', GIANT - 1, zeros(GIANT - 1), 1);
  await zip.addStream('giant', GIANT, zeros(GIANT), 2);
  await zip.add('far', text('x'));
  const size = await zip.finish();
  // Rebuilds a range from the kept headers: it starts as zeros, and each piece that overlaps it is
  // copied to its place.
  const directory = await readZipDirectory(async (at, length) => {
    const range = new Uint8Array(length);
    for (const piece of kept) {
      const from = Math.max(at, piece.at);
      const to = Math.min(at + length, piece.at + piece.bytes.length);
      if (from < to) range.set(piece.bytes.subarray(from - piece.at, to - piece.at), from - at);
    }
    return range;
  }, size);
  const versionNeeded = (name: string) => {
    const { offset } = directory.get(name)!;
    // Byte 4 of a local header is the low byte of the version needed. The piece is found by its
    // exact position because the writer hands over each header as one chunk.
    return kept.find((piece) => piece.at === offset)!.bytes[4];
  };
  expect(directory.get('below')).toMatchObject({ size: GIANT - 1 });
  expect(directory.get('giant')).toMatchObject({ size: GIANT, compressed: GIANT });
  expect(directory.get('far')!.offset).toBeGreaterThan(GIANT);
  expect([versionNeeded('below'), versionNeeded('giant')]).toEqual([20, 45]);

  expect([endRecords(65_534, 0, 0).length, endRecords(65_535, 0, 0).length]).toEqual([22, 98]);
  const many = await written(async (writer) => {
    for (let index = 0; index < 65_535; index++) await writer.add(`${index}`, new Uint8Array());
  });
  expect(readZipDirectorySync(many).size).toBe(65_535);
});

test('the last complete directory counts, whatever a broken append left behind it', async () => {
  const bytes = await written((zip) => zip.add('project.vimbrel', text('{}')));
  // 0x50 begins every ZIP signature, so each byte of the tail looks like a possible start. The
  // tail is also longer than the 22 + 65535 bytes that an end record with the longest comment can
  // take.
  const tail = new Uint8Array(200_000).fill(0x50);
  const directory = readZipDirectorySync(join([bytes, tail]));
  expect([...directory.keys()]).toEqual(['project.vimbrel']);
  expect(directory.archiveSize).toBe(bytes.length);

  // The comment belongs to the archive, so archiveSize has to include it but not the tail.
  const commented = craftZip([{ name: 'a' }], { comment: 'made elsewhere' });
  expect(readZipDirectorySync(join([commented, tail])).archiveSize).toBe(commented.length);
});

const entry = (name: string, more = {}) => ({ name, data: text('data'), ...more });
/**
 * A complete local entry: 30 bytes of header, 1 of name and 4 of data. Stored as the data of "a"
 * it begins at 30 + 1 = 31, the offset that the overlapping case gives for "b".
 */
const inner = craftZip([entry('b')]).subarray(0, 35);
/**
 * Claims 4 MiB from 4 bytes of data; two of them give the totals 8 and 8388608 that the refusal
 * reports.
 */
const packed = (name: string) => entry(name, { method: 8, size: 4 * 2 ** 20 });
describe('refuses', () => {
  // Each row pairs a part of the message with an archive that breaks one rule. Paths count as
  // duplicates when they differ only in case or in Unicode normalization. The extra bytes 1, 0, 9,
  // 0 announce nine bytes that do not follow, while 1, 0, 0, 0 is a ZIP64 field without the size
  // that 0xffffffff calls for.
  test.each<[string, Uint8Array]>([
    ['missing directory', text('not a ZIP file at all, though long enough')],
    ['unsafe path ../up', craftZip([entry('../up')])],
    ['unsafe path /root', craftZip([entry('/root')])],
    ['unsafe path C:/drive', craftZip([entry('C:/drive')])],
    ['unsafe path a\\b', craftZip([entry('a\\b')])],
    ['symbolic link: link', craftZip([entry('link', { mode: 0o120777 })])],
    ['duplicate path A.png', craftZip([entry('a.png'), entry('A.png')])],
    ['duplicate path', craftZip([entry('é.png'.normalize('NFC')), entry('é.png'.normalize('NFD'))])],
    ['unsupported encoding: secret', craftZip([entry('secret', { flags: 1 })])],
    ['unsupported encoding: packed', craftZip([entry('packed', { method: 12 })])],
    ['local path mismatch', craftZip([entry('shown', { localName: 'other' })])],
    ['entry bounds', craftZip([entry('lying', { size: 5000 })])],
    ['extra field', craftZip([entry('extra', { extra: new Uint8Array([1, 0, 9, 0]) })])],
    ['ZIP64 sizes', craftZip([entry('sizes', { size: 0xffffffff, extra: new Uint8Array([1, 0, 0, 0]) })])],
    ['overlapping entries', craftZip([entry('a', { data: inner }), entry('b', { offset: 31 })])],
    ['8 → 8388608', craftZip([packed('a'), packed('b')])],
    ['directory size', craftZip([entry('one'), entry('two')], { count: 1 })],
  ])('%s', async (detail, bytes) => {
    const refused = { code: 'INVALID_ARCHIVE', message: expect.stringContaining(detail) };
    expect(() => readZipDirectorySync(bytes)).toThrow(expect.objectContaining(refused));
    const read = async (at: number, length: number) => bytes.subarray(at, at + length);
    await expect(readZipDirectory(read, bytes.length)).rejects.toMatchObject(refused);
  });

  test.each(['', 'a//b', 'a/./b', '..', 'tab\t'])('the path %j', (name) => {
    expect(() => safeZipName(name)).toThrow('unsafe path');
  });
});

describe('the project in an archive', () => {
  const names = (...entries: string[]) => [
    ...projectZipEntries(readZipDirectorySync(craftZip(entries.map((name) => ({ name }))))).keys(),
  ];
  // The folder's prefix is taken off, and what lies outside it is left out, including the copy
  // under __MACOSX.
  test('lies in one folder, whose entries count', () => {
    expect(
      names('film/project.vimbrel', 'film/media/a.png', 'other.txt', '__MACOSX/film/project.vimbrel'),
    ).toEqual(['project.vimbrel', 'media/a.png']);
  });
  // Two folders with a project, a project two folders deep, and two documents side by side are all
  // refused.
  test.each([
    ['expected one project root', ['a/project.vimbrel', 'b/project.json']],
    ['expected one project root', ['a/b/project.vimbrel']],
    ['ambiguous project documents', ['project.vimbrel', 'project.json']],
  ])('%s', (detail, entries) => {
    expect(() => names(...entries)).toThrow(detail);
  });
});

test('a name is found in the spelling that the archive uses', () => {
  // NFD stores the é as a plain e and a combining accent, so the lookup has to match across forms,
  // yet "cafe" without an accent stays a different name.
  const stored = 'media/café.png'.normalize('NFD');
  const files = readZipDirectorySync(craftZip([{ name: stored }]));
  expect(zipEntryName(files, 'media/café.png'.normalize('NFC'))).toBe(stored);
  expect(zipEntryName(files, 'media/cafe.png')).toBeUndefined();
  expect(zipEntryName(files, 7)).toBeUndefined();
});

test('a Windows that packs names in its own letters is understood', () => {
  // Each placeholder has four bytes, as does its replacement of two bytes per syllable, so no
  // length or offset in the archive changes.
  const zip = Buffer.from(craftZip([{ name: 'media/0000.png' }, { name: 'media/1111.png' }]));
  const names = [
    ['0000', 'bbe7c1f8'],
    ['1111', 'c0bdbec7'],
  ] as const;
  // A name stands in both the local header and the directory. Searching from the start each time
  // ends once every occurrence is overwritten.
  for (const [name, letters] of names)
    for (let at = zip.indexOf(name); at >= 0; at = zip.indexOf(name)) zip.write(letters, at, 'hex');
  expect([...readZipDirectorySync(zip).keys()]).toEqual(['media/사진.png', 'media/음악.png']);
});
