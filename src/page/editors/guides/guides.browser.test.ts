import { beforeAll, expect, test } from 'vitest';
import { createGroup } from '#core/document/groups/group-edit.ts';
import type { Layer, Placement } from '#core/document/types.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import type { Effect, EffectSegment, Point, PresetId } from '#core/effects/types.ts';
import { renderFrames } from '../../export/frame-renderer.ts';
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
import { installEffectGuides } from './install.ts';
import './guides.css';

const CANVAS = { width: 640, height: 360 };
const PICTURE = { width: 200, height: 100 };

let installed: Panels;
let source: string;

beforeAll(() => {
  putStageIntoPage();
  document.body.insertAdjacentHTML('beforeend', `<div hidden>${motionPanels}</div>`);
  installDragKeys();
  installEffectGuides();
  provideKeys();
  installed = { ...panels };
  const canvas = Object.assign(document.createElement('canvas'), PICTURE);
  const context = canvas.getContext('2d')!;
  context.fillStyle = '#f00';
  context.fillRect(0, 0, 200, 100);
  source = canvas.toDataURL();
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
  const range = (id: string, effect: Partial<Effect>) => ({
    ...{ id, clipId: 'a', start: 1, end: 3, enabled: true },
    effect: { ...presetEffect(effect.preset!), ...effect },
  });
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
  resetHistory();
  finishEdit();
  return selectedSegment()!;
}

/** The furthest red pixels of an exported frame: left, top, right and bottom. */
async function exported(frame: number): Promise<number[]> {
  const [png] = await renderFrames(session.state, [frame]);
  const { width, height } = CANVAS;
  const context = new OffscreenCanvas(width, height).getContext('2d')!;
  context.drawImage(await createImageBitmap(png!), 0, 0);
  const { data } = context.getImageData(0, 0, width, height);
  const box = [width, height, 0, 0];
  for (let at = 0; at < width * height; at++) {
    if (data[at * 4 + 3]! < 128) continue;
    const [x, y] = [at % width, Math.floor(at / width)];
    box[0] = Math.min(box[0]!, x);
    box[1] = Math.min(box[1]!, y);
    box[2] = Math.max(box[2]!, x + 1);
    box[3] = Math.max(box[3]!, y + 1);
  }
  return box;
}

/** The same of a line that a guide draws. */
function drawn(line: string): number[] {
  const numbers = (
    document
      .querySelector(line)!
      .getAttribute('d')!
      .match(/[-\d.e]+/g) ?? []
  ).map(Number);
  const xs = numbers.filter((_, at) => at % 2 === 0);
  const ys = numbers.filter((_, at) => at % 2 === 1);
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
  const [x, y] = handle.style.translate.split(' ').map(Number.parseFloat) as [number, number];
  const { s, x: left, y: top } = canvasOrigin();
  return { x: stageBox().left + left + x * s, y: stageBox().top + top + (y ?? 0) * s };
}

const frame = () => new Promise(requestAnimationFrame);

type Keys = Partial<Pick<PointerEvent, 'shiftKey' | 'altKey'>>;

/** Drags a handle by a way in canvas pixels. Without `release` the drag goes on. */
async function drag(selector: string, way: Point, keys: Keys = {}, release = true): Promise<Point> {
  const from = placeOf(selector);
  const { s } = canvasOrigin();
  const to = { x: from.x + way.x * s, y: from.y + way.y * s };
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
  ['a pivot', 'rotate', { rotateTo: 50 }, '.rotate-pivot', { x: 33, y: 21 }],
] as const)(
  '%s stays under the pointer, in groups and at every zoom',
  async (_, preset, fields, handle, way) => {
    for (const setting of [{}, { group: { x: 30, scale: 0.7, rotation: 25 } }]) {
      for (const zoom of [1, 2.5]) {
        edit(preset, fields as Partial<Effect>, setting);
        setZoom(zoom);
        draw();
        const turned = 'group' in setting && preset === 'zoom' ? { x: 20.85, y: 26.27 } : way;
        const to = await drag(handle, turned, FREE);
        expect(placeOf(handle)).toEqual(near(to));
        expect(session.historyIndex).toBe(1);
        stepHistory(-1);
        await expect.poll(() => selectedSegment()!.effect).toMatchObject(fields);
      }
    }
    setZoom(1);
  },
);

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

test.each(STEPS)('a drag goes in steps: %s', async (_, preset, fields, handle, way, keys, expected) => {
  edit(preset, fields);
  await drag(handle, way, keys);
  expect(selectedSegment()!.effect).toMatchObject(expected);
});
