/**
 * Displacement maps of the symmetric surface warp: opposite halves of the picture are pushed apart and drawn
 * together. Red moves a point sideways, green up and down; 128 leaves it where it is.
 */
import { encodeBase64 } from '../../formats/base64.ts';
import { crc32 } from '../../formats/crc32.ts';
import type { LoopDirection } from '../../records/effects.ts';
import { motionNoise } from '../effect-style.ts';

export const displacementSize = 64;

const CYCLE_SECONDS = 1.2;
const CYCLE_STEPS = 1e9;
const MAX_MAPS = 144;

export interface DisplacementPixels {
  width: number;
  height: number;
  /** RGBA, the top row first. */
  data: Uint8ClampedArray<ArrayBuffer>;
}

type Signal = readonly number[] | undefined;

/** Where a time lies in the cycle of the steady warps, in billionths: equal places give equal maps. */
function cycleStep(time: number): number {
  return Math.round((time / CYCLE_SECONDS) * CYCLE_STEPS) % CYCLE_STEPS;
}

function cyclePhase(time: number): number {
  return (cycleStep(time) / CYCLE_STEPS) * 2 * Math.PI;
}

/**
 * How strongly, -1 to 1, a warp pushes at a position 0 to 1 along the picture. Channel 0 pushes sideways,
 * channel 1 up and down. The wave warp follows the same signal.
 */
export function symmetricSignal(position: number, time: number, channel = 0, random = false): number {
  if (!random) return Math.sin(4 * Math.PI * position + cyclePhase(time) + (channel * Math.PI) / 2);
  const [slow, fast] = channel ? [83, 89] : [71, 79];
  return (
    0.7 * motionNoise(6 * position + 3.7 * time, slow) + 0.3 * motionNoise(14 * position - 6.1 * time, fast)
  );
}

function symmetricSignals(time: number, direction: LoopDirection, random: boolean): [Signal, Signal] {
  const samples = (channel: number) =>
    Array.from({ length: displacementSize }, (_, i) =>
      symmetricSignal((i + 0.5) / displacementSize, time, channel, random),
    );
  return [
    direction === 'vertical' ? undefined : samples(0),
    direction === 'horizontal' ? undefined : samples(1),
  ];
}

/** The level of one channel: `along` is its place across the signal, where the halves mirror each other. */
function level(signal: Signal, at: number, along: number): number {
  if (!signal) return 128;
  const last = displacementSize - 1;
  const ramp = (2 * (Math.min(along, last - along) + 0.5)) / displacementSize - 1;
  const value = Math.round(127.5 + 127.5 * signal[at]! * ramp);
  return along < displacementSize / 2 ? value : 255 - value;
}

export function displacementRgba(horizontal?: Signal, vertical?: Signal): DisplacementPixels {
  const data = new Uint8ClampedArray(displacementSize ** 2 * 4);
  let at = 0;
  for (let y = 0; y < displacementSize; y++) {
    for (let x = 0; x < displacementSize; x++, at += 4) {
      data[at] = level(horizontal, y, x);
      data[at + 1] = level(vertical, x, y);
      data[at + 3] = 255;
    }
  }
  return { width: displacementSize, height: displacementSize, data };
}

export function symmetricRgba(time: number, direction: LoopDirection, random: boolean): DisplacementPixels {
  return displacementRgba(...symmetricSignals(time, direction, random));
}

/** The same pixels as the rows of a PNG: each begins with the number of its filter, then red, green, blue. */
export function displacementRows(horizontal?: Signal, vertical?: Signal): Uint8Array<ArrayBuffer> {
  const { data } = displacementRgba(horizontal, vertical);
  const rowLength = 1 + displacementSize * 3;
  const rows = new Uint8Array(rowLength * displacementSize);
  for (let pixel = 0; pixel < displacementSize ** 2; pixel++) {
    const row = Math.floor(pixel / displacementSize);
    const at = row * rowLength + 1 + (pixel % displacementSize) * 3;
    rows[at] = data[pixel * 4]!;
    rows[at + 1] = data[pixel * 4 + 1]!;
  }
  return rows;
}

function chunk(type: string, data: Uint8Array): Uint8Array {
  const bytes = new Uint8Array(12 + data.length);
  const view = new DataView(bytes.buffer);
  view.setUint32(0, data.length);
  bytes.set(new TextEncoder().encode(type), 4);
  bytes.set(data, 8);
  view.setUint32(8 + data.length, crc32(bytes.subarray(4, 8 + data.length)));
  return bytes;
}

function adler32(bytes: Uint8Array): number {
  let a = 1;
  let b = 0;
  for (const byte of bytes) {
    a = (a + byte) % 65521;
    b = (b + a) % 65521;
  }
  return b * 65536 + a;
}

/** A zlib stream of one block that is stored and not compressed. */
function storedStream(data: Uint8Array): Uint8Array {
  const bytes = new Uint8Array(data.length + 11);
  const view = new DataView(bytes.buffer);
  bytes.set([0x78, 0x01, 0x01]);
  view.setUint16(3, data.length, true);
  view.setUint16(5, ~data.length, true);
  bytes.set(data, 7);
  view.setUint32(7 + data.length, adler32(data));
  return bytes;
}

export function displacementPng(horizontal?: Signal, vertical?: Signal): string {
  const header = new Uint8Array(13);
  const view = new DataView(header.buffer);
  view.setUint32(0, displacementSize);
  view.setUint32(4, displacementSize);
  // Eight bits a channel, red, green and blue.
  header.set([8, 2], 8);
  const parts = [
    Uint8Array.of(137, 80, 78, 71, 13, 10, 26, 10),
    chunk('IHDR', header),
    chunk('IDAT', storedStream(displacementRows(horizontal, vertical))),
    chunk('IEND', new Uint8Array()),
  ];
  const png = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let at = 0;
  for (const part of parts) {
    png.set(part, at);
    at += part.length;
  }
  return `data:image/png;base64,${encodeBase64(png)}`;
}

const maps = new Map<string, string>();

/** The map of one moment as an image address. A steady warp needs each map of its cycle only once. */
export function symmetricMap(time: number, direction: LoopDirection, random: boolean): string {
  const key = random ? `${direction} random ${Math.round(time * 1e9)}` : `${direction} ${cycleStep(time)}`;
  const known = maps.get(key);
  if (known) return known;
  const map = displacementPng(...symmetricSignals(time, direction, random));
  if (maps.size >= MAX_MAPS) maps.delete(maps.keys().next().value!);
  maps.set(key, map);
  return map;
}
