/** Cut-out pictures are framed, picked and drawn as shapes by what the exported frame shows of them. */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { createGroup } from '#core/edits/groups/group-edit.ts';
import { setSprite } from '#core/edits/sprite-sheet.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { contourBox } from '#core/graphics/contour-frame.ts';
import { setLocale } from '#core/language/i18n.ts';
import type { Effect, EffectSegment, Point } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { installDragKeys } from '../../kit/drag.ts';
import { finishEdit } from '../../session/commands/commands.ts';
import { editors } from '../../session/editors.ts';
import { resetHistory, stepHistory } from '../../session/history/history.ts';
import { type Panels, panels } from '../../session/panels.ts';
import { draw } from '../../session/refresh.ts';
import { select } from '../../session/selection.ts';
import { active, session } from '../../session/session.ts';
import { clip, layer, openProject } from '../../session/testing.ts';
import { toCanvasPoint } from '../../stage/geometry.ts';
import { dragOnStage, putStageIntoPage } from '../../stage/testing.ts';
import { fitView, setZoom } from '../../stage/view.ts';
import { CANVAS, expectAround, exportedFrame, painted, type Rgba } from '../testing.ts';
import section from './alpha-section.html?raw';
import dialog from './contour.dialog.html?raw';
import { installAlphaEditor } from './install.ts';
import './alpha.css';

// Compares what the stage shows around a cut-out picture (frame, handles, pressed clip, black
// contour shape) with the pixels of an exported frame. The page, the editor and two pictures are
// set up once and shared; each test then loads its own project through open, which selects the
// cut-out and waits for its analysis. Positions are read from the page's elements, converted to
// canvas coordinates and then used for drags, presses or pixel checks. The locale has to be Korean
// because one test compares a Korean message word for word.
setLocale('ko');
const PICTURE = { width: 200, height: 100 };
/**
 * Shift, scale and turn all differ from the neutral values, so a calculation that drops one of
 * them puts the result visibly elsewhere.
 */
const GROUP = { x: 30, y: -12, scale: 0.6, rotation: 24 };

let installed: Panels;
let cutOut: string;
let whole: string;

const picture = (color: string, x: number, y: number, width: number, height: number) =>
  painted(PICTURE, (context) => {
    context.fillStyle = color;
    context.fillRect(x, y, width, height);
  });

beforeAll(() => {
  putStageIntoPage();
  const link =
    '<div id="contourLinkInfo"><p id="contourLinkLabel"></p><button id="contourUnlink"></button></div>';
  // The dialog stands outside the hidden wrapper, since a dialog within an undisplayed parent
  // could not show. The section and the link information may stay undisplayed: the tests click
  // their buttons from code and read their own hidden property, and neither needs them to be
  // visible.
  document.body.insertAdjacentHTML('beforeend', `<div hidden>${section}${link}</div>${dialog}`);
  installDragKeys();
  installAlphaEditor();
  panels.inspector = {
    sync() {
      if (!session.drag) for (const editor of editors()) editor.refresh?.();
    },
    showTab() {},
    updateBulkInfo() {},
  } as unknown as Panels['inspector'];
  installed = { ...panels };
  // Opaque red covers 40 to 120 across and 20 to 70 down, so its middle is (80, 45) while that of
  // the picture is (100, 50). A frame or pivot taken from the whole picture is therefore off in
  // both directions.
  cutOut = picture('#f00', 40, 20, 80, 50);
  whole = picture('#00f', 0, 0, 200, 100);
});
// The view is shared by all tests and one of them leaves it zoomed to 3, so each starts from the
// fitted view again.
beforeEach(fitView);

/**
 * The blue picture has no red in it and fails this, so only the cut-out counts even where both
 * overlap.
 */
const isRed = ([red, , , alpha]: Rgba) => alpha > 128 && red > 128;

interface Setting {
  effect?: Partial<Effect>;
  grouped?: boolean;
}

/** A cut-out picture, selected, in front of a blue one of the same size. */
async function open(more: Partial<Layer> = {}, { effect, grouped = false }: Setting = {}): Promise<void> {
  const place = { x: 20, y: -10, scale: 0.5, rotation: 10 };
  // What a test passes in replaces whole properties, not parts of them: a placement without a
  // rotation also drops the 10 degrees given here, and an undefined alphaSelection removes the
  // setting.
  const front = clip('a', 0, 8, {
    ...{ src: cutOut, dimensions: PICTURE, placement: place },
    alphaSelection: { mode: 'image', threshold: 8, padding: 0 },
    ...more,
  });
  const range = effect && {
    id: 'e',
    start: 0,
    end: 8,
    enabled: true,
    effect: { ...presetEffect(effect.preset!), ...effect },
  };
  if (range) front.effects = [range as EffectSegment];
  const behind = clip('b', 0, 8, { src: whole, dimensions: PICTURE, placement: place });
  // The later entry lies in front, so the red cut-out covers part of the blue picture.
  openProject([behind, front], CANVAS, installed);
  if (grouped) {
    createGroup(session.state, ['a', 'b'], { id: 'g' });
    session.expandedGroups.add('g');
    Object.assign(layer('g').placement, GROUP);
  }
  // Comes after the grouping and before the test's own edits, so that historyIndex counts only the
  // latter: one drag afterwards has to give 1.
  resetHistory();
  finishEdit();
  select('a');
  // The pixels are analyzed asynchronously, and handles measured too early would not belong to the
  // cut-out. For a clip that is not framed by its image the wait is for the frame to be hidden
  // instead.
  await expect.poll(() => find('.alpha-selection').hidden).toBe(front.alphaSelection?.mode !== 'image');
}

const find = <E extends HTMLElement = HTMLElement>(selector: string) => document.querySelector<E>(selector)!;

/**
 * The middle of an element's bounding box is also the middle of the element when it is turned, so
 * this works for rotated handles and frames.
 */
function middleOf(selector: string): Point {
  const { left, top, width, height } = find(selector).getBoundingClientRect();
  return toCanvasPoint({ clientX: left + width / 2, clientY: top + height / 2 });
}

const corner = (name: string) => `.alpha-tools > .resize-handle.${name}`;
/**
 * In order around the frame, starting at the top left of the unturned picture.
 */
const frameCorners = () => ['nw', 'ne', 'se', 'sw'].map((name) => middleOf(corner(name)));

test.each<[string, Partial<Layer>, Setting]>([
  ['turned and mirrored', { placement: { x: 20, y: -10, scale: 0.5, rotation: 70, flipX: true } }, {}],
  ['in a scaled and turned group', {}, { grouped: true }],
  ['turned by an effect', {}, { effect: { preset: 'rotate', rotateFrom: 30, rotateTo: 30 } }],
  ['bent by waves', {}, { effect: { preset: 'wobble-v2', strength: 1 } }],
  [
    'with moved corners',
    {
      corners: { tl: [0.1, 0.2], tr: [0, 0], br: [0, 0], bl: [0, 0] },
      placement: { x: 0, y: 0, scale: 0.6 },
    },
    {},
  ],
])('the frame lies around what the film shows of a clip that is %s', async (_, more, setting) => {
  await open(more, setting);
  layer('b').visible = false;
  draw();
  // Waves and moved corners leave the picture no longer rectangular, so in those cases only the
  // bounds of the outline are compared, below.
  if (!more.corners && setting.effect?.preset !== 'wobble-v2') await expectAround(frameCorners(), isRed);
  const outline = find<HTMLElement>('.alpha-contour').getBoundingClientRect();
  const { x, y } = toCanvasPoint({ clientX: outline.left, clientY: outline.top });
  const end = toCanvasPoint({ clientX: outline.right, clientY: outline.bottom });
  const pixelAt = await exportedFrame();
  const [xs, ys]: [number[], number[]] = [[], []];
  for (let row = 0; row < CANVAS.height; row++) {
    for (let column = 0; column < CANVAS.width; column++) {
      if (!isRed(pixelAt({ x: column, y: row }))) continue;
      // A pixel covers the space from its column to the next one. Red in columns 10 to 19 thus
      // gives the edges 10 and 20, which can be compared with the outline's edges.
      xs.push(column, column + 1);
      ys.push(row, row + 1);
    }
  }
  // Left, top, right, bottom, the same order as the outline's edges in the loop. With no red pixel
  // at all these would be infinite and the comparison would fail.
  const drawn = [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)];
  for (const [at, edge] of [x, y, end.x, end.y].entries()) {
    expect(Math.abs(edge - drawn[at]!)).toBeLessThan(1.5);
  }
});

test('a dragged handle of the frame stays under the pointer at every zoom, as one undo step', async () => {
  await open({ placement: { x: 20, y: -10, scale: 0.5 } });
  for (const zoom of [1, 3]) {
    setZoom(zoom);
    const from = middleOf(corner('se'));
    // The cut-out measures 80 by 50, and 20 to 12.5 is the same ratio of 1.6. A resize that keeps
    // the proportions can therefore end exactly under the pointer.
    const to = { x: from.x + 20, y: from.y + 12.5 };
    await dragOnStage(find(corner('se')), [from, to], { altKey: false, shiftKey: true });
    const { x, y } = middleOf(corner('se'));
    // A precision of 0 digits allows a difference of less than half a canvas pixel.
    expect([x, y]).toEqual([expect.closeTo(to.x, 0), expect.closeTo(to.y, 0)]);
  }
  // One step for each of the two drags in the loop.
  expect(session.historyIndex).toBe(2);
  const [from, middle] = [middleOf('.alpha-tools > .rotate-handle'), middleOf('.alpha-tools')];
  // A quarter turn clockwise about the middle of the frame: a handle 30 above the middle goes to
  // 30 right of it. It can only end there if the frame's middle stays in place during the turn.
  const to = { x: middle.x + middle.y - from.y, y: middle.y };
  await dragOnStage(find('.alpha-tools > .rotate-handle'), [from, to]);
  expect(layer('a').placement.rotation).toBe(90);
  const { x, y } = middleOf('.alpha-tools > .rotate-handle');
  expect([x, y]).toEqual([expect.closeTo(to.x, 0), expect.closeTo(to.y, 0)]);
});

/**
 * Each editor may replace the answer of the one before. Undefined keeps the earlier id, while an
 * empty string is an answer of its own and means that no clip was hit. Getting 'box' back would
 * mean that no editor had a say.
 */
const picked = (x: number, y: number) =>
  editors().reduce((id, editor) => editor.pickClip?.({ x, y }, id) ?? id, 'box');

test('a cut-out that an effect has turned grows under the hand, and stays at the opposite corner', async () => {
  // Equal start and end angles hold the turn constant, so the time shown does not matter.
  const effect = { preset: 'rotate', rotateFrom: 130, rotateTo: 130 } as const;
  for (const grouped of [false, true]) {
    await open({}, { effect, grouped });
    const [from, kept] = [middleOf(corner('se')), middleOf(corner('nw'))];
    // A quarter of the diagonal beyond the handle, along the same line: a diagonal of (40, 24)
    // becomes (50, 30). The proportions stay, so both the dragged and the opposite corner have
    // exact targets.
    const to = { x: from.x + (from.x - kept.x) / 4, y: from.y + (from.y - kept.y) / 4 };
    await dragOnStage(find(corner('se')), [from, to]);
    const near = ({ x, y }: Point) => ({ x: expect.closeTo(x, 0), y: expect.closeTo(y, 0) });
    expect([middleOf(corner('se')), middleOf(corner('nw'))]).toEqual([near(to), near(kept)]);
    expect(session.historyIndex).toBe(1);
  }
});

test('a press goes through what is transparent, hidden or faded, and takes a closed group whole', async () => {
  await open({ placement: { x: 0, y: 0, scale: 0.5 } });
  Object.assign(layer('b').placement, { x: 0, y: 0, rotation: 0 });
  draw();
  const red = middleOf(corner('nw'));
  // The second point is just outside the red but still within the transparent border of the front
  // picture, with the blue one behind it. The third misses both pictures.
  const [inside, beside, outside] = [
    [red.x + 4, red.y + 4],
    [red.x - 4, red.y - 4],
    [2, 2],
  ] as const;
  const places = () => [picked(...inside), picked(...beside), picked(...outside)];
  expect(places()).toEqual(['a', 'b', '']);
  // Clips stay within reach by their boxes.
  const gpu = vi.spyOn(WebGL2RenderingContext.prototype, 'isContextLost').mockReturnValue(true);
  expect(places()).toEqual(['a', 'a', '']);
  gpu.mockRestore();
  // In this mode the whole picture takes the press, transparent parts included.
  layer('a').alphaSelection = { mode: 'frame', threshold: 8, padding: 0 };
  expect(picked(...beside)).toBe('a');
  layer('a').visible = false;
  draw();
  expect(picked(...inside)).toBe('b');

  createGroup(session.state, ['a', 'b'], { id: 'g' });
  // The frame takes in the point that missed both pictures, so a press there finds the closed
  // group. Once the group is expanded, that point is empty again and the other gives b, since a is
  // still hidden.
  layer('g').frame = { x: 0, y: 0, width: 640, height: 360 };
  draw();
  expect(picked(...outside)).toBe('g');
  session.expandedGroups.add('g');
  expect([picked(...outside), picked(...inside)]).toEqual(['', 'b']);
});

test('a group whose corners were moved is pressed where it is seen', async () => {
  await open({ placement: { x: 0, y: 0, scale: 0.5 } });
  layer('b').visible = false;
  layer('a').alphaSelection = { mode: 'frame', threshold: 8, padding: 0 };
  createGroup(session.state, ['a', 'b'], { id: 'g' });
  draw();
  const { width, height } = CANVAS;
  const [middle, side] = [
    [width / 2, height / 2],
    [width, height / 2],
  ] as const;
  expect([picked(...middle), picked(...side)]).toEqual(['a', '']);
  // All four corners move right by half the width, which shifts the group without bending it: what
  // was seen at width / 2 is now at width / 2 + 0.5 × width, the right edge.
  const aside: [number, number] = [0.5, 0];
  layer('g').corners = { tl: aside, tr: aside, br: aside, bl: aside };
  draw();
  expect([picked(...middle), picked(...side)]).toEqual(['', 'a']);
});

test('values that cannot be leave the selection as it was; a transparent picture says so', async () => {
  await open();
  for (const [id, value] of [
    ['alphaThreshold', '0'],
    ['alphaThreshold', '8.5'],
    ['alphaPadding', '5000'],
  ] as const) {
    const input = find<HTMLInputElement>(`#${id}`);
    const before = input.value;
    input.value = value;
    // Events made in code do not bubble unless told to, whereas a real change event does.
    input.dispatchEvent(new Event('change', { bubbles: true }));
    expect([input.value, layer('a').alphaSelection]).toEqual([
      before,
      { mode: 'image', threshold: 8, padding: 0 },
    ]);
  }
  // A rectangle without size paints nothing, so the analysis finds no bounds. The new source
  // matters as well, since failures are kept by source and threshold.
  layer('a').src = picture('#f00', 0, 0, 0, 0);
  finishEdit();
  await expect
    .poll(() => find('#alphaInfo').textContent)
    .toBe('그림이 전부 투명해 원본 사각형을 사용합니다.');
});

/** `meanwhile` runs before it is created, while the dialog shows it. */
async function makeContour(follows: boolean, meanwhile = () => {}): Promise<Layer> {
  find('#contourOpen').click();
  find<HTMLInputElement>('#contourFollow').checked = follows;
  find('#contourFollow').dispatchEvent(new Event('change', { bubbles: true }));
  const create = find<HTMLButtonElement>('#contourCreate');
  await expect.poll(() => create.disabled).toBe(false);
  // Runs in the same task as the click below, so nothing asynchronous can finish between the two.
  meanwhile();
  create.click();
  // Refused, it would stay open and say why.
  await expect
    .poll(() => find<HTMLDialogElement>('#contourDialog').open && find('#contourInfo').textContent)
    .toBe(false);
  // The new contour is the selected clip once the dialog has closed.
  return active()!;
}

const isBlack = ([red, green, blue, alpha]: Rgba) => alpha > 200 && red + green + blue < 60;

const zoomed = { preset: 'zoom', zoomFrom: 1.5, zoomTo: 1.5 } as const;
/** About the middle of what is visible. */
const turned = { preset: 'rotate', rotateFrom: 60, rotateTo: 60 } as const;

test.each([
  { follows: false, effect: zoomed },
  { follows: true, effect: zoomed },
  { follows: true, effect: turned },
])('a contour covers its source in the film: $follows $effect.preset', async ({ follows, effect }) => {
  await open({}, { effect, grouped: true });
  // Measured while the source is still selected, because creating the contour moves the selection
  // to it.
  const corners = frameCorners();
  const contour = await makeContour(follows);
  expect(contour.shape?.type).toBe('path');
  await expectAround(corners, isBlack);
  expect(session.historyIndex).toBe(1);
  if (!follows) return;

  // Agents store a box, since the outline is that of the source.
  Object.assign(contour.shape!, contourBox(contour.shape!));
  find('#contourUnlink').click();
  expect(contour.followContour).toBeUndefined();
  await expectAround(corners, isBlack);
  // Once unlinked, the contour has to stay where it was although its source moves away.
  layer('a').placement.x += 100;
  draw();
  await expectAround(corners, isBlack);
  // The move above was only drawn, not finished as an edit, so the step taken back is the
  // unlinking. The clip is then looked up anew instead of through the earlier reference.
  stepHistory(-1);
  await expect.poll(() => active()?.followContour).toMatchObject({ sourceId: 'a' });
});

test('a contour that is unlinked from a clip in another group stays over it, and turns with it', async () => {
  await open({}, { effect: turned });
  session.state.scenes = [{ id: 's', name: 's', start: 0, end: 8 }];
  layer('a').sceneId = layer('b').sceneId = 's';
  const { id, sceneId } = await makeContour(true);
  expect(sceneId).toBe('s');
  // Only the two pictures join the group. The contour stays outside it, so on unlinking it has to
  // take over the group's shift, scale and turn itself.
  createGroup(session.state, ['a', 'b'], { id: 'g' });
  session.expandedGroups.add('g');
  Object.assign(layer('g').placement, GROUP);
  finishEdit();
  select('a');
  draw();
  const corners = frameCorners();
  select(id);
  session.multiSelection = new Set([id, 'b']);
  // A copy, since comparing the live object with itself would hide a change.
  const { placement } = structuredClone(layer('b'));
  // Bulk editing is on with b among the selected clips, yet unlinking may alter nothing but the
  // contour.
  session.bulkEdit = 'clip';
  find('#contourUnlink').click();
  expect(layer(id).followContour).toBeUndefined();
  expect(layer('b').placement).toEqual(placement);
  await expectAround(corners, isBlack);
});

test('a contour covers its source where another program has moved that meanwhile', async () => {
  await open();
  let corners: Point[] = [];
  // The source moves after the dialog has shown it but before the contour is created, so a
  // position remembered from the opening would be 100 off.
  await makeContour(false, () => {
    layer('a').placement.x += 100;
    finishEdit();
    draw();
    corners = frameCorners();
  });
  await expectAround(corners, isBlack);
});

test('the press that gives a typed number creates the contour with it', async () => {
  await open();
  const contour = await makeContour(true, () => {
    // The click follows at once, before an outline for the new threshold can have been read
    // asynchronously, and must still use 20 rather than the earlier value.
    find<HTMLInputElement>('#contourThreshold').value = '20';
    find('#contourThreshold').dispatchEvent(new Event('change', { bubbles: true }));
  });
  expect(contour.followContour?.threshold).toBe(20);
});

test('a clip that is as small as can be has a contour of the same size', async () => {
  await open({ placement: { x: 20, y: -10, scale: 0.05 } });
  const corners = frameCorners();
  await makeContour(false);
  await expectAround(corners, isBlack);
});

test('a contour whose source is gone offers no handles that would do nothing', async () => {
  await open();
  const { id } = await makeContour(true);
  session.state.layers = session.state.layers.filter((other) => other.id !== 'a');
  finishEdit();
  draw();
  await expect.poll(() => find('.alpha-selection').hidden).toBe(true);
  // Queried afresh at each call and judged by computed style, so handles that are in the page but
  // hidden by a style rule do not count.
  const shown = () =>
    Array.from(document.querySelectorAll(`.placement[data-layer-id="${id}"] > .resize-handle`)).filter(
      (handle) => getComputedStyle(handle).display !== 'none',
    ).length;
  expect(shown()).toBe(0);
  find('#contourUnlink').click();
  draw();
  expect(shown()).toBeGreaterThan(0);
});

/** Of two cells. */
const paintedSheet = () =>
  painted({ width: 400, height: 100 }, (context) => {
    // The left cell, 0 to 200, holds the same red area as the cut-out, and the right cell is blue
    // all over. A contour of the whole sheet would take in both.
    context.fillStyle = '#f00';
    context.fillRect(40, 20, 80, 50);
    context.fillStyle = '#00f';
    context.fillRect(200, 0, 200, 100);
  });

test('a picture that becomes a sprite sheet has its contour around the cell that shows', async () => {
  const placement = { x: 0, y: 0, scale: 1 };
  await open({ src: paintedSheet(), dimensions: { width: 400, height: 100 }, placement });
  layer('b').visible = false;
  // Made while the picture still counts as one image of 400 by 100, so the link has to find the
  // outline again once the cells are set.
  await makeContour(true);
  setSprite(layer('a'), { columns: 2, rows: 1, fps: 0 });
  finishEdit();
  const pixelAt = await exportedFrame();
  const y = CANVAS.height / 2;
  expect([180, 360, 380, 560].map((x) => isBlack(pixelAt({ x, y })))).toEqual([true, true, false, false]);
});

test('a sprite is framed by its cell, and has the contour of the cell that shows', async () => {
  const sheet = paintedSheet();
  const sprite = { columns: 2, rows: 1, count: 2, fps: 0, actions: [] };
  await open({ src: sheet, sprite, alphaSelection: undefined });
  expect(find('#alphaPngFields').hidden).toBe(true);
  const image = find<HTMLImageElement>('.placement[data-layer-id="a"] img');
  // The element holds the whole sheet of two cells, not a cut cell, and its natural width is 0
  // until it has loaded.
  await expect.poll(() => image.naturalWidth).toBe(400);
  const contour = await makeContour(true);
  // Following was asked for, but the contour of a sprite is created without a link.
  expect(contour.followContour).toBeUndefined();
  const pixelAt = await exportedFrame();
  let red = 0;
  // Every second row and column, a quarter of the pixels, is enough to find an uncovered area.
  for (let y = 0; y < CANVAS.height; y += 2) {
    for (let x = 0; x < CANVAS.width; x += 2) {
      const pixel = pixelAt({ x, y });
      // Stricter than isRed alone, so pixels with a red of 129 to 200, such as blended ones at an
      // edge, are not taken for uncovered picture.
      if (isRed(pixel) && pixel[0] > 200) red++;
    }
  }
  expect(red).toBe(0);
});
