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
  let value = ~crc;
  let at = 0;
  for (const end = bytes.length - 7; at < end; at += 8) {
    const low =
      value ^ (bytes[at]! | (bytes[at + 1]! << 8) | (bytes[at + 2]! << 16) | (bytes[at + 3]! << 24));
    value =
      t7[low & 0xff]! ^
      t6[(low >>> 8) & 0xff]! ^
      t5[(low >>> 16) & 0xff]! ^
      t4[low >>> 24]! ^
      t3[bytes[at + 4]!]! ^
      t2[bytes[at + 5]!]! ^
      t1[bytes[at + 6]!]! ^
      t0[bytes[at + 7]!]!;
  }
  for (; at < bytes.length; at++) value = (value >>> 8) ^ t0[(value ^ bytes[at]!) & 0xff]!;
  return ~value >>> 0;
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
