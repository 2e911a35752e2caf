/*
 * Checks the stage guides in a live page: their outlines must lie where exported frames show the
 * clip, and drags of handles, knobs and the clip must write the expected values. Tests start from
 * edit, which opens a fresh project with one selected effect and an empty history, and then read
 * the selected range, the layer or the drawn paths. The page, panels and session are shared, so a
 * changed stage zoom carries over until it is set back.
 */
import { beforeAll, expect, test } from 'vitest';
import { createGroup } from '#core/edits/groups/group-edit.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { moveEnd } from '#core/effects/motion/move-path.ts';
import type { Effect, EffectSegment, Point, PresetId } from '#core/records/effects.ts';
import type { Layer, Placement } from '#core/records/project.ts';
import motionPanels from '../../inspector/effect/effect-motion.html?raw';
import { installDragKeys } from '../../kit/drag.ts';
import { finishEdit } from '../../session/commands/commands.ts';
import { resetHistory, stepHistory } from '../../session/history/history.ts';
import { selectedSegment } from '../../session/live-clips.ts';
import { type Panels, panels } from '../../session/panels.ts';
import { draw } from '../../session/refresh.ts';
import { pickEffect } from '../../session/selection.ts';
import { session } from '../../session/session.ts';
import { clip, layer, openProject } from '../../session/testing.ts';
import { canvasOrigin, stageBox } from '../../stage/geometry.ts';
import { putStageIntoPage } from '../../stage/testing.ts';
import { setZoom } from '../../stage/view.ts';
import { provideKeys } from '../motion/install.ts';
import { installMovePath } from '../motion/move-path.ts';
import { CANVAS, exportedPixels, painted } from '../testing.ts';
import { installEffectGuides } from './install.ts';
import './guides.css';

const PICTURE = { width: 200, height: 100 };

let installed: Panels;
let source: string;

// The markup goes in first, because installEffectGuides looks up the addMotionBlur control to
// listen for its clicks. The panels are copied only after the installers have run, and edit hands
// that copy to openProject.
beforeAll(() => {
  putStageIntoPage();
  document.body.insertAdjacentHTML('beforeend', `<div hidden>${motionPanels}</div>`);
  installDragKeys();
  installEffectGuides();
  provideKeys();
  installMovePath();
  installed = { ...panels };
  source = painted(PICTURE, (context) => {
    context.fillStyle = '#f00';
    context.fillRect(0, 0, 200, 100);
  });
});

interface Setting {
  placement?: Partial<Placement>;
  /** The clip stands in a group that is placed like this. */
  group?: Partial<Placement>;
  /** Other effects of the same time. */
  others?: Partial<Effect>[];
}

/** A red picture with an effect from 1 to 3 s, selected, on a canvas of 640 × 360 pixels. */
function edit(preset: PresetId, fields: Partial<Effect> = {}, setting: Setting = {}): EffectSegment {
  // Preset defaults come first, so a test names only the fields it cares about. At 30 frames per
  // second the time from 1 to 3 s covers frames 30 to 89, since the end is exclusive.
  const range = (id: string, effect: Partial<Effect>) => ({
    ...{ id, clipId: 'a', start: 1, end: 3, enabled: true },
    effect: { ...presetEffect(effect.preset!), ...effect },
  });
  // The tested effect comes first and so gets the id range-0, which is picked below. Every effect
  // has a lane of its own.
  const ranges = [{ preset, ...fields }, ...(setting.others ?? [])];
  const picture = clip('a', 0, 8, {
    src: source,
    dimensions: PICTURE,
    placement: { x: 20, y: -10, scale: 0.25, ...setting.placement },
  } as Partial<Layer>);
  const lanes = ranges.map((effect, at) => ({
    ...{ id: `lane-${at}`, name: 'lane' },
    effects: [range(`range-${at}`, effect)],
  }));
  // Hidden, so it adds nothing to an exported frame; it serves as the second member of the group.
  const other = clip('b', 0, 8, { visible: false });
  openProject(
    [picture, other],
    {
      ...CANVAS,
      tracks: [
        { id: 'a', name: 'a', effectTracks: lanes },
        { id: 'b', name: 'b' },
      ],
    },
    installed,
  );
  if (setting.group) {
    createGroup(session.state, ['a', 'b'], { id: 'g' });
    session.expandedGroups.add('g');
    Object.assign(layer('g').placement, setting.group);
  }
  finishEdit();
  pickEffect('range-0');
  // Cleared after the set-up and the selection, so that the history index is 0 when a test begins
  // and one finished drag makes it 1.
  resetHistory();
  finishEdit();
  return selectedSegment()!;
}

/** The furthest red pixels of an exported frame: left, top, right and bottom. */
async function exported(frame: number): Promise<number[]> {
  const { width, height, data } = await exportedPixels(frame);
  // Starts inside out, so that the first pixel found sets all four edges. A frame without one
  // keeps width, height, 0, 0, which no real outline matches.
  const box = [width, height, 0, 0];
  for (let at = 0; at < width * height; at++) {
    // The fourth byte of a pixel is its alpha. The picture is opaque up to its edges, so pixels
    // less than half covered belong to a smoothed edge and are left out.
    if (data[at * 4 + 3]! < 128) continue;
    const [x, y] = [at % width, Math.floor(at / width)];
    box[0] = Math.min(box[0]!, x);
    box[1] = Math.min(box[1]!, y);
    box[2] = Math.max(box[2]!, x + 1);
    box[3] = Math.max(box[3]!, y + 1);
  }
  return box;
}

/**
 * Takes each pair of numbers in the path data as a point, whatever letters stand between: M10
 * 20L30 40 gives two points. A selector that finds nothing makes it throw.
 */
function pointsOf(line: string): Point[] {
  const path = document.querySelector(line)!.getAttribute('d')!;
  return Array.from(path.matchAll(/([-\d.e]+) ([-\d.e]+)/g), ([, x, y]) => ({ x: Number(x), y: Number(y) }));
}

/** The same of a line that a guide draws. */
function drawn(line: string): number[] {
  const xs = pointsOf(line).map(({ x }) => x);
  const ys = pointsOf(line).map(({ y }) => y);
  return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)];
}

async function expectExported(line: string, frame: number): Promise<void> {
  const box = await exported(frame);
  for (const [at, edge] of drawn(line).entries()) {
    expect(Math.abs(edge - box[at]!), `${line}: ${drawn(line)} in place of ${box}`).toBeLessThanOrEqual(1);
  }
}

const settings: [string, Setting][] = [
  ['a plain clip', {}],
  ['a turned, stretched and mirrored clip', { placement: { rotation: 30, scaleX: 1.4, flipX: true } }],
  ['a clip in a scaled and turned group', { group: { x: 30, y: 12, scale: 0.7, rotation: 25 } }],
  [
    'a clip with other motions',
    {
      placement: { rotation: 10 },
      others: [
        { preset: 'rotate', rotateFrom: 0, rotateTo: 40, rotatePivotX: 0.5 },
        { preset: 'zoom', zoomTo: 1.3, zoomAnchor: 'left' },
      ],
    },
  ],
];

// With the playhead in the middle of a move, the earlier outline belongs to the first frame, 30,
// and the box to the last one, 89.
test.each(settings)('guides lie where the exported film has %s', async (_, setting) => {
  edit('move', { moveAngle: 20, moveDistance: 90 }, setting);
  session.frame = 40;
  draw();
  await expectExported('.move-areas .guide-earlier', 30);
  await expectExported('.move-areas .guide-box', 89);

  edit(
    'zoom',
    { zoomTo: 1.5, zoomAnchor: 'top-left' },
    { ...setting, others: setting.others?.slice(0, 1) ?? [] },
  );
  await expectExported('.zoom-guide .guide-box', 89);
  await expectExported('.zoom-guide .path-start', 30);

  // The box of a rotation is that of the playhead's frame, so the playhead goes to 89 for it, and
  // to 30 for the outline of the start.
  edit('rotate', { rotateTo: 70, rotatePivotX: -0.5, rotatePivotY: 0.2 }, { ...setting, others: [] });
  session.frame = 89;
  draw();
  await expectExported('.rotate-guide .guide-box', 89);
  session.frame = 30;
  draw();
  await expectExported('.rotate-guide .guide-earlier', 30);
});

/** Where a handle is on the page. */
function placeOf(selector: string): Point {
  const handle = document.querySelector<HTMLElement>(selector)!;
  // Browsers leave out a second translate value of zero, so y may be missing.
  const [x, y] = handle.style.translate.split(' ').map(Number.parseFloat) as [number, number];
  // Handles are placed in canvas pixels. Scale and origin turn these into stage pixels, and the
  // stage's own corner into the page coordinates that pointer events take.
  const { s, x: left, y: top } = canvasOrigin();
  return { x: stageBox().left + left + x * s, y: stageBox().top + top + (y ?? 0) * s };
}

/**
 * Drags wait for this after a move, so that work put off to the next animation frame is done
 * before results are read.
 */
const frame = () => new Promise(requestAnimationFrame);

type Keys = Partial<Pick<PointerEvent, 'shiftKey' | 'altKey'>>;

/** Drags a handle by a way in canvas pixels. Without `release` the drag goes on. */
async function drag(selector: string, delta: Point, keys: Keys = {}, release = true): Promise<Point> {
  const from = placeOf(selector);
  const { s } = canvasOrigin();
  const to = { x: from.x + delta.x * s, y: from.y + delta.y * s };
  const fire = (type: string, { x, y }: Point, target: Element | Window) =>
    target.dispatchEvent(
      new PointerEvent(type, {
        ...{
          pointerId: 1,
          bubbles: true,
          cancelable: true,
          button: 0,
          buttons: type === 'pointerup' ? 0 : 1,
        },
        ...{ clientX: x, clientY: y, ...keys },
      }),
    );
  fire('pointerdown', from, document.querySelector(selector)!);
  fire('pointermove', to, window);
  await frame();
  if (release) fire('pointerup', to, window);
  return to;
}

const near = ({ x, y }: Point) => ({ x: expect.closeTo(x, 0), y: expect.closeTo(y, 0) });
const FREE = { altKey: true };

test.each([
  ['the end of a move', 'move', { moveAngle: 0, moveDistance: 100 }, '.move-handle', { x: 30, y: -40 }],
  [
    'the corner of a zoom',
    'zoom',
    { zoomTo: 1.5, zoomAnchor: 'top-left' },
    '.zoom-handle[data-zcorner=se]',
    { x: 30, y: 15 },
  ],
  [
    'the corner of a zoom that comes back',
    'zoom',
    { zoomTo: 1.5, zoomAnchor: 'top-left', repeat: { mode: 'pingpong', count: 1 } },
    '.zoom-handle[data-zcorner=se]',
    { x: 30, y: 15 },
  ],
  ['a pivot', 'rotate', { rotateTo: 50 }, '.rotate-pivot', { x: 33, y: 21 }],
] as const)(
  '%s stays under the pointer, in groups and at every zoom',
  async (_, preset, fields, handle, delta) => {
    for (const setting of [{}, { group: { x: 30, scale: 0.7, rotation: 25 } }]) {
      for (const zoom of [1, 2.5]) {
        edit(preset, fields as Partial<Effect>, setting);
        setZoom(zoom);
        draw();
        // A zoom keeps the clip's proportions, so its corner follows the pointer only along the
        // diagonal, two to one like 30 and 15. The group turns that diagonal by 25°: x is 30 cos
        // 25° − 15 sin 25° = 20.85, y is 30 sin 25° + 15 cos 25° = 26.27.
        const turned = 'group' in setting && preset === 'zoom' ? { x: 20.85, y: 26.27 } : delta;
        const to = await drag(handle, turned, FREE, false);
        expect(placeOf(handle)).toEqual(near(to));
        // The handle was compared with the button still down. Only this release finishes the drag,
        // as a single step that can be undone.
        window.dispatchEvent(new PointerEvent('pointerup', { pointerId: 1 }));
        expect(session.historyIndex).toBe(1);
        stepHistory(-1);
        await expect.poll(() => selectedSegment()!.effect).toMatchObject(fields);
      }
    }
    // The zoom belongs to the shared stage and would stay at 2.5 for the tests that follow.
    setZoom(1);
  },
);

/**
 * The first move ends at 100.4, −100. Up counts as positive, so that is 44.9° and a distance of
 * 141.7, rounded to 142. With Shift, an end at 100, 4 lies at −2.3° and goes to 0°. The zoomed
 * clip is 128 pixels wide, its corner 64 beside the centre: (64 + 15.3) / 64 is 1.24, which
 * becomes 1.25 in steps of 5 %, while Alt lets (64 + 12.8) / 64 stay 1.2.
 */
const STEPS: [string, PresetId, Partial<Effect>, string, Point, Keys, Partial<Effect>][] = [
  [
    'whole pixels',
    'move',
    { moveAngle: 0, moveDistance: 100 },
    '.move-handle',
    { x: 0.4, y: -100 },
    FREE,
    { moveAngle: 44.9, moveDistance: 142 },
  ],
  [
    '15° with Shift',
    'move',
    { moveAngle: 0, moveDistance: 100 },
    '.move-handle',
    { x: 0, y: 4 },
    { shiftKey: true },
    { moveAngle: 0, moveDistance: 100 },
  ],
  // 3 px beside the column in which the clip starts.
  [
    'onto its start',
    'move',
    { moveAngle: 0, moveDistance: 100 },
    '.move-handle',
    { x: -97, y: -77 },
    {},
    { moveAngle: 90, moveDistance: 77 },
  ],
  [
    '5 %',
    'zoom',
    { zoomTo: 1 },
    '.zoom-handle[data-zcorner=nw]',
    { x: -15.3, y: -7.6 },
    {},
    { zoomTo: 1.25 },
  ],
  [
    'any size',
    'zoom',
    { zoomTo: 1 },
    '.zoom-handle[data-zcorner=nw]',
    { x: -12.8, y: -6.4 },
    FREE,
    { zoomTo: 1.2 },
  ],
];

test.each(STEPS)('a drag goes in steps: %s', async (_, preset, fields, handle, delta, keys, expected) => {
  edit(preset, fields);
  await drag(handle, delta, keys);
  expect(selectedSegment()!.effect).toMatchObject(expected);
});

/** Turns a knob about a pivot, in steps that no browser would merge. */
async function turn(knob: string, pivot: string, degrees: readonly number[], keys: Keys = {}): Promise<void> {
  // Both places are read once, before the press, so the angles count from where the knob first
  // stood and are not added up.
  const [from, centre] = [placeOf(knob), placeOf(pivot)];
  const fire = (type: string, angle: number, target: Element | Window) => {
    const [sin, cos] = [Math.sin((angle * Math.PI) / 180), Math.cos((angle * Math.PI) / 180)];
    const [x, y] = [from.x - centre.x, from.y - centre.y];
    const place = { clientX: centre.x + x * cos - y * sin, clientY: centre.y + x * sin + y * cos };
    const buttons = type === 'pointerup' ? 0 : 1;
    target.dispatchEvent(new PointerEvent(type, { pointerId: 1, bubbles: true, buttons, ...place, ...keys }));
  };
  fire('pointerdown', 0, document.querySelector(knob)!);
  for (const angle of degrees) {
    fire('pointermove', angle, window);
    await frame();
  }
  fire('pointerup', degrees.at(-1)!, window);
}

test('a knob is turned round and round, also on a mirrored clip', async () => {
  for (const flipX of [false, true]) {
    const sense = flipX ? -1 : 1;
    edit('rotate', { rotateFrom: 0, rotateTo: 90 }, { placement: { flipX, scaleX: 1.6 } });
    // Quarter steps leave no doubt about the direction, so a full turn counts as 360° and does not
    // fall back to 0: rotateTo goes from 90 to 450. On the mirrored clip the same movement counts
    // backwards, to −270.
    await turn('[data-rknob=cur]', '.rotate-pivot', [90, 180, 270, 360, 360]);
    expect(selectedSegment()!.effect.rotateTo).toBe(90 + sense * 360);
    await turn('[data-rknob=start]', '.rotate-pivot', [-180], { shiftKey: true });
    // Half a turn in one step ends at the same spot either way round, so only its size is
    // compared.
    expect(Math.abs(selectedSegment()!.effect.rotateFrom!)).toBe(180);
  }
});

test('the pivot is the point about which the clip turns, wherever other motions have carried it', () => {
  const others: Partial<Effect>[] = [
    { preset: 'zoom', zoomTo: 1.6, zoomAnchor: 'left' },
    { preset: 'move', moveAngle: 30, moveDistance: 120 },
  ];
  const pivoted = { rotateFrom: 0, rotateTo: 70, rotatePivotX: -0.3, rotatePivotY: 0.4 };
  edit('rotate', pivoted, { placement: { rotation: 10 }, others });
  session.frame = 70;
  draw();
  const [x, y] = document
    .querySelector<HTMLElement>('.rotate-pivot')!
    .style.translate.split(' ')
    .map(Number.parseFloat) as [number, number];
  // A turn about a point keeps each corner's distance to it. Equal distances, corner by corner,
  // show that the handle stands at the centre of the turn between the two outlines.
  const distances = (line: string) => pointsOf(line).map((corner) => Math.hypot(corner.x - x, corner.y - y));
  const turned = distances('.rotate-guide .guide-box');
  expect(distances('.rotate-guide .guide-earlier')).toEqual(turned.map((far) => expect.closeTo(far, 1)));
});

test('where a range has keys, its guide sets the one at the playhead', async () => {
  const keys = [0, 1].map((time) => ({ time, value: 1 + time, curve: 'linear' as const }));
  edit('zoom', { animation: { zoom: keys }, animationDuration: 59 / 30 });
  // Key times are seconds from the start of the range at frame 30. Frame 75 is 1.5 s in, past both
  // keys, so the drag adds a third one there.
  session.frame = 75;
  draw();
  const before = structuredClone(selectedSegment()!.effect);
  await drag('.zoom-handle[data-zcorner=se]', { x: 20, y: 10 }, FREE);
  const { animation, ...rest } = selectedSegment()!.effect;
  expect(animation!.zoom!.map(({ time }) => time)).toEqual([0, 1, 1.5]);
  expect({ ...rest, animation: before.animation }).toEqual(before);
  // Frame 100 lies beyond the last frame of the range, 89, and the guide hides.
  session.frame = 100;
  draw();
  expect(document.querySelector<HTMLElement>('.zoom-guide')!.hidden).toBe(true);

  edit('rotate', {
    animation: { rotation: [{ time: 0, value: 20, curve: 'linear' }] },
    animationDuration: 59 / 30,
  });
  // Frame 60 is 1 s into the range, where the only key still gives 20°. Turning by 40° adds a key
  // of 60°, and the next turn replaces that same key with 100°.
  session.frame = 60;
  draw();
  await turn('[data-rknob=cur]', '.rotate-pivot', [40]);
  expect(selectedSegment()!.effect.animation!.rotation!.map(({ value }) => value)).toEqual([20, 60]);
  // Switched off, it goes on from there.
  selectedSegment()!.enabled = false;
  draw();
  await turn('[data-rknob=cur]', '.rotate-pivot', [40]);
  expect(selectedSegment()!.effect.animation!.rotation!.map(({ value }) => value)).toEqual([20, 100]);
  // What a cut has left still shows the key before it.
  Object.assign(selectedSegment()!, { start: 1.5, motion: { before: 0.5, after: 0 } });
  // The range now begins at 1.5 s, but its motion still begins at 1 s, so the key at time 0 gives
  // the label its 20°.
  draw();
  expect(document.querySelector('.rotate-guide .earlier')!.textContent).toContain(' 20°');
});

const CURVE: Partial<Effect> = {
  ...{ moveAngle: 0, moveDistance: 200 },
  movePath: {
    type: 'bezier',
    controls: [
      { x: 50, y: -60 },
      { x: 150, y: 60 },
    ],
  },
};

test.each([
  { handle: '0', control: [60, -80], end: [200, 0], place: [20, -10] },
  { handle: 'end', control: [50, -60], end: [210, -20], place: [20, -10] },
  { handle: 'start', control: [50, -60], end: [200, 0], place: [30, -30] },
])('a path is bent by its points, also inside a group: $handle', async ({ handle, control, end, place }) => {
  edit('move', CURVE, { group: { scale: 0.5, rotation: 90 } });
  const button = `button[data-motion-handle="${handle}"]`;
  // In the group the way is twice as long, and turned back by a quarter: 10 to the right and 20 up.
  const to = await drag(button, { x: 10, y: 5 });
  expect(placeOf(button)).toEqual(near(to));
  const { effect } = selectedSegment()!;
  const { placement } = layer('a');
  const rounded = ({ x, y }: Point) => [Math.round(x), Math.round(y)];
  // A dragged control or end moves by 10, −20 and leaves the rest alone: 50, −60 becomes 60, −80,
  // and 200, 0 becomes 210, −20. The start is the clip's placement. Dragging it carries the whole
  // path along, while control and end keep their values because they are relative to it.
  expect({
    control: rounded(effect.movePath!.controls[0]!),
    end: rounded(moveEnd(effect)),
    place: rounded(placement),
  }).toEqual({ control, end, place });
});

test('a curve begins with its points on the canvas', () => {
  const path = document.querySelector<HTMLSelectElement>('#movePathType')!;
  // The controls lie at thirds of the 300 pixels. From the middle the curve bends down by 100;
  // from y 120 that would reach 220, beyond the canvas's half height of 180, so it bends up.
  for (const [y, bend] of [
    [0, 100],
    [120, -100],
  ]) {
    edit('move', { moveAngle: 0, moveDistance: 300 }, { placement: { y } });
    path.value = 'bezier';
    path.dispatchEvent(new Event('change', { bubbles: true }));
    expect(selectedSegment()!.effect.movePath!.controls).toEqual([
      near({ x: 100, y: bend! }),
      near({ x: 200, y: bend! }),
    ]);
  }
});

test('a drag of the path that loses its pointer changes nothing, one of its end stays', async () => {
  // Ways in which a drag ends without its pointerup. The last is a move with no button held, which
  // shows that the release went unnoticed.
  const interruptions: [string, () => void][] = [
    [
      'Escape',
      () => document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true })),
    ],
    ['blur', () => window.dispatchEvent(new Event('blur'))],
    ['cancel', () => window.dispatchEvent(new PointerEvent('pointercancel', { pointerId: 1 }))],
    [
      'a missed release',
      () => window.dispatchEvent(new PointerEvent('pointermove', { pointerId: 1, buttons: 0 })),
    ],
  ];
  for (const [name, interrupt] of interruptions) {
    edit('move', CURVE);
    await drag('button[data-motion-handle=start]', { x: 30, y: 5 }, {}, false);
    expect(layer('a').placement.x, name).toBeCloseTo(50);
    interrupt();
    // Each interruption puts the path's start back to 20 and leaves no step in the history.
    expect([layer('a').placement.x, session.historyIndex, session.drag], name).toEqual([20, 0, null]);

    edit('move', { moveAngle: 0, moveDistance: 100 });
    await drag('.move-handle', { x: 30, y: 0 }, FREE, false);
    interrupt();
    // The handle at the end of a plain move gives up only on Escape. After the others its 30
    // pixels stay, as a finished step.
    const isGivenUp = name === 'Escape';
    expect([selectedSegment()!.effect.moveDistance, session.historyIndex], name).toEqual(
      isGivenUp ? [100, 0] : [130, 1],
    );
  }
});

test('the selected clip itself carries its whole way, or the end where it has arrived', async () => {
  for (const [at, x, distance, more] of [
    [40, 50, 100, {}],
    [89, 20, 130, {}],
    // It is back at its start.
    [89, 50, 100, { repeat: { mode: 'pingpong', count: 1 } }],
  ] as const) {
    // At frame 40 the clip is under way, so 30 pixels move its placement from 20 to 50 and the
    // distance stays. At frame 89 it stands at its end, so the distance grows to 130 instead. With
    // a pingpong it is back at its start by then, and the placement moves again.
    edit('move', { moveAngle: 0, moveDistance: 100, ...more });
    session.frame = at;
    draw();
    const box = session.views.get('a')!.box.getBoundingClientRect();
    const press = { clientX: box.left + box.width / 3, clientY: box.top + box.height / 3, pointerId: 1 };
    const { s } = canvasOrigin();
    const options = { ...press, bubbles: true, buttons: 1, altKey: true };
    session.views.get('a')!.box.dispatchEvent(new PointerEvent('pointerdown', options));
    window.dispatchEvent(new PointerEvent('pointermove', { ...options, clientX: press.clientX + 30 * s }));
    window.dispatchEvent(new PointerEvent('pointerup', { ...options, buttons: 0 }));
    expect([layer('a').placement.x, selectedSegment()!.effect.moveDistance]).toEqual([
      expect.closeTo(x),
      distance,
    ]);
  }
});

test('a blur that follows the move lies over the same time', () => {
  edit('move');
  document.getElementById('addMotionBlur')!.click();
  expect(selectedSegment()).toMatchObject({
    ...{ start: 1, end: 3 },
    effect: { preset: 'blur', blurMode: 'motion', motionStrength: 1, motionMax: 40 },
  });
  // The first click left the new blur selected; the second adds no further step to the history.
  document.getElementById('addMotionBlur')!.click();
  expect(session.historyIndex).toBe(1);
});

test('silhouettes stand along the way, and stay as they are while the playhead moves', async () => {
  edit('move', { moveAngle: 0, moveDistance: 200 });
  const canvas = document.querySelector<HTMLCanvasElement>('.move-guides')!;
  const context = canvas.getContext('2d')!;
  const { s, x, y } = canvasOrigin();
  const density = globalThis.devicePixelRatio;
  // Reads how opaque the guide canvas is at a point in canvas pixels, which is brought onto the
  // stage and then multiplied by the device's pixel ratio, as getImageData counts the canvas's own
  // pixels.
  const coverAt = (left: number, top: number) =>
    context.getImageData((x + left * s) * density, (y + top * s) * density, 1, 1).data[3]! / 255;
  // The clip is 128 pixels wide and 64 high. Its end is seen more than what lies before it.
  await expect.poll(() => coverAt(575, 170)).toBeCloseTo(0.32, 1);
  // The clip's centre goes from 340, 170 to 540, 170, so the end spans 476 to 604 across and 138
  // to 202 down. 440 lies on the way before it, 440, 120 is above every silhouette, and 630 is to
  // the right of the last.
  expect(coverAt(440, 170)).toBeGreaterThan(0.1);
  expect([coverAt(440, 120), coverAt(630, 170)]).toEqual([0, 0]);

  // Wiped by hand, so that a redraw would show: after the playhead alone has moved, the canvas
  // must still be empty two frames later.
  context.clearRect(0, 0, canvas.width, canvas.height);
  session.frame = 80;
  draw();
  await frame();
  await frame();
  expect(coverAt(575, 170)).toBe(0);
  selectedSegment()!.effect.moveDistance = 190;
  draw();
  await expect.poll(() => coverAt(565, 170)).toBeGreaterThan(0.2);
});
