/*
 * Checks the warp from its scale and levels down to its pixels and image files. The wave field is
 * tested through surfaceWarp and warpFieldPixels, the symmetric one mostly by feeding signals of
 * 64 samples straight to the displacement-map functions. The tests share no changing state, so
 * they can run in any order.
 */
import { inflateSync } from 'node:zlib';
import { expect, it } from 'vitest';
import { crc32 } from '../../formats/crc32.ts';
import type { Effect, WarpField } from '../../records/effects.ts';
import { displacementPng, displacementRgba, displacementRows, symmetricMap } from './displacement-map.ts';
import { surfaceBounds, surfaceWarp, warpFieldPixels } from './surface-warp.ts';

/**
 * The assertion holds only while the preset stays wobble-v2; an override with another one makes
 * surfaceWarp return undefined.
 */
const field = (frame: number, effect: Partial<Effect> = {}): WarpField =>
  surfaceWarp(frame, 30, { preset: 'wobble-v2', ...effect })!.field;

it('bends only for its own preset, growing from nothing', () => {
  expect(surfaceWarp(9, 30, 'float')).toBeUndefined();
  expect(surfaceWarp(0, 30, 'wobble-v2')!.scale).toBe(0);
  // After 10 seconds the exponential has died away, leaving strength 10 * 28 = 280.
  expect(surfaceWarp(300, 30, { preset: 'wobble-v2', strength: 10 })!.scale).toBeCloseTo(280, 6);
  expect(surfaceBounds(0)).toEqual({ x: -256, y: -144, width: 1536, height: 864 });
  // Half the scale plus 2 gives 502, which exceeds both quarter margins, 256 and 144.
  expect(surfaceBounds(1000)).toEqual({ x: -502, y: -502, width: 2028, height: 1580 });
});

it('repeats its steady waves every 1.2 seconds', () => {
  const wave = field(0);
  expect(wave).toMatchObject({ kind: 'wave', r: { 0: 128, length: 49 }, g: { 0: 255, length: 49 } });
  // 36 frames at 30 fps are 1.2 seconds, one full period.
  expect(field(36)).toEqual(wave);
  expect(field(36, { random: true })).not.toEqual(field(0, { random: true }));
  expect(field(5, { direction: 'horizontal' })).toMatchObject({ g: Array.from({ length: 49 }, () => 128) });
});

it('draws a wave as pixels and writes the same field as an image', () => {
  const steps = Array.from({ length: 49 }, (_, i) => i * 5);
  const { data } = warpFieldPixels({ kind: 'wave', r: steps, g: steps.toReversed() });
  const pixel = (x: number, y: number) => [...data.subarray((y * 256 + x) * 4, (y * 256 + x) * 4 + 4)];
  // Pixel centres are sampled: column 0 lies 0.09 of a step in, so green is 239.53, rounded to
  // 240.
  expect([pixel(0, 0), pixel(255, 128)]).toEqual([
    [0, 240, 0, 255],
    [120, 0, 0, 255],
  ]);
  const { map } = surfaceWarp(9, 30, 'wobble-v2')!;
  // Two gradients with 49 stops each.
  expect(decodeURIComponent(map.slice('data:image/svg+xml,'.length)).match(/<stop /g)).toHaveLength(98);
});

it('mirrors the symmetric field about the middle', () => {
  const signal = Array.from({ length: 64 }, (_, i) => Math.sin(i));
  const { data } = displacementRgba(signal);
  const red = (x: number, y: number) => data[(y * 64 + x) * 4]!;
  for (const [x, y] of [
    [0, 1],
    [31, 40],
    [12, 63],
  ] as const) {
    // The mirror axis runs between columns 31 and 32, so no column is its own partner.
    expect(red(x, y) + red(63 - x, y)).toBe(255);
  }
  expect(data[1]).toBe(128);
  expect(warpFieldPixels(field(3, { surfaceMode: 'symmetric' })).width).toBe(64);
});

it('encodes the symmetric field as a PNG that others can read', () => {
  const signal = Array.from({ length: 64 }, (_, i) => Math.cos(i));
  const png = Buffer.from(displacementPng(signal, signal).slice('data:image/png;base64,'.length), 'base64');
  // 64 rows of 1 + 64 * 3 bytes make 12352; an uncompressed zlib stream adds 11, the signature and
  // three chunks 57.
  expect(png).toHaveLength(12420);
  const chunks: Record<string, Buffer> = {};
  for (let at = 8; at < png.length; ) {
    const length = png.readUInt32BE(at);
    // The sum covers a chunk's type and data, but not its length.
    expect(png.readUInt32BE(at + 8 + length)).toBe(crc32(png.subarray(at + 4, at + 8 + length)));
    chunks[png.toString('latin1', at + 4, at + 8)] = png.subarray(at + 8, at + 8 + length);
    at += length + 12;
  }
  expect(chunks.IHDR!.toString('hex')).toBe('00000040000000400802000000');
  // Inflating also checks the stream's own sum.
  expect(new Uint8Array(inflateSync(chunks.IDAT!))).toEqual(displacementRows(signal, signal));
  expect(chunks.IEND).toHaveLength(0);
  // The times lie one period of 1.2 apart.
  expect(symmetricMap(0.3, 'both', false)).toBe(symmetricMap(1.5, 'both', false));
});
