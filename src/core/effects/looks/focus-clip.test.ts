/*
 * Follows a focus clip from its stored settings to the blur at a frame. The settings are completed
 * or refused first, then a small project with one such clip is built and asked for its pass at
 * chosen frames. The cases cover blur values that run over the clip's length, starts that miss the
 * frame grid, and moves or zooms that carry the circle along.
 */
import { describe, expect, test } from 'vitest';
import { testClip, testProject } from '../../document/testing.ts';
import type { Effect } from '../../records/effects.ts';
import type { Layer } from '../../records/project.ts';
import { defaultFocusFeather, focusSegment, normalizeFocus } from './focus-clip.ts';
import { focusPass } from './focus-pass.ts';

describe('the settings of a focus clip', () => {
  test('are those of a blur in focus mode', () => {
    expect(normalizeFocus({})).toEqual({
      preset: 'blur',
      strength: 1,
      speed: 1,
      fade: 0.35,
      blurMode: 'focus',
    });
  });

  // An array fails the record check itself, while the other two are records whose given field
  // contradicts the fixed pair of preset and mode.
  test.each([
    [[], 'Invalid focus clip'],
    [{ preset: 'zoom' }, 'Invalid focus clip mode'],
    [{ blurMode: 'gaussian' }, 'Invalid focus clip mode'],
  ])('refuse %j', (value, message) => {
    expect(() => normalizeFocus(value)).toThrow(message);
  });
});

// The border is the largest of 80, 0.8 times the radius and 6 times the blur, and at most 1000.
// Radius 100 with blur 30 gives max(80, 80, 180) = 180, and radius 2000 would give 1600 but stops
// at 1000.
test.each([
  [0, undefined, 80],
  [200, undefined, 160],
  [100, 30, 180],
  [2000, undefined, 1000],
])('a focus of radius %f and blur %s gets a border of %f', (radius, amount, expected) => {
  expect(defaultFocusFeather(radius, amount)).toBe(expected);
});

describe('the blur at a frame', () => {
  // Builds the project once and returns a function of the frame, so one case can probe several
  // frames of the same clip. The optional effect range covers just the first second of the clip.
  const focused = (
    focus: Partial<Effect>,
    effect?: Partial<Effect>,
    timing: Layer['timing'] = { start: 0, end: 2 },
  ) => {
    const project = testProject([testClip('f', { focus: focus as never })]);
    Object.assign(project.layers[0]!, { timing });
    if (effect) {
      const range = {
        id: 'r',
        start: 0,
        end: 1,
        enabled: true,
        effect: { strength: 1, speed: 1, fade: 0, ...effect },
      };
      project.layers[0]!.effects = [range as never];
    }
    return (frame: number) => focusPass(project.layers[0]!, frame, project);
  };

  test('goes from the first frame’s value to the last one’s', () => {
    const at = focused({ blurFrom: 10, blurTo: 30 });
    // Two seconds hold the frames 0 to 59, so the last value is reached at 59 and not at 60.
    // Frames outside the clip keep the value of the nearer end.
    expect([-5, 0, 59, 90].map((frame) => at(frame).amount)).toEqual([10, 10, 30, 30]);
    expect(at(0)).toMatchObject({ x: 640, y: 360, radius: 160, feather: 80 });
  });

  test.each([
    ['between two frames', { start: 10.4 / 30, end: 70.4 / 30 }, 10],
    [
      'before the timeline, as in a group',
      { start: -20.4 / 30, end: 39.6 / 30, preRoll: true as const },
      -20,
    ],
  ])('does so also where the clip begins %s', (_, timing, first) => {
    const at = focused({ blurFrom: 10, blurTo: 30 }, undefined, timing);
    // A start at frame 10.4 counts as frame 10 and one at -20.4 as frame -20. Both clips still
    // last 60 frames, hence `first + 59` for the final value.
    expect([first, first + 59].map((frame) => at(frame).amount)).toEqual([10, 30]);
  });

  test('follows the clip’s own moves and zooms', () => {
    const moved = focused({}, { preset: 'move', moveAngle: 0, moveDistance: 100, moveHold: true });
    // Frame 45 lies after the range's end at one second, so the hold is what keeps the full 100
    // pixels: 640 + 100 = 740.
    expect(moved(45)).toMatchObject({ x: expect.closeTo(740), y: expect.closeTo(360), radius: 160 });
    const zoomed = focused({}, { preset: 'zoom', zoomFrom: 1, zoomTo: 2, zoomHold: true });
    // Radius and border both grow by the zoom's scale of 2, from 160 to 320 and from 80 to 160,
    // while the centre stays put.
    expect(zoomed(45)).toMatchObject({
      x: expect.closeTo(640),
      radius: expect.closeTo(320),
      feather: expect.closeTo(160),
    });
  });

  test('lasts to the end of the project where the clip does', () => {
    // An `end` of null stands for the end of the project, here the 10 seconds passed as the second
    // argument.
    const clip = { id: 'f', focus: normalizeFocus({}), timing: { start: 1, end: null } };
    expect(focusSegment(clip, 10)).toMatchObject({
      id: 'f',
      clipId: 'f',
      start: 1,
      end: 10,
      focusClip: true,
    });
    expect(focusSegment({ id: 'a' }, 10)).toBeUndefined();
  });
});
