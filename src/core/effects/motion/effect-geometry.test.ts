/*
 * Checks that the box drawn for guides matches the moved, zoomed and turned picture. `corners`
 * builds a one-clip project and returns the four points as a string, in the order top left, top
 * right, bottom right, bottom left of the unturned clip. The handle matrix and the keyframe mode
 * are tested apart from it.
 */
import { expect, it } from 'vitest';
import { testClip, testProject } from '../../document/testing.ts';
import type { Layer } from '../../records/project.ts';
import { normalizeEffect } from '../effects.ts';
import { effectBoxAt, fixedHandleTransform } from './effect-geometry.ts';
import { keyframeModeOn } from './keyframe-mode.ts';

/** The corners of a clip of 100 × 50 canvas pixels in the middle of a canvas of 200 × 100. */
function corners(rotation: number, ...effects: object[]): string {
  const ranges = effects.map((effect) => ({ start: 0, end: 1, effect }));
  const clip = {
    dimensions: { width: 100, height: 50 },
    placement: { x: 0, y: 0, scale: 0.625, rotation },
    effects: ranges,
  } as unknown as Partial<Layer>;
  const project = testProject([testClip('a', clip)], { width: 200, height: 100 });
  const box = effectBoxAt(project.layers[0]!, project, 60);
  // Rounding hides the tiny errors that sines and cosines leave.
  return box.corners.map((point) => point.map(Math.round).join()).join(' ');
}

it('follows zooms and moves as the picture does', () => {
  expect(corners(0)).toBe('50,25 150,25 150,75 50,75');
  expect(corners(90)).toBe('125,0 125,100 75,100 75,0');
  expect(corners(0, { preset: 'zoom', zoomTo: 2, zoomAnchor: 'top-left' })).toBe(
    '50,25 250,25 250,125 50,125',
  );
  // The clip is turned, yet the move adds 100 to each x: moves follow the canvas, not the clip's
  // own axes.
  expect(corners(90, { preset: 'move', moveDistance: 100 })).toBe('225,0 225,100 175,100 175,0');
});

it('cancels the matrix around a handle', () => {
  expect(fixedHandleTransform([2, 0, 0, 2, 9, 9])).toBe('matrix(0.5,0,0,0.5,0,0)');
  expect(fixedHandleTransform([1, 1, 1, 1])).toBe('');
});

it('tells effects with saved keyframes', () => {
  const on = (effect: object) => keyframeModeOn(normalizeEffect(effect));
  const key = { time: 0, value: 1 };
  expect([
    on({ preset: 'zoom', animation: { zoom: [] } }),
    on({ preset: 'zoom', animation: { zoom: [key] } }),
  ]).toEqual([false, true]);
  // An empty `viewKeys` already counts, unlike the empty zoom channel above.
  expect([on({ preset: 'frameZoom' }), on({ preset: 'frameZoom', viewKeys: [] })]).toEqual([false, true]);
  expect([on({ preset: 'pin' }), on({ preset: 'pin', pinControl: 'keys' })]).toEqual([false, true]);
});
