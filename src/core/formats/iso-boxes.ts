/** Pieces of MP4 and QuickTime files: big-endian numbers, boxes, and the tables that both formats share. */

export type Bytes = Uint8Array<ArrayBuffer>;

export const MAX32 = 0xffffffff;

export function joined(parts: readonly Uint8Array[]): Bytes {
  const whole = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  fillWith(whole, parts);
  return whole;
}

export function fillWith(target: Uint8Array, parts: readonly Uint8Array[]): void {
  let at = 0;
  for (const part of parts) {
    target.set(part, at);
    at += part.length;
  }
}

/** One byte a character. */
export function text(characters: string): Bytes {
  return Uint8Array.from(characters, (character) => character.charCodeAt(0));
}

export function u8(...values: number[]): Bytes {
  return Uint8Array.from(values);
}

export function u16(...values: number[]): Bytes {
  const bytes = new Uint8Array(values.length * 2);
  const view = new DataView(bytes.buffer);
  for (const [index, value] of values.entries()) view.setUint16(index * 2, value);
  return bytes;
}

export function u32(...values: number[]): Bytes {
  return table32(values);
}

/** The same for lists of any length, which can't be passed as single arguments. */
export function table32(values: readonly number[]): Bytes {
  const bytes = new Uint8Array(values.length * 4);
  const view = new DataView(bytes.buffer);
  for (let index = 0; index < values.length; index++) view.setUint32(index * 4, values[index]!);
  return bytes;
}

export function table64(values: readonly number[]): Bytes {
  const bytes = new Uint8Array(values.length * 8);
  const view = new DataView(bytes.buffer);
  for (let index = 0; index < values.length; index++) view.setBigUint64(index * 8, BigInt(values[index]!));
  return bytes;
}

export function zeros(count: number): Bytes {
  return new Uint8Array(count);
}

export function box(type: string, ...parts: Uint8Array[]): Bytes {
  const size = parts.reduce((length, part) => length + part.length, 8);
  return joined([u32(size), text(type), ...parts]);
}

export function fullBox(type: string, version: number, flags: number, ...parts: Uint8Array[]): Bytes {
  return box(type, u32((version << 24) | flags), ...parts);
}

/** The head of a media box; the long form only where the size needs it. */
export function mediaHead(payload: number): Bytes {
  if (payload + 8 <= MAX32) return joined([u32(payload + 8), text('mdat')]);
  return joined([u32(1), text('mdat'), table64([payload + 16])]);
}

/** A duration and its neighbours: 64 bits wide only where the duration needs it. */
export function timesFor(duration: number): { version: 0 | 1; wide(...values: number[]): Bytes } {
  const isLong = duration > MAX32;
  return { version: isLong ? 1 : 0, wide: (...values) => (isLong ? table64(values) : table32(values)) };
}

export const UNITY_MATRIX = u32(0x10000, 0, 0, 0, 0x10000, 0, 0, 0, 0x40000000);

/** Samples that lie together in the file. */
export interface Chunk {
  offset: number;
  count: number;
}

/** A new row begins wherever the number of samples a chunk changes. */
export function sampleToChunk(chunks: readonly Chunk[]): Bytes {
  const rows: number[] = [];
  for (const [index, { count }] of chunks.entries()) {
    if (rows.at(-2) !== count) rows.push(index + 1, count, 1);
  }
  return fullBox('stsc', 0, 0, u32(rows.length / 3), table32(rows));
}

export function chunkOffsets(chunks: readonly Chunk[]): Bytes {
  const offsets = chunks.map((chunk) => chunk.offset);
  const isFar = offsets.some((offset) => offset > MAX32);
  const values = isFar ? table64(offsets) : table32(offsets);
  return fullBox(isFar ? 'co64' : 'stco', 0, 0, u32(offsets.length), values);
}

/** Every sample lasts the same. */
export function uniformTimes(count: number, duration: number): Bytes {
  return fullBox('stts', 0, 0, u32(1, count, duration));
}

export function sampleSizes(sizes: readonly number[]): Bytes {
  return fullBox('stsz', 0, 0, u32(0, sizes.length), table32(sizes));
}

export interface TrackHead {
  id: number;
  duration: number;
  /** Absent for sound. */
  picture?: { width: number; height: number };
}

/** The same in both formats: enabled, and in the movie. */
export function trackHead({ id, duration, picture }: TrackHead): Bytes {
  const { version, wide } = timesFor(duration);
  const { width, height } = picture ?? { width: 0, height: 0 };
  return fullBox(
    'tkhd',
    version,
    3,
    ...[wide(0, 0), u32(id, 0), wide(duration), u32(0, 0)],
    u16(0, 0, picture ? 0 : 0x0100, 0),
    UNITY_MATRIX,
    u32(width * 0x10000, height * 0x10000),
  );
}

/** The same in both formats. */
export function movieHead(timeScale: number, duration: number, tracks: number): Bytes {
  const { version, wide } = timesFor(duration);
  return fullBox(
    'mvhd',
    version,
    0,
    ...[wide(0, 0), u32(timeScale), wide(duration), u32(0x10000), u16(0x0100), zeros(10)],
    ...[UNITY_MATRIX, zeros(24), u32(tracks + 1)],
  );
}

export function mediaHeader(timeScale: number, duration: number, language: number): Bytes {
  const { version, wide } = timesFor(duration);
  return fullBox('mdhd', version, 0, wide(0, 0), u32(timeScale), wide(duration), u16(language, 0));
}
