/*
 * Checks that edges which shared a frame still meet after `reframeProject` changes the frame rate.
 * Times are written in frames of 24 fps, often between two frames, where rounding at the new rate
 * could pull them apart. The results pass through `savable` before their times are compared.
 */
import { expect, test } from 'vitest';
import { savable, testClip, testProject } from '../document/testing.ts';
import { presetEffect } from '../effects/effect-defaults.ts';
import type { Layer } from '../records/project.ts';
import { reframeProject } from './resize-canvas.ts';

const FRAME = 1 / 24;
const clip = (id: string, start: number, end: number, more: Partial<Layer> = {}) =>
  testClip(id, { timing: { start: start * FRAME, end: end * FRAME }, ...more });

test('what ended with a clip ends where the next one begins, too, and so does its effect', () => {
  // 41.6 is nearest to frame 42, where the next clip begins. At 60 fps these would be frames 104
  // and 105, a gap of one.
  const time = { start: 0, end: 41.6 * FRAME };
  const blur = { id: 'blur', clipId: 'film', ...time, enabled: true, effect: presetEffect('blur') };
  const project = testProject(
    [
      clip('film', 0, 41.6, { trackId: 'row' }),
      clip('next', 42, 90, { trackId: 'row' }),
      clip('sound', 0, 41.6),
    ],
    {
      fps: 24,
      tracks: [{ id: 'row', name: 'Row', effectTracks: [{ id: 'l', name: 'L', effects: [blur] }] }],
    },
  );
  const { layers, tracks } = savable(reframeProject(project, { fps: 60 }).project);
  const effect = tracks![0]!.effectTracks![0]!.effects[0]!;
  const ends = [layers[0]!.timing!.end, layers[2]!.timing!.end, effect.end];
  expect(ends).toEqual(Array(3).fill(42 * FRAME));
});

// Both edges round to frame 42 at 24 fps, one from below and one from above.
test.each([41.6, 42.4])('scenes may meet beside the frame on which their clips do, at %f', (edge) => {
  const scenes = [
    { id: 's', name: 'S', start: 0, end: edge * FRAME },
    { id: 't', name: 'T', start: edge * FRAME, end: 5 },
  ];
  const clips = [
    clip('a', 0, edge, { trackId: 'row', sceneId: 's' }),
    clip('b', 42, 96, { trackId: 'row', sceneId: 't' }),
  ];
  const project = savable(testProject(clips, { fps: 24, scenes }));
  const { layers } = savable(reframeProject(project, { fps: 60 }).project);
  expect(layers[0]!.timing!.end).toBe(layers[1]!.timing!.start);
});

test('a scene that was a frame long lasts one of the new frames', () => {
  // The short scenes last 1/30 s, less than 1/24 s. The first has room behind it and ends later;
  // the other touches the scene at 2 s and begins earlier.
  const spans = [
    [0, 1],
    [1, 31 / 30],
    [59 / 30, 2],
    [2, 3],
  ] as const;
  const scenes = spans.map(([start, end], at) => ({ id: `s${at}`, name: 'S', start, end }));
  const { project } = reframeProject(testProject([], { scenes }), { fps: 24 });
  expect(savable(project).scenes.map(({ start, end }) => [start, end])).toEqual([
    [0, 1],
    [1, 1 + FRAME],
    [2 - FRAME, 2],
    [2, 3],
  ]);
});
