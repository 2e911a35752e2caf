/*
 * Checks what becomes of effects when their clip is cut or trimmed, above all that the picture
 * stays the same at each frame that is kept. `titled` builds the project, `look` reduces a frame
 * to numbers, and `split` or a trim runs `dealEffects`, which changes that same project in place.
 * Whatever is to be compared must therefore be sampled before the cut. The last tests look at the
 * ranges and effects themselves, or only at whether the result can still be saved.
 */
import { expect, test } from 'vitest';
import { parseTransform } from '../base/matrix.ts';
import { layerBounds } from '../clips/placement.ts';
import { clipSpan } from '../clips/time-span.ts';
import { savable, testClip, testProject } from '../document/testing.ts';
import { bindEffectTracks } from '../effects/effect-tracks.ts';
import { sampleLayer } from '../effects/sampling.ts';
import type { Effect } from '../records/effects.ts';
import type { Project } from '../records/project.ts';
import { splitVideoClip } from './clip-cuts.ts';
import { dealEffects, partsInPlace } from './deal-effects.ts';

type Range = [start: number, end: number, effect: Partial<Effect>];

/** A text from 0 s to 10 s, each of its effects on a lane of its own. */
function titled(ranges: readonly Range[]): Project {
  // The ranges share the id `r`, which works across lanes: a piece of the second part gets a name
  // that is free among the ranges of its own lane only.
  const effectTracks = ranges.map(([start, end, effect], index) => ({
    id: `lane${index}`,
    effects: [{ id: 'r', clipId: 'a', start, end, effect }],
  }));
  const clip = testClip('a', {
    trackId: 'a',
    timing: { start: 0, end: 10 },
    dimensions: { width: 100, height: 50 },
    placement: { x: 0, y: 0, scale: 0.1 },
    text: { content: 'a' } as never,
  });
  return savable(testProject([clip], { tracks: [{ id: 'a', effectTracks }] as never }));
}

function split(project: Project, cut: number): void {
  const clip = project.layers[0]!;
  // `partsInPlace` reads the times from the clips, so both parts must exist before the effects are
  // dealt. The layers have to follow, or the pieces bound to `b` would name a clip that the
  // project lacks.
  const [left, right] = splitVideoClip(clip, cut, project.fps, 'b');
  dealEffects(project, clip, partsInPlace(project, left, right));
  project.layers = [left, right];
}

const rangesOf = ({ tracks }: Project) =>
  tracks![0]!.effectTracks!.flatMap((lane) =>
    lane.effects.map(({ clipId, start, end, effect }) => [clipId, effect.preset, start, end]),
  );

const linear = (...values: [time: number, value: number][]) =>
  values.map(([time, value]) => ({ time, value, curve: 'linear' as const }));
const pose = (t: number, zoom: number) => ({ t, zoom, x: 0.4, y: 0.5 });

/** Where the clip's picture lies at a frame and which part of it shows, how opaque and how blurred it is. */
function look(project: Project, frame: number): number[] {
  const { durationInFrames, fps, layers, tracks } = project;
  const samples = layers.map((clip) => ({
    clip,
    ...sampleLayer(frame, durationInFrames, fps, clip, tracks),
  }));
  // After a cut there are two layers, and the one active at this frame counts. If neither were,
  // the destructuring would throw, so a gap at the cut fails the test too.
  const { clip, style, light } = samples.find((sample) => sample.active)!;
  const { transform, view, opacity, blur = 0 } = style;
  const { zoom, x } = view ?? { zoom: 1, x: 0.5 };
  const { cx, cy, width, height } = layerBounds(clip, clip.placement, project);
  const [a, b, c, d, right, down] = parseTransform(transform, width, height);
  // The shift is added to the centre of the clip's box, which gives a place on the canvas. So it
  // makes no difference whether a part holds an offset in its placement or in its transform.
  return [
    ...[a, b, c, d, right + cx, down + cy],
    zoom,
    x,
    opacity,
    blur,
    light?.angle ?? 0,
    light?.intensity ?? 0,
  ];
}

const path = {
  type: 'bezier' as const,
  controls: [
    { x: 0, y: 90 },
    { x: 50, y: 90 },
  ],
};
const keyed = { rotation: linear([0, 0], [1, 40], [3, -20]) };
/**
 * `t` is a share of the range: in a range from 3 s to 7 s, the key at 0.25 lies at 4 s, just where
 * one case below cuts.
 */
const viewKeys = [pose(0, 1), pose(0.25, 3), pose(1, 2)];

// Each row gives a name, the second of the cut and the ranges. Inside a range, `cutRange` keeps
// count of what is missing: 3 to 7 cut at 4 becomes 3 to 4 with `after` 3, and 4 to 7 with
// `before` 1. A range that is over may leave a hold of one frame in the second part: for 1 to 2
// cut at 4, `piecesFor` gives it `before` 3 and `until` -2, and an `until` of zero or less marks
// it as past.
test.each<[string, number, ...Range[]]>([
  ['after a zoom', 4, [1, 2, { preset: 'zoom', zoomTo: 1.2, zoomAnchor: 'top' }]],
  ['after a zoom that has gone back', 4, [1, 2, { preset: 'zoom', zoomTo: 1.2, zoomHold: false }]],
  ['after a move along a path', 4, [1, 2, { preset: 'move', moveOrient: true, movePath: path }]],
  [
    'after two moves',
    4,
    [1, 2, { preset: 'move' }],
    [2, 3, { preset: 'move', moveAngle: 90, repeat: { mode: 'pingpong', count: 1 } }],
  ],
  ['after a turn by keys', 4, [1, 3, { preset: 'rotate', animation: keyed }]],
  ['after a camera by keys', 4, [1, 2, { preset: 'frameZoom', viewHold: true, viewKeys }]],
  ['after an opacity', 4, [1, 2, { preset: 'shapeStyle', shapeFillOpacityTo: 0.3 }]],
  ['in a zoom', 4, [1, 2, { preset: 'zoom', zoomTo: 0.5 }], [3, 7, { preset: 'zoom', zoomTo: 2 }]],
  ['in the middle of a smooth zoom', 5, [3, 7, { preset: 'zoom', zoomTo: 2, curve: 'smooth' }]],
  ['in a straight move', 4, [3, 7, { preset: 'move', moveAngle: 30 }]],
  ['in a turn', 4, [3, 7, { preset: 'rotate' }]],
  ['in a move along a path', 4, [3, 7, { preset: 'move', moveOrient: true, movePath: path }]],
  ['in a camera’s way', 4, [3, 7, { preset: 'frameZoom', viewToZoom: 3, viewToX: 0.8, viewHold: true }]],
  ['at a key of a camera', 4, [3, 7, { preset: 'frameZoom', viewKeys }]],
  ['among keys', 5, [3, 7, { preset: 'rotate', animation: keyed, animationDuration: 3 }]],
  ['under a turning light', 5, [3, 7, { preset: 'light', lightAngleMode: 'ramp', lightTurn: 30 }]],
  ['in a change of blur', 5, [3, 7, { preset: 'blur', blurFrom: 0, blurTo: 20 }]],
  ['in a second move', 5, [1, 2, { preset: 'move' }], [3, 7, { preset: 'move', moveAngle: 90 }]],
  [
    'after two moves that have turned it',
    8,
    [1, 2, { preset: 'move', moveOrient: true }],
    [3, 7, { preset: 'move', moveAngle: 90, moveOrient: true }],
  ],
  [
    'where another zoom begins',
    4,
    [1, 2, { preset: 'zoom', zoomTo: 2 }],
    [4, 6, { preset: 'zoom', zoomFrom: 0.5, zoomTo: 1 }],
  ],
  [
    'in a zoom towards another side',
    5,
    [1, 2, { preset: 'zoom', zoomTo: 2, zoomAnchor: 'left' }],
    [3, 7, { preset: 'zoom', zoomTo: 1, zoomAnchor: 'bottom' }],
  ],
  ['in a blur that only has an end', 5, [3, 7, { preset: 'blur', blurTo: 0 }]],
  ['in an opacity that only has an end', 5, [3, 7, { preset: 'shapeStyle', shapeFillOpacityTo: 0.3 }]],
  [
    'after an opacity and a colour',
    5,
    [1, 2, { preset: 'shapeStyle', shapeFillOpacityTo: 0.3 }],
    [3, 4, { preset: 'shapeStyle', shapeFillTo: '#ff0000' }],
  ],
])('a clip looks as before when it is cut %s', (_, cut, ...ranges) => {
  const project = titled(ranges);
  const frames = Array.from({ length: 300 }, (__, frame) => frame);
  const before = frames.map((frame) => look(project, frame));
  split(project, cut);
  savable(project);
  for (const frame of frames) {
    look(project, frame).forEach((value, index) => {
      // The frame is the message, so a failure tells where the look changed.
      expect(Math.abs(value - before[frame]![index]!), `${frame}`).toBeLessThan(1e-6);
    });
  }
});

test('a clip that is trimmed keeps the look of each frame that stays, and drawn out again that of all', () => {
  const project = titled([
    [1, 2, { preset: 'zoom', zoomTo: 2 }],
    [3, 7, { preset: 'zoom', zoomTo: 3, curve: 'smooth' }],
    [0, 10, { preset: 'float' }],
    [2, 9, { preset: 'rotate', animation: keyed }],
    [1, 2, { preset: 'blur', blurFrom: 0, blurTo: 20 }],
    [8, 9, { preset: 'zoom', zoomTo: 2 }],
    [9, 10, { preset: 'blur', blurFrom: 20 }],
  ]);
  const frames = Array.from({ length: 300 }, (_, frame) => frame);
  const before = frames.map((frame) => look(project, frame));
  const clip = project.layers[0]!;
  const trim = (start: number, end: number) => {
    // The former span has to be read before the new timing replaces it. Passing it as `was` is
    // what makes `dealEffects` treat this as a trim, which can show hidden motion again.
    const was = clipSpan(clip, 10);
    clip.timing = { start, end };
    dealEffects(project, clip, partsInPlace(project, clip), { was });
    bindEffectTracks(project.tracks!, project.layers, 10, 30);
    savable(project);
    // Only frames inside the new span have a clip to look at; 5 to 6 checks frames 150 to 179.
    for (const frame of frames.slice(start * 30, end * 30)) {
      expect(look(project, frame), `${frame}`).toEqual(
        before[frame]!.map((value) => expect.closeTo(value, 6)),
      );
    }
  };
  // Two trims inwards, then two outwards. At 5 to 6 the zoom from 3 to 7 has lost 2 s before and 1
  // s after, and ranges such as 8 to 9 lie wholly outside. Drawn out to 2 to 8, that zoom gets
  // back just those 2 s and 1 s, not all the new room.
  trim(1, 8);
  trim(5, 6);
  trim(2, 8);
  trim(0, 10);
  const ranges = project.tracks![0]!.effectTracks!.flatMap((lane) => lane.effects);
  // A whole range carries no `motion`, so one found here would be a piece that did not grow back
  // or a hold left over.
  expect(ranges.filter(({ motion }) => motion)).toEqual([]);
});

test('an effect that has reached its limits can be cut and saved', () => {
  const project = titled([
    [1, 3, { preset: 'rotate', rotateFrom: 9900 }],
    // 182.6 + (-200 - 182.6) is a little less than -200.
    [1, 3, { preset: 'shapeStyle', shapeDashOffsetFrom: 182.6, shapeDashOffsetTo: -200 }],
  ]);
  split(project, 2);
  // There is no `expect`: the test passes as long as nothing throws.
  savable(project);
});

test.each(['enabled', 'visible'])(
  'a hidden zoom (%s) is cut as a shown one, and neither changes the other',
  (field) => {
    // `order` names the lane under test first. Hidden, it is cut beside the other, shown zoom;
    // shown, it is cut alone. Equal effects mean that the hidden one took nothing over from its
    // neighbour.
    const zooms = (isShown: boolean, ...order: number[]) => {
      const project = titled([
        [1, 7, { preset: 'zoom', zoomTo: 2 }],
        [2, 6, { preset: 'zoom', zoomTo: 0.5 }],
      ]);
      const lanes = project.tracks![0]!.effectTracks!;
      const [lane, other] = order.map((index) => lanes[index]!);
      Object.assign(field === 'visible' ? lane! : lane!.effects[0]!, { [field]: isShown });
      if (isShown) other!.effects = [];
      split(project, 4);
      return lane!.effects.map(({ effect }) => effect);
    };
    expect(zooms(false, 0, 1)).toEqual(zooms(true, 0, 1));
    // The other order matters as well, since the hidden zoom now lies on the later lane.
    expect(zooms(false, 1, 0)).toEqual(zooms(true, 1, 0));
  },
);

test('an entrance that is cut goes on in the second part, and an exit stays with it', () => {
  const project = titled([
    [0, 1, { preset: 'enter' }],
    [9, 10, { preset: 'exit' }],
    [0, 10, { preset: 'float' }],
  ]);
  // The cut falls inside the entrance. Neither end of the clip moves, so `anchored` shifts
  // nothing, and the exit lies wholly in `b`.
  split(project, 0.5);
  expect(rangesOf(project)).toEqual([
    ['a', 'enter', 0, 0.5],
    ['b', 'enter', 0.5, 1],
    ['b', 'exit', 9, 10],
    ['a', 'float', 0, 0.5],
    ['b', 'float', 0.5, 10],
  ]);
});
