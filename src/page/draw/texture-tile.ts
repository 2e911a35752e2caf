/** The tiles of the repeating textures: always the same pixels, so previews and exports agree. */

import type { TextureName } from '#core/records/graphics.ts';
import { blankCanvas, contextOf, type RasterCanvas } from './canvas.ts';

const SIZE = 128;
const PITCH = 16;
const STEPS = Array.from({ length: SIZE / PITCH }, (_, index) => index * PITCH);
/** Enough for every texture in use, while a person drags through colours. */
const MOST_TILES = 64;

const tiles = new Map<string, RasterCanvas>();

export function textureTile(texture: TextureName, color: string): RasterCanvas {
  const key = `${texture}:${color}`;
  let tile = tiles.get(key);
  if (!tile) {
    tile = drawTile(texture, color);
    if (tiles.size >= MOST_TILES) tiles.delete(tiles.keys().next().value!);
    tiles.set(key, tile);
  }
  return tile;
}

function drawTile(texture: TextureName, color: string): RasterCanvas {
  const context = contextOf(blankCanvas(SIZE, SIZE));
  context.fillStyle = color;
  switch (texture) {
    case 'halftone':
      for (const x of STEPS) {
        for (const y of STEPS) {
          context.beginPath();
          context.arc(x + 8, y + 8, 3, 0, 2 * Math.PI);
          context.fill();
        }
      }
      break;
    case 'stripes':
      for (const x of STEPS) context.fillRect(x, 0, 5, SIZE);
      break;
    case 'crosshatch':
    case 'grid':
      for (const at of STEPS) {
        context.fillRect(at, 0, 2, SIZE);
        context.fillRect(0, at, SIZE, 2);
      }
      break;
    case 'grain':
      for (const [x, y] of grains()) context.fillRect(x, y, 1, 1);
      break;
  }
  return context.canvas;
}

/** Scattered points from a linear congruential generator with a fixed seed. */
export function grains(): [x: number, y: number][] {
  let state = 42;
  const next = () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return (state >>> 16) % SIZE;
  };
  return Array.from({ length: 1800 }, () => [next(), next()]);
}
