/**
 * Writes a QuickTime film with ProRes 4444 pictures and plain 16-bit sound.
 * Each operation gives the bytes to write next; only sizes and offsets stay in memory.
 */
import { t } from '../language/i18n.ts';
import type { AudioChunk } from '../sound/types.ts';
import {
  type Bytes,
  box,
  type Chunk,
  chunkOffsets,
  fullBox,
  mediaHead,
  mediaHeader,
  movieHead,
  sampleSizes,
  sampleToChunk,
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
 * One picture size and rate for the whole film; `compressor` is a label in the sample entry, cut
 * after 31 characters.
 */
export interface MovMuxerOptions {
  width: number;
  height: number;
  /** Whole frames a second. */
  fps: number;
  compressor?: string;
}

export interface MovMuxer {
  /** Comes first. */
  header(): Bytes[];
  /** All sound comes before the first pictures. */
  audio(chunk: AudioChunk): Bytes[];
  /** One batch of encoded frames. */
  chunk(frames: readonly ArrayBuffer[]): Bytes[];
  /** Comes last. */
  finish(): Bytes[];
}

interface Sound {
  rate: number;
  channels: number;
  /** In samples a channel. */
  length: number;
  chunks: Chunk[];
}

/**
 * `position` follows the bytes handed out, so the caller must write every returned piece once and
 * in the order of the calls. It starts after the file type, as if `header` had already been
 * written.
 */
export function createMovMuxer(options: MovMuxerOptions): MovMuxer {
  const { width, height, fps, compressor = 'Apple ProRes 4444' } = options;
  // At 25 pictures a second the clock has 25000 ticks a second, and a picture of 1000 ticks lasts
  // 40 ms.
  const timeScale = Math.round(fps * 1000);
  const fileType = box('ftyp', text('qt  '), u32(0x200), text('qt  '));
  const sizes: number[] = [];
  const chunks: Chunk[] = [];
  let sound: Sound | null = null;
  let position = fileType.length;

  /** A media box; gives its bytes and the place of the first sample. */
  function media(samples: Bytes[]): { bytes: Bytes[]; offset: number } {
    // With the 20 bytes of the file type before it, a first payload of 192000 bytes has its head
    // at 20 and its samples at 28, and leaves `position` at 192028.
    const payload = samples.reduce((total, sample) => total + sample.length, 0);
    const head = mediaHead(payload);
    const offset = position + head.length;
    position = offset + payload;
    return { bytes: [head, ...samples], offset };
  }

  function pictureEntry(): Bytes {
    return box(
      'ap4h',
      ...[zeros(6), u16(1, 0, 0), text('appl'), u32(0, 512), u16(width, height)],
      ...[u32(0x480000, 0x480000, 0), u16(1), pascal(compressor, 32), u16(32, 0xffff)],
      box('colr', text('nclc'), u16(1, 1, 1)),
      box('fiel', u8(1, 0)),
      box('pasp', u32(1, 1)),
    );
  }

  return {
    header: () => [fileType],
    audio({ pcm, rate, channels }) {
      // The first piece of sound settles rate and channels. A later one that differs throws before
      // `position` or the tables change.
      sound ??= { rate, channels, length: 0, chunks: [] };
      if (sound.rate !== rate || sound.channels !== channels) {
        throw new Error(t('오디오 구간 형식이 다릅니다.'));
      }
      // The channels alternate in `pcm`: 96000 values in stereo are 48000 samples.
      const count = pcm.length / channels;
      // A view, not a copy, so the samples must stay unchanged until they are written. Offset and
      // length matter where `pcm` is itself part of a larger buffer.
      const { bytes, offset } = media([new Uint8Array(pcm.buffer, pcm.byteOffset, pcm.byteLength)]);
      sound.chunks.push({ offset, count });
      sound.length += count;
      return bytes;
    },
    chunk(frames) {
      const { bytes, offset } = media(frames.map((frame) => new Uint8Array(frame)));
      chunks.push({ offset, count: frames.length });
      for (const frame of frames) sizes.push(frame.byteLength);
      return bytes;
    },
    finish() {
      // Sound alone is not enough for a film.
      if (!sizes.length) throw new Error(t('MOV로 묶을 프레임이 없습니다.'));
      const duration = sizes.length * FRAME_TICKS;
      const video = track({
        head: trackHead({ id: 1, duration, picture: { width, height } }),
        header: mediaHeader(timeScale, duration, 0),
        handler: ['vide', 'Video Handler'],
        mediaInfo: fullBox('vmhd', 0, 1, zeros(8)),
        samples: [
          fullBox('stsd', 0, 0, u32(1), pictureEntry()),
          uniformTimes(sizes.length, FRAME_TICKS),
          sampleToChunk(chunks),
          sampleSizes(sizes),
          chunkOffsets(chunks),
        ],
      });
      if (!sound) return [box('moov', movieHead(timeScale, duration, 1), video)];
      // The track head counts in the movie's clock, not the sound's: 72000 samples at 48000 a
      // second become 37500 ticks of 25000 a second.
      const soundDuration = Math.round((sound.length / sound.rate) * timeScale);
      const head = movieHead(timeScale, Math.max(duration, soundDuration), 2);
      return [box('moov', head, video, soundTrack(sound, soundDuration))];
    },
  };
}

interface Track {
  head: Bytes;
  header: Bytes;
  handler: [type: string, name: string];
  mediaInfo: Bytes;
  samples: Bytes[];
}

/**
 * Builds what both kinds of track share. The data reference carries flag 1, which says that the
 * media lies in this same file, so no path is stored.
 */
function track({ head, header, handler: [type, name], mediaInfo, samples }: Track): Bytes {
  const inThisFile = box('dinf', fullBox('dref', 0, 0, u32(1), fullBox('alis', 0, 1)));
  const dataHandler = handlerBox('dhlr', 'alis', 'Data Handler', 13);
  const information = box('minf', mediaInfo, dataHandler, inThisFile, box('stbl', ...samples));
  return box('trak', head, box('mdia', header, handlerBox('mhlr', type, name, 14), information));
}

/**
 * `room` is the length of the name plus one byte for the count: 13 for "Data Handler", 14 for
 * "Video Handler".
 */
function handlerBox(component: string, type: string, name: string, room: number): Bytes {
  return fullBox('hdlr', 0, 0, text(component + type), text('appl'), u32(0, 0), pascal(name, room));
}

/** A text after its length, in a field of a fixed size. */
function pascal(characters: string, room: number): Bytes {
  // One byte goes to the length, so at most `room - 1` characters fit; a longer text is cut, and a
  // shorter one leaves zeros behind it.
  const field = zeros(room);
  const shown = text(characters).subarray(0, room - 1);
  field[0] = shown.length;
  field.set(shown, 1);
  return field;
}

function soundTrack({ rate, channels, length, chunks }: Sound, duration: number): Bytes {
  // The rate is stored with 16 bits after the point, which leaves 16 for whole numbers: 48000
  // fits, and 65535 is the most.
  const sampleEntry = box(
    'sowt',
    ...[zeros(6), u16(1, 0, 0), u32(0), u16(channels, 16, 0, 0), u32(rate * 0x10000)],
  );
  // The media clock runs at the sample rate, so each sample lasts one tick. All samples have the
  // same size, 4 bytes in stereo, so one number replaces the list of sizes that pictures need.
  return track({
    head: trackHead({ id: 2, duration }),
    header: mediaHeader(rate, length, 0),
    handler: ['soun', 'Sound Handler'],
    mediaInfo: fullBox('smhd', 0, 0, zeros(4)),
    samples: [
      fullBox('stsd', 0, 0, u32(1), sampleEntry),
      uniformTimes(length, 1),
      sampleToChunk(chunks),
      fullBox('stsz', 0, 0, u32(channels * 2, length)),
      chunkOffsets(chunks),
    ],
  });
}
