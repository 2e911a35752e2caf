/** Canvases for tests, and what is on them. */

import { blankCanvas, contextOf, type RasterCanvas } from '../canvas.ts';

export type Rgba = [red: number, green: number, blue: number, alpha: number];

/** The straight colour of a pixel. */
export function pixelAt(canvas: RasterCanvas, x: number, y: number): Rgba {
  return Array.from(contextOf(canvas).getImageData(x, y, 1, 1).data) as Rgba;
}

/** A canvas of one colour, or of a picture that `paint` draws. */
export function painted(
  width: number,
  height: number,
  paint: string | ((context: CanvasRenderingContext2D) => void),
): HTMLCanvasElement {
  const canvas = blankCanvas(width, height);
  const context = canvas.getContext('2d')!;
  if (typeof paint === 'string') {
    context.fillStyle = paint;
    context.fillRect(0, 0, width, height);
  } else {
    paint(context);
  }
  return canvas;
}

/** The box of the pixels that aren't transparent. */
export function inkBox(canvas: RasterCanvas): { left: number; top: number; right: number; bottom: number } {
  const { width, height } = canvas;
  const { data } = contextOf(canvas).getImageData(0, 0, width, height);
  const box = { left: width, top: height, right: 0, bottom: 0 };
  for (let y = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1) {
      if (data[4 * (y * width + x) + 3]! < 128) continue;
      box.left = Math.min(box.left, x);
      box.top = Math.min(box.top, y);
      box.right = Math.max(box.right, x + 1);
      box.bottom = Math.max(box.bottom, y + 1);
    }
  }
  return box;
}

/** How much of a picture's ink another of its size has wrong, from 0 on. Soft edges make up some hundredths. */
export function inkDifference(expected: RasterCanvas, drawn: RasterCanvas): number {
  const { width, height } = expected;
  const [wanted, found] = [expected, drawn].map(
    (canvas) => contextOf(canvas).getImageData(0, 0, width, height).data,
  ) as [Uint8ClampedArray, Uint8ClampedArray];
  let ink = 0;
  let difference = 0;
  for (let pixel = 0; pixel < wanted.length; pixel += 4) {
    const [before, after] = [wanted[pixel + 3]!, found[pixel + 3]!];
    const colors = [0, 1, 2].map((channel) =>
      Math.abs((wanted[pixel + channel]! * before - found[pixel + channel]! * after) / 255),
    );
    ink += before;
    difference += Math.max(Math.abs(before - after), ...colors);
  }
  return difference / ink;
}
