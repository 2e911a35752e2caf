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
  // Growing measures from the shape, shrinking from what lies around it.
  const seeds = Uint8Array.from({ length: width * height }, (_, index) =>
    data[4 * index + 3]! >= 128 === grows ? 1 : 0,
  );
  for (const [index, squared] of squaredDistances(seeds, width, height).entries()) {
    const near = Math.min(1, Math.max(0, Math.abs(amount) + 0.5 - Math.sqrt(squared)));
    data[4 * index + 3] = 255 * (grows ? near : 1 - near);
  }
  spread.putImageData(image, 0, 0);
  return { canvas: spread.canvas, margin };
}

/** The squared distance of every pixel to the nearest seed: first along the columns, then along the rows. */
function squaredDistances(seeds: Uint8Array, width: number, height: number): Float64Array {
  const far = width * width + height * height;
  const grid = Float64Array.from(seeds, (seed) => (seed ? 0 : far));
  const line = new Float64Array(Math.max(width, height));
  for (let x = 0; x < width; x += 1) transformLine(grid, x, width, height, line);
  for (let y = 0; y < height; y += 1) transformLine(grid, y * width, 1, width, line);
  return grid;
}

/**
 * Replaces values by the least of `value[other] + (distance to other)²`. Each value stands for a parabola; the
 * lower envelope of all of them is the result, found in one pass.
 */
function transformLine(
  grid: Float64Array,
  start: number,
  step: number,
  length: number,
  values: Float64Array,
): void {
  for (let at = 0; at < length; at += 1) values[at] = grid[start + at * step]!;
  const vertices: number[] = [0];
  const borders: number[] = [Number.NEGATIVE_INFINITY];
  /** Where the parabola of `at` begins to lie below the last one. */
  const borderOf = (at: number) => {
    const last = vertices.at(-1)!;
    return (values[at]! + at * at - values[last]! - last * last) / (2 * (at - last));
  };
  for (let at = 1; at < length; at += 1) {
    let border = borderOf(at);
    while (border <= borders.at(-1)!) {
      vertices.pop();
      borders.pop();
      border = borderOf(at);
    }
    vertices.push(at);
    borders.push(border);
  }
  let current = 0;
  for (let at = 0; at < length; at += 1) {
    while (current + 1 < vertices.length && borders[current + 1]! < at) current += 1;
    const vertex = vertices[current]!;
    grid[start + at * step] = values[vertex]! + (at - vertex) ** 2;
  }
}
