/*
 * Checks how many silhouettes a move gets and where they lie. `moving` builds a project of two
 * clips whose clip `a` carries the move, and returns that range with it. The tests hand both to
 * `moveGuideCount` or, through `centresOf`, to `moveGuideScene`, and compare centres in whole
 * canvas pixels.
 */
import { expect, test } from 'vitest';
import { testClip, testProject } from '#core/document/testing.ts';
import { createGroup } from '#core/edits/groups/group-edit.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import type { Effect, EffectSegment } from '#core/records/effects.ts';
import type { Project } from '#core/records/project.ts';
import { moveGuideCount, moveGuideScene } from './silhouettes.ts';

const CANVAS = { width: 1000, height: 1000 };

/** A square of so many canvas pixels with a move from 1 to 3 s, the first effect of its clip. */
function moving(side: number, fields: Partial<Effect>, end = 8): { project: Project; range: EffectSegment } {
  const effect = { ...presetEffect('move'), moveAngle: 0, ...fields };
  const range = { id: 'move', clipId: 'a', start: 1, end: 3, enabled: true, effect };
  const square = testClip('a', {
    dimensions: { width: 100, height: 100 },
    placement: { x: -400, y: 0, scale: side / 800 },
    timing: { start: 0, end },
    effects: [range],
  });
  const project = testProject([square, testClip('b', { placement: { x: 0, y: 0, scale: 1 } })], CANVAS);
  return { project, range: project.layers[0]!.effects![0]! };
}

const centresOf = (project: Project, range: EffectSegment, count: number) =>
  moveGuideScene(project, 'a', range, count).layers.map(({ matrix: [a, b, c, d, e, f], width, height }) => [
    Math.round((a * width + c * height) / 2 + e),
    Math.round((b * width + d * height) / 2 + f),
  ]);

// In the second row the side is 50 px on the screen, which times 0.95 gives a spacing of 47.5; 500
// px of way take 11 such steps, so 12 silhouettes. The fourth row would come to 890 and stops at
// 96.
test.each([
  [100, 1000, 1, 13],
  [100, 1000, 0.5, 12],
  [40, 100, 0.5, 3],
  [100, 10_000, 8, 96],
  [100, 0, 1, 1],
])('a square of %d px that goes %d px, seen at %d', (side, moveDistance, scale, count) => {
  const { project, range } = moving(side, { moveDistance });
  expect(moveGuideCount(project, 'a', range, scale)).toBe(count);
});

test('silhouettes lie evenly along the way, whatever its timing; the ends are stronger', () => {
  // This lone key would hold the move at 0.9 of its way; the guide samples with a key of its own
  // instead, so the centres still run from 100 to 400.
  const keys = [{ time: 0, value: 0.9, curve: 'linear' as const }];
  const { project, range } = moving(100, {
    moveDistance: 300,
    curve: 'easeIn',
    animation: { progress: keys },
  });
  expect(centresOf(project, range, 4)).toEqual([
    [100, 500],
    [200, 500],
    [300, 500],
    [400, 500],
  ]);
  const { layers } = moveGuideScene(project, 'a', range, 4);
  expect(layers.map(({ opacity }) => opacity)).toEqual([0.32, 0.16, 0.16, 0.32]);
  expect(layers.map(({ sourceId }) => sourceId)).toEqual(['a', 'a', 'a', 'a']);
});

test('they leave out where the clip is gone, and follow the group around it', () => {
  // The clip ends halfway through the move, so the samples at two thirds and at the end find
  // nothing drawn.
  const short = moving(100, { moveDistance: 300 }, 2);
  expect(centresOf(short.project, short.range, 4)).toEqual([
    [100, 500],
    [200, 500],
  ]);
  const { project } = moving(100, { moveDistance: 300 });
  createGroup(project, ['a', 'b'], { id: 'g' });
  // Half the distance from the canvas centre, then 50 to the right: 100 becomes 500 - 200 + 50 =
  // 350, and 400 becomes 500.
  project.layers.find(({ id }) => id === 'g')!.placement = { x: 50, y: 0, scale: 0.5 };
  const range = project.layers.find(({ id }) => id === 'a')!.effects![0]!;
  expect(centresOf(project, range, 2)).toEqual([
    [350, 500],
    [500, 500],
  ]);
});
