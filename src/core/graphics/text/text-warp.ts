/** How a warp moves, turns, scales and slants each glyph of a line. */

import type { TextWarp } from '../../records/graphics.ts';

export interface GlyphWarp {
  dx: number;
  /** Downwards. */
  dy: number;
  /** Radians, clockwise. */
  rot: number;
  scale: number;
  skew: number;
}

export interface WarpedGlyph {
  /** From the start of the line to the glyph's middle. */
  center: number;
  lineWidth: number;
  fontSize: number;
  /** The glyph's offset in the text, from which jitter comes, so that a frame always looks the same. */
  index: number;
}

/** `bend` runs from -1 to 1; its sign reverses the warp. */
export function textWarp(warp: TextWarp, bend: number, glyph: WarpedGlyph): GlyphWarp {
  return { dx: 0, dy: 0, rot: 0, scale: 1, skew: 0, ...changes(warp, bend, glyph) };
}

function changes(warp: TextWarp, bend: number, glyph: WarpedGlyph): Partial<GlyphWarp> {
  const { center, lineWidth, fontSize, index } = glyph;
  const t = lineWidth ? center / lineWidth : 0.5;
  const size = bend * fontSize;
  /** 0 at the ends of the line, 1 in its middle. */
  const middle = 1 - Math.abs(2 * t - 1);
  const slope = (rise: number) => (lineWidth ? Math.atan(rise / lineWidth) : 0);
  switch (warp) {
    case 'none':
      return {};
    case 'arc':
      return { dy: -size * (1 - (2 * t - 1) ** 2), rot: slope(-4 * size * (1 - 2 * t)) };
    case 'wave':
      return {
        dy: size * Math.sin(2 * Math.PI * t),
        rot: slope(2 * Math.PI * size * Math.cos(2 * Math.PI * t)),
      };
    case 'bulge':
      return { dy: -0.15 * size * middle, scale: 1 + 0.7 * bend * middle };
    case 'rise':
      return { dy: -size * middle, rot: (t - 0.5) * 0.6 * bend };
    case 'circle':
      return circle(bend, t, glyph);
    case 'fan':
      return { dy: -0.3 * size * middle, rot: (t - 0.5) * 0.8 * Math.PI * bend };
    case 'slant':
      return { skew: 0.6 * bend };
    case 'jitter':
      return {
        dy: (noise(index + 17) - 0.5) * 0.5 * size,
        rot: (noise(index) - 0.5) * 0.5 * bend,
        scale: 1 + (noise(index + 31) - 0.5) * 0.3 * bend,
      };
  }
}

/** Lays the line along a circle whose top is the middle of the line. */
function circle(bend: number, t: number, { center, lineWidth }: WarpedGlyph): Partial<GlyphWarp> {
  if (Math.abs(bend) <= 0.001) return {};
  const turn = 2 * Math.PI * bend;
  const angle = (t - 0.5) * turn;
  const radius = lineWidth / turn;
  return {
    dx: radius * Math.sin(angle) - (center - lineWidth / 2),
    dy: radius * (1 - Math.cos(angle)),
    rot: angle,
  };
}

function noise(seed: number): number {
  const value = Math.sin(12.9898 * seed) * 43758.5453;
  return value - Math.floor(value);
}
