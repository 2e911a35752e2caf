/*
 * Drives the shape appearance panel through its DOM controls and checks what arrives in the shape
 * record, the history, the messages and local storage. The panel is mounted and bound once, while
 * a fresh project with one selected shape is opened before each test. Local storage isn't emptied
 * in between, so saved styles carry over: some later tests count on styles that earlier ones
 * saved, and can't run alone or in another order. Edits are made by setting a field's value and
 * dispatching its events. Results that come later are awaited by polling or with flushTextCommit.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { normalizeShape } from '#core/graphics/shape/shapes.ts';
import { setLocale } from '#core/language/i18n.ts';
import { registerMedia } from '#core/media/media-store.ts';
import type { ShapeRecord } from '#core/records/graphics.ts';
import type { Project } from '#core/records/project.ts';
import { rasterShape } from '../../draw/shape-canvas.ts';
import { trackDom } from '../../kit/live-locale.ts';
import { watchTyping } from '../../kit/typing.ts';
import { addEditor } from '../../session/editors.ts';
import { flushTextCommit, stepHistory } from '../../session/history/history.ts';
import { selectAlone } from '../../session/selection.ts';
import { session } from '../../session/session.ts';
import { clip, layer, messages, openProject } from '../../session/testing.ts';
import {
  changeShape,
  editedShape,
  flushShapes,
  leadShape,
  onShapeChange,
  shapeError,
} from '../shape/edited-shape.ts';
import { shapePanelMarkup } from '../shape/testing.ts';
import { flushStyles } from './saved-styles.ts';
import { bindShapeAppearance } from './shape-appearance.ts';

let sync: () => void;

// Korean is set because the tests compare messages and find dialog buttons by their Korean text.
// Storage is emptied here and not before each test, which is what lets saved styles pile up.
beforeAll(() => {
  setLocale('ko');
  localStorage.clear();
  document.body.innerHTML = shapePanelMarkup;
  watchTyping();
  ({ sync } = bindShapeAppearance({
    subject: editedShape,
    record: leadShape,
    target: () => session.selectedId ?? '',
    change: changeShape,
    error: shapeError,
  }));
  // Passes the function itself, so this must come after the binding above has assigned it.
  onShapeChange(sync);
  addEditor({ flush: flushStyles });
  addEditor({ flush: flushShapes });
});

/**
 * Starts over with a single shape 's', made of the defaults and whatever the test overrides. The
 * last sync brings the fields to that shape, since the tests use them right after this returns.
 */
function open(shape: object = {}, more: Partial<Project> = {}): void {
  openProject([clip('s', 0, 2, rasterShape({ ...shape }))], more, {
    inspector: { sync: () => sync() } as never,
  });
  selectAlone(layer('s'));
  sync();
}
beforeEach(() => open());

const field = <E = HTMLInputElement>(id: string) => document.getElementById(id) as E;
/**
 * Looked up anew with each call, so that no test goes on reading a record from before an edit, an
 * undo or another open.
 */
const shape = (): ShapeRecord => layer('s').shape!;
/**
 * Assigning a value from a script fires no event, so the named ones are dispatched by hand. They
 * bubble, to reach listeners on a surrounding list too. 'input' alone stands for a drag or typing
 * still under way, 'change' for its end.
 */
function type(input: HTMLInputElement, value: string, ...events: ('input' | 'change')[]): void {
  input.value = value;
  for (const name of events) input.dispatchEvent(new Event(name, { bubbles: true }));
}
const set = (id: string, value: string) => type(field(id), value, 'input', 'change');
/**
 * The key is the row's index and the field's id with a space between: '0 width' is the width in
 * the first row.
 */
const inList = (id: string, key: string) =>
  field(id).querySelector<HTMLInputElement>(`[data-field="${key}"]`)!;

async function blob(color: string): Promise<Blob> {
  const canvas = new OffscreenCanvas(8, 8);
  const context = canvas.getContext('2d')!;
  context.fillStyle = color;
  context.fillRect(0, 0, 8, 8);
  return canvas.convertToBlob();
}
/**
 * Keeps the order of the sources, which matters: a fill that becomes a picture takes the first
 * one.
 */
const library = (...sources: string[]): Partial<Project> => ({
  assets: sources.map((src, at) => ({
    id: `asset-${at}`,
    name: `${at}`,
    src,
    dimensions: { width: 8, height: 8 },
  })),
});

test('a fast drag loses nothing: its last value is live and drawn, as one undo step', async () => {
  field('shapeGradient').click();
  // Counted after the gradient was switched on, which is a step of its own and is undone
  // separately below.
  const steps = session.history.length;
  const angle = field('shapeGradientAngle');
  // The loop never yields, so 200 values arrive before the page can do anything that it has put
  // off.
  for (let degrees = 1; degrees <= 200; degrees++) type(angle, String(degrees), 'input');
  type(angle, '200', 'change');
  expect(shape().paint!.gradientAngle).toBe(200);
  expect(session.history.length).toBe(steps + 1);
  expect(layer('s').src).toBe(rasterShape(shape()).src);
  // One step back skips all 200 values and lands on 90, the angle before the drag. The next one
  // takes the gradient itself away, which disables its angle.
  stepHistory(-1);
  await vi.waitFor(() => expect(angle.value).toBe('90'), 20_000);
  stepHistory(-1);
  await vi.waitFor(
    () => expect([field('shapeGradient').checked, angle.disabled]).toEqual([false, true]),
    20_000,
  );
});

test('a texture reaches all picked shapes, and leaves each its own gradient; a look replaces them', async () => {
  // The two shapes differ on purpose: this one has a bevel and no gradient, the other a gradient
  // and an outline. Whatever is copied too broadly between them shows up below.
  const plain = clip('plain', 0, 2, rasterShape({ surface: { bevelSize: 4 } }));
  const outlines = [{ color: '#ffffff', width: 3, gap: 0, opacity: 1 }];
  openProject([clip('s', 0, 2, rasterShape({ paint: { colorTo: '#0000ff' }, outlines })), plain]);
  selectAlone(layer('s'));
  // Set directly on the session, so the panel has to be told by the sync that follows.
  session.multiSelection = new Set(['s', 'plain']);
  sync();
  set('shapeTexture', 'stripes');
  const peer = () => layer('plain').shape!;
  expect(peer()).toMatchObject({ paint: { texture: 'stripes', colorTo: null }, surface: { bevelSize: 4 } });
  expect(shape().paint).toMatchObject({ texture: 'stripes', colorTo: '#0000ff' });
  // Of an outline that a shape doesn't have, nothing can change.
  type(inList('shapeOutlines', '0 width'), '9', 'change');
  expect([shape().outlines![0]!.width, peer().outlines]).toEqual([9, []]);
  field('shapeLooks').querySelector('button')!.click();
  await vi.waitFor(
    () => expect([peer().paint, peer().surface]).toEqual([shape().paint, shape().surface]),
    20_000,
  );
});

test('dashes, ends and decorations follow the line', () => {
  set('shapeStrokeStyle', 'custom');
  // Choosing custom dashes fills in 4, 2 where the shape has none yet.
  expect([shape().strokeDashArray, field('shapeStrokeDashArray').value]).toEqual([[4, 2], '4, 2']);
  // The empty piece between the commas is dropped, but 'x' is no number, so the whole text is
  // refused and the earlier dashes stay.
  set('shapeStrokeDashArray', '5,,x');
  expect([shape().strokeDashArray, messages.at(-1)]).toEqual([[4, 2], '도형 설정 오류']);
  // Blanks and commas separate alike, also when mixed, and those around the text count for
  // nothing.
  set('shapeStrokeDashArray', ' 6 3, 1 ');
  expect(shape().strokeDashArray).toEqual([6, 3, 1]);
  expect([field('shapeArrowOptions').hidden, field('shapeStrokeCap').disabled]).toEqual([true, true]);

  open({
    type: 'path',
    closed: false,
    width: 100,
    height: 50,
    paths: [
      [
        [0, 0],
        [100, 50],
      ],
    ],
  });
  // The line is open now, yet its join is still the usual round one, so the miter limit stays
  // disabled until the join is changed.
  expect([field('shapeArrowOptions').hidden, field('shapeStrokeMiterLimit').disabled]).toEqual([false, true]);
  set('shapeStrokeJoin', 'miter');
  set('shapeEndArrow', 'triangle');
  set('shapeEndArrowScale', '2.5');
  expect(field('shapeStrokeMiterLimit').disabled).toBe(false);
  expect(shape().endArrow).toEqual({ type: 'triangle', scale: 2.5, rotation: 0 });
  // Without a head, the plain word is stored and the scale of 2.5 is gone with the object.
  set('shapeEndArrow', 'none');
  expect(shape().endArrow).toBe('none');
});

test('looks are drawn once their panel is seen', async () => {
  const panel = field('shapeLooks').closest('fieldset')!;
  const drawn = () => field('shapeLooks').querySelectorAll('img[src]').length;
  // Lets the drawing timer that the opening sync has set run first. It finds the panel hidden and
  // must draw nothing.
  await new Promise((next) => setTimeout(next));
  expect([panel.hidden, drawn()]).toEqual([true, 0]);
  // Sets the timer again while the panel is still hidden. The panel is shown before that timer
  // runs, as when the inspector refreshes first and switches tabs afterwards.
  sync();
  panel.hidden = false;
  // More than one, to prove that each picture sets off the next.
  await expect.poll(drawn).toBeGreaterThan(1);
  // Ends the chain of drawing, which looks for a hidden ancestor before each picture.
  panel.hidden = true;
});

test('a look takes away what it does not have', () => {
  set('shapeBevelMode', 'emboss');
  expect(shape().surface).toMatchObject({ bevelMode: 'emboss', bevelSize: 3 });
  document.querySelector<HTMLElement>('[data-look="comic-panel"]')!.click();
  expect([shape().surface!.bevelSize, shape().outlines!.length]).toEqual([0, 2]);
  expect(field('shapeBevelMode').value).toBe('none');
});

test('shadows inside the edge are a list that is stored as simply as can be', () => {
  field('shapeInnerShadow').click();
  set('shapeInnerShadowSpread', '5');
  set('shapeInnerShadowBlend', 'multiply');
  field('shapeInnerShadowAdd').click();
  // Two shadows are stored as an array, whereas a single one, as checked below, is a bare object.
  expect(shape().surface!.innerShadow).toHaveLength(2);
  expect(field('shapeInnerShadowIndex').value).toBe('1');
  field('shapeInnerShadowUp').click();
  field('shapeInnerShadowRemove').click();
  expect(shape().surface!.innerShadow).toMatchObject({ spread: 5, blendMode: 'multiply' });
  // Spread 0 and normal blending are the usual values, so their keys must vanish from the record.
  set('shapeInnerShadowSpread', '0');
  set('shapeInnerShadowBlend', 'normal');
  expect(Object.keys(shape().surface!.innerShadow!)).toEqual([
    'color',
    'blur',
    'offsetX',
    'offsetY',
    'opacity',
  ]);
});

test('a fill can be a picture of the library, if there is one', async () => {
  // This project has no pictures, so the change is refused with a message and the select goes back
  // to the old type.
  field('shapeFillAdd').click();
  type(inList('shapeFills', '0 type'), 'image', 'change');
  expect([shape().paint!.fills[0]!.type, messages.at(-1)]).toEqual([
    'linear',
    '이미지 에셋을 먼저 가져오세요.',
  ]);
  expect(inList('shapeFills', '0 type').value).toBe('linear');

  const src = registerMedia(await blob('red'));
  open({}, library(src));
  field('shapeFillAdd').click();
  type(inList('shapeFills', '0 opacity'), '0.8', 'change');
  type(inList('shapeFills', '0 type'), 'image', 'change');
  // What follows waits with it for the picture, and isn't lost.
  type(inList('shapeFills', '0 scaleX'), '2', 'change');
  await flushTextCommit();
  // The opacity of 0.8 comes from the fill as it was, while the angle falls from 90 to the 0 of a
  // new picture.
  expect(shape().paint!.fills[0]).toMatchObject({ type: 'image', src, opacity: 0.8, scaleX: 2, angle: 0 });
  type(inList('shapeFills', '0 type'), 'solid', 'change');
  expect(shape().paint!.fills[0]).not.toHaveProperty('src');
});

/**
 * Does nothing if no open dialog has such a button, so callers needn't know whether a question was
 * asked.
 */
function answer(label: string): void {
  const buttons = [...document.querySelectorAll<HTMLElement>('dialog[open] button')];
  buttons.find(({ textContent }) => textContent === label)?.click();
}
/**
 * The answer is given right after the click, so a question about a taken name has to be open by
 * then. Saving is over once its button is enabled again.
 */
async function save(name: string, ifTaken = '덮어쓰기'): Promise<void> {
  field('shapeLookStyleName').value = name;
  field('shapeLookSave').click();
  answer(ifTaken);
  await vi.waitFor(() => expect(field<HTMLButtonElement>('shapeLookSave').disabled).toBe(false), 20_000);
}
/**
 * Leaves out the first option, which is the list's heading and no style.
 */
const savedNames = () =>
  Array.from(field<HTMLSelectElement>('shapeLookSaved').options, ({ text }) => text).slice(1);
/**
 * The 1 makes up for the heading. An unknown name gives -1 + 1 = 0 and so selects the heading.
 */
function choose(name: string): void {
  const list = field<HTMLSelectElement>('shapeLookSaved');
  list.selectedIndex = savedNames().indexOf(name) + 1;
  list.dispatchEvent(new Event('change'));
}
async function apply(name: string): Promise<void> {
  choose(name);
  field('shapeLookSavedApply').click();
  await flushTextCommit();
}

test('another language changes what is said, not what people chose and wrote', async () => {
  field('shapeFillAdd').click();
  type(inList('shapeFills', '0 type'), 'radial', 'change');
  await save('네온');
  setLocale('en');
  trackDom(document.body);
  const type0 = inList('shapeFills', '0 type') as unknown as HTMLSelectElement;
  expect([type0.value, type0.selectedOptions[0]!.text, type0.ariaLabel]).toEqual([
    'radial',
    'Radial',
    'Fill type 1',
  ]);
  expect(field('shapeInnerShadowBlend').textContent).toContain('Multiply');
  // The heading is translated, but the style's name stays as it was typed.
  expect(field('shapeLookSaved').textContent).toBe('Saved styles네온');
  // Later tests compare Korean text again.
  setLocale('ko');
});

test("a plain saved style takes a gradient and a line's dashes and ends away", async () => {
  open({ fill: '#112233' });
  await save('Mine');
  // None of these is in the saved style, so applying it has to delete the keys and not merely skip
  // them.
  const line = { strokeStyle: 'dash', strokeDashOffset: 5, strokeCap: 'square', strokeJoin: 'bevel' };
  open({ paint: { colorTo: '#ff0000', texture: 'grid' }, ...line });
  await apply('Mine');
  expect(shape()).toMatchObject({ fill: '#112233', paint: { colorTo: null, texture: 'none' } });
  for (const key of Object.keys(line)) expect(shape()).not.toHaveProperty(key);
});

test('a saved style brings its picture, and finds the same one in another project', async () => {
  const picture = await blob('red');
  const fills = [{ type: 'image', src: registerMedia(picture) }];
  open({ fill: '#112233', paint: { fills } }, library(fills[0]!.src));
  await save('Mine');
  // A name of blanks adds no style; the count in the test of 24 styles depends on that.
  await save('  ');

  const fillSource = () => (shape().paint!.fills[0] as { src: string }).src;
  // No library here, so the picture can come from nowhere but the style, as a data URL.
  open();
  await apply('Mine');
  expect(shape()).toMatchObject({ fill: '#112233', width: 400 });
  expect(fillSource()).toMatch(/^data:image\/png;base64,/);

  // The same bytes registered a second time. The blue picture goes first in the library, so that
  // simply taking the first one would fail.
  const same = registerMedia(new Blob([await picture.arrayBuffer()], { type: 'image/png' }));
  open({}, library(registerMedia(await blob('blue')), same));
  await apply('Mine');
  expect(fillSource()).toBe(same);

  // An edit meanwhile wins.
  open();
  // Not awaited yet, so that the edit below falls between the click and the style's arrival. The
  // style is then dropped as a whole: the fill keeps its default too.
  const applied = apply('Mine');
  set('shapeStrokeDashOffset', '7');
  await applied;
  expect([shape().strokeDashOffset, shape().fill]).toEqual([7, normalizeShape().fill]);
});

test('a style that another window has saved meanwhile stays', async () => {
  const key = 'vimbrel.shape-styles';
  // Needs styles saved by the tests above, as the stored list is parsed and extended.
  const before = localStorage.getItem(key)!;
  // Written past the panel. A window gets no storage event for its own writes, so saving has to
  // read the list again to keep this entry.
  localStorage.setItem(key, JSON.stringify([...JSON.parse(before), { name: 'Theirs', patch: {} }]));
  await save('Mine');
  expect(JSON.parse(localStorage.getItem(key)!).map(({ name }: { name: string }) => name)).toContain(
    'Theirs',
  );
  // Takes 'Theirs' out again, which would otherwise use up one of the places counted in the next
  // test.
  localStorage.setItem(key, before);
});

test('there is room for 24 styles, and a name replaces its own', async () => {
  // Two styles are left from earlier tests, so 22 more fit: 'Style 0' to 'Style 21'. The last two
  // are refused.
  for (let at = 0; at < 24; at++) await save(`Style ${at}`);
  expect(messages.at(-1)).toBe('저장한 스타일은 최대 24개입니다.');
  expect([savedNames().length, savedNames().at(-1)]).toEqual([24, 'Style 21']);
  expect(field('shapeError').hidden).toBe(false);
  // Replacing needs no free place. The style moves to the end of the list, and the error goes
  // away.
  await save('Mine');
  expect([savedNames().length, savedNames().at(-1), field('shapeError').hidden]).toEqual([24, 'Mine', true]);
});

test.each([
  ['취소', '#112233'],
  ['덮어쓰기', '#445566'],
])('a style whose name another one gets is asked for: %s', async (choice, fill) => {
  open({ fill: '#112233' });
  // The name is already taken by earlier tests, and the default answer overwrites that style. The
  // second save below is the one whose answer is tested.
  await save('Mine');
  open({ fill: '#445566' });
  await save('Mine', choice);
  open();
  await apply('Mine');
  expect(shape().fill).toBe(fill);
});

test('a saved style is deleted only once that is confirmed', async () => {
  await save('Mine');
  // The order counts: cancelling must leave the style there for the second round to delete.
  for (const [choice, left] of [
    ['취소', ['Mine']],
    ['삭제', []],
  ] as const) {
    choose('Mine');
    field('shapeLookSavedDelete').click();
    answer(choice);
    await vi.waitFor(() => expect(savedNames().filter((name) => name === 'Mine')).toEqual(left));
  }
});
