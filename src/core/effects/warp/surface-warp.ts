/** The fields that bend a clip's surface over time, as displacement maps and as pixels. */

import type { Effect, SurfaceWarp, WarpField } from '../../records/effects.ts';
import type { Rect } from '../../records/project.ts';
import { normalizeEffect } from '../effects.ts';
import { type DisplacementPixels, symmetricMap, symmetricRgba, symmetricSignal } from './displacement-map.ts';

/** The steps between the levels of a wave. */
const WAVE_STEPS = 48;
const STILL = 128;

/**
 * The warp of an effect at a frame counted from the start of its range, or nothing when the effect bends no
 * surface. Takes whatever `normalizeEffect` takes.
 */
export function surfaceWarp(frame: number, fps: number, value: unknown): SurfaceWarp | undefined {
  return warpOf(frame, fps, normalizeEffect(value));
}

/** The same for an effect that is known to be normalised. */
export function warpOf(frame: number, fps: number, e: Effect): SurfaceWarp | undefined {
  if (e.preset !== 'wobble-v2') return undefined;
  const { direction = 'both', random = false } = e;
  const time = (Math.max(0, frame) / fps) * e.speed;
  const scale = e.strength * (1 - Math.exp(-14 * time)) * 28;
  if (e.surfaceMode === 'symmetric') {
    return warp(scale, { kind: 'symmetric', time, direction, random }, () =>
      symmetricMap(time, direction, random),
    );
  }
  const r = direction === 'vertical' ? stillLevels() : waveLevels(time, 0, random);
  const g = direction === 'horizontal' ? stillLevels() : waveLevels(time, 1, random);
  return warp(scale, { kind: 'wave', r, g }, () => waveMap(r, g));
}

/** Writing the map takes far longer than the rest, and only a stage without the compositor reads it. */
function warp(scale: number, field: WarpField, map: () => string): SurfaceWarp {
  return {
    get map() {
      return map();
    },
    scale,
    field,
  };
}

function stillLevels(): number[] {
  return new Array<number>(WAVE_STEPS + 1).fill(STILL);
}

function waveLevels(time: number, channel: number, random: boolean): number[] {
  return Array.from({ length: WAVE_STEPS + 1 }, (_, i) =>
    Math.round(127.5 + 127.5 * symmetricSignal(i / WAVE_STEPS, time, channel, random)),
  );
}

/** Red runs from top to bottom and green from left to right; screening joins them without mixing. */
function waveMap(r: readonly number[], g: readonly number[]): string {
  const stops = (levels: readonly number[], color: (level: number) => string) =>
    levels.map((level, i) => `<stop offset="${i / WAVE_STEPS}" stop-color="${color(level)}"/>`).join('');
  const fill = 'width="256" height="256"';
  const svg = [
    `<svg xmlns="http://www.w3.org/2000/svg" ${fill} style="isolation:isolate"><defs>`,
    `<linearGradient id="r" x1="0" y1="0" x2="0" y2="1">${stops(r, (level) => `rgb(${level},0,0)`)}</linearGradient>`,
    `<linearGradient id="g" x1="0" y1="0" x2="1" y2="0">${stops(g, (level) => `rgb(0,${level},0)`)}</linearGradient>`,
    `</defs><rect ${fill} fill="url(#r)"/><rect ${fill} fill="url(#g)" style="mix-blend-mode:screen"/></svg>`,
  ].join('');
  return `data:image/svg+xml,${encodeURIComponent(svg)}`;
}

/** A field as pixels, `size` a side for a wave. */
export function warpFieldPixels(field: WarpField, size = 256): DisplacementPixels {
  if (field.kind === 'symmetric') return symmetricRgba(field.time, field.direction, field.random);
  const red = ramp(field.r, size);
  const green = ramp(field.g, size);
  const data = new Uint8ClampedArray(size * size * 4);
  let at = 0;
  for (let y = 0; y < size; y++) {
    for (let x = 0; x < size; x++, at += 4) {
      data[at] = red[y]!;
      data[at + 1] = green[x]!;
      data[at + 3] = 255;
    }
  }
  return { width: size, height: size, data };
}

function ramp(levels: readonly number[], size: number): number[] {
  return Array.from({ length: size }, (_, i) => {
    const p = Math.min(WAVE_STEPS, ((i + 0.5) / size) * WAVE_STEPS);
    const k = Math.min(WAVE_STEPS - 1, Math.floor(p));
    const f = p - k;
    return Math.round(levels[k]! * (1 - f) + levels[k + 1]! * f);
  });
}

/** The region a warped clip draws into, in pixels of its box; `scale` is the sum over all its warps. */
export function surfaceBounds(scale: number, width = 1024, height = 576): Rect {
  const mx = Math.max(0.25 * width, scale / 2 + 2);
  const my = Math.max(0.25 * height, scale / 2 + 2);
  return { x: -mx, y: -my, width: width + 2 * mx, height: height + 2 * my };
}
