/*
 * FFmpeg encodes a two-second film and a tone once, and the tests feed those finished H.264 and
 * AAC samples to the muxer, so a difference in the result comes from the container and not from
 * encoding. `beforeAll` fills `source`, `bytes` and `aac`, which `segment` and `filled` then cut
 * from, so neither may run before it. The films that come out are judged from outside by probing
 * and decoding them, and one also by this program's own reader. The last two tests need no film.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { filmFolder, testPicture, testTone } from '../../../tests/support/films.ts';
import type { AacSegment } from '../sound/types.ts';
import { chunkOffsets, mediaHead } from './iso-boxes.ts';
import { createMp4Muxer, type EncodedPicture, type Mp4MuxerOptions } from './mp4.ts';
import { boxes } from './mp4-index.ts';
import { estimateMp4, type Mp4Quality, mp4Bitrate } from './mp4-quality.ts';
import { readVideoTrack, type VideoTrack } from './mp4-reader.ts';

const films = filmFolder();
let source: VideoTrack;
let bytes: Uint8Array<ArrayBuffer>;
let aac: Uint8Array<ArrayBuffer>[];

beforeAll(async () => {
  // The muxer gives every picture the same length and stores no display order, so B-frames are
  // off. A key picture at least every 20 puts more than one entry into the key table.
  const encoding = ['-c:v', 'libx264', '-bf', '0', '-g', '20', '-pix_fmt', 'yuv420p'];
  films.ffmpeg(...testPicture('30', 2), ...encoding, 'source.mp4');
  bytes = films.read('source.mp4');
  source = (await readVideoTrack(
    async (at, length) => bytes.slice(at, at + length),
    bytes.length,
  )) as VideoTrack;
  films.ffmpeg(...testTone(2), '-c:a', 'aac', 'tone.aac');
  aac = adtsPayloads(films.read('tone.aac'));
});
afterAll(films.dispose);

/** Each frame stands behind a head of 7 bytes that tells its size. */
function adtsPayloads(stream: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer>[] {
  const frames: Uint8Array<ArrayBuffer>[] = [];
  for (let at = 0; at < stream.length; ) {
    // The size has 13 bits: two from byte 3, eight from byte 4, three from byte 5. Bytes of 0x20
    // and 0x7f after two zero bits give 256 + 3 = 259, with the 7 bytes of the head counted in.
    const size = ((stream[at + 3]! & 3) << 11) | (stream[at + 4]! << 3) | (stream[at + 5]! >> 5);
    frames.push(stream.slice(at + 7, at + size));
    at += size;
  }
  return frames;
}

function segment(from: number, to: number, samples: number, continuous: boolean): AacSegment {
  const form = { config: Uint8Array.of(0x11, 0x90), rate: 48000, channels: 2, priming: 1024 };
  return { ...form, frames: aac.slice(from, to), samples, continuous };
}

/** A writer that got the sound and then every picture of the source film. */
function filled(options: Partial<Mp4MuxerOptions>, sound: AacSegment[]) {
  const muxer = createMp4Muxer({ width: 160, height: 90, fps: 30, ...options });
  for (const part of sound) muxer.audio(part);
  for (const { offset, size, key } of source.samples) {
    const data = bytes.subarray(offset, offset + size);
    const picture: EncodedPicture = {
      type: key ? 'key' : 'delta',
      byteLength: size,
      copyTo: (target) => target.set(data),
    };
    // The decoder description comes with every picture here; the muxer keeps the latest.
    muxer.add(picture, { decoderConfig: { description: source.description! } });
  }
  return muxer;
}

test('a streamed film plays exactly the pictures and samples it was given', async () => {
  const written: Uint8Array[] = [];
  const write = async (part: Uint8Array) => written.push(part);
  // 47 frames are 48128 samples, and the second segment brings the other 47872, so together they
  // make 96000, two seconds at 48 kHz. Being continuous, both end up in a single edit.
  const half = 47 * 1024;
  const sound = [segment(0, 47, half, true), segment(47, aac.length, 96000 - half, true)];
  const muxer = filled({ write }, sound);
  await muxer.drain();
  // The streamed parts must come first, because with `write` given `finish` returns just the
  // index.
  films.write('streamed.mp4', [...written, ...muxer.finish()]);

  const { streams, format } = films.probe('streamed.mp4');
  expect(streams).toMatchObject([
    { codec_name: 'h264', nb_read_frames: '60', r_frame_rate: '30/1', duration: '2.000000' },
    { codec_name: 'aac', sample_rate: '48000', channels: 2, duration: '2.000000' },
  ]);
  expect(Number(format.duration)).toBe(2);
  expect(films.pictures('streamed.mp4')).toEqual(films.pictures('source.mp4'));
  const file = films.read('streamed.mp4');
  const order = boxes(file, 0, file.length).map(({ type }) => type);
  // One `ftyp`, two media boxes for the sound segments, 60 for the pictures and one `moov` make
  // 64.
  expect([order[0], order.at(-1), order.length]).toEqual(['ftyp', 'moov', 64]);
  let reads = 0;
  const found = await readVideoTrack(async (at, length) => {
    reads += 1;
    return file.slice(at, at + length);
  }, file.length);
  expect(found).toMatchObject({ samples: source.samples.map(({ size, pts, key }) => ({ size, pts, key })) });
  expect(reads, 'the index is found without a look at every picture').toBeLessThan(40);
});

test('a film built in memory skips the padding of sound that was encoded in parts', () => {
  // The first part holds 40 × 1024 samples less 1024 of priming, so all 39 × 1024 are heard. The
  // second is cut to 1000, and its edit starts at 40 × 1024 + 1024 = 41984 to jump over its own
  // priming.
  const muxer = filled({}, [segment(0, 40, 39 * 1024, false), segment(40, 80, 1000, false)]);
  films.write('memory.mp4', muxer.finish());
  const { streams } = films.probe('memory.mp4');
  expect(films.pictures('memory.mp4')).toEqual(films.pictures('source.mp4'));
  expect(Number(streams[1]!.duration)).toBeCloseTo((39 * 1024 + 1000) / 48000, 3);
});

test('a failed write ends the writing and is told', async () => {
  let writes = 0;
  const write = async () => {
    writes += 1;
    if (writes === 3) throw new Error('disk full');
  };
  await expect(filled({ write }, []).drain()).rejects.toThrow('disk full');
  // The file type and 60 pictures were queued, 61 parts in all; those behind the failed third are
  // skipped without a call.
  expect(writes).toBe(3);
});

test('refuses an empty film and sound of another form', () => {
  const empty = createMp4Muxer({ width: 2, height: 2, fps: 30 });
  expect(() => empty.finish()).toThrow('MP4로 묶을 영상 데이터가 없습니다.');
  const other = { ...segment(0, 1, 0, false), rate: 44100 };
  expect(() => filled({}, [segment(0, 1, 0, false), other])).toThrow('AAC 구간 형식이 다릅니다.');
});

test('only places and sizes beyond 4 GiB take 64 bits', () => {
  // 24 bytes are a whole `co64` box with one entry: 8 of head, 4 of version and flags, 4 of count
  // and 8 of offset.
  const typeOf = (offset: number) => boxes(chunkOffsets([{ offset, count: 1 }]), 0, 24)[0]!.type;
  expect([typeOf(0xffffffff), typeOf(0x100000000)]).toEqual(['stco', 'co64']);
  // A box counts its own head, so a payload of 0xffffffff - 8 just fills the 32-bit length, and
  // one byte more needs the long head.
  expect([mediaHead(0xffffffff - 8).length, mediaHead(0xffffffff - 7).length]).toEqual([8, 16]);
});

test('quality and size', () => {
  // The number is 1920 × 1080 × 30 × 0.12: odd sides count as the even number below.
  expect(mp4Bitrate(1921, 1081, 30, 'standard')).toBe(7464960);
  expect([mp4Bitrate(64, 64, 30), mp4Bitrate(4096, 4096, 60, 'maximum')]).toEqual([6_000_000, 200_000_000]);
  expect(() => mp4Bitrate(2, 2, 30, 'best' as Mp4Quality)).toThrow(
    new RangeError('Unknown MP4 quality: best'),
  );
  // 60 pictures at 30 a second are two seconds, and 8 bits make a byte, hence the division by 4.
  expect(estimateMp4({ width: 1280, height: 720, fps: 30 }, 60, { hasAudio: true })).toEqual({
    bitrate: 8294400,
    bytes: (8294400 + 192000) / 4,
  });
});
