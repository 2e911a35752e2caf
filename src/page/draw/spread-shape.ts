/** A shape on a canvas grown or shrunk, by the distance of every pixel to its edge. */

import { blankCanvas, contextOf, type RasterCanvas } from './canvas.ts';

export interface SpreadShape {
  canvas: RasterCanvas;
  /** The canvas reaches this far beyond the given one on every side. */
  margin: number;
}

/** The shape grown by an amount of pixels, or shrunk by a negative one, with round corners. */
export function spreadShape(shape: RasterCanvas, amount: number): SpreadShape {
  // At least one pixel of surroundings, from which a shape that fills its canvas shrinks.
  const margin = Math.max(1, Math.ceil(amount));
  const width = shape.width + 2 * margin;
  const height = shape.height + 2 * margin;
  const spread = contextOf(blankCanvas(width, height));
  spread.drawImage(shape, margin, margin);
  const image = spread.getImageData(0, 0, width, height);
  const { data } = image;
  const grows = amount > 0;
  const seeds = new Uint8Array(width * height);
  // Growing measures from the shape, shrinking from what lies around it.
  for (let at = 0; at < seeds.length; at += 1) seeds[at] = data[4 * at + 3]! >= 128 === grows ? 1 : 0;
  const reach = Math.abs(amount) + 0.5;
  const distances = seedDistances(seeds, width, height, reach);
  for (let at = 0; at < distances.length; at += 1) {
    const near = Math.min(1, Math.max(0, reach - distances[at]!));
    data[4 * at + 3] = 255 * (grows ? near : 1 - near);
  }
  spread.putImageData(image, 0, 0);
  return { canvas: spread.canvas, margin };
}

const FAR = 1e9;

/** The distance of every pixel to the nearest seed; some larger number for those without one within `reach`. */
function seedDistances(seeds: Uint8Array, width: number, height: number, reach: number): Float32Array {
  const grid = new Float32Array(seeds.length);
  // First along the columns, down and up again.
  for (let at = 0; at < grid.length; at += 1) {
    grid[at] = seeds[at] ? 0 : at < width ? FAR : grid[at - width]! + 1;
  }
  for (let at = grid.length - width - 1; at >= 0; at -= 1) {
    grid[at] = Math.min(grid[at]!, grid[at + width]! + 1);
  }
  const measureRow = createRowMeasure(width, reach);
  for (let y = 0; y < height; y += 1) measureRow(grid.subarray(y * width, (y + 1) * width));
  return grid;
}

/**
 * Turns a row of distances along the columns into distances in all directions. Each pixel stands for a parabola, its squared
 * distance at every place of the row; the lower envelope of all of them is the result, found in one pass.
 */
function createRowMeasure(width: number, reach: number): (row: Float32Array) => void {
  /** The pixels whose parabolas make up the envelope, with their lowest points and where each begins to count. */
  const places = new Int32Array(width);
  const bottoms = new Float64Array(width);
  const starts = new Float64Array(width);
  return (row) => {
    let count = 0;
    for (let x = 0; x < width; x += 1) {
      const distance = row[x]!;
      if (distance > reach) continue;
      const bottom = distance * distance;
      let start = Number.NEGATIVE_INFINITY;
      while (count) {
        const last = places[count - 1]!;
        start = (bottom + x * x - bottoms[count - 1]! - last * last) / (2 * (x - last));
        if (start > starts[count - 1]!) break;
        count -= 1;
        start = Number.NEGATIVE_INFINITY;
      }
      places[count] = x;
      bottoms[count] = bottom;
      starts[count] = start;
      count += 1;
    }
    if (!count) return;
    let current = 0;
    for (let x = 0; x < width; x += 1) {
      while (current + 1 < count && starts[current + 1]! < x) current += 1;
      row[x] = Math.sqrt(bottoms[current]! + (x - places[current]!) ** 2);
    }
  };
}
