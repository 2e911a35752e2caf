/*
 * Runs the camera editor in a real page and compares what it stores with the pixels that an export
 * gives. The editor is installed once; each test then opens a range of its own, sends pointer or
 * wheel events to the stage, and reads the effect, the badge and the history. The session and the
 * page are shared by the tests, so open has to come first in each of them.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { placeEffect } from '#core/edits/effect-placement.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import type { Effect, Point } from '#core/records/effects.ts';
import { stageHolder } from '../../session/editors.ts';
import { commit, stepHistory } from '../../session/history/history.ts';
import { selectedSegment } from '../../session/live-clips.ts';
import { type Panels, panels } from '../../session/panels.ts';
import { draw } from '../../session/refresh.ts';
import { findSegment, keyOfSegment } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';
import { layer } from '../../session/testing.ts';
import { clipSpace } from '../../stage/clip-space.ts';
import { dragOnStage, putStageIntoPage } from '../../stage/testing.ts';
import { setZoom } from '../../stage/view.ts';
import { CANVAS, exportedPixels, middleOf, openRange, painted } from '../testing.ts';
import options from './frame-zoom-options.html?raw';
import { installCameraEditor } from './install.ts';

let installed: Panels;
let source: string;

beforeAll(() => {
  putStageIntoPage();
  // The effect tab has to be the selected one, or the camera never gets the stage.
  const tabs = '<nav class="tabs"><button class="tab" data-tab="effect" aria-selected="true"></button></nav>';
  document.body.insertAdjacentHTML('beforeend', tabs + options);
  installCameraEditor();
  // Taken after the installation, which puts the camera's entry into the panels; open passes this
  // copy on for each range.
  installed = { ...panels };
  // Blue, with a red dot at (240, 200).
  source = painted(CANVAS, (context) => {
    context.fillStyle = '#00f';
    context.fillRect(0, 0, 640, 360);
    context.fillStyle = '#f00';
    context.fillRect(230, 190, 20, 20);
  });
});

/** The selected camera range of a clip that fills a scaled and turned group, from 1 s to 2 s. */
async function open(effect: Partial<Effect>): Promise<Effect> {
  // The group is moved, scaled and turned, so canvas axes and picture axes differ and a conversion
  // that ignored the group would miss its target.
  const group = { x: 30, y: -20, scale: 0.8, rotation: 25 };
  const placement = { x: 0, y: 0, scale: 0.9, scaleX: 1.1 };
  const picture = { src: source, dimensions: CANVAS, placement };
  openRange('frameZoom', effect, { group, clip: picture, time: [1, 2] }, installed);
  // The range covers frames 30 to 59, so the playhead stands inside it but on neither end.
  session.frame = 40;
  draw();
  await new Promise(requestAnimationFrame);
  return selectedSegment()!.effect;
}

// The stage's zoom outlives a test: the first one leaves it at 2.5.
beforeEach(() => setZoom(1));

/** The middle of the red dot in the exported frame, in canvas pixels. */
async function exportedDot(): Promise<Point> {
  const picture = await exportedPixels(session.frame);
  // Red minus blue weighs each pixel: the blue ground counts 0, the dot counts fully, and blended
  // pixels at its edge count in part.
  return middleOf(picture, (at) => Math.max(0, picture.data[at]! - picture.data[at + 2]!));
}

const stage = () => document.getElementById('stage')!;

test('what is dragged stays under the pointer in the exported frame, in a turned group at any zoom of the stage', async () => {
  const effect = await open({ viewToZoom: 1.6 });
  for (const zoom of [1, 2.5]) {
    setZoom(zoom);
    const from = await exportedDot();
    const to = { x: from.x + 31, y: from.y - 17 };
    const steps = session.history.length;
    // Alt turns snapping off, which could otherwise pull the picture away from the pointer. The
    // detour by 50 pixels must leave no trace, because each move is reckoned from where the drag
    // began.
    await dragOnStage(stage(), [from, { x: from.x + 50, y: from.y }, to], { altKey: true });
    const now = await exportedDot();
    expect(Math.hypot(now.x - to.x, now.y - to.y)).toBeLessThan(1);
    expect(session.history.length).toBe(steps + 1);
  }
  expect(effect.viewToZoom).toBe(1.6);
  expect(document.querySelector('.camera-badge')!.textContent).toBe('View · 160%');
});

test('the frame and its corner are where the exported picture ends, and the corner zooms about the middle', async () => {
  const effect = await open({ viewToZoom: 1 });
  const corner = document.querySelector<HTMLElement>('.camera-corner')!;
  const [x, y] = corner.style.translate.split(' ').map(Number.parseFloat) as [number, number];
  const { corners, toPicture } = clipSpace('a')!;
  expect(corners[2]).toEqual({ x: expect.closeTo(x, 2), y: expect.closeTo(y, 2) });
  // Opposite corners average to the frame's middle, however the group is turned.
  const middle = { x: (corners[0].x + x) / 2, y: (corners[0].y + y) / 2 };
  // Halfway between the middle and the corner the distance is halved, and the zoom is the old one
  // times the ratio of distances: 1 × 0.5 = 0.5.
  const half = { x: middle.x + (x - middle.x) / 2, y: middle.y + (y - middle.y) / 2 };
  await dragOnStage(corner, [{ x, y }, half], {}, 'pointercancel');
  // A pointer that is taken away keeps the view, as one undo step.
  expect(effect).toMatchObject({ viewToZoom: 0.5, viewToX: 0.5, viewToY: 0.5 });
  const dot = toPicture(await exportedDot());
  // At half the zoom the dot lies half as far from the middle: 240 / 640 = 0.375 becomes 0.4375
  // across, and 200 / 360 = 0.556 becomes 0.528 down.
  expect(dot.x).toBeCloseTo(0.5 + (240 / 640 - 0.5) / 2, 2);
  expect(dot.y).toBeCloseTo(0.5 + (200 / 360 - 0.5) / 2, 2);
  stepHistory(-1);
  // The range is looked up anew at each poll, so the check doesn't depend on undo keeping the same
  // effect object.
  await expect.poll(() => findSegment('range')!.seg.effect.viewToZoom).toBe(1);
});

function turnWheel(deltaY: number): void {
  const { left, top, width, height } = stage().getBoundingClientRect();
  const place = { clientX: left + width / 2, clientY: top + height / 2 };
  stage().dispatchEvent(new WheelEvent('wheel', { bubbles: true, cancelable: true, deltaY, ...place }));
}

test('turns of the wheel are one undo step, and many small ones leave 100 %', async () => {
  const effect = await open({ viewToZoom: 1 });
  const steps = session.history.length;
  // One turn asks for exp(0.0015 × 10) = 1.015, which is near enough to 1 to be snapped back. The
  // zoom asked for is remembered all the same.
  turnWheel(-10);
  expect(effect.viewToZoom).toBe(1);
  expect(document.querySelector('.camera-badge')!.textContent).toBe('View · 100% · Snapped');
  for (let turn = 0; turn < 9; turn++) turnWheel(-10);
  // Ten turns add up to exp(0.15) = 1.162, which is far enough from 1 to be kept.
  expect(effect.viewToZoom).toBeCloseTo(1.162, 3);
  // Nothing is recorded yet: the undo step waits for a pause of 250 ms after the last turn.
  expect(session.history.length).toBe(steps);
  await expect.poll(() => session.history.length).toBe(steps + 1);
});

test('each of the cameras that are picked together swaps its own start and end, and gets keys of its own', async () => {
  const first = await open({ viewFromZoom: 1, viewToZoom: 2 });
  const views = { viewFromZoom: 1.5, viewToZoom: 3 };
  const { segment } = placeEffect(session.state, layer('a'), { ...presetEffect('frameZoom'), ...views });
  commit();
  session.multiEffects = new Set(['range', segment.id].map((id) => keyOfSegment(findSegment(id)!)));
  // The bulk edit is on only during the click, so nothing after it is applied to both ranges by
  // accident.
  const pressForAll = (selector: string) => {
    session.bulkEdit = 'effect';
    document.querySelector<HTMLElement>(selector)!.click();
    session.bulkEdit = null;
  };
  const other = () => findSegment(segment.id)!.seg.effect;
  pressForAll('#viewSwap');
  expect(first).toMatchObject({ viewFromZoom: 2, viewToZoom: 1 });
  expect(other()).toMatchObject({ viewFromZoom: 3, viewToZoom: 1.5 });
  pressForAll('#viewControl [data-value="keys"]');
  // The last key takes over each range's own end after the swap, 1 and 1.5.
  expect([first, other()].map(({ viewKeys }) => viewKeys!.at(-1)!.zoom)).toEqual([1, 1.5]);
  // A deep copy, since a later change to the live keys would otherwise change what they are
  // compared with.
  const keys = structuredClone(other().viewKeys);
  pressForAll('#viewKeyReset');
  expect(first.viewKeys).toHaveLength(2);
  expect(other().viewKeys).toEqual(keys);
});

test('between its ends an animated range only shows: a press changes nothing, and no clip moves', async () => {
  const effect = await open({ viewInstant: false, viewFromZoom: 1, viewToZoom: 2 });
  // The whole state is compared, so a clip that moved in place of the picture would show as well.
  const before = JSON.stringify(session.state);
  await dragOnStage(stage(), [
    { x: 300, y: 180 },
    { x: 360, y: 200 },
  ]);
  turnWheel(-100);
  expect(JSON.stringify(session.state)).toBe(before);
  expect(document.querySelector('.camera-badge')!.textContent).toBe(
    'Animation preview · 134% · Edit on the first or last frame',
  );

  // The range's first frame makes the start editable. As the two ends differ, the turn writes the
  // start alone, and one of 100 pixels zooms as far as ten of 10.
  session.frame = 30;
  draw();
  turnWheel(-100);
  expect(effect.viewFromZoom).toBeCloseTo(1.162, 3);
  expect(effect.viewToZoom).toBe(2);

  // Between two cuts it has neither of them.
  selectedSegment()!.motion = { before: 1, after: 1 };
  draw();
  expect(document.querySelector('.camera-badge')!.textContent).toContain('Edit this part by itself');
});

// Each row takes away one thing that the camera needs to hold the stage: a playhead within its
// range, a clip that shows, or being switched on.
test.each<[string, () => void]>([
  [
    'beyond the end of a trimmed clip',
    () => {
      selectedSegment()!.motion = { before: 0, after: 1 };
      session.frame = 75;
    },
  ],
  ['while its clip is hidden', () => Object.assign(layer('g'), { visible: false })],
  ['while it is off', () => Object.assign(selectedSegment()!, { enabled: false })],
])('a camera leaves the stage to other clips %s', async (_, change) => {
  await open({ viewToZoom: 2 });
  // Without this check the last one could pass for a camera that never had the stage.
  expect(stageHolder()).toBeDefined();
  change();
  draw();
  expect(stageHolder()).toBe(undefined);
});

test('a camera in a part of a cut group is edited where the group shows', async () => {
  await open({ viewToZoom: 2 });
  // The group now starts at frame 45, so frame 35 lies in the camera's own time but before
  // anything shows.
  layer('g').timing = { start: 1.5, end: 4 };
  session.frame = 35;
  draw();
  // The playhead is brought to the end view, the last frame before 2 s. The seek is queued until
  // the drawing is over, hence the polling.
  await expect.poll(() => session.frame).toBe(59);
});
