/*
 * Checks the reader of video tracks, and two fault checks that look at the same boxes, against two
 * kinds of input. Real films come from ffmpeg and share one folder; several tests derive theirs
 * from `plain.mp4`, so it has to exist before they run. Damaged or rare indexes are built box by
 * box in memory, because an encoder would not write them. Both kinds reach the code through a read
 * callback over a byte array, whose slices come out shorter at the end of the data.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { filmFolder, testPicture } from '../../../tests/support/films.ts';
import { box, fullBox, joined, u16, u32, zeros } from './iso-boxes.ts';
import { codecOf } from './mp4-codecs.ts';
import { claimsTooMuch, hasReorderedFragments } from './mp4-faults.ts';
import { boxes } from './mp4-index.ts';
import { parseVideoTrack, readVideoTrack, type VideoTrack } from './mp4-reader.ts';

const films = filmFolder();
// With `b-adapt=0` x264 places B-frames in a fixed pattern instead of choosing by content, so the
// film surely has pictures stored out of order. The tests on order and on fragments depend on
// that.
beforeAll(() => {
  films.ffmpeg(...testPicture('30000/1001', 2), '-c:v', 'libx264', '-x264-params', 'b-adapt=0', 'plain.mp4');
});
afterAll(films.dispose);

/**
 * Notes the length of each read, so that a test can tell whether media was touched.
 */
function readFilm(name: string) {
  const bytes = films.read(name);
  const reads: number[] = [];
  const track = readVideoTrack(async (at, length) => {
    reads.push(length);
    return bytes.slice(at, at + length);
  }, bytes.length);
  return track.then((found) => ({ found, reads }));
}

test('pictures stand in the order of decoding, with the times of a player', async () => {
  const { found, reads } = await readFilm('plain.mp4');
  const { samples, codec, description } = found as VideoTrack;
  expect([codec, description?.[0]]).toEqual([expect.stringMatching(/^avc1\.[\da-f]{6}$/), 1]);
  const shown = samples.map(({ pts }) => pts).sort((a, b) => a - b);
  for (const [index, pts] of shown.entries()) expect(pts).toBeCloseTo((index * 1001) / 30000, 9);
  // Times 30 and rounded, a time becomes the number of its picture: 1001 / 30000 s gives 1.
  expect(
    samples.slice(0, 4).map(({ pts }) => Math.round(pts * 30)),
    'later ones are decoded first',
  ).not.toEqual([0, 1, 2, 3]);
  expect(samples.filter(({ key }) => key).length).toBe(1);
  // The last read fetches the whole index and may be long. Those before it take only the heads of
  // boxes, 16 bytes each.
  expect(
    reads.slice(0, -1).every((length) => length <= 16),
    'no media is read',
  ).toBe(true);
});

test('a delayed film keeps its delay', async () => {
  films.ffmpeg('-itsoffset', '0.5', '-i', 'plain.mp4', '-c', 'copy', 'late.mp4');
  const { found } = await readFilm('late.mp4');
  expect(Math.min(...(found as VideoTrack).samples.map(({ pts }) => pts))).toBeCloseTo(0.5, 2);
});

// The copy has to start at a key picture, so it keeps pictures from before the cut, and these get
// negative times. 0.51 s lies between pictures 15 (0.5005 s) and 16 (0.5339 s); time 0 goes to the
// first whole picture, not to the cut itself.
test('a film that was cut within a picture begins with the next one', async () => {
  films.ffmpeg('-ss', '0.51', '-i', 'plain.mp4', '-c', 'copy', 'cut.mp4');
  const { samples } = (await readFilm('cut.mp4')).found as VideoTrack;
  const shown = samples.map(({ pts }) => pts).filter((pts) => pts >= 0);
  expect(shown.length).toBe(films.pictures('cut.mp4').length);
  expect(Math.min(...shown)).toBe(0);
});

// The two count in opposite directions: 90 gives 3 quarter turns, 270 gives 1.
test.each([90, 180, 270])('a film that players turn by %d°', async (angle) => {
  films.ffmpeg('-i', 'plain.mp4', '-c', 'copy', '-metadata:s:v', `rotate=${angle}`, 'turned.mp4');
  expect((await readFilm('turned.mp4')).found).toMatchObject({ turns: 4 - angle / 90 });
});

test.each([
  ['non-square pixels', ['-i', 'plain.mp4', '-c:v', 'libx264', '-vf', 'setsar=2', 'out.mp4']],
  ['codec mp4v', ['-i', 'plain.mp4', '-c:v', 'mpeg4', 'out.mp4']],
  ['no video track', ['-f', 'lavfi', '-i', 'sine=d=1', 'out.mp4']],
])('refuses a film: %s', async (reason, args) => {
  films.ffmpeg(...args);
  expect((await readFilm('out.mp4')).found).toEqual({ unsupported: reason });
});

/**
 * The 78 bytes stand for the fixed fields of a visual sample entry; the boxes inside it are looked
 * for only after them.
 */
const entry = (type: string, setup: string, record: number[]) =>
  box(type, zeros(78), box(setup, Uint8Array.from(record)));

// In the `hev1` row, 0x62 holds profile space 1 (A), the high tier (H) and profile 2. The
// compatibility flags 0x20000000 are written with their bits reversed, as 4, and zero bytes at the
// end of the constraints are dropped.
test.each([
  ['avc1.640028', entry('avc1', 'avcC', [1, 0x64, 0, 0x28])],
  ['hvc1.1.6.L93.b0', entry('hvc1', 'hvcC', [1, 1, 0x60, 0, 0, 0, 0xb0, 0, 0, 0, 0, 0, 93])],
  ['hev1.A2.4.H150.b0.0.8', entry('hev1', 'hvcC', [1, 0x62, 0x20, 0, 0, 0, 0xb0, 0, 8, 0, 0, 0, 150])],
  ['av01.0.08M.10', entry('av01', 'av1C', [0x81, 8, 0x4c, 0])],
  ['vp09.02.31.12', entry('vp09', 'vpcC', [1, 0, 0, 0, 2, 31, 0xc3, 1])],
  [undefined, entry('mp4v', 'esds', [0])],
])('codec %s', (name, bytes) => {
  const found = codecOf(bytes, boxes(bytes, 0, bytes.length)[0]!);
  // VP9 gives a name but no description, and an unknown entry gives null instead of a codec.
  expect([found?.codec, found && 'description' in found]).toEqual([
    name,
    name && !name.startsWith('vp09') ? true : name ? false : null,
  ]);
});

/** An index whose sample tables are given. */
function movie(...tables: Uint8Array[]) {
  // Without `mvhd`, `tkhd` and `edts` there is no turn and no delay. The clock has 1000 ticks a
  // second.
  const description = fullBox('stsd', 0, 0, u32(1), entry('avc1', 'avcC', [1, 0x64, 0, 0x28]));
  const handler = fullBox('hdlr', 0, 0, u32(0), new TextEncoder().encode('vide'));
  const header = fullBox('mdhd', 0, 0, u32(0, 0, 1000, 0), u16(0, 0));
  const media = box('mdia', header, handler, box('minf', box('stbl', description, ...tables)));
  return box('moov', box('trak', media));
}
/**
 * From chunk 1 on, two samples a chunk. With the single chunk at byte 100, a table has to hold
 * exactly two samples to fit.
 */
const runs = fullBox('stsc', 0, 0, u32(1, 1, 2, 1));
const chunks = fullBox('stco', 0, 0, u32(1, 100));

// The first two fail on the sample sizes, before memory is taken for them. The third has times for
// one of two samples. In the last, the table check throws a RangeError, which the parser turns
// into the same answer.
test.each([
  [
    'billions of samples',
    [fullBox('stsz', 0, 0, u32(1, 0xffffffff)), fullBox('stts', 0, 0, u32(1, 0xffffffff, 1))],
  ],
  [
    'sizes beyond the table',
    [fullBox('stsz', 0, 0, u32(0, 1000, 1)), fullBox('stts', 0, 0, u32(1, 1000, 1))],
  ],
  ['samples without a time', [fullBox('stsz', 0, 0, u32(5, 2)), fullBox('stts', 0, 0, u32(1, 1, 1))]],
  ['more runs than the table has', [fullBox('stsz', 0, 0, u32(5, 2)), fullBox('stts', 0, 0, u32(9, 1, 1))]],
])('a damaged index is refused: %s', (_, tables) => {
  expect(parseVideoTrack(movie(...tables, runs, chunks))).toEqual({ unsupported: 'damaged file' });
});

test('every sample is a key frame in a film that names none', () => {
  const sizes = fullBox('stsz', 0, 0, u32(0, 2, 7, 5));
  // Both samples last 40 ticks, 0.04 s, and the second lies right behind the 7 bytes of the first.
  const track = parseVideoTrack(movie(sizes, fullBox('stts', 0, 0, u32(1, 2, 40)), runs, chunks));
  expect((track as VideoTrack).samples).toEqual([
    { offset: 100, size: 7, pts: 0, duration: 0.04, key: true },
    { offset: 107, size: 5, pts: 0.04, duration: 0.04, key: true },
  ]);
});

test('a file without an index, and one cut short, are told apart', async () => {
  const read = (bytes: Uint8Array<ArrayBuffer>) =>
    readVideoTrack(async (at, length) => bytes.slice(at, at + length), bytes.length);
  expect(await read(joined([box('ftyp'), box('mdat', zeros(50))]))).toEqual({ unsupported: 'no moov' });
  // The index stands last here, so the missing 20 bytes are its own.
  expect(await read(films.read('plain.mp4').slice(0, -20))).toEqual({ unsupported: 'damaged file' });
  // A box of size 4 is smaller than its own head; stepping on by such sizes might never end.
  expect(await read(u32(4, 0))).toEqual({ unsupported: 'damaged file' });
  // Far more boxes than are looked at singly, so the search of the file's end and the reading in
  // larger windows run too.
  const many = joined(Array.from({ length: 100_000 }, () => box('free')));
  expect(await read(many)).toEqual({ unsupported: 'no moov' });
});

test('an index claims too much with more samples than bytes, except of plain sound, or with chunks past the end', async () => {
  const claims = (bytes: Uint8Array<ArrayBuffer>) =>
    claimsTooMuch(async (at, length) => bytes.slice(at, at + length), bytes.length);
  films.ffmpeg('-f', 'lavfi', '-i', 'sine=d=2', '-c:a', 'pcm_u8', 'sound.mov');
  const sound = films.read('sound.mov');
  // The count of samples lies 12 bytes after the letters: 4 for the type, 4 for version and flags,
  // 4 for the common size. The last match is taken, as the sound before the index might contain
  // the same letters.
  sound.set(u32(1e8), Buffer.from(sound).lastIndexOf('stsz') + 12);
  expect([await claims(sound), await claims(films.read('plain.mp4'))]).toEqual([false, false]);

  const tables = (count: number) => [
    fullBox('stsz', 0, 0, u32(1, count)),
    fullBox('stts', 0, 0, u32(1, count, 1)),
  ];
  // The file is only the index, a few hundred bytes, so 5000 samples or a chunk at 5000 exceed it.
  // `co64` places are pairs of high and low halves: 1, 0 means 2 ** 32.
  const cases: [samples: number, places: Uint8Array, isTooMuch: boolean][] = [
    [2, chunks, false],
    [5000, chunks, true],
    [2, fullBox('stco', 0, 0, u32(2, 100, 5000)), true],
    [2, fullBox('co64', 0, 0, u32(2, 0, 100, 0, 200)), false],
    [2, fullBox('co64', 0, 0, u32(2, 0, 100, 1, 0)), true],
  ];
  for (const [samples, places, isTooMuch] of cases) {
    expect(await claims(joined([movie(...tables(samples), runs, places)]))).toBe(isTooMuch);
  }
});

test('fragments say whether their pictures are stored in another order than they are shown in', async () => {
  const isReordered = (bytes: Uint8Array<ArrayBuffer>) =>
    hasReorderedFragments(async (at, length) => bytes.slice(at, at + length), bytes.length);
  // `empty_moov` leaves the samples out of the index, so their order can only be told from the
  // fragments.
  const fragments = ['-movflags', 'frag_keyframe+empty_moov+default_base_moof'];
  films.ffmpeg('-i', 'plain.mp4', '-c', 'copy', ...fragments, 'reordered.mp4');
  films.ffmpeg('-i', 'plain.mp4', '-c:v', 'libx264', '-bf', '0', ...fragments, 'ordered.mp4');
  const found = ['reordered.mp4', 'ordered.mp4', 'plain.mp4'].map((name) => isReordered(films.read(name)));
  expect(await Promise.all(found)).toEqual([true, false, false]);
  // A damaged one, without what its run of pictures says.
  expect(await isReordered(box('moof', box('traf', box('trun'))))).toBe(false);
});
