/*
 * Plays numbered films through the decoder sequence and checks that the number seen in each answer
 * is that of the picture due at the time. `sequenceOf` opens a film, puts a spy between the
 * sequence and its bytes, and leaves the sequence in `open` for `afterEach` to close. `open` holds
 * one sequence, so a test that opens a second has to close the first itself. Stubbed globals are
 * also undone after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { ReadBytes } from '#core/formats/mp4-index.ts';
import { numberedFilm, numberIn } from './testing/numbered-film.ts';
import { byteSource, createVideoSequence, type VideoSequence } from './video-sequence.ts';

let open: VideoSequence | null = null;
afterEach(() => {
  open?.close();
  open = null;
  vi.unstubAllGlobals();
});

async function sequenceOf(film: Blob) {
  const source = (await byteSource({ blob: film }))!;
  // The spy lies beneath the sequence's own reading ahead, so it counts real reads of the source
  // and not the samples asked for.
  const reads = vi.fn<ReadBytes>(source.read);
  open = await createVideoSequence({ ...source, read: reads });
  const sequence = open!;
  const numberAt = async (seconds: number) => {
    const picture = (await sequence.frameAt(seconds))!;
    return numberIn(picture);
  };
  return { sequence, reads, numberAt };
}

test.each([
  ['24000/1001', 24000 / 1001],
  ['30000/1001', 30000 / 1001],
  ['50', 50],
  ['60000/1001', 60000 / 1001],
])('at %s pictures a second each time shows its own picture', async (fps, rate) => {
  const { numberAt } = await sequenceOf(await numberedFilm({ frames: 90, fps }));
  const wrong: object[] = [];
  for (let frame = 0; frame < 90; frame++) {
    // Clip times come rounded to microseconds, and may fall short of a picture's start.
    for (const seconds of [Math.floor((frame / rate) * 1e6) / 1e6, (frame + 0.7) / rate]) {
      // At 24000/1001, picture 2 starts at 0.0834167 s, which rounds to 83417 µs, while the clip
      // time is cut to 83416. Only the sequence's tolerance gives 2 here and not 1. The time at
      // 0.7 of a picture checks the other side: the tolerance must stay below the 0.3 that is
      // left.
      const number = await numberAt(seconds);
      if (number !== frame) wrong.push({ frame, seconds, number });
    }
  }
  expect(wrong).toEqual([]);
});

test('goes back, ahead and past both ends', async () => {
  const { numberAt } = await sequenceOf(await numberedFilm({ frames: 120, fps: '30' }));
  const answers: number[] = [];
  // By default the answer and two pictures before it stay decoded, so 49 and 48 can follow 50 from
  // memory. Going from 110 to 5 has to restart at a key frame.
  for (const frame of [0, 1, 2, 50, 49, 48, 110, 5, 119]) answers.push(await numberAt(frame / 30));
  expect(answers).toEqual([0, 1, 2, 50, 49, 48, 110, 5, 119]);
  // Times before the film give its first picture, those after it the last. The second 99 has to
  // reach the end again after a restart, though the decoder was flushed once already.
  expect([await numberAt(99), await numberAt(-1), await numberAt(99)]).toEqual([119, 0, 119]);
});

test('a film in order is read once, in few pieces', async () => {
  // Noise at high quality makes the film larger than two of the smallest reads of 1 MiB, so that
  // it can't come in a single one.
  const encode = ['-vf', 'noise=c0s=40:c0f=t', '-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '1'];
  const film = await numberedFilm({ frames: 200, fps: '30', encode });
  expect(film.size).toBeGreaterThan(2 * 2 ** 20);
  const { reads, numberAt } = await sequenceOf(film);
  // Opening the film read its index; only the reads for pictures are to count.
  reads.mockClear();
  for (let frame = 0; frame < 200; frame++) expect(await numberAt(frame / 30)).toBe(frame);
  const total = reads.mock.calls.reduce((bytes, [, length]) => bytes + length, 0);
  // The allowance is for overlap: a batch that runs past the end of the last read is read again
  // from its own start.
  expect(total).toBeLessThan(film.size * 1.2);
  expect(reads.mock.calls.length).toBeLessThan(8);
});

test('an answer keeps its picture until it is closed', async () => {
  const { sequence } = await sequenceOf(await numberedFilm({ frames: 10, fps: '30' }));
  const first = (await sequence.frameAt(1 / 30))!;
  const second = (await sequence.frameAt(2 / 30))!;
  second.close();
  // Closing twice must give the memory back only once. Otherwise pictures 3 and 4 could be copied
  // into the same bytes, and both would show 4.
  second.close();
  const later = [(await sequence.frameAt(3 / 30))!, (await sequence.frameAt(4 / 30))!];
  expect([first, ...later].map((picture) => numberIn(picture))).toEqual([1, 3, 4]);
});

test('the pictures on the way from a distant key frame are given back at once', async () => {
  // Key frames may lie 300 pictures apart, so the way to picture 280 can lead through all those
  // before it.
  const encode = ['-c:v', 'libx264', '-preset', 'ultrafast', '-g', '300'];
  const film = await numberedFilm({ frames: 300, fps: '30', encode });
  const frames: VideoFrame[] = [];
  let most = 0;
  class CountingDecoder extends VideoDecoder {
    constructor({ output, error }: VideoDecoderInit) {
      const counted = (frame: VideoFrame) => {
        frames.push(frame);
        // A closed frame has no size.
        most = Math.max(most, frames.filter(({ codedWidth }) => codedWidth).length);
        output(frame);
      };
      super({ output: counted, error });
    }
  }
  // The decoder is made while the sequence opens, so the stub has to be there first.
  vi.stubGlobal('VideoDecoder', CountingDecoder);
  const { numberAt } = await sequenceOf(film);
  expect(await numberAt(280 / 30)).toBe(280);
  expect(most).toBeLessThan(50);
});

test('a damaged film fails its answers in place of waiting for ever', async () => {
  const film = await numberedFilm({ frames: 60, fps: '30' });
  const bytes = new Uint8Array(await film.arrayBuffer());
  const { sequence } = await sequenceOf(film);
  const { offset } = sequence.track.samples[0]!;
  sequence.close();
  // `subarray` is a view, so the noise lands in `bytes` itself. Only sample data is hit and the
  // index stays whole: the film still opens, and fails when it is decoded.
  crypto.getRandomValues(bytes.subarray(offset, offset + 2000));
  const { numberAt } = await sequenceOf(new Blob([bytes]));
  await expect(numberAt(0)).rejects.toThrow();
  await expect(numberAt(1)).rejects.toThrow();
});

test('closing ends an answer that is being made', async () => {
  const { sequence, reads } = await sequenceOf(await numberedFilm({ frames: 120, fps: '30' }));
  const answer = sequence.frameAt(3);
  sequence.close();
  await expect(answer).rejects.toThrow('closed');
  const { length } = reads.mock.calls;
  // Leaves time for a read that the closed sequence might still start.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(reads.mock.calls.length).toBe(length);
});

test('tells why there is no sequence', async () => {
  const why: { reason?: string } = {};
  const attempt = async (name: string, encode: string[]) => {
    const film = await numberedFilm({ frames: 2, fps: '30', encode, name });
    const sequence = await createVideoSequence(await byteSource({ blob: film }), { why });
    return [sequence, why.reason];
  };
  expect(await attempt('film.webm', ['-c:v', 'libvpx'])).toEqual([null, 'no moov']);
  expect(await attempt('film.mp4', ['-c:v', 'mpeg4'])).toEqual([null, 'codec mp4v']);
  // The entries are evaluated in order, so `why.reason` is read after the refusal has set it.
  expect([await createVideoSequence(null, { why }), why.reason]).toEqual([null, 'no byte ranges']);
});

test('an address is read in parts, and only where its server gives them', async () => {
  const bytes = Uint8Array.from({ length: 100 }, (_, index) => index);
  const answer = vi.fn(async (_: string, { headers }: { headers: { Range: string } }) => {
    // For `bytes=10-12` this gives 10 and 12. Both ends of a range are included, hence the `to +
    // 1` below.
    const [from, to] = headers.Range.slice(6).split('-').map(Number) as [number, number];
    const part = bytes.slice(from, to + 1);
    return new Response(part, { status: 206, headers: { 'Content-Range': `bytes ${from}-${to}/100` } });
  });
  vi.stubGlobal('fetch', answer);
  const source = (await byteSource({ url: 'film' }))!;
  expect([source.size, [...(await source.read(10, 3))]]).toEqual([100, [10, 11, 12]]);
  // Answers with status 200 and the whole file, as a server without ranges does. `source` was
  // opened before, but calls the global `fetch` at each read and so meets the new answer too.
  vi.stubGlobal('fetch', async () => new Response(bytes));
  expect(await byteSource({ url: 'film' })).toBeNull();
  await expect(source.read(0, 1)).rejects.toThrow('Range read failed: 200');
});
