/**
 * A film of colour bars and silence, which takes the place of one that is lost. Nothing has to be encoded for it, so that it
 * can be made on every machine, without a network and at once: of each bar one block is written as it is, and all others
 * repeat the one beside or above them.
 */
import type { Size } from '../base/geometry.ts';
import type { Bytes } from './iso-boxes.ts';
import { createMp4Muxer } from './mp4.ts';

/** In the colours of films: brightness, and how blue and how red it is. */
const BARS = [
  [180, 128, 128],
  [162, 44, 142],
  [131, 156, 44],
  [112, 72, 58],
  [84, 184, 198],
  [65, 100, 212],
  [35, 212, 114],
] as const;

/** The side of a block, in pixels. */
const BLOCK = 16;
/** Pictures from one that can be sought to the next. There is one a second. */
const KEY_EVERY = 30;
const SOUND = { config: Uint8Array.of(0x15, 0x90), rate: 8000, channels: 2, priming: 0, continuous: true };
const SOUND_FRAME = 1024;
/** Both channels without a single tone. */
const SILENCE = Uint8Array.of(0x21, 0, 0, 0, 0, 0x1c);

/** H.264 writes numbers in as few bits as they need. */
function createBits() {
  const bytes: number[] = [];
  let filled = 8;
  function bits(value: number, count: number): void {
    for (let bit = count - 1; bit >= 0; bit--) {
      if (filled === 8) {
        bytes.push(0);
        filled = 0;
      }
      bytes[bytes.length - 1]! |= ((value >>> bit) & 1) << (7 - filled++);
    }
  }
  return {
    bits,
    /** Numbers from 0 on. */
    numbers(...values: number[]): void {
      for (const value of values) {
        const length = 32 - Math.clz32(value + 1);
        bits(0, length - 1);
        bits(value + 1, length);
      }
    },
    /** Whole bytes, from the next one on. */
    raw(...values: number[]): void {
      filled = 8;
      for (const value of values) bytes.push(value);
    },
    /** Ends a unit. Three bytes that would look like the beginning of another one are kept apart. */
    unit(head: number): Bytes {
      bits(1, 1);
      const escaped = [head];
      let zeros = 0;
      for (const byte of bytes) {
        if (zeros === 2 && byte <= 3) {
          escaped.push(3);
          zeros = 0;
        }
        escaped.push(byte);
        zeros = byte ? 0 : zeros + 1;
      }
      return Uint8Array.from(escaped);
    },
  };
}

const LEVEL = 51;

/** What a decoder has to know first. */
function description({ width, height }: Size, columns: number, rows: number): Bytes {
  const film = createBits();
  film.bits((66 << 16) | (0xc0 << 8) | LEVEL, 24);
  // Four bits count the pictures, which follow each other as they are shown and refer to the last one.
  film.numbers(0, 0, 2, 1);
  film.bits(0, 1);
  film.numbers(columns - 1, rows - 1);
  film.bits(0b111, 3);
  // What the blocks have more than the picture, in pairs of pixels.
  film.numbers(0, (columns * BLOCK - width) / 2, 0, (rows * BLOCK - height) / 2);
  film.bits(0, 1);
  const picture = createBits();
  picture.numbers(0, 0);
  picture.bits(0, 2);
  picture.numbers(0, 0, 0);
  picture.bits(0, 3);
  picture.numbers(0, 0, 0);
  picture.bits(0b100, 3);
  const [filmUnit, pictureUnit] = [film.unit(0x67), picture.unit(0x68)];
  const length = (unit: Bytes) => [unit.length >> 8, unit.length & 255];
  return Uint8Array.from([
    ...[1, 66, 0xc0, LEVEL, 0xff, 0xe1, ...length(filmUnit), ...filmUnit],
    ...[1, ...length(pictureUnit), ...pictureUnit],
  ]);
}

function barsPicture(columns: number, rows: number): Bytes {
  const picture = createBits();
  picture.numbers(0, 7, 0);
  picture.bits(0, 4);
  picture.numbers(0);
  picture.bits(0, 2);
  picture.numbers(0, 1);
  const barAt = (column: number) => Math.floor((column * BARS.length) / columns);
  const isWritten = (column: number, row: number) =>
    row === 0 && column >= 0 && barAt(column) !== (column ? barAt(column - 1) : -1);
  for (let row = 0; row < rows; row++) {
    for (let column = 0; column < columns; column++) {
      if (isWritten(column, row)) {
        const [light, blue, red] = BARS[barAt(column)]!;
        picture.numbers(25);
        picture.raw(...Array(256).fill(light), ...Array(64).fill(blue), ...Array(64).fill(red));
        continue;
      }
      // Like the block above, or in the first row like the one to the left; its colours too.
      picture.numbers(row ? 1 : 2, row ? 2 : 1);
      picture.bits(1, 1);
      // That nothing is different is said in another way beside a block that was written as it is.
      const isBeside = isWritten(column - 1, row) || (row === 1 && isWritten(column, 0));
      picture.bits(isBeside ? 0b000011 : 1, isBeside ? 6 : 1);
    }
  }
  return picture.unit(0x65);
}

/** The same picture as before. `number` counts from the last one that can be sought. */
function repeatedPicture(number: number, blocks: number): Bytes {
  const picture = createBits();
  picture.numbers(0, 5, 0);
  picture.bits(number & 15, 4);
  picture.bits(0, 3);
  picture.numbers(0, 1, blocks);
  return picture.unit(0x41);
}

const even = (side: number) => Math.max(BLOCK, 2 * Math.round(side / 2));

export function barsFilm({ width, height }: Size, seconds: number): Bytes[] {
  const size = { width: even(width), height: even(height) };
  const [columns, rows] = [Math.ceil(size.width / BLOCK), Math.ceil(size.height / BLOCK)];
  const count = Math.max(1, Math.ceil(seconds));
  const muxer = createMp4Muxer({ ...size, fps: count / Math.max(seconds, 0.1) });
  const key = barsPicture(columns, rows);
  const decoderConfig = { description: description(size, columns, rows) };
  for (let index = 0; index < count; index++) {
    const number = index % KEY_EVERY;
    const unit = number ? repeatedPicture(number, columns * rows) : key;
    const picture = {
      type: number ? ('delta' as const) : ('key' as const),
      byteLength: 4 + unit.length,
      copyTo(target: Uint8Array) {
        new DataView(target.buffer, target.byteOffset).setUint32(0, unit.length);
        target.set(unit, 4);
      },
    };
    muxer.add(picture, { decoderConfig });
  }
  const samples = Math.ceil(seconds * SOUND.rate);
  muxer.audio({ ...SOUND, frames: Array(Math.ceil(samples / SOUND_FRAME) || 1).fill(SILENCE), samples });
  return muxer.finish();
}
