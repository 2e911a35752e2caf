/** How a decoder's brightness and colour differences become red, green and blue. */
import type { PlanarFrame } from './frame-source.ts';

/** Shares of red and blue in the brightness, by the name of the matrix. */
const SHARES = new Map<string | null, [red: number, blue: number]>([
  ['smpte170m', [0.299, 0.114]],
  ['bt470bg', [0.299, 0.114]],
  ['bt2020-ncl', [0.2627, 0.0593]],
]);
const HIGH_DEFINITION: [number, number] = [0.2126, 0.0722];

export interface ColorMatrix {
  shares: [red: number, blue: number];
  /** The value of black and the factor to white, then the same for the differences; values from 0 to 1. */
  range: [black: number, toWhite: number, middle: number, toFull: number];
}

export function colorMatrix({ matrix, fullRange }: PlanarFrame['colorSpace']): ColorMatrix {
  return {
    shares: SHARES.get(matrix) ?? HIGH_DEFINITION,
    range: fullRange ? [0, 1, 128 / 255, 1] : [16 / 255, 255 / 219, 128 / 255, 255 / 224],
  };
}

/** The picture's pixels, computed here: for machines whose processor also plays the graphics card. */
export function planarPixels({ width, height, planes, colorSpace }: PlanarFrame): Uint8Array {
  const { shares, range } = colorMatrix(colorSpace);
  const [black, toWhite, , toFull] = range;
  // Whole numbers with ten more bits.
  const one = 1024;
  const bright = Math.round(toWhite * one);
  const dark = Math.round(black * 255);
  const toBlue = Math.round(2 * (1 - shares[1]) * toFull * one);
  const toRed = Math.round(2 * (1 - shares[0]) * toFull * one);
  const green = 1 - shares[0] - shares[1];
  const blueInGreen = Math.round((toBlue * shares[1]) / green);
  const redInGreen = Math.round((toRed * shares[0]) / green);

  const halfWidth = (width + 1) >> 1;
  const blueAt = width * height;
  const redAt = blueAt + halfWidth * ((height + 1) >> 1);
  const pixels = new Uint32Array(width * height);
  for (let row = 0, at = 0; row < height; row++) {
    const half = (row >> 1) * halfWidth;
    for (let pair = 0; pair < halfWidth; pair++) {
      const blue = planes[blueAt + half + pair]! - 128;
      const red = planes[redAt + half + pair]! - 128;
      const r = toRed * red + one / 2;
      const g = one / 2 - redInGreen * red - blueInGreen * blue;
      const b = toBlue * blue + one / 2;
      for (const end = Math.min(at + 2, (row + 1) * width); at < end; at++) {
        const y = (planes[at]! - dark) * bright;
        pixels[at] =
          0xff000000 | (byte((y + b) >> 10) << 16) | (byte((y + g) >> 10) << 8) | byte((y + r) >> 10);
      }
    }
  }
  return new Uint8Array(pixels.buffer);
}

function byte(value: number): number {
  return value < 0 ? 0 : Math.min(value, 255);
}
