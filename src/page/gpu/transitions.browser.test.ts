/*
 * Renders two overlapping clips on a small canvas and reads pixels back to check where one picture
 * gives way to the other during a transition. The helper builds a three-second project at 10
 * frames a second, renders one frame with the shared compositor and returns its pixels; the
 * outline test builds its own project because it needs a third layer. Flat red and green pictures
 * make each pixel tell which clip covers it. The expected edge follows an eased curve, so frame 15
 * is the exact halfway point that several checks rely on.
 */
import { expect, test } from 'vitest';
import { rememberContour } from '#core/clips/alpha-geometry.ts';
import { testClip, testProject } from '#core/document/testing.ts';
import { TRANSITIONS } from '#core/effects/transition.ts';
import { sceneFrame } from '#core/frame/scene.ts';
import { normalizeShape } from '#core/graphics/shape/shapes.ts';
import type { Layer } from '#core/records/project.ts';
import type { RenderOptions } from './compositor.ts';
import { type Color, frameTester, readFrame, solid } from './test-frames.ts';

const CANVAS = { width: 80, height: 64 };
const RED: Color = [1, 0, 0, 1];
const GREEN: Color = [0, 1, 0, 1];
/**
 * Four times the canvas in both directions, so both have the ratio 5:4 and a picture can fill the
 * canvas exactly.
 */
const wide = { width: 320, height: 256 };
const pictures = new Map([
  ['a', { element: solid(wide, RED) }],
  ['b', { element: solid(wide, GREEN) }],
]);
const { compositor } = frameTester(CANVAS);

/** Two pictures, `scale` times as large as the canvas; the second takes over between the frames 10 and 20. */
function picturesAt(
  frame: number,
  type: string,
  { scale = 4, blend, view }: Pick<Layer, 'blend'> & RenderOptions & { scale?: number } = {},
) {
  // At scale 1 a picture takes four fifths of the canvas.
  const look = { dimensions: wide, placement: { x: 0, y: 0, scale: scale / 0.8 } };
  // The clips overlap from second 1 to second 2, which at 10 frames a second is frames 10 to 20.
  const layers = [
    testClip('a', { ...look, trackId: 'a', timing: { start: 0, end: 2 } }),
    testClip('b', { ...look, trackId: 'b', timing: { start: 1, end: 3 }, blend }),
  ];
  layers[1]!.transitionIn = { from: 'a', type } as Layer['transitionIn'];
  const project = testProject(layers, { ...CANVAS, fps: 10, durationInFrames: 30 });
  compositor.render(sceneFrame(project, frame), pictures, { view });
  return readFrame(compositor.gl, CANVAS.width, CANVAS.height);
}

test.each([
  ['as large as the canvas', 1],
  ['larger than the canvas', 4],
])(
  "a picture %s comes in over the canvas's edge, and pushes the other one out over the opposite one, without a gap",
  (_, scale) => {
    for (const type of TRANSITIONS.filter((name) => name !== 'dissolve')) {
      const [, way] = type.split('-');
      const isAcross = way === 'left' || way === 'right';
      const length = isAcross ? CANVAS.width : CANVAS.height;
      for (const frame of [10, 11, 13, 15, 18, 20]) {
        const x = (frame - 10) / 10;
        // The eased share of the canvas that the new picture covers. At frame 13, x is 0.3 and the
        // share 0.09 × 2.4 = 0.216, so 17 of 80 columns are new. Frames 10 and 20 give 0 and the
        // full length, which checks both ends.
        const shown = Math.round(length * x * x * (3 - 2 * x));
        const drawn = picturesAt(frame, type, { scale });
        for (let at = 0; at < length; at++) {
          // Moving left or up, the new picture enters at the high end of the axis; otherwise it
          // grows from pixel 0. Each pixel must be fully one colour, so a gap or a blended seam
          // fails.
          const isNew = way === 'left' || way === 'up' ? at >= length - shown : at < shown;
          const pixel = isAcross ? drawn.at(at, 30) : drawn.at(40, at);
          expect(pixel, `${type}, frame ${frame}, pixel ${at}`).toEqual(
            isNew ? [0, 255, 0, 255] : [255, 0, 0, 255],
          );
        }
      }
    }
  },
);

test("an outline that follows a picture comes in over the canvas's edge together with it", () => {
  // The contour is remembered under this source with threshold 8 and tolerance 1. Clip b has the
  // same source and the outline's `followContour` the same two numbers; keep them equal.
  const src = 'data:image/png;base64,AAAA';
  const loop = [[0, 0], [320, 0], [320, 256], [0, 256]]; // biome-ignore format: one line
  rememberContour(src, 8, 1, { ...wide, paths: [loop] } as never);
  const look = { dimensions: wide, placement: { x: 0, y: 0, scale: 5 } };
  const shape = normalizeShape({
    ...wide,
    type: 'path',
    fill: '#0000ff',
    strokeEnabled: false,
    paths: [loop],
  });
  const layers = [
    testClip('a', { ...look, timing: { start: 0, end: 2 } }),
    testClip('b', { ...look, src, timing: { start: 1, end: 3 } }),
    testClip('outline', { ...look, shape, followContour: { sourceId: 'b', threshold: 8, tolerance: 1 } }),
  ];
  layers[1]!.transitionIn = { from: 'a', type: 'slide-left' };
  compositor.render(
    sceneFrame(testProject(layers, { ...CANVAS, fps: 10, durationInFrames: 30 }), 15),
    pictures,
  );
  const drawn = readFrame(compositor.gl, CANVAS.width, CANVAS.height);
  // At frame 15 the edge lies at column 40. Column 38 must still be red, so the outline has not
  // run ahead of its picture; column 41 must be blue, as green would mean the outline is missing.
  expect([drawn.at(38, 30), drawn.at(41, 30)]).toEqual([
    [255, 0, 0, 255],
    [0, 0, 255, 255],
  ]);
});

test('nothing shines through between pictures that push each other on a stage of any size', () => {
  // The fractions put the picture's edges between pixels. The 80 by 64 canvas becomes about 33.4
  // by 26.7 pixels, from 3.3 to 36.7 across and from 2.7 to 29.4 down.
  const view = { scale: 0.417, x: 3.3, y: 2.7 };
  for (const type of ['push-left', 'push-right', 'push-up', 'push-down']) {
    // The end frames are left out: only in between do both pictures share the stage and have a
    // seam.
    for (let frame = 11; frame < 20; frame++) {
      const drawn = picturesAt(frame, type, { scale: 1, view });
      // Pixels 5 to 27 lie inside the scaled canvas on both axes, so a lower alpha there comes
      // from the seam and not from the stage's own soft edge.
      for (let at = 5; at < 28; at++) {
        const [, , , alpha] =
          type === 'push-up' || type === 'push-down' ? drawn.at(20, at) : drawn.at(at, 15);
        expect(alpha, `${type}, frame ${frame}, pixel ${at}`).toBe(255);
      }
    }
  }
});

test('a picture that mixes with what is below it reads all of that, and changes only its own part', () => {
  const mixed = picturesAt(15, 'slide-left', { blend: 'screen' });
  // Half of b has come in. Column 20 shows a alone and stays red; at column 60, screening green
  // over red gives yellow. Plain green there would mean that b did not read what is below it.
  expect([mixed.at(20, 30), mixed.at(60, 30)]).toEqual([
    [255, 0, 0, 255],
    [255, 255, 0, 255],
  ]);
});
