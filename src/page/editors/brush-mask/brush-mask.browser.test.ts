/** What is painted away in the dialog is missing from the exported frame, and nothing else. */
import { beforeAll, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createGroup } from '#core/edits/groups/group-edit.ts';
import { normalizeShape } from '#core/graphics/shape/shapes.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import { setLocale } from '#core/language/i18n.ts';
import type { Layer } from '#core/records/project.ts';
import { installDragKeys } from '../../kit/drag.ts';
import { finishEdit } from '../../session/commands/commands.ts';
import { resetHistory, stepHistory } from '../../session/history/history.ts';
import { type Panels, panels } from '../../session/panels.ts';
import { select } from '../../session/selection.ts';
import { session } from '../../session/session.ts';
import { clip, layer, openProject } from '../../session/testing.ts';
import { putStageIntoPage } from '../../stage/testing.ts';
import { CANVAS, exportedPixels, painted } from '../testing.ts';
import markup from './brush-mask.dialog.html?raw';
import { installBrushMaskEditor } from './install.ts';
import './brush-mask.css';

// These tests drive the brush mask dialog in a browser as a person would: `open` builds a project,
// `openDialog` shows its picture, `stroke` sends pointer events, and the buttons apply or cancel.
// Results are checked as counts of opaque pixels, in the dialog's canvas and in the exported
// frame, or as the strokes stored on the layer. The page and the editor are installed once, so
// each test starts with `open` to get a fresh project and history. The language is fixed because
// some checks compare Korean messages.
setLocale('ko');
let installed: Panels;
let source: string;

const find = <E extends HTMLElement = HTMLElement>(id: string) => document.getElementById(id) as E;
const dialog = () => find<HTMLDialogElement>('brushMaskDialog');
const maskCanvas = () => find<HTMLCanvasElement>('brushMaskCanvas');

beforeAll(() => {
  putStageIntoPage();
  document.body.insertAdjacentHTML('beforeend', `${markup}<button id="brushMaskOpen"></button>`);
  installDragKeys();
  installBrushMaskEditor();
  installed = { ...panels };
  // Solid red from edge to edge: the picture has no holes of its own, so ink that goes missing in
  // the dialog was painted away.
  source = painted({ width: 400, height: 200 }, (context) => {
    context.fillStyle = '#e02020';
    context.fillRect(0, 0, 400, 200);
  });
});

/**
 * Moved, shrunk, turned and mirrored at once. The tests compare shares of ink rather than pixel
 * counts, so the placement's scale cancels out.
 */
const placement = { x: 20, y: -10, scale: 0.7, rotation: 30, flipX: true };
/**
 * `open` spreads an entry over the common source and placement, so the entry wins: 'small shape'
 * takes its own scale of 0.2 where the others keep 0.7.
 */
const kinds: Record<string, Partial<Omit<Layer, 'video'>>> = {
  picture: { dimensions: { width: 400, height: 200 } },
  'picture with a mask': {
    dimensions: { width: 400, height: 200 },
    mask: { shape: 'rectangle', x: 0.1, y: 0.1, width: 0.8, height: 0.8 },
  },
  shape: {
    shape: normalizeShape({ type: 'rectangle', width: 400, height: 200, fill: '#e02020' }),
    dimensions: { width: 400, height: 200 },
  },
  arrow: {
    shape: normalizeShape({
      ...{ type: 'path', width: 300, height: 100, closed: false, endArrow: 'triangle' },
      ...{ strokeWidth: 40, stroke: '#e02020' },
      paths: [
        [
          [0, 50],
          [300, 50],
        ],
      ],
    }),
    dimensions: { width: 300, height: 100 },
  },
  'small shape': {
    shape: normalizeShape({ type: 'rectangle', width: 172, height: 300, fill: '#e02020' }),
    dimensions: { width: 172, height: 300 },
    placement: { ...placement, scale: 0.2 },
  },
  'drawn line': {
    shape: normalizeShape({
      ...{ type: 'path', width: 300, height: 100, closed: false, strokeWidth: 60, stroke: '#e02020' },
      paths: [
        [
          [0, 50],
          [300, 50],
        ],
      ],
    }),
    dimensions: { width: 300, height: 100 },
  },
  text: {
    text: normalizeText({ content: '붓으로 지우기', fontFamily: 'sans-serif', fill: '#e02020' }),
    dimensions: { width: 400, height: 120 },
  },
};

/**
 * A 'group' has no entry in `kinds`: it uses the plain picture, groups it with the invisible clip
 * b, and selects the group, so that the mask is painted on the group.
 */
function open(kind: string): void {
  const fields = { src: source, placement, ...kinds[kind === 'group' ? 'picture' : kind] };
  openProject(
    [clip('a', 0, 1, fields as Partial<Layer>), clip('b', 0, 1, { visible: false })],
    CANVAS,
    installed,
  );
  if (kind === 'group') {
    createGroup(session.state, ['a', 'b'], { id: 'g' });
    Object.assign(layer('g').placement, { x: 30, y: -12, scale: 0.6, rotation: 24 });
  }
  // Emptied once the project and group are in place, so that stepping back in a test meets the
  // applied mask and not this preparation.
  resetHistory();
  finishEdit();
  select(kind === 'group' ? 'g' : 'a');
}

const pixels = async () => (await exportedPixels(0)).data;

/** The share of a picture's ink that is there at full strength. */
function inkOf(data: Uint8ClampedArray): number {
  // The result is a count of pixels, which callers divide by an earlier count. Alpha is the last
  // of four bytes per pixel, hence the start at 3; a soft edge pixel of alpha 128 or less doesn't
  // count.
  let ink = 0;
  for (let at = 3; at < data.length; at += 4) if (data[at]! > 128) ink++;
  return ink;
}

/** Of the picture in the dialog. */
function shownInk(): number {
  const { width, height } = maskCanvas();
  return inkOf(maskCanvas().getContext('2d')!.getImageData(0, 0, width, height).data);
}

/**
 * Opening is asynchronous, so both conditions are tried again until they hold. Without the wait
 * for ink, a caller could take 0 as the whole and divide by it.
 */
async function openDialog(): Promise<void> {
  find('brushMaskOpen').click();
  await vi.waitFor(() => {
    expect(dialog().open).toBe(true);
    // The picture is drawn with the next frame.
    expect(shownInk()).toBeGreaterThan(0);
  }, 10_000);
}

/**
 * The point is a fraction of the canvas as laid out on the page, so its CSS size doesn't matter:
 * in a box 200 wide at left 100, u = 0.5 becomes clientX 200. Events with the same pointer id
 * belong to one finger.
 */
function send(type: string, [u, v]: readonly [number, number], buttons: number, pointerId = 5): void {
  const { left, top, width, height } = maskCanvas().getBoundingClientRect();
  maskCanvas().dispatchEvent(
    new PointerEvent(type, {
      ...{ bubbles: true, cancelable: true, pointerId, buttons },
      ...{ clientX: left + u * width, clientY: top + v * height },
    }),
  );
}

/** Draws through points given in fractions of the picture. */
async function stroke(points: readonly (readonly [number, number])[], release = 'pointerup'): Promise<void> {
  send('pointerdown', points[0]!, 1);
  for (const point of points.slice(1)) send('pointermove', point, 1);
  send(release, points.at(-1)!, 0);
  // The editor repaints in an animation frame, so ink counted straight after the release would
  // still be that of the old picture.
  await new Promise(requestAnimationFrame);
  await new Promise(requestAnimationFrame);
}

test.each([...Object.keys(kinds), 'group'])(
  'a stroke over this kind of clip: %s',
  async (kind) => {
    open(kind);
    const before = inkOf(await pixels());
    await openDialog();
    const whole = shownInk();
    // A percentage of the shorter side: 30 makes a brush 60 pixels wide on a picture of 400 by
    // 200.
    find<HTMLInputElement>('brushMaskSize').value = '30';
    await stroke([
      [0.05, 0.5],
      [0.3, 0.45],
      [0.5, 0.5],
    ]);
    const left = shownInk() / whole;
    // Guards the comparison below: a stroke that painted nothing would leave a share of 1 on both
    // sides and pass.
    expect(left).toBeLessThan(0.95);
    find('brushMaskApply').click();
    expect(dialog().open).toBe(false);
    // Dialog and export differ in scale, so shares are compared. If 0.9 of the ink is left in the
    // dialog, an export that had 20,000 pixels must now have between 17,700 and 18,300.
    expect(Math.abs(inkOf(await pixels()) / before - left)).toBeLessThan(0.015);
    stepHistory(-1);
    await vi.waitFor(
      () => expect(session.state.layers.some(({ brushMask }) => brushMask)).toBe(false),
      20_000,
    );
    // Exactly equal, without a tolerance: undoing has to bring back every pixel of ink.
    expect(inkOf(await pixels())).toBe(before);
  },
  60_000,
);

test('whoever paints for long comes to no end: a hand needs fewer points than it makes', async () => {
  open('picture');
  await openDialog();
  find<HTMLInputElement>('brushMaskSize').value = '2';
  const whole = shownInk();
  // Each turn fills a band 45 pixels below the last with one stroke of 2800 points.
  for (let turn = 0; turn < 4; turn++) {
    // Over and back, one pixel at a time.
    const hand = Array.from({ length: 2800 }, (_, at): [number, number] => {
      // Eight rows of 350 points, odd ones running backwards: point 375 is step 25 of row 1, at x
      // = 25 + 325 = 350. The rounded sine shakes the hand by a pixel, so the rows aren't straight
      // lines that two points could replace.
      const [row, step] = [Math.floor(at / 350), at % 350];
      return [
        (25 + (row % 2 ? 350 - step : step)) / 400,
        (10 + 45 * turn + 5 * row + Math.round(Math.sin(step))) / 200,
      ];
    });
    await stroke(hand);
    expect(find('brushMaskError').textContent).toBe('');
  }
  expect(shownInk() / whole).toBeLessThan(0.4);
  find('brushMaskCancel').click();
});

test('strokes over each other become one, so that whoever touches up a picture has room for more', async () => {
  open('picture');
  await openDialog();
  find<HTMLInputElement>('brushMaskSize').value = '8';
  const whole = shownInk();
  for (let count = 0; count < 80; count++) {
    // Neighbouring strokes lie about 1.5 pixels apart, far less than the brush's 16, so each
    // overlaps the one before.
    const down = 0.2 + (0.6 * count) / 79;
    await stroke([
      [0.2, down],
      [0.8, down],
    ]);
    expect(find('brushMaskError').textContent).toBe('');
  }
  // Brushes of 16 pixels leave the picture of 400 by 200 but for their rounded rectangle.
  const painted = 256 * 136 - (4 - Math.PI) * 8 ** 2;
  // The rectangle is 240 + 16 by 120 + 16 pixels, less about 55 at its corners: 34,761 of 80,000
  // are gone, and about 0.565 must be left.
  expect(shownInk() / whole).toBeCloseTo(1 - painted / 80_000, 2);
  find('brushMaskApply').click();
  // Joining takes away one stroke at a time, so 16 of the 80 were joined to others, while the ink
  // above is still that of all 80.
  expect(layer('a').brushMask!.strokes).toHaveLength(64);
});

test('a second finger on the picture draws nothing', async () => {
  open('picture');
  await openDialog();
  send('pointerdown', [0.1, 0.5], 1);
  send('pointermove', [0.9, 0.1], 1, 6);
  send('pointermove', [0.2, 0.5], 1);
  send('pointerup', [0.2, 0.5], 0);
  find('brushMaskApply').click();
  // The press and the first finger's own move. The release lies where that move ended and adds no
  // point.
  expect(layer('a').brushMask!.strokes[0]!.points).toHaveLength(2);
});

test('what is painted stays when an agent changes something else meanwhile', async () => {
  open('picture');
  const opening = openDialog();
  // Replaces every record by an equal copy while the dialog is still opening, so the editor must
  // find its clip by id and compare contents, not objects.
  session.state = structuredClone(session.state);
  await opening;
  await stroke([[0.2, 0.2]]);
  session.state = structuredClone(session.state);
  layer('b').placement.x = 30;
  find('brushMaskApply').click();
  expect([dialog().open, layer('a').brushMask!.strokes.length]).toEqual([false, 1]);
});

test('a cancelled stroke leaves nothing, a wrong size starts none, and another picture is said', async () => {
  open('picture');
  await openDialog();
  // Reads whether the button is disabled: true means that there is nothing to undo.
  const undo = () => find<HTMLButtonElement>('brushMaskUndo').disabled;
  await stroke(
    [
      [0.2, 0.2],
      [0.4, 0.4],
    ],
    'pointercancel',
  );
  expect(undo()).toBe(true);
  find<HTMLInputElement>('brushMaskSize').value = '8.05';
  await stroke([[0.2, 0.2]]);
  expect(undo()).toBe(true);
  find<HTMLInputElement>('brushMaskSize').value = '8';
  await stroke([[0.2, 0.2]]);
  expect(undo()).toBe(false);
  dialog().dispatchEvent(new KeyboardEvent('keydown', { key: 'z', ctrlKey: true, bubbles: true }));
  await vi.waitFor(() => expect(undo()).toBe(true), 20_000);
  find('brushMaskEmpty').click();
  // A source with nothing drawn on it. The clip keeps its id, but what was painted on is gone, so
  // applying must refuse and leave the dialog open.
  layer('a').src = painted({ width: 400, height: 200 }, () => {});
  find('brushMaskApply').click();
  expect([dialog().open, find('brushMaskError').textContent]).toEqual([
    ...[true, '프로젝트가 변경되었습니다. 창을 닫고 다시 여세요.'],
  ]);
  find('brushMaskCancel').click();
  expect(layer('a').brushMask).toBeUndefined();
});

test('Escape asks before it drops what was painted', async () => {
  open('picture');
  await openDialog();
  const pressEscape = () => userEvent.keyboard('{Escape}');
  const question = () => document.querySelector<HTMLDialogElement>('dialog[open]:not(#brushMaskDialog)');
  await stroke([[0.2, 0.2]]);
  await pressEscape();
  expect(question()!.textContent).toContain('버리기');
  // This Escape answers the question with no: only the question closes, and the painting stays.
  await pressEscape();
  expect([question(), dialog().open]).toEqual([null, true]);
  await pressEscape();
  question()!.querySelector<HTMLElement>('.main')!.click();
  await vi.waitFor(() => expect(dialog().open).toBe(false));

  // With nothing painted there is nothing to lose, so Escape closes the dialog without a question.
  await openDialog();
  await pressEscape();
  expect([question(), dialog().open]).toEqual([null, false]);
});
