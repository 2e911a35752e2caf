/*
 * Checks that aligning an effect's handle puts it where the chosen button says. The anchor cases
 * only compare names; the move cases build a project of one clip and either apply the returned
 * patch and measure the clip's box, or compare the patch itself.
 */
import { expect, test } from 'vitest';
import { testClip, testProject } from '#core/document/testing.ts';
import { effectBoxAt } from '#core/effects/motion/effect-geometry.ts';
import type { EffectSegment } from '#core/records/effects.ts';
import { alignedAnchor, alignedMove } from './effect-align.ts';

// A mode replaces one axis and keeps the other: top-right aligned left is top-left. An undefined
// anchor means the centre, on the way in and out.
test.each([
  ['top-right', 'left', 'top-left'],
  ['top-right', 'center', undefined],
  [undefined, 'bottom', 'bottom'],
  ['bottom', 'centerY', undefined],
] as const)('the anchor %s aligned to the %s', (anchor, mode, expected) => {
  expect(alignedAnchor(anchor, mode)).toBe(expected);
});

// Each row gives the mode, the coordinate of the box to read and the canvas line it must reach:
// 1280 is the right edge, 640 the middle.
test.each([
  ['right', ({ corners }) => corners[1][0], 1280],
  ['top', ({ corners }) => corners[0][1], 0],
  ['centerX', ({ center }) => center.x, 640],
] as const satisfies [string, (box: ReturnType<typeof effectBoxAt>) => number, number][])(
  'a move aligned to the %s ends there',
  (mode, sideOf, line) => {
    // The clip starts off every tested line and moves at a slant, so an unchanged patch could not
    // pass.
    const effect = { preset: 'move', moveAngle: 20, moveDistance: 150 };
    const range = { id: 'e', start: 0, end: 2, effect };
    const placement = { x: -100, y: 30, scale: 0.2 };
    const project = testProject([testClip('a', { effects: [range] as never, placement })]);
    const [clip] = project.layers;
    const own = clip!.effects![0] as EffectSegment;
    // The patch must go into the clip's own effect, since the box is measured from that clip.
    // Frame 59 is the last of two seconds at 30 frames a second.
    Object.assign(own.effect, alignedMove(clip!, own, mode, project));
    // Angles are kept to tenths of a degree and ways to whole pixels.
    expect(Math.abs(sideOf(effectBoxAt(clip!, project, 59)) - line)).toBeLessThan(2);
  },
);

// In each of these cases the plain end of the range is not where the whole move arrives.
test.each<[string, object, object?]>([
  ['is cut in two', { end: 1, motion: { before: 0, after: 1 } }],
  ['is switched off', { enabled: false }],
  ['comes back', {}, { repeat: { mode: 'pingpong', count: 2 } }],
])('a move that %s is aligned at its end, too', (_, fields, settings) => {
  const effect = { preset: 'move', moveAngle: 39.1, moveDistance: 300, ...settings };
  const range = { id: 'e', start: 0, end: 2, effect, ...fields };
  const project = testProject([testClip('a', { effects: [range] as never })]);
  const [clip] = project.layers;
  const own = clip!.effects![0] as EffectSegment;
  // The clip already stands in the centre, so no way remains. Both values must be exactly 0, as a
  // tiny remainder would yield an arbitrary angle.
  expect(alignedMove(clip!, own, 'center', project)).toEqual({ moveAngle: 0, moveDistance: 0 });
});
