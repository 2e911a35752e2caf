/*
 * Checks what reframeProject makes of clips, groups, effect ranges, shapes and text when a project
 * gets a new canvas, and where rectClip and outsideRects put rectangles. Each reframing test
 * builds a small project on a 1280×720 canvas and compares the result with worked numbers, or with
 * what visualBounds or sceneFrame told beforehand. The project is changed in place, so whatever
 * serves as the old state has to be read or cloned before the call. Many results also go through
 * savable, so that a reframed project is tested as a document too.
 */
import { describe, expect, it } from 'vitest';
import { visualBounds } from '../clips/placement.ts';
import { savable, testClip, testProject } from '../document/testing.ts';
import { sceneFrame } from '../frame/scene.ts';
import { normalizeShape } from '../graphics/shape/shapes.ts';
import type { EffectSegment } from '../records/effects.ts';
import type { Layer, Project } from '../records/project.ts';
import { BLANK_PNG, outsideRects, rectClip, reframeProject } from './reframe.ts';
import { reframeProject as resizeProject } from './resize-canvas.ts';

const upright = { width: 720, height: 1280 };
const placed = (x: number, y: number, scale: number, more = {}) => ({ placement: { x, y, scale, ...more } });
const range = (id: string, clipId: string, effect: object) => ({ id, clipId, start: 0, end: 1, effect });

/**
 * One track `t` with one lane holds all the ranges, so a clip with a range in that lane is given
 * `trackId: 't'` by its test.
 */
function project(layers: Layer[], effects: object[] = []): Project {
  return testProject(layers, { tracks: [{ id: 't', effectTracks: [{ id: 'fx', effects }] }] as never });
}

it('fits a wide picture into an upright canvas', () => {
  const wide = project([
    testClip('a', placed(0, 0, 1)),
    testClip('g', { group: true, dimensions: { width: 1280, height: 720 } }),
  ]);
  // The width limits the fit: 720 / 1280 = 0.5625, which makes the picture 720 × 0.5625 = 405 high
  // and leaves (1280 − 405) / 2 = 437.5 above it.
  const { k, to, notes } = reframeProject(wide, upright);
  expect([k, to, notes]).toEqual([0.5625, { x: 0, y: 437.5, width: 720, height: 405 }, []]);
  const [clip, group] = wide.layers;
  // The clip's scale is relative to its fit into the canvas. That fit shrinks by the same 0.5625
  // as the picture, so the scale stays 1.
  expect(clip!.placement).toEqual({ x: 0, y: 0, scale: 1 });
  // The stage takes the upright size, and the old stage covers only the middle of it. The group
  // therefore gets a frame, equal to `to`, that hides the rest.
  expect(group).toMatchObject({ frame: to, dimensions: upright, placement: { x: 0, y: 0, scale: 1 } });
  expect(savable(wide)).toMatchObject(upright);
});

it.each([
  ['by an agent', (wide: Project) => reframeProject(wide, { width: 2560, height: 1440 }).project],
  ['by a person', (wide: Project) => resizeProject(wide, { width: 2560, height: 1440 }).project],
])('keeps the size of an effect that a trim has hidden, on a canvas that is enlarged %s', (_, enlarge) => {
  const blur = { ...range('r', 'a', { preset: 'blur', blurTo: 10 }), enabled: true };
  const clip = testClip('a', { trackId: 't', trimmedEffects: [blur as EffectSegment] });
  const { layers, tracks } = enlarge(project([clip], [blur]));
  const seen = tracks![0]!.effectTracks![0]!.effects[0]!.effect;
  expect(seen.blurTo).toBe(20);
  // A trimmed range is kept on the clip and not in a lane, so the walk over the lanes doesn't
  // reach it. It must still end up with the same doubled blur as its twin there.
  expect(layers[0]!.trimmedEffects![0]!.effect).toEqual(seen);
});

it('leaves a group that goes on showing its whole stage without a frame, as it is opened again', () => {
  const larger = project([testClip('g', { group: true, dimensions: { width: 1280, height: 720 } })]);
  reframeProject(larger, { width: 2560, height: 1440 });
  // Both sides double, so the mapped frame is exactly the new stage, and reframeStage deletes a
  // full frame instead of storing it.
  expect(larger.layers[0]).not.toHaveProperty('frame');
});

it('moves every clip by one map, members of groups on their stage', () => {
  // Both ratios are 8/9 (800 / 900 and 640 / 720), so nothing needs centring. The middle of
  // `from`, (550, 360), lands on the middle of `to`, (450, 370), which gives the formulas below.
  const request = {
    width: 1000,
    height: 900,
    from: { x: 100, y: 0, width: 900, height: 720 },
    to: { x: 50, y: 50, width: 800, height: 640 },
  };
  const frame = { x: 200, y: 100, width: 1080, height: 500 };
  const clips = [
    testClip('a', placed(-300, 120, 0.4, { rotation: 30, flipX: true })),
    testClip('g', {
      group: true,
      frame,
      dimensions: { width: 1280, height: 720 },
      ...placed(40, -60, 0.5, { rotation: 90 }),
    }),
    testClip('m', { groupId: 'g', ...placed(100, 50, 0.3) }),
  ];
  const before = project(clips);
  // The copy keeps `before` at the old canvas size and placements, which visualBounds needs for
  // the old bounds.
  const after = structuredClone(before);
  reframeProject(after, request);
  const k = 8 / 9;
  savable(after);
  // What was seen of each clip of the canvas is seen at the mapped place.
  for (const index of [0, 1]) {
    const old = visualBounds(before.layers[index]!, undefined, before);
    const next = visualBounds(after.layers[index]!, undefined, after);
    expect(next.cx).toBeCloseTo((old.cx - 550) * k + 450, 2);
    expect(next.cy).toBeCloseTo((old.cy - 360) * k + 370, 2);
    expect(next.width).toBeCloseTo(old.width * k, 2);
  }
  // The whole stage is fitted into the new canvas.
  const member = visualBounds(after.layers[2]!, undefined, after);
  // Members follow the map of the stage, not that of the canvas: its factor is min(1000 / 1280,
  // 900 / 720) = 0.78125, so an offset of 100 becomes 78.125 from the new middle at 500. The
  // group's own scale makes up for the difference to 8/9.
  expect(member.cx - 500).toBeCloseTo((100 * 1000) / 1280, 2);
});

it('leaves the sharp spot of a blur on its picture', () => {
  const focus = { focusX: 0.3, focusY: 0.75 };
  const edited = project(
    [testClip('a', { trackId: 't', ...placed(0, 0, 1) }), testClip('area', { focus: focus as never })],
    [range('r', 'a', { preset: 'blur', blurMode: 'focus', ...focus })],
  );
  // Blurs of nodes inside other nodes are gathered too. The lists from before and after are
  // compared by position.
  const spots = () => {
    const { layers } = sceneFrame(savable(edited), 5);
    return layers.flatMap(({ children, blurs }) => [
      ...blurs!,
      ...(children?.layers ?? []).flatMap((node) => node.blurs!),
    ]);
  };
  // The old spots must be read here, as the call below changes `edited` itself. The factor is 300
  // / 600 = 200 / 400 = 0.5.
  const [k, before] = [0.5, spots()];
  const from = { x: 200, y: 300, width: 600, height: 400 };
  reframeProject(edited, { width: 1000, height: 900, from, to: { x: 50, y: 80, width: 300, height: 200 } });
  expect(spots()).toMatchObject(
    before.map(({ x, y, radius, feather }) => ({
      x: expect.closeTo((x! - 200) * k + 50, 1),
      y: expect.closeTo((y! - 300) * k + 80, 1),
      radius: radius! * k,
      feather: feather! * k,
    })),
  );
});

it('lets the dashes of a border run on evenly', () => {
  const size = { width: 100, height: 100 };
  const shape = normalizeShape({ ...size, strokeStyle: 'dash', strokeWidth: 5, strokeDashOffset: 10 });
  const edited = project(
    [testClip('a', { trackId: 't', dimensions: size, shape })],
    [range('r', 'a', { preset: 'shapeStyle', shapeDashOffsetTo: 70 })],
  );
  // The offset is measured in stroke widths. The canvas grows by 1.5, and if only one of the two
  // grew with it, or the range's target of 70 didn't keep up with the shape's own 10, this ratio
  // would jump.
  const place = () => {
    const { strokeDashOffset, strokeWidth } = sceneFrame(savable(edited), 12).layers[0]!.shape!;
    return strokeDashOffset! / strokeWidth;
  };
  const before = place();
  reframeProject(edited, { width: 1920, height: 1080 });
  expect(place()).toBeCloseTo(before);
});

it('scales what counts canvas pixels, and says what it had to limit', () => {
  const text = testClip('text', {
    text: { content: 'Text' } as never,
    effects: [range('slide', 'text', { preset: 'slide', strength: 8 }) as EffectSegment],
  });
  const edited = project(
    [
      testClip('a', { trackId: 't', shadow: { distance: 900 } as never, ...placed(6000, 0, 8) }),
      testClip('b', { trackId: 't', timing: { start: 1, end: 2 } }),
      text,
    ],
    [
      range('r', 'a', { preset: 'blur', blurFrom: 10, blurTo: 80 }),
      range('s', 'b', {
        preset: 'move',
        moveDistance: 100,
        movePath: {
          type: 'bezier',
          controls: [
            { x: 1, y: 2 },
            { x: 3, y: 4 },
          ],
        },
      }),
    ],
  );
  edited.tracks![0]!.effectTracks![0]!.effects[1]!.start = 1;
  // Without `to`, the 640×360 area fills the whole canvas, so k is 2. The area lies in the middle,
  // so offsets from the centre simply double.
  const { notes } = reframeProject(edited, {
    width: 1280,
    height: 720,
    from: { x: 320, y: 180, width: 640, height: 360 },
  });
  const saved = savable(edited);
  // Clips are reframed before the lanes, so the note on the blur of clip a comes after that on the
  // text. Doubled values within their limits, such as blurFrom 20, give no note.
  expect(notes).toEqual([
    'clip a: scale 16 is outside 0.05–10 and was clamped (its size changes)',
    'clip a: distance 1800 is outside 0–1000 and was clamped',
    'clip text: strength 16 is outside 0–10 and was clamped',
    'clip a: blurTo 160 is outside 0–100 and was clamped',
  ]);
  // Only the scale was clamped; the place still follows the map, 6000 × 2.
  expect(saved.layers[0]!.placement.x).toBe(12000);
  expect(edited.layers.find((layer) => layer.id === 'text')!.text!.layoutWidth).toBe(1280);
});

it('shows the whole stage of a group that lies outside the new canvas', () => {
  const frame = { x: 0, y: 0, width: 16, height: 720 };
  const edited = project([testClip('g', { group: true, frame, dimensions: { width: 1280, height: 720 } })]);
  // The stage shrinks by min(64 / 1280, 64 / 720) = 0.05, so the frame would be 16 × 0.05 = 0.8
  // wide. That is below MIN_FRAME and counts as showing nothing.
  const { notes } = reframeProject(edited, { width: 64, height: 64 });
  expect(notes[0]).toBe('group g shows nothing of the new canvas; its frame is the whole stage');
  savable(edited);
});

it.each([
  [{ width: 63, height: 100 }, 'reframe needs integer "width" and "height"'],
  [{ ...upright, from: { x: 0 } }, '"from" is {x, y, width, height} in old canvas pixels'],
  [{ ...upright, to: [] }, '"to" is {x, y, width, height} in new canvas pixels'],
])('refuses %j', (request, message) => {
  const edited = project([]);
  expect(() => reframeProject(edited, request as never)).toThrow(message);
  // All checks come before the first change, so a refused request leaves the project equal to a
  // newly built one.
  expect(edited).toEqual(project([]));
});

describe('rectangles as clips', () => {
  const canvas = { width: 1280, height: 720 };

  it('lie exactly where they should', () => {
    // The centre of the strip lies at y 50, which is 50 − 360 = −310 from the middle of the
    // canvas. The fit factor is 0.8 here, so a scale of 1 / 0.8 = 1.25 restores the full 1280.
    const clip = rectClip(canvas, { x: 0, y: 0, width: 1280, height: 100, fill: '#123456' });
    expect(clip).toMatchObject({
      src: BLANK_PNG,
      dimensions: { width: 1280, height: 100 },
      placement: { x: 0, y: -310, scale: 1.25 },
    });
    const [saved] = testProject([testClip('a', clip as never)]).layers;
    expect(visualBounds(saved!)).toMatchObject({ left: 0, right: 1280, top: 0, bottom: 100 });
    // The width of 1.4 is rounded to one pixel, so the scale is taken from the longer side. Taken
    // from the width, it would stretch the line to 300 × 1.4 = 420.
    const line = testClip('b', rectClip(canvas, { x: 10, y: 100, width: 1.4, height: 300 }) as never);
    const { top, bottom } = visualBounds(testProject([line]).layers[0]!);
    expect(bottom - top).toBeCloseTo(300, 2);
    // Both sides round up to one pixel, and the scale that shrinks this to 0.3 falls below
    // MIN_SCALE.
    expect(() => rectClip(canvas, { x: 0, y: 0, width: 0.03, height: 0.3 })).toThrow('rect is too small');
  });

  it('cover what lies outside the picture', () => {
    const { to } = reframeProject(project([]), upright);
    // Each gap is 437.5 high and is rounded up to 438. The extra half pixel goes past the edge of
    // the canvas, so the strips still meet the picture exactly.
    expect(outsideRects(upright, to)).toEqual([
      { x: 0, y: -0.5, width: 720, height: 438 },
      { x: 0, y: 842.5, width: 720, height: 438 },
    ]);
    // The picture reaches past both sides, and the 0.01 left at the bottom is thinner than
    // THINNEST_STRIP.
    expect(outsideRects(canvas, { x: -5, y: 0, width: 2000, height: 719.99 })).toEqual([]);
    // The strips run the full length of the canvas and overlap in the corners. Their order is
    // above, below, left, right.
    expect(outsideRects(canvas, { x: 3, y: 50, width: 10, height: 10 })).toEqual([
      { x: 0, y: 0, width: 1280, height: 50 },
      { x: 0, y: 60, width: 1280, height: 660 },
      { x: 0, y: 0, width: 3, height: 720 },
      { x: 13, y: 0, width: 1267, height: 720 },
    ]);
  });
});
