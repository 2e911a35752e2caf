/*
 * Cuts a text clip that has effects on lanes and checks what each part takes with it. Most cases
 * compare the sampled look of the same frames before and after the cut; the last one reads the
 * dealt ranges themselves. Both go through `split`, which changes the project in place, so a look
 * from before has to be taken first.
 */
import { expect, test } from 'vitest';
import { sampleLayer } from '../../effects/sampling.ts';
import type { Effect } from '../../effects/types.ts';
import { savable, testClip, testProject } from '../testing.ts';
import type { Project } from '../types.ts';
import { splitVideoClip } from './clip-cuts.ts';
import { dealEffects, partsInPlace } from './deal-effects.ts';

/**
 * Times are in seconds of the project.
 */
type Range = [start: number, end: number, effect: Partial<Effect>];

/** A text from 0 s to 10 s, each of its effects on a lane of its own. */
function titled(ranges: readonly Range[]): Project {
  // The ranges may share the id `r`, since each lies in another lane.
  const effectTracks = ranges.map(([start, end, effect], index) => ({
    id: `lane${index}`,
    effects: [{ id: 'r', clipId: 'a', start, end, effect }],
  }));
  const clip = testClip('a', {
    trackId: 'a',
    timing: { start: 0, end: 10 },
    text: { content: 'a' } as never,
  });
  return savable(testProject([clip], { tracks: [{ id: 'a', effectTracks }] as never }));
}

function split(project: Project, cut: number): void {
  const clip = project.layers[0]!;
  // The parts need their own times before the effects are dealt, because `partsInPlace` reads the
  // spans from them. The clips in the project are replaced last.
  const [left, right] = splitVideoClip(clip, cut, project.fps, 'b');
  dealEffects(project, clip, partsInPlace(project, left, right));
  project.layers = [left, right];
}

/**
 * Goes lane by lane, so the pieces of one range stand next to each other, in the order of time.
 */
const rangesOf = ({ tracks }: Project) =>
  tracks![0]!.effectTracks!.flatMap((lane) =>
    lane.effects.map(({ clipId, start, end, effect }) => [clipId, effect.preset, start, end]),
  );

const linear = (...values: [time: number, value: number][]) =>
  values.map(([time, value]) => ({ time, value, curve: 'linear' as const }));
const pose = (t: number, zoom: number) => ({ t, zoom, x: 0.4, y: 0.5 });

// These ranges end at 2 or 3 s, before the cut at 4 s. The second part overlaps none of them and
// can look right only if it is given what they left behind.
test.each<[string, ...Range[]]>([
  ['a zoom', [1, 2, { preset: 'zoom', zoomTo: 1.2, zoomAnchor: 'top' }]],
  ['a zoom that has gone back', [1, 2, { preset: 'zoom', zoomTo: 1.2, zoomHold: false }]],
  [
    'a move along a path',
    [
      1,
      2,
      {
        preset: 'move',
        moveOrient: true,
        movePath: {
          type: 'bezier',
          controls: [
            { x: 0, y: 90 },
            { x: 50, y: 90 },
          ],
        },
      },
    ],
  ],
  [
    'two moves',
    [1, 2, { preset: 'move' }],
    [2, 3, { preset: 'move', moveAngle: 90, repeat: { mode: 'pingpong', count: 1 } }],
  ],
  ['a turn by keys', [1, 2, { preset: 'rotate', animation: { rotation: linear([0, 0], [0.5, 40]) } }]],
  ['a camera by keys', [1, 2, { preset: 'frameZoom', viewHold: true, viewKeys: [pose(0, 1), pose(1, 2)] }]],
  ['an opacity', [1, 2, { preset: 'shapeStyle', shapeFillOpacityTo: 0.3 }]],
])('a clip looks as before when it is cut after %s', (_, ...ranges) => {
  const project = titled(ranges);
  // Reads the project's clips anew at each call, so it works on one clip as well as on two parts.
  // Of the parts, the one active at the frame is compared.
  const look = (frame: number) => {
    const { durationInFrames, fps, layers, tracks } = project;
    const [style] = layers
      .map((clip) => sampleLayer(frame, durationInFrames, fps, clip, tracks))
      .filter((sample) => sample.active)
      .map((sample) => sample.style);
    return [style!.transform, style!.view, style!.opacity];
  };
  // At 30 fps the cut lies at frame 120: these are the last frame of the first part, two of the
  // second, and the last one before 10 s.
  const frames = [119, 120, 121, 299];
  const before = frames.map(look);
  split(project, 4);
  savable(project);
  expect(frames.map(look)).toEqual(before);
});

test('an entrance stays with the first part and an exit with the last', () => {
  const project = titled([
    [0, 1, { preset: 'enter' }],
    [9, 10, { preset: 'exit' }],
    [0, 10, { preset: 'float' }],
  ]);
  // The cut falls inside the entrance, which is shortened from 1 s to the 0.5 s of its part. The
  // second part gets nothing of it. The exit keeps its full second, and the loop is divided at the
  // cut.
  split(project, 0.5);
  expect(rangesOf(project)).toEqual([
    ['a', 'enter', 0, 0.5],
    ['b', 'exit', 9, 10],
    ['a', 'float', 0, 0.5],
    ['b', 'float', 0.5, 10],
  ]);
});
