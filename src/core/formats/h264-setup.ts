/** What the setup of an H.264 track tells about its pictures (ISO/IEC 14496-10, 7.3.2.1.1). */
import type { Codec } from './mp4-codecs.ts';

const SETUP_HEAD = 8;
/** These profiles say more about colours first. */
const HIGH = new Set([100, 110, 122, 244, 44, 83, 86, 118, 128]);

const MOST_OFFSETS = 255;

/** Whether the two halves of a picture, each of every other line, may have been taken at two moments. */
export function mayHoldFields({ codec, description }: Codec): boolean {
  if (!codec.startsWith('avc') || !description) return false;
  const parameters = withoutEscapes(description.subarray(SETUP_HEAD + 1));
  let at = 24;
  const bit = () => (parameters[at >> 3]! >> (7 - (at++ & 7))) & 1;
  const number = () => {
    let zeros = 0;
    while (at < parameters.length * 8 && !bit()) zeros++;
    let value = 1;
    for (; zeros > 0; zeros--) value = value * 2 + bit();
    return value - 1;
  };
  const signed = () => {
    const value = number();
    return value % 2 ? (value + 1) / 2 : -value / 2;
  };
  const skip = (count: number) => {
    for (let index = 0; index < count; index++) number();
  };
  const skipScales = (count: number) => {
    for (let index = 0, last = 8; index < count && last; index++) last = (last + signed() + 256) % 256;
  };

  number();
  if (HIGH.has(parameters[0]!)) {
    const colours = number();
    if (colours === 3) bit();
    skip(2);
    bit();
    const hasScales = bit();
    for (let list = 0; hasScales && list < (colours === 3 ? 12 : 8); list++)
      if (bit()) skipScales(list < 6 ? 16 : 64);
  }
  number();
  const order = number();
  if (order === 0) number();
  if (order === 1) {
    bit();
    skip(2);
    skip(Math.min(MOST_OFFSETS, number()));
  }
  number();
  bit();
  skip(2);
  return at < parameters.length * 8 && !bit();
}

/** After two zeros a 3 is put in, so that nothing looks like the start of a picture. */
function withoutEscapes(bytes: Uint8Array): Uint8Array {
  return bytes.filter((byte, at) => !(byte === 3 && at > 1 && !bytes[at - 1] && !bytes[at - 2]));
}
