/*
 * Drives the focus area editor as a user would, in a real page: it clicks the buttons, drags
 * handles on the stage, and then reads back handle places, effect fields, exported pixels and the
 * undo index. The page, the editor and the checkered picture are set up once. The tests then open
 * projects of their own through `openPicture`, `openFocus` or `openBlur`, which leave the clip or
 * effect under test selected and the undo history empty where steps are counted. Handle places
 * come from the last drawing, so a test that sets the frame or a field by hand calls `draw` before
 * it measures. Frames run at 30 a second.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { createGroup } from '#core/edits/groups/group-edit.ts';
import { t } from '#core/language/i18n.ts';
import type { Effect, FocusEffect, Point, PresetId } from '#core/records/effects.ts';
import type { Placement } from '#core/records/project.ts';
import effectPanel from '../../inspector/effect/effect-panel.html?raw';
import { installDragKeys } from '../../kit/drag.ts';
import { addEffectToClip } from '../../session/commands/add-effect.ts';
import { finishEdit } from '../../session/commands/commands.ts';
import { askEditors } from '../../session/editors.ts';
import { resetHistory, stepHistory } from '../../session/history/history.ts';
import { selectedSegment } from '../../session/live-clips.ts';
import { type Panels, panels } from '../../session/panels.ts';
import { draw } from '../../session/refresh.ts';
import { deselectLane, select } from '../../session/selection.ts';
import { active, session } from '../../session/session.ts';
import { clip, layer, messages, openProject } from '../../session/testing.ts';
import { dragOnStage, putStageIntoPage } from '../../stage/testing.ts';
import { setZoom } from '../../stage/view.ts';
import { CANVAS, exportedPixels, middleOf, painted } from '../testing.ts';
import tools from './focus-tools.html?raw';
import { installFocusEditor } from './install.ts';
import './focus.css';

const GROUP = { x: 30, y: 12, scale: 0.7, rotation: 25 };
let installed: Panels;
let source: string;

beforeAll(() => {
  putStageIntoPage();
  document.body.insertAdjacentHTML('beforeend', `<div hidden>${effectPanel}${tools}</div>`);
  installDragKeys();
  installFocusEditor();
  installed = { ...panels };
  // Squares of eight pixels: only where nothing is blurred are they black and white.
  source = painted(CANVAS, (context) => {
    context.fillStyle = '#fff';
    context.fillRect(0, 0, 640, 360);
    context.fillStyle = '#000';
    for (let y = 0; y < 45; y++) {
      // Odd rows begin one square further right: row 0 has black at x = 0 and 16, row 1 at x = 8
      // and 24.
      for (let x = y % 2; x < 80; x += 2) context.fillRect(x * 8, y * 8, 8, 8);
    }
  });
});

// The zoom outlives a test: the one that drags at two zooms ends at 2.5, and the next would start
// there.
beforeEach(() => setZoom(1));

const press = (id: string) => document.getElementById(id)!.click();

/** A picture over the whole canvas from 0 to 8 s, alone or in a group. */
function openPicture(group?: Partial<Placement>): void {
  const fill = { src: source, dimensions: CANVAS, placement: { x: 0, y: 0, scale: 1.25 } };
  // Clip b is hidden and serves only as the second member of the group.
  openProject([clip('a', 0, 8, fill), clip('b', 0, 8, { visible: false })], CANVAS, installed);
  if (group) {
    createGroup(session.state, ['a', 'b'], { id: 'g' });
    session.expandedGroups.add('g');
    // Only the fields that are given change, so `{ flipX: true }` leaves the place and scale of
    // the new group as they are.
    Object.assign(layer('g').placement, group);
  }
  finishEdit();
  select('a');
}

interface Setting {
  group?: Partial<Placement>;
  focus?: Partial<FocusEffect>;
  /** Effects of the focus clip from 1 to 3 s. The first one is selected. */
  effects?: [PresetId, Partial<Effect>][];
}

/** A focus clip from 0 to 8 s over the picture, 100 pixels wide to each side, with the playhead at 2 s. */
function openFocus({ group, focus, effects = [] }: Setting = {}): FocusEffect {
  openPicture(group);
  press('addFocusClip');
  const added = active()!;
  added.timing = { start: 0, end: 8 };
  // The button makes a radius of 90 here, a quarter of the height of 360. The tests reckon with
  // the rounder 100, while the feather stays as it was made unless a setting gives one.
  Object.assign(added.focus!, { focusRadius: 100, ...focus });
  // An effect that is added becomes the selected one, so the list is added from its end. Of
  // `[ZOOM, MOVE]` the move comes first and the zoom second, which leaves the zoom selected.
  for (const [preset, fields] of effects.toReversed()) {
    addEffectToClip(added, preset, 1, fields);
    selectedSegment()!.end = 3;
  }
  session.frame = 60;
  // The set-up must not count as steps: tests expect `historyIndex` to be 1 after their first drag
  // and 0 after one that was given up.
  resetHistory();
  finishEdit();
  // This is the live object, not a copy. Tests of aligning read their result from it, and a test
  // that needs the earlier state has to copy it first.
  return active()!.focus!;
}

/**
 * Area handles and motion guides mark their elements with different data attributes, so one name
 * is looked up in both.
 */
const handle = (name: string) =>
  document.querySelector<HTMLElement>(`:is([data-focus-handle="${name}"], [data-focus-motion="${name}"])`)!;

/** Where a handle is, in canvas pixels. */
function placeOf(name: string): Point {
  const button = `button:is([data-focus-handle="${name}"], [data-focus-motion="${name}"])`;
  const { translate } = document.querySelector<HTMLElement>(button)!.style;
  // CSS may leave out a second length of zero: "320px" alone means y = 0, which the default
  // supplies. Parsing drops the unit.
  const [x, y = 0] = translate.split(' ').map(Number.parseFloat) as [number, number];
  return { x, y };
}

const centre = () => placeOf('center');
/**
 * One digit allows a difference of less than 0.05 pixels.
 */
const near = ({ x, y }: Point, digits = 1) => ({
  x: expect.closeTo(x, digits),
  y: expect.closeTo(y, digits),
});
const moved = ({ x, y }: Point, right: number, down: number) => ({ x: x + right, y: y + down });

/** The middle of what is sharp in an exported frame. */
async function sharpest(frame: number): Promise<Point> {
  const picture = await exportedPixels(frame);
  // On a checkered picture blur mixes black and white into greys, so a value close to either end
  // marks a sharp pixel.
  const [values, isSharp] = [picture.data, (value: number) => value <= 12 || value >= 243];
  // Red alone is enough for a grey picture. The alpha test leaves out clear pixels, whose red of 0
  // would pass for black.
  return middleOf(picture, (at) => Number(values[at + 3] === 255 && isSharp(values[at]!)));
}

const MOVE: [PresetId, Partial<Effect>] = ['move', { moveAngle: 20, moveDistance: 90 }];
const ZOOM: [PresetId, Partial<Effect>] = ['zoom', { zoomFrom: 1, zoomTo: 1.4, zoomAnchor: 'right' }];

test.each<[string, Setting]>([
  ['as it is set', { focus: { focusX: 0.4, focusY: 0.45 } }],
  ['moved and zoomed', { focus: { focusX: 0.4 }, effects: [ZOOM, MOVE] }],
  ['in a scaled and turned group', { group: GROUP, focus: { focusX: 0.4 }, effects: [MOVE] }],
])('handles lie where the exported film is sharp: %s', async (_, setting) => {
  openFocus(setting);
  // The effects run from frame 30 up to 90, so these are a frame on the way and the last one they
  // cover.
  for (const frame of [45, 89]) {
    session.frame = frame;
    draw();
    const sharp = await sharpest(frame);
    const { x, y } = centre();
    expect(Math.hypot(sharp.x - x, sharp.y - y), `${x} ${y} in place of ${sharp.x} ${sharp.y}`).toBeLessThan(
      1,
    );
  }
  // Only the selected effect has a guide, and that is the first of the list. The case with the
  // zoom in front therefore ends here.
  if (setting.effects?.[0] !== MOVE) return;
  // The guide tells from afar where the focus will be.
  session.frame = 30;
  draw();
  // The end handle is drawn at the first frame of the move but has to lie where the film is sharp
  // in its last.
  const sharp = await sharpest(89);
  expect(Math.hypot(sharp.x - placeOf('end').x, sharp.y - placeOf('end').y)).toBeLessThan(1);
});

test.each<[string, Setting]>([
  ['alone', { effects: [ZOOM] }],
  ['in a group', { group: GROUP, effects: [ZOOM] }],
])('the area stays under the pointer, and each drag is one undo step: %s', async (_, setting) => {
  for (const zoom of [1, 2.5]) {
    const focus = openFocus(setting);
    setZoom(zoom);
    draw();
    // Dragging writes into the same object, so the undo check needs a copy.
    const before = { ...focus };
    const from = centre();
    const to = moved(from, 31, -17);
    await dragOnStage(handle('center'), [from, moved(from, 9, 9), to]);
    expect(centre()).toEqual(near(to));

    const edge = placeOf('radius');
    // The pointer goes on along the line from the centre through the edge, to 1.3 times the
    // distance, so the handle can follow it exactly.
    const longer = moved(to, (edge.x - to.x) * 1.3, (edge.y - to.y) * 1.3);
    await dragOnStage(handle('radius'), [edge, longer]);
    // The centre is checked again because this zoom is anchored at the right: a larger radius
    // alone would shift the area sideways.
    expect([centre(), placeOf('radius')]).toEqual([near(to), near(longer)]);
    expect(session.historyIndex).toBe(2);
    stepHistory(-1);
    stepHistory(-1);
    // The state may come back only after `stepHistory` has returned, hence the polling.
    await expect.poll(() => active()!.focus).toEqual(before);
  }
});

test('a new area is drawn from its middle, also where a zoom shifts it as it grows', async () => {
  openFocus({ effects: [ZOOM] });
  deselectLane();
  press('drawFocusArea');
  const [from, to] = [
    { x: 200, y: 150 },
    { x: 260, y: 150 },
  ];
  // Only the last point decides the size: the one between is about 28 pixels from the middle, the
  // last one 60.
  await dragOnStage(handle('draw'), [from, { x: 220, y: 170 }, to]);
  expect([centre(), placeOf('radius')]).toEqual([near(from), near(to)]);
  expect(session.historyIndex).toBe(1);
  expect(document.querySelector('.focus-area.drawing')).toBe(null);

  // A click brings it, as large as it is.
  const { focusRadius } = active()!.focus!;
  press('drawFocusArea');
  // One pixel of travel still counts as a click. Taken as a drag, it would leave an area with a
  // radius of about 1.
  await dragOnStage(handle('draw'), [
    { x: 320, y: 100 },
    { x: 321, y: 100 },
  ]);
  expect(centre()).toEqual(near({ x: 320, y: 100 }));
  expect(active()!.focus!.focusRadius).toBeCloseTo(focusRadius!);
  expect(session.historyIndex).toBe(2);
});

/**
 * Returns false when a listener has called `preventDefault`, which works only on a cancelable
 * event. That tells whether the editor took the key.
 */
const pressEscape = () =>
  document.body.dispatchEvent(
    new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }),
  );

test('Escape ends drawing before it begins, and nothing else', () => {
  openFocus();
  press('drawFocusArea');
  expect(document.querySelector('.focus-area.drawing')).not.toBe(null);
  expect(pressEscape()).toBe(false);
  expect(document.querySelector('.focus-area.drawing')).toBe(null);
  // With drawing ended the editor lets the key pass, so the page can use it for its own ends.
  expect(pressEscape()).toBe(true);
});

test('whoever selects another focus clip instead of drawing an area draws none there', () => {
  openFocus();
  const { id } = active()!;
  press('addFocusClip');
  press('drawFocusArea');
  expect(document.querySelector('.focus-area.drawing')).not.toBe(null);
  select(id);
  // The drawing mode is dropped while a frame is drawn, when the area's id no longer matches the
  // one to be drawn anew.
  draw();
  expect(document.querySelector('.focus-area.drawing')).toBe(null);
});

test('a drag that loses its pointer changes nothing', async () => {
  const interruptions: [string, () => void][] = [
    ['Escape', pressEscape],
    ['blur', () => window.dispatchEvent(new Event('blur'))],
    ['cancel', () => window.dispatchEvent(new PointerEvent('pointercancel', { pointerId: 7 }))],
    [
      'a missed release',
      () => window.dispatchEvent(new PointerEvent('pointermove', { pointerId: 7, buttons: 0 })),
    ],
  ];
  for (const [name, interrupt] of interruptions) {
    for (const part of ['center', 'end', 'start', 'draw']) {
      openFocus({ effects: [MOVE] });
      if (part === 'draw') press('drawFocusArea');
      // A cloned pair, since drags change both objects in place: the end handle writes to the
      // move, the centre to the area of the clip.
      const before = structuredClone([active()!.focus, selectedSegment()!.effect]);
      await dragOnStage(
        handle(part),
        [
          { x: 300, y: 200 },
          { x: 330, y: 160 },
        ],
        {},
        'nothing',
      );
      // The drag is still open here and must have changed something, or the comparison after the
      // interruption would prove nothing.
      expect([active()!.focus, selectedSegment()!.effect], part).not.toEqual(before);
      interrupt();
      expect([active()!.focus, selectedSegment()!.effect], `${part}: ${name}`).toEqual(before);
      expect([session.historyIndex, session.drag]).toEqual([0, null]);
    }
  }
});

/** The picture with a focus blur of its own from 1 to 5 s, which is selected. */
function openBlur(fields: Partial<Effect> = {}): Effect {
  openPicture();
  addEffectToClip(layer('a'), 'blur', 1, { blurMode: 'focus', ...fields });
  selectedSegment()!.end = 5;
  session.frame = 75;
  resetHistory();
  finishEdit();
  return selectedSegment()!.effect;
}

test('where an area has keys, a drag sets the one at the playhead', async () => {
  const key = { time: 0, value: 0.5, curve: 'linear' as const };
  const effect = openBlur({ animation: { focusX: [key] } });
  await dragOnStage(handle('center'), [
    { x: 320, y: 180 },
    { x: 384, y: 216 },
  ]);
  // The playhead at 2.5 s is 1.5 s into a range that starts at 1 s. Dragging 64 of 640 pixels adds
  // 0.1 to the value of 0.5.
  expect(effect.animation!.focusX).toEqual([key, { time: 1.5, value: expect.closeTo(0.6), curve: 'linear' }]);
  // The vertical place has no keys, so its 36 of 360 pixels go into the plain field.
  expect(effect).toMatchObject({ focusY: expect.closeTo(0.6) });
  expect(effect.focusX).toBeUndefined();
});

test('the align buttons act on the area of a focus clip, as it is shown', () => {
  openFocus({ effects: [ZOOM] });
  const align = (mode: 'left' | 'bottom') => askEditors((editor) => editor.align?.(mode));
  session.frame = 89;
  align('left');
  align('bottom');
  // In its last frame the zoom makes the radius of 100 into 140, so the centre stands 140 from the
  // left and at 360 - 140 = 220.
  expect(centre()).toEqual(near({ x: 140, y: 220 }));
  expect(session.historyIndex).toBe(2);
  openBlur();
  expect(align('left')).toBe(null);
});

test('in a cropped and mirrored group an area is aligned to what is seen there', () => {
  const focus = openFocus({ group: { flipX: true } });
  layer('g').frame = { x: 80, y: 40, width: 400, height: 300 };
  askEditors((editor) => editor.align?.('left'));
  askEditors((editor) => editor.align?.('bottom'));
  // Mirrored, the left side on the screen is the right edge of the crop: 80 + 400 - 100 = 380. The
  // bottom gives 40 + 300 - 100 = 240.
  expect(focus).toMatchObject({ focusX: expect.closeTo(380 / 640), focusY: expect.closeTo(240 / 360) });
});

test('an area that is aligned goes on growing and moving as it did', () => {
  const keys = (from: number, to: number) => [
    { time: 0, value: from, curve: 'smooth' as const },
    { time: 4, value: to, curve: 'smooth' as const },
  ];
  const animation = { focusRadius: keys(50, 150), focusX: keys(0.2, 0.8), focusY: keys(0.2, 0.8) };
  const focus = openFocus({ focus: { animation } });
  askEditors((editor) => editor.align?.('left'));
  expect(focus.animation).toMatchObject({ focusRadius: animation.focusRadius, focusY: animation.focusY });
  // Aligning at 2 s sets a key there between those at 0 and 4 s. The radius and the vertical place
  // keep theirs.
  expect(focus.animation!.focusX).toHaveLength(3);
});

const curve = {
  type: 'bezier' as const,
  controls: [
    { x: 50, y: -60 },
    { x: 150, y: 60 },
  ],
};

// The zoom handles are pulled only sideways, because the edge point runs along a horizontal line
// there. The same 24 pixels to the left enlarge the zoom anchored at the right, whose left edge is
// dragged, and shrink the one from the middle, from 200 to 176 pixels.
test.each<[string, string, Setting['effects'], Point]>([
  ['the end of a move', 'end', [MOVE], { x: 40, y: -30 }],
  ['the start of a move', 'start', [MOVE], { x: 40, y: -30 }],
  ['a point of a curve', 'control-1', [['move', { ...MOVE[1], movePath: curve }]], { x: 40, y: -30 }],
  ['the end of a zoom to the left', 'zoom-end', [ZOOM, MOVE], { x: -24, y: 0 }],
  ['the end of a zoom from the middle', 'zoom-end', [['zoom', { zoomTo: 2 }]], { x: -24, y: 0 }],
])('%s stays under the pointer', async (_, name, effects, delta) => {
  openFocus({ effects });
  session.frame = 30;
  draw();
  const from = placeOf(name);
  const to = moved(from, delta.x, delta.y);
  await dragOnStage(handle(name), [from, to]);
  expect(placeOf(name)).toEqual(near(to));
  expect(session.historyIndex).toBe(1);
});

test('a move that is dragged straight up goes up', async () => {
  openFocus({ effects: [MOVE] });
  const { x, y } = placeOf('start');
  // Straight above the start handle, 200 pixels up. Canvas y grows downwards while the angle
  // counts upwards, so this is 90 degrees.
  await dragOnStage(handle('end'), [placeOf('end'), { x, y: y - 200 }]);
  expect(selectedSegment()!.effect).toMatchObject({
    moveDistance: expect.closeTo(200),
    moveAngle: expect.closeTo(90),
  });
  selectedSegment()!.enabled = false;
  draw();
  expect(document.querySelector<HTMLElement>('.focus-motion')!.hidden).toBe(true);
});

test('a focus clip is added in front of the selected clip, within the time of its group', () => {
  openPicture(GROUP);
  layer('g').timing = { start: 1, end: 4 };
  finishEdit();
  select('a');
  session.frame = 75;
  press('addFocusClip');
  const { tracks, layers } = session.state;
  // Three seconds from 2.5 would reach 5.5, but the group ends at 4.
  expect(active()).toMatchObject({
    ...{ name: t('부분 초점'), groupId: 'g', timing: { start: 2.5, end: 4 } },
    focus: { focusRadius: 90, focusFeather: 80, blurFrom: 10, blurTo: 10 },
  });
  const members = tracks!.filter(({ groupId }) => groupId === 'g').map(({ id }) => id);
  expect(members.at(-1)).toBe(active()!.trackId);

  const count = layers.length;
  select('a');
  // Frame 130 is past 4.3 s, after the group's end, so no time is left for a clip.
  session.frame = 130;
  press('addFocusClip');
  expect(messages.at(-1)).toBe(t('초점 클립을 그룹 표시 구간 안에 놓으세요.'));
  expect(session.state.layers).toHaveLength(count);
});

test('a focus blur becomes a clip of the same time and settings', async () => {
  const { focusRadius, ...rest } = openBlur({ focusX: 0.3, focusRadius: 70, blurTo: 22 });
  // The second half of one that was cut blurs on from there.
  const motion = { before: 4, after: 0 };
  selectedSegment()!.motion = motion;
  // It moves on with the scene of the clip that was blurred.
  session.state.scenes = [{ id: 's', name: 's', start: 0, end: 8 }];
  active()!.sceneId = 's';
  press('convertFocusClip');
  expect(active()).toMatchObject({
    ...{ timing: { start: 1, end: 5 }, motion, sceneId: 's' },
    focus: { focusRadius, ...rest },
  });
  // The blur has moved into the new clip: had it stayed on its lane too, the picture would be
  // blurred twice.
  expect(
    session.state.tracks!.flatMap(({ effectTracks = [] }) => effectTracks.flatMap((lane) => lane.effects)),
  ).toEqual([]);
  // One step back restores the blur, so its removal and the new clip form a single edit.
  stepHistory(-1);
  await expect.poll(() => selectedSegment()?.effect.blurMode).toBe('focus');
});
