/** Clips with effects on a small canvas, and the frames exported of them: tests hold what editors draw against those. */
import { expect } from 'vitest';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import type { Effect, Point, PresetId } from '#core/records/effects.ts';
import type { Layer, Placement, Size } from '#core/records/project.ts';
import { type RenderFramesOptions, renderFrames } from '../export/frame-renderer.ts';
import type { Panels } from '../session/panels.ts';
import { selectRange } from '../session/selection.ts';
import { session } from '../session/session.ts';
import { clip, openProject } from '../session/testing.ts';

export const CANVAS = { width: 640, height: 360 };

/** The address of a picture that a test paints. */
export function painted(size: Size, paint: (context: CanvasRenderingContext2D) => void): string {
  const canvas = Object.assign(document.createElement('canvas'), size);
  paint(canvas.getContext('2d')!);
  return canvas.toDataURL();
}

interface Grouped {
  group: Placement;
  clip: Partial<Layer>;
  /** In seconds. */
  time: readonly [start: number, end: number];
}

/** Selects an effect of the clip "a", which stands in a group. */
export function openRange(
  preset: PresetId,
  effect: Partial<Effect>,
  { group, clip: fields, time: [start, end] }: Grouped,
  installed: Panels,
): void {
  const range = { id: 'range', clipId: 'a', start, end, enabled: true };
  const effects = [{ ...range, effect: { ...presetEffect(preset), ...effect } }];
  openProject(
    [clip('g', 0, 4, { group: true, placement: group }), clip('a', 0, 4, { groupId: 'g', ...fields })],
    {
      ...CANVAS,
      durationInFrames: 120,
      tracks: [
        { id: 'g', name: 'g' },
        { id: 'a', name: 'a', groupId: 'g', effectTracks: [{ id: 'lane', name: 'lane', effects }] },
      ],
    },
    installed,
  );
  selectRange('a', 'lane', range);
}

export async function exportedPixels(frame: number, options?: RenderFramesOptions): Promise<ImageData> {
  const [png] = await renderFrames(session.state, [frame], options);
  const { width, height } = session.state;
  const context = new OffscreenCanvas(width, height).getContext('2d')!;
  context.drawImage(await createImageBitmap(png!), 0, 0);
  return context.getImageData(0, 0, width, height);
}

/** The middle of what is seen, in canvas pixels. `weigh` says how much a pixel counts, whose first byte it gets. */
export function middleOf({ width, data }: ImageData, weigh: (at: number) => number): Point {
  const sum = { x: 0, y: 0, weight: 0 };
  for (let at = 0; at < data.length; at += 4) {
    const weight = weigh(at);
    sum.x += (((at / 4) % width) + 0.5) * weight;
    sum.y += (Math.floor(at / 4 / width) + 0.5) * weight;
    sum.weight += weight;
  }
  return { x: sum.x / sum.weight, y: sum.y / sum.weight };
}

export type Rgba = readonly [red: number, green: number, blue: number, alpha: number];

/** Reads pixels of the frame as it is exported now. */
export async function exportedFrame(frame = 0): Promise<(point: Point) => Rgba> {
  const { width, data } = await exportedPixels(frame);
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
