/*
 * Checks which lines a dragged box can click onto and how the nearest is picked. Most tests build
 * a small project of squares on a canvas of 1000 by 1000, ask for its lines at a frame and compare
 * them with places worked out by hand. The helper for the x axis keeps only what clips add, in
 * threes: left edge, middle, right edge.
 */
import { expect, test } from 'vitest';
import { testClip, testProject, WAV } from '#core/document/testing.ts';
import { createGroup } from '#core/edits/groups/group-edit.ts';
import type { Point } from '#core/records/effects.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { snapAxis, snapLines } from './snap-lines.ts';

const canvas = { width: 1000, height: 1000 };

/** A square of 200 pixels around a place on the x axis. */
function square(id: string, x: number, more: Partial<Layer> = {}): Layer {
  // Placement counts from the canvas's middle: 200 becomes -300, and the square spans 100 to 300.
  const placement = { x: x - 500, y: 0, scale: 0.25 };
  return testClip(id, { trackId: id, dimensions: { width: 100, height: 100 }, placement, ...more });
}

/** The vertical lines that the clips add to the canvas's own. */
function linesOf(project: Project, options?: Parameters<typeof snapLines>[2]): number[] {
  const { x } = snapLines(project, 30, options);
  expect(x.slice(0, 3)).toEqual([0, 500, 1000]);
  return x.slice(3).map((value) => Math.round(value * 100) / 100);
}

test('only what is seen at the frame gives lines', () => {
  const project = testProject(
    [
      square('seen', 200),
      square('hidden', 300, { visible: false }),
      square('later', 400, { timing: { start: 5, end: 6 } }),
      square('off', 500),
      square('sound', 600, { src: WAV, video: { duration: 9 } as Layer['video'] }),
    ],
    { ...canvas, tracks: [{ id: 'off', name: 'off', visible: false }] },
  );
  expect(linesOf(project)).toEqual([100, 200, 300]);
  expect(linesOf(project, { skip: 'seen' })).toEqual([]);
});

test('a clip gives lines where its effects have carried it, and its shadow gives its own', () => {
  const range = { id: 'e', start: 0, end: 1, effect: { preset: 'move', moveAngle: 0, moveDistance: 50 } };
  // The move brings the middle from 200 to 250. The shadow's middle lies 30 further, at 280, and
  // size 2 doubles the half width to 200, which gives 80, 280 and 480.
  const shadow = { color: '#000000', opacity: 1, blur: 0, distance: 30, angle: 0, size: 2 };
  const moved = { effects: [range], shadow } as unknown as Partial<Layer>;
  const project = testProject([square('a', 200, moved)], canvas);
  expect(linesOf(project)).toEqual([150, 250, 350, 80, 280, 480]);
  expect(linesOf(project, { skipShadowOf: 'a' })).toEqual([150, 250, 350]);
});

test('a closed group counts as one clip, an open one through its members', () => {
  const project = testProject([square('a', 200), square('b', 600)], canvas);
  createGroup(project, ['a', 'b'], { id: 'g' });
  // The closed group's own box is as wide as the canvas, so its lines repeat the canvas's.
  expect(linesOf(project)).toEqual([0, 500, 1000]);
  const openGroups = new Set(['g']);
  expect(linesOf(project, { openGroups })).toEqual([100, 200, 300, 500, 600, 700]);
  expect(linesOf(project, { openGroups, skip: 'g' })).toEqual([]);
  const fromGroup = () => (point: Point) => ({ x: point.x / 2, y: point.y });
  expect(linesOf(project, { openGroups, fromGroup })).toEqual([50, 100, 150, 250, 300, 350]);
});

test('a line knows whose it is', () => {
  const lines = snapLines(testProject([square('a', 200), square('b', 400)], canvas), 0);
  expect(lines.quads('x', 300)).toHaveLength(2);
  expect(lines.quads('x', 100)).toHaveLength(1);
  // The canvas has a line at 500 too, but only the second square's right edge has an outline
  // there.
  expect(lines.quads('x', 500)).toEqual([expect.arrayContaining([[500, 400]])]);
  expect(lines.quads('x', 0)).toEqual([]);
});

test('the nearest line wins, the first of two as near', () => {
  // 10 to 13 and 20 to 17 are both 3 away. The next check shows that a distance equal to the reach
  // still counts.
  expect(snapAxis([10, 20], [13, 17, 30], 8)).toEqual({ d: 3, at: 13 });
  expect(snapAxis([10], [18], 8)).toEqual({ d: 8, at: 18 });
  expect(snapAxis([10], [18.1], 8)).toBeNull();
});
