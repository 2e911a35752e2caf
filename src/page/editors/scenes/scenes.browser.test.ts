/*
 * Checks in a real browser that scenes survive saving and placing, and that the menu's time
 * dialogs understand what is typed. The first test sends a scene of generated pictures through two
 * rounds of saving and placing, then compares rendered pixels of the original with those of the
 * last copy. The second works on the open session instead: it runs a menu command, submits the
 * dialog and polls the state until the new time has arrived.
 */
import { expect, test } from 'vitest';
import { testClip, testProject } from '#core/document/testing.ts';
import { placeSceneAsset } from '#core/edits/scenes/scene-place.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { normalizeLamp } from '#core/effects/looks/lamp.ts';
import { lutEntry, parseCube } from '#core/effects/looks/lut.ts';
import { setLocale } from '#core/language/i18n.ts';
import type { Effect } from '#core/records/effects.ts';
import type { Layer, Project, Scene } from '#core/records/project.ts';
import { renderFrames } from '../../export/frame-renderer.ts';
import type { MenuCommand, MenuEntry } from '../../kit/menu/menu-entry.ts';
import { session } from '../../session/session.ts';
import { openProject } from '../../session/testing.ts';
import { withSavedScene } from './scene-documents.ts';
import { sceneMenu } from './scene-menu.ts';

const CANVAS = { width: 320, height: 180 };

/**
 * The white rectangle sits off centre, so a picture that is shifted, scaled or mirrored differs
 * from the right one.
 */
function picture(color: string): string {
  const canvas = Object.assign(document.createElement('canvas'), CANVAS);
  const context = canvas.getContext('2d')!;
  context.fillStyle = color;
  context.fillRect(0, 0, 320, 180);
  context.fillStyle = '#fff';
  context.fillRect(40, 40, 90, 60);
  return canvas.toDataURL();
}

/** It swaps red and blue. */
const lut = lutEntry(
  parseCube(
    `LUT_3D_SIZE 2\n${Array.from({ length: 8 }, (_, at) => `${(at >> 2) & 1} ${(at >> 1) & 1} ${at & 1}`).join('\n')}`,
  ),
);

/** Fills the canvas, so that a placed scene is as large as it was. */
const full = (id: string, color: string, start: number, end: number, more: Partial<Layer> = {}): Layer =>
  testClip(id, {
    ...{ trackId: id, src: picture(color), dimensions: CANVAS, timing: { start, end }, sceneId: 'scene' },
    placement: { x: 0, y: 0, scale: 1.25 },
    ...more,
  } as never);

/**
 * Each effect gets a track of its own and lasts from 0 to 4 s. Effect ids contain the clip's id,
 * so they stay distinct between lanes, while track ids such as `lane-0` repeat.
 */
const lane = (clipId: string, ...effects: Partial<Effect>[]) => ({
  id: clipId,
  name: clipId,
  effectTracks: effects.map((effect, at) => ({
    ...{ id: `lane-${at}`, name: 'lane' },
    effects: [{ id: `${clipId}-${at}`, clipId, start: 0, end: 4, enabled: true, effect: effect as Effect }],
  })),
});

/**
 * The two pictures overlap from 1 to 2 s for the dissolve. The references a copy has to keep
 * intact are the clip in `transitionIn.from`, the table in `lut` and the clip in `lightSource`.
 */
function project(): Project {
  const lamp = normalizeLamp({})!;
  return testProject(
    [
      full('first', '#c22', 0, 2),
      full('second', '#2a2', 1, 4, { transitionIn: { from: 'first', type: 'dissolve' } }),
      testClip('lamp', {
        ...{ trackId: 'lamp', lamp, src: picture('#000'), sceneId: 'scene', timing: { start: 0, end: 4 } },
        placement: { x: 60, y: -20, scale: 0.2 },
      }),
    ],
    {
      ...CANVAS,
      luts: [lut],
      tracks: [
        lane('first', { ...presetEffect('color'), lut: lut.id }),
        lane('second', { ...presetEffect('light'), lightSource: 'lamp' }),
        { id: 'lamp', name: 'lamp' },
      ],
      scenes: [{ id: 'scene', name: 'scene', start: 0, end: 4, bounds: { x: 0, y: 0, ...CANVAS } }],
    },
  );
}

/**
 * Renders the one frame at `seconds` and redraws it at 320 by 180, so all results have the same
 * length and can be compared value by value.
 */
async function pixels(document: Project, seconds: number): Promise<Uint8ClampedArray> {
  const [png] = await renderFrames(document, [seconds * document.fps]);
  const context = new OffscreenCanvas(320, 180).getContext('2d')!;
  context.drawImage(await createImageBitmap(png!), 0, 0);
  return context.getImageData(0, 0, 320, 180).data;
}

/**
 * The mean difference per channel value, from 0 to 255, with alpha counted too. If only red
 * differs, by 40 in every pixel, the result is 10. Both arrays must be equally long.
 */
function difference(a: Uint8ClampedArray, b: Uint8ClampedArray): number {
  return a.reduce((sum, value, at) => sum + Math.abs(value - b[at]!), 0) / a.length;
}

test('a scene keeps its dissolve, colours and lights when it is saved, placed, edited and saved again', async () => {
  const original = project();
  let document = withSavedScene(original, 'scene', false);
  let placed = placeSceneAsset(document, document.scenes[0]!.assetId!, 5);
  // The copy is edited, saved in place of the first one, and placed once more.
  document.scenes.find(({ id }) => id === placed)!.name = 'Edited';
  document = withSavedScene(document, placed, true);
  // The first scene still refers to the asset that was just updated, so this places the edited
  // version.
  placed = placeSceneAsset(document, document.scenes[0]!.assetId!, 10);
  const start = document.scenes.find(({ id }) => id === placed)!.start;
  expect(start).toBe(10);
  // One time in the first clip alone, one amid the dissolve and one in the second clip alone.
  const frames = [0.5, 1.5, 3];
  const before = await Promise.all(frames.map((time) => pixels(original, time)));
  // Guards the comparison below, which would also pass if every frame came out as the same blank
  // picture.
  expect(difference(before[0]!, before[1]!)).toBeGreaterThan(10);
  for (const [at, time] of frames.entries()) {
    // The copy starts at 10 s, so 1.5 s of the original is compared with 11.5 s here. The limit of
    // 0.5 leaves room for rounding in the channels.
    expect(difference(before[at]!, await pixels(document, start + time)), `${time} s`).toBeLessThan(0.5);
  }
});

/** Answers the question for a time of a scene, and tells what it proposed. */
function giveTime(scene: Scene, label: string, text: string): string {
  const isAsked = (entry: MenuEntry) =>
    typeof entry === 'object' && 'label' in entry && entry.label === label;
  (sceneMenu(scene).find(isAsked) as MenuCommand).run();
  // Read right after `run`, so the dialog has to open synchronously. The proposed value is taken
  // before it is overwritten.
  const field = document.querySelector<HTMLInputElement>('dialog[open] input')!;
  const { value } = field;
  field.value = text;
  // `requestSubmit` fires the form's submit event, which `submit` would skip.
  field.form!.requestSubmit();
  return value;
}

test('the times of a scene are asked for as people write them, and meet those of others that end between two frames', async () => {
  setLocale('ko');
  document.body.insertAdjacentHTML('beforeend', '<div id="effectTimeline"></div>');
  // At 24 frames per second both ends fall between frames: 82/30 s is frame 65.6 and 49/30 s is
  // frame 39.2.
  const scenes = [
    { id: 'scene', name: 'scene', start: 2, end: 82 / 30 },
    { id: 'first', name: 'first', start: 0, end: 49 / 30 },
  ];
  openProject([], { fps: 24, scenes });
  const scene = () => session.state.scenes[0]!;
  // The proposal is 82/30 rounded to three digits, and the comma in the answer counts as a decimal
  // point.
  expect(giveTime(scene(), '씬 끝', '3,5')).toBe('2.733');
  await expect.poll(() => scene().end).toBe(3.5);
  giveTime(scene(), '씬 시작', '1.633');
  // The typed 1.633 becomes exactly the end of `first`, not the nearest frame, which would be
  // 39/24 or 1.625.
  await expect.poll(() => scene().start).toBe(49 / 30);
});
