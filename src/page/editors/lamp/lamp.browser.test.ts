/*
 * The lamp editor is run in a real page: its panel and tiles are inserted once, and each test
 * opens its own project and works the controls or drags marks on the stage. Results are read from
 * the layers, the marks and the history. Most stage tests put the lamp into a scaled and turned
 * group, so that a mix-up of canvas and group coordinates would show. The panel tests tell apart
 * the live lamp, its still picture in `src`, and the undo step that brings the picture up to date.
 */
import { beforeAll, expect, test } from 'vitest';
import { DEFAULT_LAMP } from '#core/effects/looks/lamp.ts';
import type { Lamp, Point } from '#core/records/effects.ts';
import type { Layer, Placement } from '#core/records/project.ts';
import { rasterLamp } from '../../draw/lamp-picture.ts';
import { installDragKeys } from '../../kit/drag.ts';
import { control } from '../../kit/elements.ts';
import { commit, stepHistory } from '../../session/history/history.ts';
import { type Panels, panels } from '../../session/panels.ts';
import { draw } from '../../session/refresh.ts';
import { session } from '../../session/session.ts';
import { clip, layer, messages, openProject } from '../../session/testing.ts';
import { clipSpace } from '../../stage/clip-space.ts';
import { dragOnStage, putStageIntoPage } from '../../stage/testing.ts';
import { installLampEditor } from './install.ts';
import panel from './lamp-panel.html?raw';
import tools from './lamp-tools.html?raw';

let installed: Panels;

beforeAll(() => {
  putStageIntoPage();
  installDragKeys();
  // The markup must be in the page before the editor is installed, which fills these elements at
  // once.
  document.body.insertAdjacentHTML('beforeend', panel + tools);
  installLampEditor();
  // A copy of what the installation has registered, handed to `openProject` for each new project.
  installed = { ...panels };
});

/** A lamp in a group that is half as large and turned, from 1 s to 3 s. */
function open(lamp: Partial<Lamp>, place: Partial<Placement> = {}): Layer {
  openProject(
    [
      clip('g', 0, 4, {
        group: true,
        trackId: 'g',
        placement: { x: 0, y: 0, scale: 0.5, rotation: 30 },
      } as Layer),
      clip('lamp', 1, 3, {
        ...{ groupId: 'g', dimensions: { width: 512, height: 512 }, lamp: { ...DEFAULT_LAMP, ...lamp } },
        placement: { x: 0, y: 0, scale: 0.3, ...place },
      }),
    ],
    { durationInFrames: 120 },
    installed,
  );
  // At 30 frames a second this is 1.5 s, within the lamp's 1 s to 3 s.
  session.frame = 45;
  draw();
  return layer('lamp');
}

const markers = () => Array.from(document.querySelectorAll<HTMLElement>('.lamp-marker'));
/**
 * Halfway between two opposite corners, which is the middle however the lamp is turned.
 */
const middle = (): Point => {
  const [a, , b] = clipSpace('lamp')!.corners;
  return { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 };
};

test('a lamp that is seen has no mark, a hidden one where it stands, one off the canvas an arrow at the edge', () => {
  open({});
  expect(markers()).toEqual([]);
  open({ show: false });
  const [hidden] = markers();
  // Group and lamp both have an offset of 0, so the mark is in the middle of the 1280 × 720
  // canvas.
  expect(hidden!.style.translate).toBe('640px 360px');
  expect(hidden!.classList.contains('off')).toBe(false);

  open({}, { x: -3000, y: 0 });
  const [off] = markers();
  expect(off!.classList.contains('off')).toBe(true);
  const { x, y } = middle();
  expect(x).toBeLessThan(0);
  const [left, top] = off!.style.translate.split(' ').map(Number.parseFloat) as [number, number];
  const arrow = Number.parseFloat(off!.querySelector('i')!.style.rotate);
  // The arrow's angle, in radians, is that of the line from the mark at the edge to the lamp's
  // real middle.
  expect(arrow).toBeCloseTo(Math.atan2(y - top, x - left), 3);
  // Frame 100 is past the lamp's end at 3 s, so even a lamp off the canvas has no mark.
  session.frame = 100;
  draw();
  expect(markers()).toEqual([]);
});

test('a dragged mark keeps its lamp under the pointer, in a scaled and turned group too', async () => {
  const lamp = open({ show: false });
  const from = middle();
  const steps = session.history.length;
  // A move of one pixel counts as a click: it selects the lamp but adds no undo step.
  await dragOnStage(markers()[0]!, [from, { x: from.x + 1, y: from.y }]);
  expect(session.selectedId).toBe('lamp');
  expect(session.history.length).toBe(steps);
  await dragOnStage(markers()[0]!, [
    from,
    { x: from.x + 50, y: from.y },
    { x: from.x + 120, y: from.y - 70 },
  ]);
  // The distances are those of the last point, measured on the canvas. Inside the group, at half
  // scale and turned by 30 degrees, the placement itself changes by other numbers.
  expect(middle().x - from.x).toBeCloseTo(120, 3);
  expect(middle().y - from.y).toBeCloseTo(-70, 3);
  // The whole drag is one step, however many points it passes.
  expect(session.history.length).toBe(steps + 1);
  const { placement } = lamp;
  // Escape ends the drag and puts the lamp back where it was before.
  await dragOnStage(markers()[0]!, [middle(), from], {}, 'Escape');
  expect(lamp.placement).toEqual(placement);
  await dragOnStage(markers()[0]!, [middle(), { x: 1e6, y: 0 }]);
  // The placement is held within a limit, here 13440 to the side, however far the pointer goes.
  expect(lamp.placement.x).toBe((1280 * 21) / 2);
});

test('the panel changes the lamp at once, and its still picture when a value is given', () => {
  open({ kind: 'rays', rays: 12, show: false });
  session.selectedId = 'lamp';
  const { src } = layer('lamp');
  const color = control<HTMLInputElement>('lampColor');
  color.value = '#ff0000';
  color.dispatchEvent(new Event('input', { bubbles: true }));
  // An `input` event changes the lamp itself, while `src` is still the old picture.
  expect(layer('lamp')).toMatchObject({ src, lamp: { color: '#ff0000' } });
  // Something else becomes an undo step meanwhile: giving the value is none of its own then.
  commit();
  const { length } = session.history;
  // The step recorded in between has already drawn the new colour.
  expect(layer('lamp').src).not.toBe(src);
  color.dispatchEvent(new Event('change', { bubbles: true }));
  expect(session.history.length).toBe(length);

  const rays = control<HTMLInputElement>('lampRays');
  // 12.6 is rounded to 13. A single ray is refused, so the lamp keeps 13 and the field goes back
  // to it.
  for (const [typed, kept] of [
    ['12.6', 13],
    ['1', 13],
  ] as const) {
    rays.value = typed;
    rays.dispatchEvent(new Event('change', { bubbles: true }));
    expect(layer('lamp').lamp!.rays).toBe(kept);
  }
  expect(messages.at(-1)).toBe('Invalid light source settings');
  expect(rays.value).toBe('13');

  control('lampLooks').querySelector<HTMLElement>('[data-value="godrays"]')!.click();
  // A look replaces the whole lamp: the 13 rays, the red and `show: false` from above all give way
  // to the preset or the usual values.
  expect(layer('lamp').lamp).toEqual({
    ...DEFAULT_LAMP,
    color: '#ffe9b8',
    intensity: 0.9,
    beams: 0.8,
    beamLength: 0.8,
  });
  control('lampPlaces').querySelector<HTMLElement>('[data-value="off-tl"]')!.click();
  // On the canvas, whatever the group makes of it.
  expect(middle()).toEqual({ x: expect.closeTo(640 - 896), y: expect.closeTo(360 - 504) });
  expect(layer('lamp').placement.scale).toBe(0.3);
});

test('lamps that are picked together share what is set in the panel, and get pictures of it', async () => {
  const lamp = (id: string, kind: Lamp['kind']) => clip(id, 0, 4, { lamp: { ...DEFAULT_LAMP, kind } });
  openProject([lamp('one', 'glow'), lamp('other', 'rays'), clip('photo', 0, 4)], {}, installed);
  session.selectedId = 'one';
  session.multiSelection = new Set(['one', 'other', 'photo']);
  const { src } = layer('photo');
  // From here on a change in the panel applies to the other selected lamps too.
  session.bulkEdit = 'clip';
  const intensity = control<HTMLInputElement>('lampIntensity');
  intensity.value = '200';
  intensity.dispatchEvent(new Event('change', { bubbles: true }));
  // Only the field that was set is shared: 200 percent is saved as 2, and the other lamp keeps its
  // own kind.
  expect(layer('other').lamp).toMatchObject({ intensity: 2, kind: 'rays' });
  expect(layer('other').src).toBe(rasterLamp(layer('other').lamp).src);
  expect(layer('photo')).toMatchObject({ src });
  expect(layer('photo')).not.toHaveProperty('lamp');

  // The selected one is one already.
  control('lampKind').querySelector<HTMLElement>('[data-value="glow"]')!.click();
  // The click changes nothing on the selected lamp, yet the other one must still follow and be
  // drawn again.
  expect(layer('other').lamp).toMatchObject({ intensity: 2, kind: 'glow' });
  expect(layer('other').src).toBe(rasterLamp(layer('other').lamp).src);

  control('lampLooks').querySelector<HTMLElement>('[data-value="godrays"]')!.click();
  session.bulkEdit = null;
  expect(layer('other').lamp).toEqual(layer('one').lamp);
  expect(layer('photo')).not.toHaveProperty('lamp');

  // One step back for each of the three edits: intensity, kind and look.
  for (let step = 0; step < 3; step++) stepHistory(-1);
  // The steps back are not awaited, so the result is polled for.
  await expect.poll(() => layer('other').lamp).toEqual({ ...DEFAULT_LAMP, kind: 'rays' });
});

test('a tile adds a lamp of three seconds at the playhead', () => {
  openProject([clip('a', 0, 4)], { durationInFrames: 120 }, installed);
  session.frame = 30;
  control('lampTools').querySelector<HTMLElement>('[data-value="sparkle"]')!.click();
  const added = session.state.layers.find(({ lamp }) => lamp)!;
  // Frame 30 is 1 s, and three seconds from there just reach the project's end at 4 s.
  expect(added).toMatchObject({
    name: 'Sparkle',
    timing: { start: 1, end: 4 },
    placement: { scale: 0.45 },
    lamp: { kind: 'rays', rays: 4 },
  });
  expect(session.selectedId).toBe(added.id);
  expect(messages.at(-1)).toContain('Sparkle · 1');
});
