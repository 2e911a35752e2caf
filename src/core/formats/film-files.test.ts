/** Films through our reader and writers, judged by FFmpeg. */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import type { AacSegment } from '../sound/types.ts';
import { boxes, parseVideoTrack, type ReadBytes, readVideoTrack, type VideoTrack } from './mp4-reader.ts';
import { createMovMuxer } from './mov.ts';
import { createMp4Muxer, type Mp4MuxerOptions } from './mp4.ts';

/**
 * Set before the `beforeAll` inside the describe block runs, because hooks at the top of a file
 * come first; the helpers below need it.
 */
let folder: string;
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'films-'));
});
afterAll(() => rmSync(folder, { recursive: true }));

const path = (name: string) => join(folder, name);

/**
 * Runs inside `folder`, so films are given by bare name here, while Node's own file calls need
 * `path`. An exit code other than 0 throws and fails the test.
 */
function ffmpeg(...args: string[]): string {
  return execFileSync('ffmpeg', ['-v', 'error', '-y', ...args], { cwd: folder, encoding: 'utf8', stdio: 'pipe' });
}
const picture = (rate: string, seconds: number) => ['-f', 'lavfi', '-i', `testsrc=s=160x90:r=${rate}:d=${seconds}`];
const tone = (seconds: number) => ['-f', 'lavfi', '-i', `sine=440:r=48000:d=${seconds}`, '-ac', '2'];
/**
 * `slice` stops at the end of the file, so a read that reaches past it gives fewer bytes instead
 * of failing.
 */
const readerOf = (bytes: Uint8Array<ArrayBuffer>): ReadBytes => async (at, length) => bytes.slice(at, at + length);

/**
 * Keeps the file's bytes beside its track, since the samples are only offsets and sizes into them.
 * A track the reader can't handle throws, which also narrows the type for the callers.
 */
async function trackOf(name: string): Promise<VideoTrack & { bytes: Uint8Array<ArrayBuffer> }> {
  const bytes = new Uint8Array(readFileSync(path(name)));
  const track = await readVideoTrack(readerOf(bytes), bytes.length);
  if (track.unsupported !== undefined) throw new Error(track.unsupported);
  return { ...track, bytes };
}

interface ProbedStream {
  codec_name: string;
  codec_tag_string: string;
  nb_read_frames: string;
  r_frame_rate: string;
  duration: string;
  width?: number;
  sample_rate?: string;
  channels?: number;
  color_space?: string;
  field_order?: string;
  sample_aspect_ratio?: string;
}
/**
 * ffprobe fills `nb_read_frames` only because `-count_frames` makes it decode the streams. It
 * gives that count and the durations as strings, hence the quotes in the expectations and the
 * `Number` calls.
 */
function probe(name: string): { streams: ProbedStream[]; format: { duration: string } } {
  const args = ['-v', 'error', '-count_frames', '-show_streams', '-show_format', '-of', 'json', path(name)];
  const complaints = execFileSync('ffmpeg', ['-v', 'error', '-i', path(name), '-f', 'null', '-'], { encoding: 'utf8' });
  expect(complaints, 'a whole decode says nothing').toBe('');
  return JSON.parse(execFileSync('ffprobe', args, { encoding: 'utf8' }));
}
/** A sum of every decoded picture, or of all sound. */
const sums = (name: string, stream: 'v' | 'a') => ffmpeg('-i', name, '-map', `0:${stream}`, '-f', stream === 'v' ? 'framemd5' : 'md5', '-');
/**
 * Keeps the checksum of each picture and drops the times and sizes that framemd5 prints beside it,
 * so two films compare by content and order of pictures alone.
 */
const picturesOf = (name: string) => [...sums(name, 'v').matchAll(/[\da-f]{32}/g)].map(([sum]) => sum);

/** AAC frames as FFmpeg writes them, each behind a head of 7 bytes. */
function aacFrames(name: string): Uint8Array<ArrayBuffer>[] {
  const bytes = new Uint8Array(readFileSync(path(name)));
  const frames: Uint8Array<ArrayBuffer>[] = [];
  for (let at = 0; at < bytes.length; ) {
    // The size has 13 bits spread over three bytes: 2, then 8, then 3. Bytes of 0x80, 0x2E and
    // 0x7F give 0 + 368 + 3 = 371. The head is counted in it, so this frame has 364 bytes of sound
    // and the next head lies 371 bytes on.
    const size = ((bytes[at + 3]! & 3) << 11) | (bytes[at + 4]! << 3) | (bytes[at + 5]! >> 5);
    frames.push(bytes.slice(at + 7, at + size));
    at += size;
  }
  return frames;
}

describe('the MP4 writer', () => {
  let source: Awaited<ReturnType<typeof trackOf>>;
  let frames: Uint8Array<ArrayBuffer>[];
  beforeAll(async () => {
    // Two seconds at 30 a second make 60 pictures. `-bf 0` leaves out B-frames, so pictures are
    // stored in the order they are shown; `fill` hands them over in stored order and without
    // times.
    ffmpeg(...picture('30', 2), '-c:v', 'libx264', '-bf', '0', '-g', '20', '-pix_fmt', 'yuv420p', 'source.mp4');
    ffmpeg(...tone(2), '-c:a', 'aac', 'tone.aac');
    source = await trackOf('source.mp4');
    frames = aacFrames('tone.aac');
  });

  // Gives the muxer all sound first, then every picture of the source film. Without `write` among
  // the options, the whole film comes from `finish`.
  function fill(options: Partial<Mp4MuxerOptions>, segments: AacSegment[]) {
    const muxer = createMp4Muxer({ width: 160, height: 90, fps: 30, ...options });
    for (const segment of segments) muxer.audio(segment);
    for (const { offset, size, key } of source.samples) {
      const data = source.bytes.subarray(offset, offset + size);
      // Has just the parts of an encoded chunk that are passed on here: type, size and a way to
      // copy the bytes out.
      const sample = { type: key ? 'key' : 'delta', byteLength: size, copyTo: (to: Uint8Array) => to.set(data) } as const;
      muxer.add(sample, { decoderConfig: { description: source.description! } });
    }
    return muxer;
  }
  // `samples` counts the real samples of a run, without the 1024 of priming. It may be less than
  // the frames hold, which is how the tests ask for an end in the middle of a frame.
  const segment = (from: number, to: number, samples: number, continuous = true): AacSegment => ({
    config: Uint8Array.of(0x11, 0x90),
    frames: frames.slice(from, to),
    rate: 48000,
    channels: 2,
    priming: 1024,
    samples,
    continuous,
  });

  test('streams a film whose pictures and sound are those it was given', async () => {
    const written: Uint8Array[] = [];
    // The first run has 48128 real samples and the second 47872, together 96000, which is two
    // seconds at 48000 a second.
    const half = 47 * 1024;
    const muxer = fill({ write: async (bytes) => written.push(bytes) }, [
      segment(0, 47, half),
      segment(47, frames.length, 96000 - half),
    ]);
    // The earlier bytes have to arrive in `written` before what `finish` returns is put after
    // them.
    await muxer.drain();
    writeFileSync(path('streamed.mp4'), Buffer.concat([...written, ...muxer.finish()]));
    const { streams, format } = probe('streamed.mp4');
    expect(streams).toMatchObject([
      { codec_name: 'h264', nb_read_frames: '60', r_frame_rate: '30/1', width: 160 },
      { codec_name: 'aac', sample_rate: '48000', channels: 2, duration: '2.000000' },
    ]);
    expect(Number(format.duration)).toBe(2);
    expect(picturesOf('streamed.mp4')).toEqual(picturesOf('source.mp4'));
    ffmpeg('-i', 'streamed.mp4', '-f', 's16le', 'out.pcm');
    // Two channels of 16 bits take 4 bytes a sample, so priming or padding left in the sound would
    // make the file longer than 384000 bytes.
    expect(readFileSync(path('out.pcm')).length, 'exactly the real samples').toBe(96000 * 4);

    const file = new Uint8Array(readFileSync(path('streamed.mp4')));
    const order = boxes(file, 0, file.length).map(({ type }) => type);
    // One `mdat` for each of the 60 pictures and each of the 2 sound runs.
    expect([order[0], order.at(-1), order.filter((type) => type === 'mdat').length]).toEqual(['ftyp', 'moov', 62]);
    const read = vi_countedReader(file);
    const found = await readVideoTrack(read.bytes, file.length);
    // Offsets are left out of the comparison, because the same pictures lie elsewhere in the new
    // file.
    expect(found).toMatchObject({ samples: source.samples.map(({ size, pts, key }) => ({ size, pts, key })) });
    // The file has at least 64 boxes at its top level, so this limit rules out one read for each.
    expect(read.calls(), 'its index is found without a look at each picture').toBeLessThan(40);
  });

  test('builds the same film in memory, with the sound of separate runs', () => {
    // The first run has 40 frames: one for the priming and 39 full of real samples. The second has
    // as many frames, but only 1000 samples of them count.
    const muxer = fill({}, [segment(0, 40, 39 * 1024, false), segment(40, 80, 1000, false)]);
    writeFileSync(path('memory.mp4'), Buffer.concat(muxer.finish()));
    const { streams } = probe('memory.mp4');
    expect(streams.map(({ nb_read_frames }) => nb_read_frames)[0]).toBe('60');
    expect(picturesOf('memory.mp4')).toEqual(picturesOf('source.mp4'));
    // 39936 + 1000 samples last about 0.853 seconds; the check allows half a millisecond either
    // way.
    expect(Number(streams[1]?.duration)).toBeCloseTo((39 * 1024 + 1000) / 48000, 3);
  });

  test('a failed write ends the writing and is told', async () => {
    let writes = 0;
    const write = async () => {
      writes += 1;
      if (writes === 3) throw new Error('disk full');
    };
    // `fill` is done before `drain` is called, so the error has to be kept until someone waits for
    // it. A count that stays at 3 shows that no further write began after the failed one.
    await expect(fill({ write }, []).drain()).rejects.toThrow('disk full');
    expect(writes).toBe(3);
  });

  test('refuses an empty film and sound of another form', () => {
    expect(() => createMp4Muxer({ width: 2, height: 2, fps: 30 }).finish()).toThrow('MP4로 묶을 영상 데이터가 없습니다.');
    const other = { ...segment(0, 1, 0, false), rate: 44100 };
    // The second run differs in its rate alone, and `fill` passes sound before pictures, so the
    // error comes from `audio`.
    expect(() => fill({}, [segment(0, 1, 0, false), other])).toThrow('AAC 구간 형식이 다릅니다.');
  });

  test('places beyond 4 GiB take 64 bits', () => {
    const muxer = createMp4Muxer({ width: 2, height: 2, fps: 30, write: async () => {} });
    // Claims 2 GiB but copies nothing, so no real data of that size is needed.
    const huge = { type: 'key', byteLength: 2 ** 31, copyTo: () => {} } as const;
    for (let count = 0; count < 3; count++) muxer.add(huge, { decoderConfig: { description: new Uint8Array(8) } });
    const track = parseVideoTrack(muxer.finish()[0]!);
    // Before the third sample lie 32 bytes, three media heads of 8 bytes and two samples of 2 GiB.
    // That is 4294967352, just above the 4294967295 that 32 bits can hold. An unsupported track
    // gives `false` here and fails too.
    expect(track.unsupported === undefined && track.samples[2]!.offset).toBe(32 + 3 * 8 + 2 * 2 ** 31);
  });
});

test('the MOV writer makes a transparent QuickTime film with plain sound', async () => {
  const prores = ['-c:v', 'prores_ks', '-profile:v', '4444', '-alpha_bits', '16', '-vendor', 'apl0'];
  const tagged = 'format=yuva444p10le,setparams=color_primaries=bt709:color_trc=bt709:colorspace=bt709';
  ffmpeg(...picture('25', 1), '-vf', tagged, ...prores, 'source.mov');
  ffmpeg(...tone(1.5), '-f', 's16le', 'tone.pcm');
  const data = new Uint8Array(readFileSync(path('source.mov')));
  const frames: ArrayBuffer[] = [];
  const view = new DataView(data.buffer);
  for (let at = 4; at < data.length - 4; at++) {
    // A ProRes frame begins with its size in 4 bytes, followed by this tag. The size counts from
    // its own first byte, so the slice starts 4 bytes before the tag.
    if (view.getUint32(at) === 0x69637066) frames.push(data.slice(at - 4, at - 4 + view.getUint32(at - 4)).buffer);
  }
  // Guards the search above: a tag found by chance inside picture data would raise the count.
  expect(frames.length).toBe(25);

  // The copy has a buffer of its own that begins with the first sample; a Node buffer may be a
  // view into a larger one.
  const pcm = new Int16Array(new Uint8Array(readFileSync(path('tone.pcm'))).buffer);
  const muxer = createMovMuxer({ width: 160, height: 90, fps: 25 });
  const chunk = { rate: 48000, channels: 2 };
  // The calls must stand in this order, since the muxer counts offsets as it goes. The last batch
  // has 9 frames instead of 8, so the chunk table needs a second row.
  const film = [
    ...muxer.header(),
    ...muxer.audio({ pcm: pcm.subarray(0, 96000), ...chunk }),
    ...muxer.audio({ pcm: pcm.subarray(96000), ...chunk }),
    ...muxer.chunk(frames.slice(0, 8)),
    ...muxer.chunk(frames.slice(8, 16)),
    ...muxer.chunk(frames.slice(16)),
    ...muxer.finish(),
  ];
  writeFileSync(path('film.mov'), Buffer.concat(film));
  const { streams, format } = probe('film.mov');
  expect(streams).toMatchObject([
    {
      codec_name: 'prores',
      codec_tag_string: 'ap4h',
      nb_read_frames: '25',
      r_frame_rate: '25/1',
      color_space: 'bt709',
      field_order: 'progressive',
      sample_aspect_ratio: '1:1',
    },
    { codec_name: 'pcm_s16le', codec_tag_string: 'sowt', sample_rate: '48000', channels: 2, duration: '1.500000' },
  ]);
  // The pictures last one second and the sound 1.5; the film takes the longer.
  expect(Number(format.duration)).toBe(1.5);
  expect(picturesOf('film.mov')).toEqual(picturesOf('source.mov'));
  ffmpeg('-i', 'film.mov', '-f', 's16le', 'back.pcm');
  expect(readFileSync(path('back.pcm')).equals(readFileSync(path('tone.pcm')))).toBe(true);

  expect(() => muxer.audio({ pcm, rate: 44100, channels: 2 })).toThrow('오디오 구간 형식이 다릅니다.');
  expect(() => createMovMuxer({ width: 2, height: 2, fps: 30 }).finish()).toThrow('MOV로 묶을 프레임이 없습니다.');
});
