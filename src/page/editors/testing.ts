/** The exported frame, for tests that hold against it what editors draw over the canvas. */
import { expect } from 'vitest';
import type { Point } from '#core/effects/types.ts';
import { renderFrames } from '../export/frame-renderer.ts';
import { session } from '../session/session.ts';

export type Rgba = readonly [red: number, green: number, blue: number, alpha: number];

/** Reads pixels of the frame as it is exported now. */
export async function exportedFrame(frame = 0): Promise<(point: Point) => Rgba> {
  const [png] = await renderFrames(session.state, [frame]);
  const { width, height } = session.state;
  const context = new OffscreenCanvas(width, height).getContext('2d')!;
  context.drawImage(await createImageBitmap(png!), 0, 0);
  const { data } = context.getImageData(0, 0, width, height);
  return ({ x, y }) => {
    const at = (Math.floor(y) * width + Math.floor(x)) * 4;
    return [...data.subarray(at, at + 4)] as unknown as Rgba;
  };
}

/** Expects an outline around what `isDrawn` finds in the exported frame: inside of every corner, and not outside of it. */
export async function expectAround(
  corners: readonly Point[],
  isDrawn: (pixel: Rgba) => boolean,
): Promise<void> {
  const pixelAt = await exportedFrame();
  const centre = {
    x: corners.reduce((sum, { x }) => sum + x, 0) / corners.length,
    y: corners.reduce((sum, { y }) => sum + y, 0) / corners.length,
  };
  const isDrawnAt = (corner: Point, step: number) => {
    const way = Math.hypot(centre.x - corner.x, centre.y - corner.y);
    const along = (from: number, to: number) => from + ((to - from) * step) / way;
    return isDrawn(pixelAt({ x: along(corner.x, centre.x), y: along(corner.y, centre.y) }));
  };
  expect(corners.map((corner) => [isDrawnAt(corner, 2.5), isDrawnAt(corner, -1.5)])).toEqual(
    corners.map(() => [true, false]),
  );
}
