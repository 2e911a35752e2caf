/** Corners, masks and shadows are drawn where the exported frame has them, also in a group that is scaled and turned. */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { createGroup } from '#core/edits/groups/group-edit.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { DEFAULT_SHADOW, SHADOW_PRESETS } from '#core/effects/looks/shadow.ts';
import { normalizeShape } from '#core/graphics/shape/shapes.ts';
import { setLocale } from '#core/language/i18n.ts';
import type { EffectSegment, Point } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { installDragKeys, isDragging } from '../../kit/drag.ts';
import { finishEdit } from '../../session/commands/commands.ts';
import { askEditors, editors } from '../../session/editors.ts';
import { resetHistory, stepHistory } from '../../session/history/history.ts';
import { type Panels, panels } from '../../session/panels.ts';
import { draw, syncControls } from '../../session/refresh.ts';
import { select } from '../../session/selection.ts';
import { session } from '../../session/session.ts';
import { clip, layer, messages, openProject } from '../../session/testing.ts';
import { canvasOrigin, stageBox, toCanvasPoint } from '../../stage/geometry.ts';
import { dragOnStage, putStageIntoPage } from '../../stage/testing.ts';
import { fitView, setZoom } from '../../stage/view.ts';
import { installMaskEditor } from '../mask/install.ts';
import maskSection from '../mask/mask-section.html?raw';
import { installShadowEditor } from '../shadow/install.ts';
import shadowSection from '../shadow/shadow-section.html?raw';
import { CANVAS, expectAround, painted, type Rgba } from '../testing.ts';
import { installTransformEditor } from './install.ts';
import panel from './transform-panel.html?raw';
import '../shadow/shadow.css';
import './transform.css';

// Set before the editors are installed, since they ask `t` for handle names at once, and the tests
// compare Korean messages.
setLocale('ko');
const PICTURE = { width: 200, height: 100 };
/**
 * Scaled and turned at once, so that an outline which left out the group's matrix would miss the
 * picture.
 */
const GROUP = { x: 30, y: -12, scale: 0.6, rotation: 24 };

let installed: Panels;
let source: string;

beforeAll(() => {
  putStageIntoPage();
  // `transformedClip` gives null on any other tab, so this one is there as the selected one.
  const tabs =
    '<nav class="tabs"><button class="tab" data-tab="transform" aria-selected="true"></button></nav>';
  const crop = '<button id="cropOpen"></button>';
  document.body.insertAdjacentHTML(
    'beforeend',
    `<div hidden>${tabs}${panel}${maskSection}${shadowSection}${crop}</div>`,
  );
  // The page's html has to be in place by now: `installTransformEditor` looks up its panel and its
  // corner fields as it runs.
  installDragKeys();
  installShadowEditor();
  installMaskEditor();
  installTransformEditor();
  panels.inspector = {
    sync() {
      // While something is dragged the editors aren't refreshed from here; a dragged corner shows
      // in the fields through `follow`.
      if (!session.drag) for (const editor of editors()) editor.refresh?.();
    },
    updateBulkInfo() {},
  } as unknown as Panels['inspector'];
  installed = { ...panels };
  source = painted(PICTURE, (context) => {
    context.fillStyle = '#f00';
    context.fillRect(0, 0, 200, 100);
  });
});
// One test leaves the stage at zoom 3, which would carry over to the next.
beforeEach(fitView);

/** A red picture, selected, on a canvas of 640 × 360 pixels. */
function open(more: Partial<Layer> = {}, { grouped = false } = {}): void {
  // `more` comes last and replaces whole properties: a test that gives its own `placement` loses
  // the turn of 10 degrees instead of adding to it.
  const picture = clip('a', 0, 8, {
    ...{ src: source, dimensions: PICTURE, placement: { x: 20, y: -10, scale: 0.5, rotation: 10 } },
    ...more,
  } as Partial<Layer>);
  // The second clip is invisible, so it can't colour the pixels that are tested. It is there to
  // fill the group and to be picked along with the first.
  openProject([picture, clip('b', 0, 8, { visible: false })], CANVAS, installed);
  if (grouped) {
    createGroup(session.state, ['a', 'b'], { id: 'g' });
    session.expandedGroups.add('g');
    Object.assign(layer('g').placement, GROUP);
  }
  // Building the project and the group must not count as undo steps. After this the history index
  // is 0, so a test can expect it to equal the number of its drags.
  resetHistory();
  finishEdit();
  select('a');
}

const find = <E extends HTMLElement = HTMLElement>(selector: string) => document.querySelector<E>(selector)!;

/** Where a handle's middle is on the canvas. */
function middleOf(handle: HTMLElement): Point {
  // The left and top edges stand for the middle, which holds for a handle whose own box has no
  // size.
  const { left, top } = handle.getBoundingClientRect();
  return toCanvasPoint({ clientX: left, clientY: top });
}

/**
 * The way back from `toCanvasPoint`: with the stage at 10, the canvas 20 further in and a scale of
 * 0.5, the canvas's x = 300 is at 10 + 20 + 150 = 180 in the window.
 */
const clientPoint = ({ x, y }: Point) => {
  const origin = canvasOrigin();
  const { left, top } = stageBox();
  return { clientX: left + origin.x + x * origin.s, clientY: top + origin.y + y * origin.s };
};

/** Presses an element and drags the pointer to points on the canvas. */
async function drag(element: HTMLElement, from: Point, to: Point, keys: PointerEventInit = { altKey: true }) {
  const send = (type: string, at: Point, buttons: number) =>
    element.dispatchEvent(
      new PointerEvent(type, { bubbles: true, cancelable: true, buttons, ...keys, ...clientPoint(at) }),
    );
  send('pointerdown', from, 1);
  send('pointermove', to, 1);
  // The move gets a frame of its own before the release, so that the drag has been drawn when it
  // ends.
  await new Promise(requestAnimationFrame);
  send('pointerup', to, 0);
}

const isRed = ([red, , , alpha]: Rgba) => alpha > 128 && red > 128;
const isBlue = ([, , blue, alpha]: Rgba) => alpha > 128 && blue > 128;

/**
 * Reads each pair of numbers with a space between them and skips the path's letters: "M10 20L30
 * 40" gives 10, 20 and 30, 40. The `e` lets numbers such as 1e-7 through in one piece.
 */
const pathPoints = (selector: string): Point[] =>
  Array.from(
    find(selector)
      .getAttribute('d')!
      .matchAll(/([-\d.e]+) ([-\d.e]+)/g),
    ([, x, y]) => ({
      x: Number(x),
      y: Number(y),
    }),
  );

const cornerHandles = () => [...document.querySelectorAll<HTMLElement>('.corner-handle')];

test.each([false, true])(
  'a dragged corner is under the pointer and in the film (in a group: %s)',
  async (grouped) => {
    open({}, { grouped });
    await expectAround(cornerHandles().map(middleOf), isRed);
    // The same way on the canvas is three times as long in the window at zoom 3. The second round
    // also starts from a corner that has already moved, so the shift must count from its present
    // place.
    for (const zoom of [1, 3]) {
      setZoom(zoom);
      const [, right] = cornerHandles();
      const from = middleOf(right!);
      const to = { x: from.x - 25, y: from.y + 14 };
      await drag(right!, from, to);
      const { x, y } = middleOf(right!);
      // A precision of 0 allows less than half a pixel of difference.
      expect([x, y]).toEqual([expect.closeTo(to.x, 0), expect.closeTo(to.y, 0)]);
    }
    await expectAround(cornerHandles().map(middleOf), isRed);
    // Each drag is one step, however many moves it had: two rounds, two steps. Undoing both must
    // take `corners` away again and bring the field back to 0.
    expect(session.historyIndex).toBe(2);
    stepHistory(-1);
    stepHistory(-1);
    await expect.poll(() => layer('a').corners).toBeUndefined();
    expect(find<HTMLInputElement>('#cornerTrX').value).toBe('0');
  },
);

test('a corner clicks onto the canvas and onto the columns of the others, unless Alt is held', async () => {
  // Without a turn the left corners share a column on the canvas, which is what the dragged one
  // has to find again.
  open({ placement: { x: 0, y: 0, scale: 0.5 } });
  const [left, , , below] = cornerHandles();
  const from = middleOf(left!);
  // With Alt, to bring the corner out of the column first; otherwise it would have nothing to come
  // back to.
  await drag(left!, from, { x: from.x - 60, y: from.y - 30 });
  // Ends 4 pixels beside the lower corner's column and 3 below the canvas's upper edge. Each axis
  // snaps by itself, one to a corner and the other to the canvas.
  await drag(left!, middleOf(left!), { x: middleOf(below!).x + 4, y: 3 }, {});
  const { x, y } = middleOf(left!);
  expect([x, y]).toEqual([expect.closeTo(middleOf(below!).x, 1), expect.closeTo(0, 1)]);
  expect(document.querySelectorAll('.guide')).toHaveLength(0);
});

/**
 * Corner fields aren't live, so a new value counts with `change` and not before.
 */
function type(id: string, value: string): void {
  const input = find<HTMLInputElement>(`#${id}`);
  input.value = value;
  input.dispatchEvent(new Event('change', { bubbles: true }));
}

test('typed corners are stored as shares, and what would fold the picture is refused', () => {
  open();
  const range = '꼭짓점 이동은 -150~150% 범위로 입력하세요.';
  const fold = '꼭짓점이 꼬이거나 겹쳐 적용할 수 없습니다.';
  // 150.5 is out of range, and an empty field is read as NaN instead of 0. 150 is within the
  // range, but on a picture 200 wide it takes the upper left corner to x = 300, past the right one
  // at 200, so `write` throws.
  for (const [value, message] of [
    ['150.5', range],
    ['', range],
    ['150', fold],
  ] as const) {
    messages.length = 0;
    type('cornerTlX', value);
    expect([messages.at(-1), find<HTMLInputElement>('#cornerTlX').value]).toEqual([message, '0']);
    expect(layer('a').corners).toBeUndefined();
  }
  type('cornerTlX', '20');
  expect(layer('a').corners).toMatchObject({ tl: [0.2, 0] });
  // Back at 0 all four corners are at rest, and the property must be gone, not merely hold zeros.
  type('cornerTlX', '0');
  expect(layer('a')).not.toHaveProperty('corners');
  // The playhead is now past the clip's end, so there is no picture to draw around. The field
  // still works, because it checks the corners against the clip's dimensions and needs no frame.
  session.frame = 200;
  layer('a').timing!.end = 1;
  draw();
  expect(find('.corner-overlay').hidden).toBe(true);
  expect(document.body.classList.contains('transform-mode')).toBe(false);
  type('cornerTlX', '20');
  expect(layer('a').corners).toMatchObject({ tl: [0.2, 0] });
});

/**
 * On 200 × 100 pixels the corners come to 20, 0 and 160, 20 and 200, 100 and 0, 90. No two sides
 * stay parallel, so an affine matrix alone can't put the mask's line in its place.
 */
const bent = { tl: [0.1, 0], tr: [-0.2, 0.2], br: [0, 0], bl: [0, -0.1] } as Layer['corners'];

test('the line of a mask lies on its edge, through moved corners and crops', async () => {
  const mask = { shape: 'rectangle', x: 0.2, y: 0.25, width: 0.5, height: 0.5 } as const;
  const zoom = presetEffect('frameZoom') as EffectSegment['effect'];
  open({ mask, corners: bent }, { grouped: true });
  await expectAround(pathPoints('.mask-outline'), isRed);
  open({ mask, effects: [{ id: 'e', start: 0, end: 8, effect: zoom } as EffectSegment] });
  await expectAround(pathPoints('.mask-outline'), isRed);
  // Four cells of 100 × 50 fill the picture of 200 × 100. The mask's shares are those of one cell,
  // not of the whole sheet.
  const sprite = { columns: 2, rows: 2, count: 4, fps: 1, actions: [] };
  open({ mask, sprite, dimensions: { width: 100, height: 50 } });
  await expectAround(pathPoints('.mask-outline'), isRed);
  // A stroke of 100 with square ends reaches 50 beyond both ends of the line, from x = -50 to 250,
  // while the clip's box is 200 wide. Shares of the box would put the mask's line in the wrong
  // place.
  const paths = [[[0, 50], [200, 50]]]; // biome-ignore format: one line
  const line = { type: 'path', ...PICTURE, paths, closed: false, strokeWidth: 100, stroke: '#ff0000' };
  const shape = normalizeShape({ ...line, strokeCap: 'square' });
  open({ mask: { ...mask, y: 0.3, height: 0.4 }, shape });
  await expectAround(pathPoints('.mask-outline'), isRed);
});

/**
 * Opaque and without blur, so that the shadow's edge is sharp enough to be found by its colour.
 */
const blue = { color: '#0000ff', opacity: 1, blur: 0, distance: 225, angle: 185, size: 0.8 };

test('a shadow goes with the pointer, by its corners and to its clip, also in a turned group', async () => {
  open({ shadow: blue, corners: bent }, { grouped: true });
  const corners = () => pathPoints('.shadow-outline');
  await expectAround(corners(), isBlue);
  find('#shadowEdit').click();
  expect(find('#shadowEdit').textContent).toBe('그림자 조절 끝내기');

  const [first] = corners();
  // What counts is the way of the pointer, 40 and 60 on the canvas. The outline must go just as
  // far, although the clip is turned and scaled by itself and by its group.
  await drag(find('.placement'), { x: 300, y: 100 }, { x: 340, y: 160 });
  const [moved] = corners();
  expect([moved!.x - first!.x, moved!.y - first!.y]).toEqual([expect.closeTo(40, 0), expect.closeTo(60, 0)]);
  expect([session.selectedId, session.historyIndex]).toEqual(['a', 1]);

  const handle = find('[data-shadow-corner="3"]');
  const centre = corners().reduce((sum, { x, y }) => ({ x: sum.x + x / 4, y: sum.y + y / 4 }), {
    x: 0,
    y: 0,
  });
  const from = middleOf(handle);
  // A quarter further from the middle makes the size 0.8 × 1.25 = 1.
  const far = { x: centre.x + (from.x - centre.x) * 1.25, y: centre.y + (from.y - centre.y) * 1.25 };
  await drag(handle, from, far);
  expect(layer('a').shadow!.size).toBe(1);
  expect(middleOf(handle).x).toBeCloseTo(far.x, 0);

  for (const mode of ['left', 'bottom'] as const)
    expect(askEditors((editor) => editor.align?.(mode))).toBe(true);
  const clipPoints = pathPoints('.clip-outline');
  // The leftmost x and the lowest y, since y grows downwards: the two edges that `left` and
  // `bottom` bring together.
  const edges = (points: readonly Point[]) => [
    Math.min(...points.map(({ x }) => x)),
    Math.max(...points.map(({ y }) => y)),
  ];
  expect(edges(corners())).toEqual(edges(clipPoints).map((edge) => expect.closeTo(edge, 0)));

  document.body.dispatchEvent(
    new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }),
  );
  expect(document.body.classList.contains('shadow-editing')).toBe(false);
  // Null, where it was true before: with the mode over, no editor takes the command, and it is
  // free for the clip itself.
  expect(askEditors((editor) => editor.align?.('left'))).toBeNull();
});

test('a ready-made shadow is that of all picked clips, whatever the selected one has of it already', () => {
  // The selected clip has the preset's values already, so the click changes nothing in it. The
  // other one must get them all the same, and keep its own colour, which the preset doesn't name.
  open({ shadow: { ...DEFAULT_SHADOW, ...SHADOW_PRESETS.hard } });
  layer('b').shadow = { ...blue };
  session.multiSelection = new Set(['a', 'b']);
  session.bulkEdit = 'clip';
  find('[data-preset="hard"]').click();
  session.bulkEdit = null;
  expect(layer('b').shadow).toEqual({ color: blue.color, ...SHADOW_PRESETS.hard });
  // Corners go back to their places in all of them, too.
  layer('b').corners = bent;
  // The button is disabled while none of the picked clips has moved corners, and a disabled button
  // ignores `click()`. The sync finds those of the second clip and enables it.
  syncControls();
  find('#cornersReset').click();
  expect(layer('b')).not.toHaveProperty('corners');
});

test('the picture around a group is not dimmed while a shadow is edited', () => {
  open({ shadow: blue }, { grouped: true });
  const isDimmed = () => find('.group-frame').checkVisibility();
  expect(isDimmed()).toBe(true);
  find('#shadowEdit').click();
  expect(isDimmed()).toBe(false);
  find('#shadowEdit').click();
  expect(isDimmed()).toBe(true);
});

test('a moved shadow clicks onto its clip, and with Shift stays on its line', async () => {
  open({ shadow: { ...blue, size: 1, distance: 80, angle: 0 }, placement: { x: 0, y: 0, scale: 0.5 } });
  find('#shadowEdit').click();
  // The shadow is 80 to the right, and the pointer goes 77 back and 4 down. That leaves 3 and 4 to
  // the clip's own place, near enough to snap to distance 0.
  await drag(find('.placement'), { x: 300, y: 100 }, { x: 223, y: 104 }, {});
  expect(layer('a').shadow).toMatchObject({ distance: 0, angle: 0 });
  // Shift keeps the longer way, 47 down, and drops the 10 to the side; both together would make a
  // distance of about 48 at a slant. Down is 270 degrees, and the distance is in canvas pixels,
  // though the clip's scale is 0.5.
  await drag(find('.placement'), { x: 300, y: 100 }, { x: 310, y: 147 }, { altKey: true, shiftKey: true });
  expect(layer('a').shadow).toMatchObject({ distance: 47, angle: 270 });
  select('b');
  expect(document.body.classList.contains('shadow-editing')).toBe(false);
});

test('Escape gives up a corner or a shadow that is dragged, and its mode stays', async () => {
  open({ shadow: blue });
  const steps = session.history.length;
  const corner = find('[data-pinned-corner="tl"]');
  const from = middleOf(corner);
  await dragOnStage(corner, [from, { x: from.x - 30, y: from.y - 20 }], {}, 'Escape');
  expect(layer('a').corners).toBeUndefined();
  find('#shadowEdit').click();
  const { shadow } = layer('a');
  // Escape has two uses here: during a drag it gives up just the drag, and the next one would end
  // the mode.
  await dragOnStage(find('.placement'), [from, { x: from.x + 90, y: from.y }], {}, 'Escape');
  expect(layer('a').shadow).toEqual(shadow);
  expect(document.body.classList.contains('shadow-editing')).toBe(true);
  expect(session.history.length).toBe(steps);
});

test('a corner or a shadow is let go of as the window loses the focus: saves and agents wait for no release', async () => {
  open({ shadow: blue });
  const steps = session.history.length;
  const corner = find('[data-pinned-corner="tl"]');
  const from = middleOf(corner);
  // Unlike Escape, losing the focus keeps what was dragged so far and makes it a step, hence two
  // more steps at the end.
  await dragOnStage(corner, [from, { x: from.x - 30, y: from.y - 20 }], {}, 'blur');
  expect([layer('a').corners !== undefined, isDragging()]).toEqual([true, false]);
  find('#shadowEdit').click();
  const { shadow } = layer('a');
  await dragOnStage(find('.placement'), [from, { x: from.x + 90, y: from.y }], {}, 'blur');
  expect(layer('a').shadow).not.toEqual(shadow);
  expect([session.history.length, isDragging()]).toEqual([steps + 2, false]);
});

test('a shadow that follows a light falls away from it, and stores that with every edit', () => {
  const light = { ...presetEffect('light'), light: { angle: 90 } } as unknown as EffectSegment['effect'];
  open({ shadow: blue, effects: [{ id: 'e', start: 0, end: 2, effect: light } as EffectSegment] });
  find('#shadowFollowLight').click();
  // The light is at 90 degrees, so the shadow falls to the opposite side, 90 + 180 = 270, in place
  // of its own 185.
  expect(layer('a').shadow).toMatchObject({ followLight: true, angle: 270 });
  expect(find<HTMLInputElement>('#shadowAngle').disabled).toBe(true);
  find('[data-preset="soft"]').click();
  expect(layer('a').shadow).toMatchObject({ color: '#0000ff', opacity: 0.45, angle: 270 });
  messages.length = 0;
  // One above what the field takes. The blur stays at the 18 that the soft preset has just set,
  // not at the 0 from the start.
  type('shadowBlur', '201');
  expect([messages.at(-1), layer('a').shadow!.blur]).toEqual(['그림자 설정 범위 오류: blur', 18]);
});
