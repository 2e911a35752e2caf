/*
 * Aligns, mirrors and turns two clips together and compares where their corners are drawn before
 * and after. The corners come from a scene that is made anew for each look, so they show what an
 * edit did to the session. Measured from their common middle, they keep shape and direction but
 * not place. The edges that the clips align to are checked apart from that.
 */
import { expect, test } from 'vitest';
import { sceneFrame } from '#core/frame/scene.ts';
import type { Point } from '#core/records/effects.ts';
import { clipSpace } from '../../stage/clip-space.ts';
import { selectTogether } from '../selection.ts';
import { session } from '../session.ts';
import { blindStage, clip, layer, openProject } from '../testing.ts';
import { alignClips, mirrorPicked, seenBounds, turnPicked } from './placements.ts';

const IDS = ['a', 'b'];
const CANVAS = { width: 1280, height: 720 };

const drawnCorners = () => IDS.flatMap((id) => clipSpace(id, sceneFrame(session.state, 0))!.corners);

function drawnMiddle(): Point {
  const drawn = drawnCorners();
  const middle = (axis: 'x' | 'y') => drawn.reduce((sum, corner) => sum + corner[axis], 0) / drawn.length;
  return { x: middle('x'), y: middle('y') };
}

/** Where the clips' corners are drawn, from the middle of them all. */
function corners(): Point[] {
  const { x: cx, y: cy } = drawnMiddle();
  return drawnCorners().map(({ x, y }) => ({ x: x - cx, y: y - cy }));
}

// The first pair shares the canvas, whose left edge is 0. The second shares the inside of the
// group, where the frame ends at 40 + 500 = 540.
test.each([
  ['a clip and the member', {}, 'left', 0],
  // They are seen within the frame alone, whose bottom lies on the left.
  ['two members', { groupId: 'g' }, 'bottom', 540],
] as const)(
  '%s of a turned, mirrored, smaller and cropped group are placed as one piece',
  (_, fields, side, edge) => {
    const turned = { x: 120, y: 60, scale: 0.5, rotation: 100, flipX: true };
    const frame = { x: 100, y: 40, width: 900, height: 500 };
    openProject(
      [
        clip('a', 0, 4, { placement: { x: -100, y: 30, scale: 0.1 }, ...fields }),
        clip('g', 0, 4, { group: true, dimensions: CANVAS, frame, placement: turned }),
        clip('b', 0, 4, { groupId: 'g', placement: { x: 90, y: -40, scale: 0.2, rotation: 15 } }),
      ],
      {},
      { stage: blindStage() },
    );
    session.expandedGroups.add('g');
    selectTogether([layer('b'), layer('a')]);
    // With y pointing down, a quarter turn takes a corner at (10, 0) to (0, 10).
    const edits: [edit: () => void, moved: (corner: Point) => Point][] = [
      [() => alignClips('left'), (corner) => corner],
      [() => mirrorPicked('x'), ({ x, y }) => ({ x: -x, y })],
      [() => turnPicked(90), ({ x, y }) => ({ x: -y, y: x })],
    ];
    for (const [edit, moved] of edits) {
      // Taken ahead of the edit, as each edit starts from what the one before it left.
      const wanted = corners().map(moved);
      edit();
      for (const [index, { x, y }] of corners().entries()) {
        expect(Math.hypot(x - wanted[index]!.x, y - wanted[index]!.y)).toBeLessThan(0.01);
      }
    }
    const places = (['right', 'centerX', 'left', 'bottom', 'centerY', 'top'] as const).map((mode) => {
      alignClips(mode);
      return drawnMiddle();
    });
    // The first three modes move the pair along x, the others along y.
    const [right, centerX, left, bottom, centerY, top] = places.map(({ x, y }, index) => (index < 3 ? x : y));
    expect([left! < centerX!, centerX! < right!, top! < centerY!, centerY! < bottom!]).not.toContain(false);
    alignClips('left');
    expect(seenBounds(IDS)[side]).toBeCloseTo(edge, 3);
  },
);
