/*
 * Drives the light editor in a real page: its suns on the stage, its dial and its panel, checked
 * against the effect, the labels and exported pixels. The page and editor are set up once, and
 * `open` then starts each test with a lit clip in a turned group and returns the live effect that
 * the editor changes. Drags are given as canvas points, which `around` works out from the light's
 * own degrees. The tests share one session, so what a test needs of the playhead or the selection
 * it sets through `open` or by itself.
 */
import { beforeAll, expect, test } from 'vitest';
import { placeEffect } from '#core/edits/effect-placement.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { DEFAULT_LIGHT } from '#core/effects/looks/light.ts';
import type { Effect, Point } from '#core/records/effects.ts';
import { showEffectPanels } from '../../inspector/effect/effect-panels.ts';
import { installDragKeys } from '../../kit/drag.ts';
import { control } from '../../kit/elements.ts';
import { commit } from '../../session/history/history.ts';
import { type Panels, panels } from '../../session/panels.ts';
import { draw } from '../../session/refresh.ts';
import { selectClip } from '../../session/selection.ts';
import { findSegment, keyOfSegment } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';
import { layer, messages } from '../../session/testing.ts';
import { clipSpace } from '../../stage/clip-space.ts';
import { toCanvasPoint } from '../../stage/geometry.ts';
import { dragOnStage, putStageIntoPage } from '../../stage/testing.ts';
import { exportedPixels, middleOf, openRange, painted } from '../testing.ts';
import { installLightEditor } from './install.ts';
import options from './light-options.html?raw';

let installed: Panels;
let source: string;

// The markup has to be in the page before the editor is installed, because the installation looks
// its controls up by id. The copy of `panels` is taken after that, so it includes what the editor
// added.
beforeAll(() => {
  putStageIntoPage();
  installDragKeys();
  document.body.insertAdjacentHTML('beforeend', options);
  installLightEditor();
  installed = { ...panels };
  // A dark grey leaves room to get brighter; on white, the gain that the first test measures would
  // be cut off.
  source = painted({ width: 100, height: 100 }, (context) => {
    context.fillStyle = '#666';
    context.fillRect(0, 0, 100, 100);
  });
});

/** A square clip in a turned group, lit from 1 s to 3 s. The range is selected, or else only the clip. */
function open(effect: Partial<Effect>, isSelected = true): Effect {
  // The turn of 40° makes the light's degrees differ from the canvas's, so a mix-up of the two
  // spaces shows up in the tests.
  const group = { x: 0, y: 0, scale: 1, rotation: 40 };
  const placement = { x: 20, y: 10, scale: 0.5 };
  const picture = { src: source, dimensions: { width: 100, height: 100 }, placement };
  openRange('light', effect, { group, clip: picture, time: [1, 3] }, installed);
  // A frame inside the lit range; frame 100, used further down, lies after it.
  session.frame = 45;
  if (!isSelected) selectClip(layer('a'));
  draw();
  // Looked up again in the session, so that the tests hold the effect that is edited and not the
  // argument they passed in.
  const { seg } = findSegment('range')!;
  if (isSelected) showEffectPanels(['light'], seg);
  return seg.effect;
}

const sun = (side: 'from' | 'to') => document.querySelector<HTMLElement>(`.sun.${side}`)!;
const placeOf = (element: HTMLElement): Point => {
  // `translate` holds two lengths such as `12px 30px`, and `parseFloat` drops the units.
  const [x, y] = element.style.translate.split(' ').map(Number.parseFloat) as [number, number];
  return { x, y };
};
const labels = () =>
  Array.from(document.querySelectorAll<HTMLElement>('.sun-label'))
    .filter(({ hidden }) => !hidden)
    .map((label) => label.textContent);

function centre(): Point {
  const [a, , b] = clipSpace('a')!.corners;
  return { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 };
}

/** The canvas point so many degrees around the clip, as the light counts them. */
function around(degrees: number): Point {
  // Taking the mapped origin away leaves only the direction as the group turns and scales it,
  // which is then set off from the clip's centre. The sine is negated because y points down while
  // the degrees count against the clock.
  const { stage } = clipSpace('a')!;
  const radians = (degrees * Math.PI) / 180;
  const origin = stage.toCanvas({ x: 0, y: 0 });
  const way = stage.toCanvas({ x: 150 * Math.cos(radians), y: -150 * Math.sin(radians) });
  const { x, y } = centre();
  return { x: x + way.x - origin.x, y: y + way.y - origin.y };
}

test('the sun stands where the exported clip is brighter, also in a turned group', async () => {
  const effect = open({ light: { ...DEFAULT_LIGHT, angle: 45, intensity: 1, shade: 0, color: '#ffffff' } });
  const lit = await exportedPixels(session.frame);
  // The same frame without the light is the baseline, so the difference holds only what the light
  // adds.
  effect.light!.intensity = 0;
  const plain = await exportedPixels(session.frame);
  const { x, y } = centre();
  const gain = middleOf(lit, (at) => lit.data[at]! - plain.data[at]!);
  const place = placeOf(sun('from'));
  // Compares directions from the clip's centre, not places: the sun stands somewhere else than the
  // bright pixels, but on the same side. The 0.02 radians allowed are a little over 1°.
  const [brighter, shown] = [Math.atan2(gain.y - y, gain.x - x), Math.atan2(place.y - y, place.x - x)];
  expect(Math.abs(brighter - shown)).toBeLessThan(0.02);
});

test('a selected clip shows the sun of its light, and a drag of it is one undo step', async () => {
  const effect = open({ lightLook: 'sun' }, false);
  expect(labels()).toEqual(['Light 45°']);
  const steps = session.history.length;
  // The way over 80° shows that only the last point counts and that the moves between add no undo
  // steps.
  await dragOnStage(sun('from'), [around(45), around(80), around(52)]);
  expect(effect.light!.angle).toBe(52);
  expect(session.history.length).toBe(steps + 1);
  // With Shift, 353 / 15 rounds to 24, and 24 × 15 = 360 wraps to 0.
  await dragOnStage(sun('from'), [around(52), around(353)], { shiftKey: true });
  expect(effect.light!.angle).toBe(0);
  // Escape comes after the light was turned towards 120°, so the label has to go back to the 0° of
  // the drag before.
  await dragOnStage(sun('from'), [around(0), around(120)], {}, 'Escape');
  expect(labels()).toEqual(['Light 0°']);
  session.frame = 100;
  draw();
  expect(document.querySelector<HTMLElement>('.suns')!.hidden).toBe(true);
});

test('the suns of a clip in a part of a cut group show while the playhead stands before that', () => {
  open({});
  // The group now begins later than the clip's light does, and frame 35 falls between the two.
  layer('g').timing = { start: 1.5, end: 4 };
  session.frame = 35;
  draw();
  expect(document.querySelector<HTMLElement>('.suns')!.hidden).toBe(false);
});

test('the end of a turn has a sun of its own, which keeps the whole rounds', async () => {
  // Clockwise from 90°, a turn of 400 ends at 90 - 400 = -310, which is 50°.
  const effect = open({ lightAngleMode: 'ramp', lightTurn: 400, light: { ...DEFAULT_LIGHT, angle: 90 } });
  expect(labels()).toEqual(['Start 90°', 'End 50°']);
  await dragOnStage(sun('to'), [around(50), around(0)]);
  // From 90° clockwise to 0° is a rest of 90, and the one whole round in the old 400 is kept: 360
  // + 90 = 450.
  expect(effect.lightTurn).toBe(450);
  expect(labels()).toEqual(['Start 90°', 'End 0°']);
});

test('the panel writes what a light can be, and says what it can not', () => {
  const effect = open({ lightFade: 0.8 });
  const set = (id: string, value: string) => {
    const input = control<HTMLInputElement>(id);
    input.value = value;
    input.dispatchEvent(new Event('change', { bubbles: true }));
  };
  // 250 would be an intensity of 2.5, which is refused with a message; the field goes back to the
  // 55 that the light still has.
  set('lightIntensity', '250');
  expect(messages.at(-1)).toContain('intensity');
  expect(control<HTMLInputElement>('lightIntensity').value).toBe('55');
  set('lightIntensityRange', '120');
  expect(effect.light!.intensity).toBe(1.2);

  // Its colours begin to change, which takes a second one.
  control('lightColorMode').querySelector<HTMLElement>('[data-value="rainbow"]')!.click();
  expect(effect).toMatchObject({ lightColorMode: 'rainbow', lightColorTo: '#2a5bff' });
  control('lightLooks').querySelector<HTMLElement>('[data-value="rim"]')!.click();
  expect(effect).toMatchObject({ lightLook: 'rim', lightFade: 0.8, light: { angle: 135 } });
  expect(effect.lightColorMode).toBeUndefined();

  // The look above kept the fade of 0.8. Off stores 0, and on brings the 0.8 back from the panel's
  // memory.
  control('lightFadeOn').click();
  expect(effect.lightFade).toBe(0);
  control('lightFadeOn').click();
  expect(effect.lightFade).toBe(0.8);
  const press = (key: string, shiftKey = false) =>
    control('lightDial').dispatchEvent(new KeyboardEvent('keydown', { key, shiftKey }));
  // Starts close to the full round, so that both keys cross it: 358 + 5 wraps to 3, and 3 - 15
  // wraps to 348.
  set('lightAngle', '358');
  press('ArrowLeft');
  expect(effect.light!.angle).toBe(3);
  press('ArrowRight', true);
  expect(effect.light!.angle).toBe(348);
});

// The press at the dial's right already turns the light to 0°, so Escape has to undo the press as
// well as the move to get back to 45°.
test.each([
  ['pointerup', 'Light 90°'],
  ['Escape', 'Light 45°'],
])('a drag on the dial that ends with %s leaves “%s”', async (release, label) => {
  open({});
  await turnUp(release);
  expect(labels()).toEqual([label]);
});

/** Drags the dial's sun from the right to the top. */
async function turnUp(release?: string): Promise<void> {
  const dial = control('lightDial');
  const { left, top, width } = dial.getBoundingClientRect();
  // `dragOnStage` takes canvas points, so places on the dial are converted even though it isn't on
  // the stage.
  const onDial = (x: number, y: number) => toCanvasPoint({ clientX: left + x, clientY: top + y });
  await dragOnStage(dial, [onDial(width, width / 2), onDial(width / 2, 0)], {}, release);
}

test('lights that are picked together get a whole look, and keep the rest of theirs when one setting changes', async () => {
  const effect = open({});
  // The second light differs in colour, which tells a change of one setting from a copy of the
  // whole light.
  const blue = { ...presetEffect('light'), light: { ...DEFAULT_LIGHT, color: '#0000ff' } };
  const { id } = placeEffect(session.state, layer('a'), blue).segment;
  commit();
  const other = findSegment(id)!.seg.effect;
  session.multiEffects = new Set(['range', id].map((name) => keyOfSegment(findSegment(name)!)));
  session.bulkEdit = 'effect';
  control<HTMLInputElement>('lightIntensity').value = '150';
  control('lightIntensity').dispatchEvent(new Event('change', { bubbles: true }));
  // Only the intensity is passed on, so the blue stays; the look that follows replaces the colour
  // too, and the two lights become equal.
  expect(other.light).toMatchObject({ color: '#0000ff', intensity: 1.5 });
  control('lightLooks').querySelector<HTMLElement>('[data-value="rim"]')!.click();
  expect(other.light).toEqual(effect.light);
  // Nothing changes on the selected one, whose light stands still already.
  other.lightAngleMode = 'spin';
  control('lightAngleMode').querySelector<HTMLElement>('[data-value="fixed"]')!.click();
  session.bulkEdit = null;
  expect(other.lightAngleMode).toBe('fixed');
  // `bulkEdit` is null again, yet the drag on the dial is expected to turn both lights, which were
  // picked together in `multiEffects`.
  await turnUp();
  expect([effect.light!.angle, other.light!.angle]).toEqual([90, 90]);
});
