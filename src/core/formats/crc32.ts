/** The checksum of ZIP, PNG and zlib. */

/**
 * The checksum is the rest of a division of polynomials over two elements. Its highest bit stands for x⁰, the next for x¹.
 */
const timesX = (value: number) => (value & 1 ? (value >>> 1) ^ 0xedb88320 : value >>> 1);

/** Eight tables let the checksum take eight bytes a step. */
const tables = checksumTables();

function checksumTables(): Int32Array[] {
  const first = new Int32Array(256);
  for (let byte = 0; byte < 256; byte++) {
    let value = byte;
    for (let bit = 0; bit < 8; bit++) value = timesX(value);
    first[byte] = value;
  }
  const all = [first];
  for (let step = 1; step < 8; step++) {
    const previous = all[step - 1]!;
    all.push(previous.map((value) => (value >>> 8) ^ first[value & 0xff]!));
  }
  return all;
}

/** The CRC-32 of ZIP and zlib. The result of earlier bytes, passed as `crc`, is continued. */
export function crc32(bytes: Uint8Array, crc = 0): number {
  // So few may end before the first whole word begins.
  if (bytes.length < 8) return ~addBytes(bytes, ~crc) >>> 0;
  const start = -bytes.byteOffset & 3;
  const steps = Math.floor((bytes.length - start) / 8);
  const words = new Int32Array(bytes.buffer, bytes.byteOffset + start, steps * 2);
  const before = addBytes(bytes.subarray(0, start), ~crc);
  return ~addBytes(bytes.subarray(start + words.byteLength), addWords(words, before)) >>> 0;
}

function addBytes(bytes: Uint8Array, before: number): number {
  const table = tables[0]!;
  let value = before;
  for (const byte of bytes) value = (value >>> 8) ^ table[(value ^ byte) & 0xff]!;
  return value;
}

/** Browsers take bytes that are read as words in a third of the time. */
function addWords(words: Int32Array, before: number): number {
  const [t0, t1, t2, t3, t4, t5, t6, t7] = tables as [
    Int32Array,
    Int32Array,
    Int32Array,
    Int32Array,
    Int32Array,
    Int32Array,
    Int32Array,
    Int32Array,
  ];
  let value = before;
  for (let at = 0; at < words.length; at += 2) {
    const low = value ^ words[at]!;
    const high = words[at + 1]!;
    value =
      t7[low & 0xff]! ^
      t6[(low >>> 8) & 0xff]! ^
      t5[(low >>> 16) & 0xff]! ^
      t4[low >>> 24]! ^
      t3[high & 0xff]! ^
      t2[(high >>> 8) & 0xff]! ^
      t1[(high >>> 16) & 0xff]! ^
      t0[high >>> 24]!;
  }
  return value;
}

/** The checksum of two stretches of bytes, one after the other, from that of each. `length` is the second one's. */
export function joinedCrc(first: number, second: number, length: number): number {
  let shift = 1 << 31;
  // x⁸ for each byte: squared for each binary digit of the length.
  let power = 1 << 23;
  for (let left = length; left > 0; left = Math.floor(left / 2)) {
    if (left % 2) shift = product(power, shift);
    power = product(power, power);
  }
  return (product(shift, first) ^ second) >>> 0;
}

function product(one: number, other: number): number {
  let sum = 0;
  let shifted = other;
  for (let bit = 31; bit >= 0; bit--) {
    if ((one >>> bit) & 1) sum ^= shifted;
    shifted = timesX(shifted);
  }
  return sum;
}
