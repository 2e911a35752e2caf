/*
 * Drives the shape panel in a real page: it types into fields and clicks, then checks the record
 * of the clip, the messages and the number of undo steps. The panel is bound once, before the
 * first test, so the tests share one document and one session. Each of them therefore opens a
 * project of its own and selects a clip before it touches a field. Several go on to pick a second
 * shape, to see what a change leaves alone there.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { normalizeGraphicPaint } from '#core/graphics/graphic-paint.ts';
import { patchShape } from '#core/graphics/shape/shapes.ts';
import { normalizeSurfaceStyle } from '#core/graphics/surface-style.ts';
import { setLocale } from '#core/language/i18n.ts';
import { registerMedia } from '#core/media/media-store.ts';
import type { ShapeRecord } from '#core/records/graphics.ts';
import { rasterShape } from '../../draw/shape-canvas.ts';
import { watchTyping } from '../../kit/typing.ts';
import { applyStep, commit, commitNow } from '../../session/history/history.ts';
import { snapshot } from '../../session/history/snapshot.ts';
import { type InspectorHandle, panels } from '../../session/panels.ts';
import { selectAlone } from '../../session/selection.ts';
import { session } from '../../session/session.ts';
import { clip, layer, messages, openProject } from '../../session/testing.ts';
import { changeShape, editedShape, onShapeChange } from './edited-shape.ts';
import { bindShapePanel } from './shape-panel.ts';
import { shapePanelMarkup } from './testing.ts';

let sync: () => void;

beforeAll(() => {
  // The messages are compared with their Korean texts.
  setLocale('ko');
  document.body.innerHTML = shapePanelMarkup;
  // Fields in a hidden fieldset can't take the focus, which one of the tests gives them.
  document.querySelector('fieldset')!.hidden = false;
  watchTyping();
  ({ sync } = bindShapePanel());
  onShapeChange(sync);
});

function open(shape: object): void {
  openProject([clip('s', 0, 2, rasterShape(shape))]);
  panels.inspector = { sync } as InspectorHandle;
  selectAlone(layer('s'));
  sync();
}

const field = (id: string) => document.getElementById(id) as HTMLInputElement;
const shape = (): ShapeRecord => layer('s').shape!;
/** Types a value, and gives the last one. */
function set(id: string, ...typed: string[]): void {
  // Each value sends `input`, but only the last is followed by `change`. So the earlier ones are
  // values on the way, and the last is the one that is given.
  const input = field(id);
  for (const value of typed) {
    input.value = value;
    input.dispatchEvent(new Event('input', { bubbles: true }));
  }
  input.dispatchEvent(new Event('change', { bubbles: true }));
}

test('a corner has a rounding of its own until it follows the others again', () => {
  open({ type: 'polygon', outerRadius: 8, strokeEnabled: false });
  // The corner shows the common 8, and without an outline there is no inner edge to round.
  expect([field('shapeCorner1Outer').value, field('shapeCorner1Inner').disabled]).toEqual(['8', true]);
  set('shapeCorner1Outer', '20');
  field('shapeCorner2Enabled').click();
  // One place for each of the five corners: null where nothing was set, and no radius in the one
  // that was only switched off.
  expect(shape().corners).toEqual([null, { enabled: true, outerRadius: 20 }, { enabled: false }, null, null]);
  expect(field('shapeCorner2Outer').disabled).toBe(true);
  // 5000 is refused when it is given, and the 500 typed on the way to it doesn't stay either: the
  // corner is null again and shows the common 8.
  set('shapeCorner0Outer', '500', '5000');
  expect([messages.at(-1), field('shapeCorner0Outer').value]).toEqual(['도형 설정 오류', '8']);
  expect(shape().corners![0]).toBe(null);
  field('shapeCorner1Reset').click();
  expect([shape().corners![1], field('shapeCorner1Outer').value]).toEqual([null, '8']);
  // Five places don't fit three corners, so the list goes and the rows are made anew.
  set('shapeSides', '3');
  expect([shape().corners, document.querySelectorAll('#shapeCornerRows > *').length]).toEqual([undefined, 3]);
});

test('a value that is given up leaves no undo step, and what an agent has written meanwhile', () => {
  open({ type: 'rectangle', width: 300, height: 100 });
  // Sends `beforeinput` first, as real typing does, but no `change`: the value stays on its way
  // until Escape.
  const type = (id: string) => {
    field(id).focus();
    field(id).dispatchEvent(new InputEvent('beforeinput', { bubbles: true, inputType: 'insertText' }));
    field(id).value = '23';
    field(id).dispatchEvent(new Event('input', { bubbles: true }));
  };
  const giveUp = (id: string) => {
    field(id).dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
    // Each corner shows the rounding of all.
    expect(field('shapeCorner1Outer').value).toBe('0');
    commitNow();
  };
  // Lets the five seconds pass at once, so that whatever waits on a timer has run before the value
  // is given up.
  vi.useFakeTimers();
  const steps = [
    'shapeHeight',
    'shapeStrokeDashOffset',
    'shapeBevelSize',
    'shapeOuterRadius',
    'shapeCorner0Outer',
  ].map((id) => {
    type(id);
    // They look at it first.
    vi.advanceTimersByTime(5000);
    giveUp(id);
    return [id, session.history.length];
  });
  vi.useRealTimers();
  // The history holds just the opened project after each field, so neither the typing nor the
  // giving up added a step.
  expect(steps).toEqual(steps.map(([id]) => [id, 1]));
  // Here another change is committed while 23 stands in the field. Giving up takes back the height
  // alone, and the new name stays.
  type('shapeHeight');
  layer('s').name = 'Other';
  commitNow();
  giveUp('shapeHeight');
  expect([layer('s').name, shape().height]).toEqual(['Other', 100]);
});

test('a parallelogram leans as far as its width allows', () => {
  open({ type: 'parallelogram', width: 200, height: 100, skew: 0.25 });
  // The tangent of 60.95° is 1.8: a lean of 180 on a height of 100, which is 0.9 of the width of
  // 200.
  expect(field('shapeSkewAngle').max).toBe('60.95');
  set('shapeSkewAngle', '8', '80');
  expect(messages.at(-1)).toBe('기울기를 줄이거나 도형의 너비를 늘려 주세요.');
  // Back to the skew from before: 0.25 of 200 is 50, and 50 on a height of 100 is 26.57°.
  expect([shape().skew, field('shapeSkewAngle').value]).toEqual([0.25, '26.57']);
  // A base as wide as the shape leaves no room to lean, so the skew becomes 0.
  set('shapeBaseWidth', '200');
  expect([shape().skew, field('shapeSkew').value]).toEqual([0, '0']);
});

test('shapes picked together change together, in one step; other clips and what a shape cannot have leave them be', () => {
  const square = rasterShape({ type: 'rectangle', width: 100, height: 100 });
  const star = rasterShape({ type: 'star', width: 200, height: 100, fill: '#00ff00', strokeWidth: 8 });
  openProject([clip('s', 0, 2, square), clip('t', 0, 2, star), clip('picture', 0, 2)]);
  selectAlone(layer('s'));
  // The picture has no shape; it is picked too, to show that it doesn't stop the others.
  session.multiSelection = new Set(['s', 't', 'picture']);
  sync();
  set('shapeFill', '#ff0000');
  expect([shape().fill, layer('t').shape!.fill]).toEqual(['#ff0000', '#ff0000']);
  // Only the fill was passed on, so the star keeps its width. Two entries are the opened project
  // and one step for both shapes.
  expect([layer('t').shape!.width, session.history.length]).toEqual([200, 2]);
  // The star was drawn again, not just its record changed.
  expect(layer('t').src).not.toBe(star.src);
  // 50 reaches both on the way, 5000 is refused, and each goes back to its own width.
  set('shapeStrokeWidth', '50', '5000');
  expect([shape().strokeWidth, layer('t').shape!.strokeWidth]).toEqual([2, 8]);
  // The square's four places mean nothing to a shape with another number of vertices, so the star
  // gets no list.
  field('shapeCorner0Enabled').click();
  expect([shape().corners?.length, layer('t').shape!.corners]).toEqual([4, undefined]);

  // `keep` is called before the preview, and what it returns takes the preview back.
  const giveUp = editedShape.keep!()!;
  editedShape.preview({ strokeWidth: 20 } as ShapeRecord);
  commit();
  const written = snapshot();
  written.layers[1]!.shape!.fill = '#0000ff';
  // The written state carries the previewed widths and a new fill for the star. Giving up must
  // restore the widths of both and leave that fill.
  applyStep(written, { joined: (step) => step, choose: () => {} });
  giveUp();
  const looks = ['s', 't'].map((id) => [layer(id).shape!.strokeWidth, layer(id).shape!.fill]);
  expect(looks, 'what an agent has written meanwhile stays').toEqual([
    [2, '#ff0000'],
    [8, '#0000ff'],
  ]);
});

test('one value of a corner, a fill or an outline leaves picked shapes all others of their own', () => {
  const [red, blue] = [
    { type: 'solid', color: '#ff0000' },
    { type: 'solid', color: '#0000ff' },
  ] as const;
  const outline = { color: '#ff0000', width: 4, gap: 0, opacity: 1 };
  const corner = (outerRadius: number) => ({ enabled: true, outerRadius });
  const main = { corners: [corner(9), null, null, null], outlines: [outline], paint: { fills: [red] } };
  const peer = {
    corners: [null, corner(5), null, null],
    outlines: [{ ...outline, color: '#00ff00' }, outline],
    paint: { fills: [blue, red] },
  };
  openProject([clip('s', 0, 2, rasterShape(main)), clip('t', 0, 2, rasterShape(peer))]);
  selectAlone(layer('s'));
  session.multiSelection = new Set(['s', 't']);
  sync();
  const other = () => layer('t').shape!;
  set('shapeCorner2Outer', '7');
  // Only the place that changed is passed on: the peer keeps its 5 and doesn't get the 9 of the
  // main shape.
  expect(other().corners).toEqual([null, corner(5), corner(7), null]);
  field('shapeCorner2Reset').click();
  expect(other().corners).toEqual([null, corner(5), null, null]);
  // Commits a whole record, as the appearance controls may; which values changed has to be found
  // by comparing it with the one before.
  const change = (patch: Partial<ShapeRecord>) =>
    editedShape.commit(Object.assign(editedShape.record()!, patch));
  change({ outlines: [{ ...outline, width: 6 }] });
  // Only the width differs from the outline before, so the peer's first one stays green, and its
  // second is untouched.
  expect(other().outlines).toEqual([{ ...outline, color: '#00ff00', width: 6 }, outline]);
  change({ paint: normalizeGraphicPaint({ fills: [{ ...red, opacity: 0.5 }] }) });
  expect(other().paint!.fills).toMatchObject([{ ...blue, opacity: 0.5 }, red]);
  const [first] = shape().outlines!;
  change({ outlines: [first!, { ...outline, width: 9 }] });
  // A new outline goes behind those the peer has: 6 and 4 become 6, 4 and 9.
  expect(other().outlines!.map(({ width }) => width)).toEqual([6, 4, 9]);
  change({ outlines: [{ ...outline, width: 9 }] });
  // The main shape lost its first outline, so the peer loses its own first, the one of width 6.
  expect(other().outlines!.map(({ width }) => width)).toEqual([4, 9]);

  const shadow = (blur: number) => ({ color: '#000000', blur, offsetX: 1, offsetY: 1, opacity: 1 });
  // One blur gives a single shadow, several give a list, so the change below also goes from one
  // form to the other.
  const inside = (...blurs: number[]) => {
    const [first, ...more] = blurs.map(shadow);
    return { surface: normalizeSurfaceStyle({ innerShadow: more.length ? [first, ...more] : first }) };
  };
  openProject([clip('s', 0, 2, rasterShape(inside(1))), clip('t', 0, 2, rasterShape(inside(2)))]);
  selectAlone(layer('s'));
  session.multiSelection = new Set(['s', 't']);
  change(inside(1, 3));
  // The peer keeps its blur of 2, and the added shadow of 3 comes after it.
  expect(other()).toMatchObject(inside(2, 3));
});

test('outlines change places in picked shapes too, and the colours of a gradient stay in order', () => {
  const lists = (widths: number[], offsets: number[]) => ({
    outlines: widths.map((width) => ({ color: '#ff0000', width, gap: 0, opacity: 1 })),
    paint: normalizeGraphicPaint({
      colorTo: '#000000',
      gradientStops: offsets.map((offset) => ({ offset, color: '#ff0000' })),
    }),
  });
  const [main, peer] = [lists([1, 2], [0.2, 0.5]), lists([3, 4], [0.3, 0.6])];
  openProject([clip('s', 0, 2, rasterShape(main)), clip('t', 0, 2, rasterShape(peer))]);
  selectAlone(layer('s'));
  session.multiSelection = new Set(['s', 't']);
  sync();
  // The second one moves to before where that of the other shape has its first.
  editedShape.commit(Object.assign(editedShape.record()!, lists([2, 1], [0.2, 0.25])));
  // The widths swap but stay the peer's own. Its first offset kept at 0.3 would stand behind the
  // new 0.25, so here it takes both offsets of the main shape.
  expect(layer('t').shape).toMatchObject(lists([4, 3], [0.2, 0.25]));
});

test('an arrow can become a rectangle, but nothing else a contour', () => {
  const line = [
    [0, 0],
    [90, 40],
  ];
  open({ type: 'path', closed: false, paths: [line], endArrow: 'triangle' });
  const contour = document.querySelector<HTMLOptionElement>('#shapeType [value="path"]')!;
  // The contour can be chosen only while the shape is one; after the change below the option is
  // disabled.
  expect(contour.disabled).toBe(false);
  set('shapeType', 'rectangle');
  expect([shape().type, shape().endArrow, contour.disabled]).toEqual(['rectangle', undefined, true]);
});

test('a change that waits for a picture goes when something else has changed the shape meanwhile, and says so', async () => {
  // Another width makes another picture, so the second isn't loaded already when its turn comes.
  async function picture(width: number): Promise<string> {
    const canvas = new OffscreenCanvas(width, 2);
    // A browser may refuse to make a blob of a canvas that has no context.
    canvas.getContext('2d');
    return registerMedia(await canvas.convertToBlob());
  }
  const fill = (src: string) =>
    changeShape({ paint: normalizeGraphicPaint({ fills: [{ type: 'image', src }] }) });
  const [one, other] = [await picture(1), await picture(2)];
  open({});
  await fill(one);
  expect(shape().paint!.fills).toHaveLength(1);

  open({});
  const late = fill(other);
  // The change noted its base when it was called. The clip now holds a different shape, so the
  // waiting fill is dropped, the red stays and the message is shown.
  layer('s').shape = patchShape(shape(), { fill: '#ff0000' });
  await late;
  expect([shape().fill, shape().paint]).toEqual(['#ff0000', undefined]);
  expect(messages.at(-1)).toBe('작업이 변경되었습니다. 다시 시도하세요.');
});
