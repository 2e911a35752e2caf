/**
 * Writes an MP4 file with H.264 video and AAC sound while the samples arrive.
 *
 * With a `write` function everything goes out at once and only sizes and offsets stay in memory;
 * the index comes last, so nothing is patched afterwards. Without one the file is built in memory.
 */
import { t } from '../language/i18n.ts';
import type { AacSegment } from '../sound/types.ts';
import {
  type Bytes,
  box,
  type Chunk,
  chunkOffsets,
  fillWith,
  fullBox,
  joined,
  MAX32,
  mediaHead,
  mediaHeader,
  movieHead,
  sampleSizes,
  sampleToChunk,
  table32,
  table64,
  text,
  trackHead,
  u8,
  u16,
  u32,
  uniformTimes,
  zeros,
} from './iso-boxes.ts';

/** Ticks of the movie's clock that one picture lasts. */
const FRAME_TICKS = 1000;
/**
 * Samples per channel in one AAC frame. The sound track's clock runs at the sample rate, so this
 * is also a frame's length in ticks.
 */
const AAC_FRAME = 1024;
/**
 * The letters "und", five bits each, counted from a = 1: 21, 14 and 4.
 */
const UNDETERMINED_LANGUAGE = 0x55c4;

/** One encoded picture, as the browser's encoder hands it out. */
export interface EncodedPicture {
  readonly type: 'key' | 'delta';
  readonly byteLength: number;
  copyTo(destination: Uint8Array): void;
}
export interface EncodedPictureInfo {
  decoderConfig?: { description?: ArrayBufferLike | ArrayBufferView } | undefined;
}

export interface Mp4MuxerOptions {
  width: number;
  height: number;
  /** Whole frames a second. */
  fps: number;
  /**
   * Its presence alone selects streaming. Calls never overlap: each waits until the promise of the
   * one before has settled.
   */
  write?: (bytes: Bytes) => Promise<unknown>;
}

export interface Mp4Muxer {
  add(picture: EncodedPicture, info?: EncodedPictureInfo): void;
  audio(segment: AacSegment): void;
  /** Settles when everything so far is written; fails with the first failed write. */
  drain(): Promise<void>;
  /** What is still to be written: the index, or the whole file. */
  finish(): Bytes[];
}

interface Sound {
  config: Uint8Array;
  rate: number;
  channels: number;
  sizes: number[];
  chunks: Chunk[];
  /** In memory only. */
  frames: Uint8Array<ArrayBuffer>[];
  /**
   * Two clocks meet here: `duration` counts ticks of the movie, `mediaTime` counts samples at the
   * sound's own rate.
   */
  edits: { duration: number; mediaTime: number }[];
  played: number;
}

/**
 * All muxers share these bytes, so whoever receives them must leave them unchanged.
 */
const FILE_TYPE = box('ftyp', text('isom'), u32(0x200), text('isomiso2avc1mp41'));

export function createMp4Muxer({ width, height, fps, write }: Mp4MuxerOptions): Mp4Muxer {
  // At 30 pictures a second this is 30000, so that a picture lasts exactly `FRAME_TICKS`.
  const timeScale = Math.round(fps * 1000);
  const sizes: number[] = [];
  // Numbers of the key pictures, counted from 1 as the `stss` box wants them.
  const keys: number[] = [];
  const chunks: Chunk[] = [];
  const pictures: Bytes[] = [];
  let description: Uint8Array | null = null;
  let sound: Sound | null = null;

  // Counts bytes as they are queued, not as they are written, so offsets are known at once,
  // however slow the disk is.
  let position = 0;
  let writing = Promise.resolve();
  let failure: { error: unknown } | null = null;

  // Appends to a chain of promises, which keeps the parts in order. An error is stored instead of
  // thrown, so the chain itself never rejects: later parts see `failure` and are skipped, and
  // `drain` reports it.
  function emit(bytes: Bytes): void {
    position += bytes.length;
    writing = writing.then(async () => {
      if (failure) return;
      try {
        await write?.(bytes);
      } catch (error) {
        failure = { error };
      }
    });
  }

  /** Writes a media box in one piece and gives the place of what `fill` puts into it. */
  function emitMedia(payload: number, fill: (target: Bytes) => void): number {
    const head = mediaHead(payload);
    const bytes = new Uint8Array(head.length + payload);
    bytes.set(head);
    fill(bytes.subarray(head.length));
    const offset = position + head.length;
    emit(bytes);
    return offset;
  }

  // This must be queued before any media: it opens the file, and its length is part of every later
  // offset.
  if (write) emit(FILE_TYPE);

  function addSound(segment: AacSegment): void {
    const { config, rate, channels, frames, priming, continuous } = segment;
    sound ??= { config, rate, channels, sizes: [], chunks: [], frames: [], edits: [], played: 0 };
    // Continuous segments are one encoding cut into pieces, so only the first one's priming is
    // skipped and a single edit grows. Its duration is computed anew from the total of samples,
    // which keeps rounding errors from adding up.
    if (continuous) {
      sound.played += segment.samples;
      const edit = sound.edits[0] ?? { duration: 0, mediaTime: priming };
      edit.duration = Math.round((sound.played / rate) * timeScale);
      sound.edits = [edit];
    } else {
      const isSame = sound.rate === rate && sound.channels === channels && sameBytes(sound.config, config);
      if (!isSame) throw new Error(t('AAC 구간 형식이 다릅니다.'));
      // Frames can't yield more than they hold: 40 frames with a priming of 1024 give at most
      // 39936 samples, even if the segment claims more.
      const played = Math.min(segment.samples, frames.length * AAC_FRAME - priming);
      // `sizes` must still lack this segment's frames here, since its length tells where the
      // segment starts; they are added at the end.
      const mediaTime = AAC_FRAME * sound.sizes.length + priming;
      sound.edits.push({ duration: Math.round((played / rate) * timeScale), mediaTime });
      sound.played += played;
    }
    const payload = frames.reduce((total, frame) => total + frame.length, 0);
    if (write) {
      const offset = emitMedia(payload, (target) => fillWith(target, frames));
      // A whole segment is one chunk, as its frames lie in the box without gaps.
      sound.chunks.push({ offset, count: frames.length });
    } else {
      sound.frames.push(...frames);
    }
    for (const frame of frames) sound.sizes.push(frame.length);
  }

  function index(): Bytes {
    // Without a description there is nothing to put into `avcC`, and no player could decode the
    // pictures.
    if (!description || !sizes.length) throw new Error(t('MP4로 묶을 영상 데이터가 없습니다.'));
    const duration = sizes.length * FRAME_TICKS;
    // Fixed fields around the size: 0x480000 is 72 dpi with 16 binary places, 0x18 a depth of 24
    // bits, and 0xffff means no colour table.
    const sampleEntry = box(
      'avc1',
      ...[zeros(6), u16(1), zeros(16), u16(width, height), u32(0x480000, 0x480000, 0), u16(1), zeros(32)],
      ...[u16(0x18, 0xffff), box('avcC', description)],
    );
    const video = track({
      head: trackHead({ id: 1, duration, picture: { width, height } }),
      header: mediaHeader(timeScale, duration, UNDETERMINED_LANGUAGE),
      handler: ['vide', 'VideoHandler'],
      mediaInfo: fullBox('vmhd', 0, 1, zeros(8)),
      samples: [
        fullBox('stsd', 0, 0, u32(1), sampleEntry),
        uniformTimes(sizes.length, FRAME_TICKS),
        fullBox('stss', 0, 0, u32(keys.length), table32(keys)),
        sampleToChunk(chunks),
        sampleSizes(sizes),
        chunkOffsets(chunks),
      ],
    });
    const tracks = sound ? [video, soundTrack(sound)] : [video];
    // The movie lasts as long as its pictures; the sound's length doesn't enter here.
    return box('moov', movieHead(timeScale, duration, tracks.length), ...tracks);
  }

  return {
    add(picture, info) {
      const given = info?.decoderConfig?.description;
      // A copy, so that the index doesn't depend on what the caller later does with its buffer.
      if (given) description = copyOf(given);
      sizes.push(picture.byteLength);
      // The size was added just before, so the first picture gets number 1.
      if (picture.type === 'key') keys.push(sizes.length);
      if (write) {
        const offset = emitMedia(picture.byteLength, (target) => picture.copyTo(target));
        chunks.push({ offset, count: 1 });
      } else {
        const bytes = new Uint8Array(picture.byteLength);
        picture.copyTo(bytes);
        pictures.push(bytes);
      }
    },
    audio: addSound,
    // Covers what was queued before the call; parts added while it waits need another call.
    async drain() {
      await writing;
      if (failure) throw failure.error;
    },
    finish() {
      // This neither waits for queued writes nor reports a failed one, which is what `drain` is
      // for.
      if (write) return [index()];
      const media = [...pictures, ...(sound?.frames ?? [])];
      const payload = media.reduce((total, part) => total + part.length, 0);
      if (payload + 8 > MAX32) throw new Error(t('대용량 MP4는 디스크 스트리밍으로 저장하세요.'));
      const head = mediaHead(payload);
      // In memory there is one media box, all pictures first and then all sound, so each track has
      // one chunk. The file type takes 32 bytes and the head 8: pictures start at 40, and after
      // 1000 bytes of them the sound starts at 1040.
      const start = FILE_TYPE.length + head.length;
      const videoBytes = sizes.reduce((total, size) => total + size, 0);
      chunks.splice(0, chunks.length, { offset: start, count: sizes.length });
      if (sound) sound.chunks = [{ offset: start + videoBytes, count: sound.sizes.length }];
      // `index` reads the chunk lists, so it must run after they are set.
      return [FILE_TYPE, head, ...media, index()];
    },
  };
}

function sameBytes(a: Uint8Array, b: Uint8Array): boolean {
  return a.length === b.length && a.every((byte, index) => byte === b[index]);
}

function copyOf(data: ArrayBufferLike | ArrayBufferView): Uint8Array {
  // A view may show just a part of a larger buffer, so its offset and length are kept.
  return ArrayBuffer.isView(data)
    ? new Uint8Array(data.buffer, data.byteOffset, data.byteLength).slice()
    : new Uint8Array(data).slice();
}

interface Track {
  head: Bytes;
  edits?: Bytes;
  header: Bytes;
  handler: [type: string, name: string];
  mediaInfo: Bytes;
  samples: Bytes[];
}

function track({ head, edits, header, handler: [type, name], mediaInfo, samples }: Track): Bytes {
  // Flag 1 on the `url ` entry says that the media lies in the same file, so no address follows.
  const inThisFile = box('dinf', fullBox('dref', 0, 0, u32(1), fullBox('url ', 0, 1)));
  const handler = fullBox('hdlr', 0, 0, u32(0), text(type), zeros(12), text(`${name}\0`));
  const information = box('minf', mediaInfo, inThisFile, box('stbl', ...samples));
  return box('trak', head, ...(edits ? [edits] : []), box('mdia', header, handler, information));
}

function soundTrack({ config, rate, channels, sizes, chunks, edits }: Sound): Bytes {
  // Heard time in movie ticks. The media header below counts every frame instead, priming
  // included, in samples.
  const duration = edits.reduce((total, edit) => total + edit.duration, 0);
  const sampleEntry = box(
    'mp4a',
    ...[zeros(6), u16(1), zeros(8), u16(channels, 16, 0, 0), u32(rate * 0x10000), decoderSetup(config)],
  );
  return track({
    head: trackHead({ id: 2, duration }),
    edits: box('edts', editList(edits)),
    header: mediaHeader(rate, sizes.length * AAC_FRAME, UNDETERMINED_LANGUAGE),
    handler: ['soun', 'SoundHandler'],
    mediaInfo: fullBox('smhd', 0, 0, zeros(4)),
    samples: [
      fullBox('stsd', 0, 0, u32(1), sampleEntry),
      uniformTimes(sizes.length, AAC_FRAME),
      sampleToChunk(chunks),
      sampleSizes(sizes),
      chunkOffsets(chunks),
    ],
  });
}

function editList(edits: Sound['edits']): Bytes {
  // The short form stores `mediaTime` with a sign, hence the lower limit. One edit beyond either
  // limit switches the whole list to 64 bits.
  const isLong = edits.some(({ duration, mediaTime }) => duration > MAX32 || mediaTime > 0x7fffffff);
  const entries = edits.flatMap(({ duration, mediaTime }) => [
    (isLong ? table64 : table32)([duration, mediaTime]),
    u32(0x10000),
  ]);
  return fullBox('elst', isLong ? 1 : 0, 0, u32(edits.length), ...entries);
}

/** The sound decoder's settings, nested as MPEG-4 descriptors: a tag, the length of the body, the body. */
function decoderSetup(config: Uint8Array): Bytes {
  // The length is a single byte, which holds for bodies under 128. A config of 2 bytes gives
  // bodies of 2, then 5 + 8 + 4 = 17, then 2 + 1 + 19 + 3 = 25.
  const descriptor = (tag: number, ...parts: Uint8Array[]) => {
    const body = joined(parts);
    return joined([u8(tag, body.length), body]);
  };
  // A nominal figure, written as both the highest and the average rate; it isn't measured from the
  // frames.
  const bitrate = 192_000;
  const decoder = descriptor(4, u8(0x40, 0x15, 0, 0, 0), u32(bitrate, bitrate), descriptor(5, config));
  return fullBox('esds', 0, 0, descriptor(3, u16(2), u8(0), decoder, descriptor(6, u8(2))));
}
