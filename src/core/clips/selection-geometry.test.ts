/*
 * Checks the group operations on placements, whose x and y count from the canvas centre, whereas
 * anchors and centres are given in pixels from its top left corner. Thus `middle` is the point
 * where a placement has x and y of 0.
 */
import { describe, expect, test } from 'vitest';
import type { Layer, Placement } from '../records/project.ts';
import {
  flipGroup,
  groupBounds,
  groupMembers,
  moveGroup,
  rotateGroup,
  scaleGroup,
} from './selection-geometry.ts';

const canvas = { width: 1280, height: 720 };
const middle = { x: 640, y: 360 };
const place = (x: number, y: number, more: Partial<Placement> = {}): Placement => ({
  x,
  y,
  scale: 1,
  ...more,
});
const placed = (...placements: Placement[]) =>
  new Map(placements.map((placement, index) => [`${index}`, placement]));

test('the box around several clips counts how they are turned', () => {
  const clip = (placement: Placement) => ({ placement, src: '', dimensions: { width: 1024, height: 512 } });
  // The first clip measures 512 by 256 and, turned by 90 degrees, reaches 128 sideways and 256 up.
  // The second is 102.4 wide around 740 and sets the right edge.
  expect(
    groupBounds(
      [clip(place(0, 0, { scale: 0.5, rotation: 90 })), clip(place(100, 0, { scale: 0.1 }))],
      canvas,
    ),
  ).toMatchObject({
    left: expect.closeTo(640 - 128),
    right: expect.closeTo(740 + 51.2),
    top: expect.closeTo(360 - 256),
    cy: expect.closeTo(360),
  });
});

test('clips move together, each only as far as it may', () => {
  const moved = moveGroup(placed(place(0, 0), place(10, 5)), 100000, 1, canvas);
  // The limit of 13440 is 10.5 canvas widths. It applies to each clip alone, so the horizontal gap
  // of 10 is lost.
  expect([...moved.values()]).toEqual([place(13440, 1), place(13440, 6)]);
});

describe('scaling', () => {
  // One factor serves all clips, cut to what the tightest allows: scale 2 may grow only 5 times to
  // reach 10, so scale 1 ends at 5.
  test.each([
    [[1, 2], 100, [5, 10]],
    [[1, 0.1], 0.01, [0.5, 0.05]],
    [[3, 0.7], 1000, [10, expect.closeTo(7 / 3)]],
  ])('%j by %f ends at %j', (scales, factor, expected) => {
    const result = scaleGroup(
      placed(...scales.map((scale) => place(0, 0, { scale }))),
      factor,
      middle,
      canvas,
    );
    expect(Array.from(result.values(), ({ scale }) => scale)).toEqual(expected);
  });

  test('leaves the anchor where it is', () => {
    // The anchor is at offset 100, so the second clip goes to 100 + (0 - 100) * 2 = -100.
    const result = scaleGroup(placed(place(100, 0), place(0, 0)), 2, { x: 740, y: 360 }, canvas);
    expect(Array.from(result.values(), ({ x }) => x)).toEqual([100, -100]);
  });
});

test('turning moves the centres and adds to each rotation', () => {
  const turned = rotateGroup(
    placed(place(-100, 0), place(100, 0, { rotation: 170 }), place(0, 0, { rotation: 90 })),
    90,
    middle,
    canvas,
  );
  // 170 + 90 = 260 wraps to -100.
  expect([...turned.values()]).toEqual([
    place(expect.closeTo(0), -100, { rotation: 90 }),
    place(expect.closeTo(0), 100, { rotation: -100 }),
    place(0, 0, { rotation: 180 }),
  ]);
});

test('mirroring twice gives the placements back', () => {
  const start = placed(place(20, 5, { rotation: 30 }), place(0, 0));
  // The axis lies at offset 50, which takes x from 20 to 2 * 50 - 20 = 80.
  const once = flipGroup(start, 'x', { x: 690, y: 360 }, canvas);
  expect(once.get('0')).toEqual(place(80, 5, { rotation: -30, flipX: true }));
  expect(flipGroup(once, 'x', { x: 690, y: 360 }, canvas)).toEqual(start);
});

test('clips without a group are no group', () => {
  // Clip a has no groupId, so comparing it with undefined alone would wrongly match.
  const clips = [{ id: 'a' }, { id: 'b', groupId: 'g' }] as Layer[];
  expect(groupMembers(clips, undefined)).toEqual([]);
  expect(groupMembers(clips, 'g')).toEqual([clips[1]]);
});
