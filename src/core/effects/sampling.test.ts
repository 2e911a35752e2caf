/*
 * Runs sampleLayerEffects on small one-clip projects and checks the whole sample it returns:
 * visibility, local frame, style, warps and lights. The project helper turns short range fields
 * into a clip with a list of effects, and at asks for that clip's sample at one frame. Times are
 * in seconds at 30 fps and range ends are exclusive, so the expected numbers follow from frame
 * counts. Except inside the indexing pass of the last test, samples are computed anew, so a
 * project may be changed between two calls.
 */
import { expect, it } from 'vitest';
import { withProjectIndex } from '../clips/project-index.ts';
import { testClip, testProject } from '../document/testing.ts';
import type { Effect, LayerSample } from '../records/effects.ts';
import type { Layer, Project } from '../records/project.ts';
import { sampleLayerEffects } from './sampling.ts';

type RangeFields = { start?: number; end?: number; enabled?: boolean } & Partial<Effect>;

/** A project of 10 s at 30 fps with one clip, whose own list holds these ranges. */
function project(fields: Parameters<typeof testClip>[1], ...ranges: RangeFields[]): Project {
  const effects = ranges.map(({ start = 0, end = 10, enabled = true, ...effect }) => ({
    start,
    end,
    enabled,
    effect,
  }));
  // Without ranges the clip still gets an empty list, which counts as a list and switches off the
  // motion of its single effect.
  return testProject([testClip('a', { effects, ...fields } as Partial<Layer>)]);
}

function at(frame: number, { layers, tracks, durationInFrames, fps }: Project): LayerSample {
  return sampleLayerEffects(frame, durationInFrames, fps, layers[0]!, tracks);
}

const IDENTITY = 'translate(0px, 0px) rotate(0deg) scale(1, 1)';

it('shows a clip in its time, on a track that is shown', () => {
  const plain = project({ timing: { start: 1, end: 2 } });
  // Seconds 1 to 2 are frames 30 to 59; frame 60 is already outside.
  expect([29, 30, 59, 60].map((frame) => at(frame, plain).active)).toEqual([false, true, true, false]);
  expect(at(0, plain)).toEqual({
    active: false,
    localFrame: -30,
    display: { start: 30, end: 60, duration: 30 },
    style: { opacity: 0, transform: '', transformOrigin: '50% 50%' },
    warps: [],
    light: null,
    lights: [],
  });
  expect(at(30, plain).style).toEqual({
    opacity: 1,
    transform: IDENTITY,
    transformOrigin: '50% 50%',
    blur: 0,
    blurs: [],
  });
  plain.tracks = [{ id: 'a', name: 'a', visible: false }];
  expect(at(30, plain).active).toBe(false);
});

it('ends a video that plays once with its source', () => {
  const video = { end: 2, speed: 2, loop: false, oneShot: true as const };
  // Two seconds of source at double speed last 1 s, so the 150 frames of the timing are cut to 30.
  expect(at(0, project({ timing: { start: 0, end: 5 }, video })).display).toEqual({
    start: 0,
    end: 30,
    duration: 30,
  });
  expect(at(0, project({ timing: { start: 0, end: 5 }, video: { ...video, loop: true } })).display.end).toBe(
    150,
  );
});

it('draws the older single effect only without a list of ranges', () => {
  const effect = { preset: 'wobble-v2', strength: 1, speed: 1, fade: 0 } as const;
  const older = project({ effect });
  // The list has to be missing, not just empty, for the single effect to draw its warp.
  delete older.layers[0]!.effects;
  expect(at(30, older).warps).toHaveLength(1);
  expect(at(30, project({ effect })).warps).toEqual([]);
  // Its fades go on all the same.
  const fading = {
    preset: 'float',
    strength: 1,
    speed: 1,
    fade: 0,
    startAnimation: 'fade',
    startDuration: 1,
  } as const;
  // Frame 15 is halfway through a fade of 30 frames, while the float motion gives way to the empty
  // list.
  expect(at(15, project({ effect: fading })).style).toMatchObject({ opacity: 0.5, transform: IDENTITY });
});

it('lets entries and exits rule the whole clip', () => {
  const opacities = (frames: number[], value: Project) =>
    frames.map((frame) => at(frame, value).style.opacity);
  // The extra 11/30 s makes the range frames 60 to 70: eleven frames have ten steps, so frame 65
  // is exactly half and frame 70 complete.
  const entry = project({}, { preset: 'enter', start: 2, end: 2 + 11 / 30 });
  expect(opacities([0, 59, 60, 65, 70, 299], entry)).toEqual([0, 0, 0, 0.5, 1, 1]);
  const exit = project({}, { preset: 'exit', start: 2, end: 2 + 11 / 30 });
  // Before its start an exit leaves the clip alone; from frame 71 on it keeps the clip hidden.
  expect(opacities([0, 60, 65, 70, 71, 299], exit)).toEqual([1, 1, 0.5, 0, 0, 0]);
});

it('joins motions in the order in which they surround the picture', () => {
  const moved = project(
    { placement: { x: 0, y: 0, scale: 1 } },
    { preset: 'move', start: 0, end: 1, moveOrient: true, moveAngle: 270 },
    { preset: 'zoom', start: 0, end: 1, zoomTo: 2 },
    { preset: 'rotate', start: 0, end: 1, rotateTo: 90 },
    { preset: 'frameZoom', start: 0, viewInstant: true },
    { preset: 'float', enabled: false },
    { preset: 'blur', start: 1, end: 2 },
  );
  // Move, zoom and rotate ended at frame 30 but keep their end states. The first identity is the
  // clip's own transform, placed inside the move; the last comes from the blur range, which
  // layRange appends. Of the two turns, the first orients the clip along its move and the second
  // is the rotate range.
  expect(at(30, moved).style).toMatchObject({
    transform: `translate(0px, 200px) ${IDENTITY} translate(0%, 0%) scale(2) rotate(90deg) rotate(90deg) ${IDENTITY}`,
    view: { zoom: 1.5, x: 0.5, y: 0.5 },
    blur: 10,
  });
});

it('reads blurs, colours and keys of the ranges that run', () => {
  const looks = project(
    {},
    { preset: 'blur', end: 1, blurFrom: 0, blurTo: 29, blurMode: 'motion' },
    { preset: 'blur', animation: { blurAngle: [{ time: 0, value: 45, curve: 'linear' }] } },
    { preset: 'color', brightness: 0.2 },
    { preset: 'color', brightness: 0.1, lut: 'lut-a' },
    { preset: 'key' },
    { preset: 'key', end: 1, keyColor: '#0000ff', keySpill: 0 },
  );
  const { style } = at(10, looks);
  // The first blur rises by 1 a frame, 29 over 29 steps, and gives 10 here; the second adds its
  // default 10.
  expect(style.blur).toBeCloseTo(20, 9);
  expect(style.blurs).toMatchObject([
    { mode: 'motion', strength: 1, maximum: 40 },
    { amount: 10, mode: 'gaussian', angle: 45, x: 0.5, radius: 160, feather: 80 },
  ]);
  expect(style.grade!.brightness).toBeCloseTo(0.3, 9);
  expect(style.grade!.lut).toBe('lut-a');
  // Of several running keys the last in the list wins; once it ends at frame 30, the earlier one
  // with the default colour takes over.
  expect(style.key).toEqual({ color: [0, 0, 1], similarity: 0.3, smoothness: 0.1, spill: 0 });
  expect(at(30, looks).style.key!.color).toEqual([0, 1, 0]);
  // Opposite hues cancel out, and a correction that changes nothing leaves no grade at all.
  const neutral = project({}, { preset: 'color', hue: 20 }, { preset: 'color', hue: -20 });
  expect(at(0, neutral).style).not.toHaveProperty('grade');
});

it('fades pictures by colour-and-opacity ranges', () => {
  const faded = project(
    {},
    { preset: 'shapeStyle', end: 1, shapeFillOpacityFrom: 1, shapeFillOpacityTo: 0.25 },
  );
  // A clip without a shape takes the fill opacity as its own opacity, and the end state holds
  // after the range.
  expect([29, 200].map((frame) => at(frame, faded).style.opacity)).toEqual([0.25, 0.25]);
});

it('lights a clip with at most four lights and fades them', () => {
  const light = { preset: 'light' as const, light: { intensity: 1 } as Effect['light'] };
  const lit = project(
    {},
    ...Array.from({ length: 5 }, (_, i) => ({ ...light, lightSource: `lamp${i}`, lightFade: i })),
  );
  const { light: main, lights } = at(14, lit);
  expect(lights.map(({ source }) => source)).toEqual(['lamp0', 'lamp1', 'lamp2', 'lamp3']);
  // Frame 14 counts as 15 frames of light, or 0.5 s: no fade gives 1, a fade of 1 s gives 0.5 and
  // one of 2 s gives 0.25.
  expect(lights.slice(0, 3).map(({ intensity }) => intensity)).toEqual([1, 0.5, 0.25]);
  expect(main).toBe(lights[0]);
});

it('picks the cell of a sprite sheet', () => {
  const sprite = {
    columns: 2,
    rows: 2,
    count: 4,
    fps: 30,
    actions: [{ id: 'run', name: 'Run', from: 2, to: 3 }],
  };
  const sheet = project({ sprite }, { preset: 'sprite', start: 1, end: 2, spriteAction: 'run' });
  // Before the range the whole sheet plays, so frame 1 shows cell 1. From frame 30 the action
  // loops over cells 2 and 3.
  expect([1, 30, 31, 32].map((frame) => at(frame, sheet).style.spriteFrame)).toEqual([1, 2, 3, 2]);
});

it('computes one sample for all who ask in one pass', () => {
  const value = project({}, { preset: 'float' });
  withProjectIndex(() => {
    const first = at(5, value);
    expect(at(5, value)).toBe(first);
    // Only the last sample of each clip is kept, so another frame replaces it.
    expect(at(6, value)).not.toBe(first);
  });
  expect(at(5, value)).not.toBe(at(5, value));
});
