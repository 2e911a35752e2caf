/** Pins are pulled where they are seen, and the exported frame has the picture where their handles are. */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { clone } from '#core/base/clone.ts';
import { placeEffect } from '#core/edits/effect-placement.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { setLocale } from '#core/language/i18n.ts';
import type { Effect, Pin, Point } from '#core/records/effects.ts';
import { showEffectPanels } from '../../inspector/effect/effect-panels.ts';
import { installDragKeys } from '../../kit/drag.ts';
import { setPlaying } from '../../session/clock.ts';
import { editors } from '../../session/editors.ts';
import { commit, stepHistory } from '../../session/history/history.ts';
import { selectedSegment } from '../../session/live-clips.ts';
import { type Panels, panels } from '../../session/panels.ts';
import { draw, syncControls } from '../../session/refresh.ts';
import { selectRange } from '../../session/selection.ts';
import { findSegment, keyOfSegment } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';
import { clip, layer, openProject } from '../../session/testing.ts';
import { canvasOrigin, toCanvasPoint } from '../../stage/geometry.ts';
import { shownScene } from '../../stage/preview.ts';
import { dragOnStage, putStageIntoPage } from '../../stage/testing.ts';
import { setZoom } from '../../stage/view.ts';
import { CANVAS, exportedFrame, painted } from '../testing.ts';
import { installPinEditor } from './install.ts';
import options from './pin-options.html?raw';
import { STYLES } from './poses.ts';
import './pins.css';

// Runs the real editor in a page: each test opens a small project, drags on the stage or clicks in
// the panel, and reads the effect, the handles or an exported frame. The picture is a disc with a
// red dot in its middle, so the place of the dot in the film can be measured and compared with the
// handle. It lies in a moved, scaled and turned group, which makes wrong conversions between
// canvas and picture show up. The page and the editor are set up once, and the project anew by
// open.
setLocale('ko');
/**
 * The clips last 4 seconds in 120 frames, so a range over the first 2 seconds has the frames 0 to
 * 59.
 */
const LAST = 59;
const CENTRE: Pin = { id: 'p', u: 0.5, v: 0.5, dx: 0, dy: 0, locked: false };

let installed: Panels;
let source: string;

beforeAll(() => {
  putStageIntoPage();
  const tabs = '<nav class="tabs"><button class="tab" data-tab="effect" aria-selected="true"></button></nav>';
  document.body.insertAdjacentHTML('beforeend', `<div hidden>${tabs}${options}</div>`);
  installDragKeys();
  installPinEditor();
  // The editors are refreshed before the effect panels are shown, and neither happens during a
  // drag.
  panels.inspector = {
    sync() {
      if (session.drag) return;
      for (const editor of editors()) editor.refresh?.();
      showEffectPanels(['pin'], selectedSegment());
    },
    updateBulkInfo() {},
  } as unknown as Panels['inspector'];
  // Copied only now, when the pin editor and the inspector have been entered; an earlier copy
  // would lack them in every project that open makes.
  installed = { ...panels };

  // A blue disc with a red dot in its middle.
  source = painted({ width: 240, height: 240 }, (context) => {
    // The dot comes second because it is painted over the disc.
    for (const [color, radius] of [
      ['#00f', 110],
      ['#f00', 6],
    ] as const) {
      context.fillStyle = color;
      context.beginPath();
      // An end angle of 7 is more than a full turn of about 6.28, so the circle closes.
      context.arc(120, 120, radius, 0, 7);
      context.fill();
    }
  });
});
// The first test leaves the zoom at 2.5.
beforeEach(() => setZoom(1));

const effectNow = (): Effect => selectedSegment()!.effect;
const pinsNow = () => effectNow().pins ?? [];
const find = <E extends HTMLElement = HTMLElement>(selector: string) => document.querySelector<E>(selector)!;

/** A disc in a group that is scaled and turned, at the last frame of a pin range over two seconds. */
async function open(effect: Partial<Effect> = {}, frame = LAST): Promise<void> {
  const range = {
    id: 'e',
    clipId: 'a',
    start: 0,
    end: 2,
    enabled: true,
    effect: { ...presetEffect('pin'), ...effect },
  };
  openProject(
    [
      clip('g', 0, 4, { group: true, placement: { x: 20, y: 10, scale: 0.8, rotation: 30 } }),
      clip('a', 0, 4, { src: source, dimensions: { width: 240, height: 240 }, groupId: 'g' }),
    ],
    {
      ...CANVAS,
      durationInFrames: 120,
      tracks: [
        { id: 'g', name: 'g' },
        { id: 'a', name: 'a', groupId: 'g', effectTracks: [{ id: 'lane', name: 'l', effects: [range] }] },
      ],
    },
    installed,
  );
  session.frame = frame;
  selectRange('a', 'lane', range);
  draw();
  syncControls();
  // The outline is read asynchronously after the first draw, and until it is there the overlay has
  // no mesh and stays hidden.
  await expect.poll(() => find('.pin-overlay').hidden).toBe(false);
}

/**
 * Takes the top left of the handle's box as its point and converts it from the screen to the
 * canvas, so results at different zooms can be compared.
 */
function handleAt(index = 0): Point {
  const { left, top } = document.querySelectorAll('.pin-handle')[index]!.getBoundingClientRect();
  return toCanvasPoint({ clientX: left, clientY: top });
}

/** The middle of the red dot in the exported frame. */
async function exportedDot(): Promise<Point> {
  const pixelAt = await exportedFrame(session.frame);
  const sum = { x: 0, y: 0, weight: 0 };
  for (let y = 0; y < CANVAS.height; y++) {
    for (let x = 0; x < CANVAS.width; x++) {
      // Red is the weight, and the pure blue of the disc has none, so only the dot counts. Half a
      // pixel is added to get pixel centres: equal red at x 10 and 11 gives (10.5 + 11.5) / 2 =
      // 11.
      const weight = pixelAt({ x, y })[0];
      sum.x += (x + 0.5) * weight;
      sum.y += (y + 0.5) * weight;
      sum.weight += weight;
    }
  }
  return { x: sum.x / sum.weight, y: sum.y / sum.weight };
}

const area = () => document.querySelector('.pin-area')!;
const distance = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y);

test.each(['style', 'keys'] as const)(
  'a pulled pin is under the pointer and in the film, by %s',
  async (pinControl) => {
    await open({ pinControl, pinMode: 'hold' });
    const middle = await exportedDot();
    // A press without a move places a pin but doesn't pull it, hence dx and dy of 0 below.
    await dragOnStage(area(), [middle]);
    expect(pinsNow()).toMatchObject([{ u: 0.5, v: 0.5, dx: 0, dy: 0, locked: false }]);
    for (const zoom of [1, 2.5]) {
      setZoom(zoom);
      // Read anew in each round, as the round before has moved the pin.
      const from = handleAt();
      const to = { x: from.x + 17, y: from.y - 12 };
      // The pull begins 3 screen pixels from the press, however far the first event is.
      const begun = 3 / canvasOrigin().s;
      // The pull counts from the point where it begins, so the pointer has to end that much
      // further right. At one screen pixel per canvas pixel it goes 3 past the target, and the pin
      // moves by exactly 17 and -12.
      await dragOnStage(find('.pin-handle'), [
        from,
        from,
        { x: from.x + 2 * begun, y: from.y },
        { x: to.x + begun, y: to.y },
      ]);
      expect(distance(handleAt(), to)).toBeLessThan(1);
      expect(distance(await exportedDot(), to)).toBeLessThan(1.5);
    }
    // One step for placing the pin and one for each of the two pulls.
    expect(session.historyIndex).toBe(3);
    const pulled = handleAt();
    stepHistory(-1);
    // Undoing the second pull moves the handle back by about 20.8, the length of (17, -12), which
    // is well over 10.
    await expect.poll(() => distance(handleAt(), pulled)).toBeGreaterThan(10);
  },
);

test('the first pull by keys is saved for the last frame, and starts at rest', async () => {
  await open({ pinControl: 'keys', pins: [CENTRE] }, 0);
  const from = handleAt();
  await dragOnStage(find('.pin-handle'), [from, { x: from.x + 5, y: from.y }, { x: from.x + 35, y: from.y }]);
  const [pin] = pinsNow();
  // The drag started at frame 0, but the playhead has gone to the frame that the pose is saved
  // for.
  expect(session.frame).toBe(LAST);
  expect(pin!.keys).toMatchObject([{ t: 0, dx: 0, dy: 0 }, { t: 1 }]);
  // The pin's own pull matches its last key, which is what a style would use.
  expect(pin).toMatchObject({ dx: pin!.keys![1]!.dx, dy: pin!.keys![1]!.dy });

  session.frame = 30;
  draw();
  for (const click of [1, 2]) {
    await dragOnStage(find('.pin-handle'), [handleAt()]);
    // The first click in the middle of the range adds no key, so there are still two. The second
    // one makes it a double click, which saves a third key at rest between them.
    expect(pinsNow()[0]!.keys).toHaveLength(click + 1);
  }
  expect(pinsNow()[0]!.keys![1]).toMatchObject({ dx: 0, dy: 0 });

  // The pose before shows while Alt is held.
  session.frame = LAST;
  draw();
  // Goes through the group to the picture inside it and returns all points of its mesh.
  const middleOf = () => shownScene().layers[0]!.children!.layers[0]!.mesh!.positions;
  const now = middleOf();
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Alt' }));
  // No draw is needed here, since the comparison redraws by itself when it changes.
  expect(middleOf()).not.toEqual(now);
  document.dispatchEvent(new KeyboardEvent('keyup', { key: 'Alt' }));
  expect(middleOf()).toEqual(now);
});

test('the first pull by keys on a clip that was trimmed is saved for the last frame that shows', async () => {
  await open({ pinControl: 'keys', pins: [CENTRE] }, 0);
  // The motion now goes on for 1 second after the 2 that show, so it spans 90 frames.
  selectedSegment()!.motion = { before: 0, after: 1 };
  draw();
  const { x, y } = handleAt();
  await dragOnStage(find('.pin-handle'), [
    { x, y },
    { x: x + 5, y },
    { x: x + 35, y },
  ]);
  expect(session.frame).toBe(LAST);
  // The last visible frame is 59 and the motion ends at frame 89, so the key lies at 59 / 89,
  // about 0.66, and not at 1.
  expect(pinsNow()[0]!.keys!.map(({ t }) => t)).toEqual([0, expect.closeTo(LAST / 89)]);
});

test('a pull that is given up takes the pin that it placed with it; fixed pins stay where they are', async () => {
  await open();
  const middle = await exportedDot();
  const path: [Point, ...Point[]] = [
    middle,
    { x: middle.x + 9, y: middle.y },
    { x: middle.x + 30, y: middle.y },
  ];
  await dragOnStage(area(), path, {}, 'pointercancel');
  // Neither the pin nor a history step is left after the cancelled drag.
  expect([pinsNow().length, session.historyIndex]).toEqual([0, 0]);

  find('#pinTool [data-value="lock"]').click();
  await dragOnStage(area(), path);
  // The same drag with the lock tool places a fixed pin and doesn't pull it.
  expect(pinsNow()).toMatchObject([{ locked: true, dx: 0, dy: 0 }]);
  // The tool is kept outside of the project, so without this the next tests would place locked
  // pins.
  find('#pinTool [data-value="pull"]').click();
  const handle = find('.pin-handle');
  // It has to bubble, because the listener sits on the overlay and not on the handle.
  handle.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
  // Two steps: the locked pin was placed, then removed.
  expect([pinsNow().length, session.historyIndex]).toEqual([0, 2]);
});

test('a style plays the last pose of each pin at once, and can be taken back', async () => {
  const keys = [
    { t: 0, dx: 0, dy: 0 },
    { t: 1, dx: 0.3, dy: 0 },
  ];
  await open({ pins: [{ ...CENTRE, dx: 0.3, keys }], pinControl: 'style' }, 20);
  find('#pinStyle [data-value="bounce"]').click();
  // The project was opened at frame 20, so frame 0 shows that the style went back to the start of
  // the range.
  expect([session.playing, session.frame]).toEqual([true, 0]);
  setPlaying(false);
  expect(effectNow()).toMatchObject({ pinMode: 'elastic', pinFrequency: 5, pins: [{ dx: 0.3 }] });
  // The style works from the last pose alone, and the keys are dropped.
  expect(pinsNow()[0]!.keys).toBeUndefined();
  expect(find('#pinStyle [aria-pressed="true"]').dataset.value).toBe('bounce');
  find('#pinStyle [data-value="soft"]').click();
  setPlaying(false);
  find('#pinStyleCancel').click();
  // One click goes back past both styles to the keys from before the first, not to bounce.
  expect(pinsNow()[0]!.keys).toEqual(keys);
  expect(find('#pinStyleCancel').hidden).toBe(true);
});

test('a style is that of all picked ranges, whatever the selected one has of it already, and each gets its own motion back', async () => {
  // The selected range has bounce from the start, so a style passed on only by its differences
  // would leave the other range without it.
  await open({ pins: [CENTRE], ...STYLES.bounce });
  const keys = [0, 0.5, 1].map((t) => ({ t, dx: t, dy: 0 }));
  const posed = { ...presetEffect('pin'), ...STYLES.soft, pins: [{ ...CENTRE, dx: 1, keys }] };
  const { segment } = placeEffect(session.state, layer('a'), posed);
  session.multiEffects = new Set(['e', segment.id].map((id) => keyOfSegment(findSegment(id)!)));
  const other = () => findSegment(segment.id)!.seg.effect;
  commit();
  // A copy is needed, as applying a style changes the effect in place.
  const before = clone(other());
  for (const [button, expected] of [
    ['#pinStyle [data-value="bounce"]', expect.objectContaining(STYLES.bounce)],
    ['#pinStyleCancel', before],
  ] as const) {
    // Set for the click only, so that it reaches both picked ranges.
    session.bulkEdit = 'effect';
    find(button).click();
    session.bulkEdit = null;
    setPlaying(false);
    expect(other()).toEqual(expected);
  }
});

test('a style that several ranges got can be taken back on each alone', async () => {
  await open({ pins: [CENTRE], ...STYLES.soft });
  const { segment } = placeEffect(session.state, layer('a'), { ...presetEffect('pin'), pins: [CENTRE] });
  commit();
  session.multiEffects = new Set(['e', segment.id].map((id) => keyOfSegment(findSegment(id)!)));
  session.bulkEdit = 'effect';
  find('#pinStyle [data-value="bounce"]').click();
  session.bulkEdit = null;
  setPlaying(false);
  // With nothing else picked, taking back concerns the selected range alone.
  session.multiEffects = new Set();
  find('#pinStyleCancel').click();
  const { lane, seg } = findSegment(segment.id)!;
  // The first range is soft again, while the other still has bounce and its own way back.
  expect([effectNow(), seg.effect]).toMatchObject([STYLES.soft, STYLES.bounce]);
  selectRange('a', lane.id, seg);
  syncControls();
  find('#pinStyleCancel').click();
  expect(findSegment(segment.id)!.seg.effect).not.toMatchObject(STYLES.bounce);
});

test('a style is not taken back into another project, whose effects may have the same ids', async () => {
  await open({ pins: [{ ...CENTRE, dx: 0.3 }] });
  find('#pinStyle [data-value="bounce"]').click();
  setPlaying(false);
  // Both projects have a range with the id 'e', so the id alone can't tell them apart.
  await open({ pins: [CENTRE] });
  expect(find('#pinStyleCancel').hidden).toBe(true);
});

test('settings outside of their limits are not taken', async () => {
  await open({ pins: [CENTRE] });
  // Three ways to be refused: above the limit, not a whole number, and empty.
  for (const [id, value, before] of [
    ['pinReach', '150', '50'],
    ['pinDensity', '24.5', '24'],
    ['pinFrequency', '', '3'],
  ] as const) {
    const input = find<HTMLInputElement>(`#${id}`);
    input.value = value;
    input.dispatchEvent(new Event('change', { bubbles: true }));
    // The input itself returns to the former value, so the panel doesn't show something that the
    // effect hasn't got.
    expect(input.value).toBe(before);
  }
  expect(session.historyIndex).toBe(0);
});
