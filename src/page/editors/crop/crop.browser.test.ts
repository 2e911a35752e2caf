/** What a crop keeps looks in the exported frame as it did before. */
import { beforeAll, expect, test, vi } from 'vitest';
import { createGroup } from '#core/edits/groups/group-edit.ts';
import { defaultEffect } from '#core/effects/effect-defaults.ts';
import { setLocale } from '#core/language/i18n.ts';
import { parseProbe } from '#core/media/engine-probe.ts';
import { mediaBlob, registerMedia, soundOf } from '#core/media/media-store.ts';
import type { Mask, PicturePoint } from '#core/records/effects.ts';
import type { Layer, Rect, Size } from '#core/records/project.ts';
import { renderFrames } from '../../export/frame-renderer.ts';
import { installDragKeys } from '../../kit/drag.ts';
import { CONVERT_FOLDER } from '../../media/disk-outputs.ts';
import { runWithFiles } from '../../media/engine.ts';
import { mediaUrl } from '../../media/media-url.ts';
import { soundPartners } from '../../session/commands/clip-parts.ts';
import { stepHistory } from '../../session/history/history.ts';
import { type Panels, panels } from '../../session/panels.ts';
import { session } from '../../session/session.ts';
import { blindStage, clip, layer, messages, openProject } from '../../session/testing.ts';
import dialogMarkup from './crop.dialog.html?raw';
import section from './crop-section.html?raw';
import { installCropEditor } from './install.ts';
import { sourcePicture } from './source-picture.ts';
import './crop.css';

// The tests compare messages and asset names with their Korean wording, so the language is fixed
// before anything runs.
setLocale('ko');
const CANVAS = { width: 640, height: 360 };
/**
 * These three are filled once in beforeAll and shared by the tests, so the film is encoded a
 * single time.
 */
let installed: Panels;
let picture: string;
let film: string;

const find = <E extends HTMLElement = HTMLElement>(id: string) => document.getElementById(id) as E;
const dialog = () => find<HTMLDialogElement>('cropDialog');

/** Colours that change everywhere, so that nothing can move unseen. */
function colours({ width, height }: Size): HTMLCanvasElement {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d')!;
  for (let y = 0; y < height; y += 20) {
    for (let x = 0; x < width; x += 20) {
      // Red grows with x and green with y, while blue jumps between 40 and 220 from one tile to
      // the next. A shift by a single tile of 20 pixels thus shows clearly in blue, even where red
      // and green hardly change.
      context.fillStyle = `rgb(${(x * 255) / width} ${(y * 255) / height} ${(x + y) % 40 ? 220 : 40})`;
      context.fillRect(x, y, 20, 20);
    }
  }
  return canvas;
}

/** As cameras write it, with sound that an MP4 can't hold. */
async function filmOf(canvas: HTMLCanvasElement): Promise<string> {
  const still = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve));
  // Both the looped still and the sine tone are endless, so -t 1 is what ends the film. It gets
  // ten frames and PCM sound, which the cropped copy is later expected to carry as AAC.
  const { outputs } = await runWithFiles({
    files: [{ name: 'still.png', data: still! }],
    args: [
      ...['-loop', '1', '-i', 'still.png', '-f', 'lavfi', '-i', 'sine', '-t', '1', '-r', '10'],
      ...['-c:v', 'libx264', '-crf', '8', '-pix_fmt', 'yuv420p', '-c:a', 'pcm_s16le', 'film.mov'],
    ],
    outputs: ['film.mov'],
  });
  return registerMedia(new Blob([outputs['film.mov']!], { type: 'video/mp4' }));
}

beforeAll(async () => {
  document.body.innerHTML = dialogMarkup + section;
  installDragKeys();
  installCropEditor();
  installed = { ...panels, stage: blindStage() };
  const canvas = colours({ width: 400, height: 200 });
  picture = canvas.toDataURL();
  film = await filmOf(canvas);
});

/**
 * Clip b depends on what a is. Beside a film it plays the sound of that same film, so that a crop
 * has a partner to carry along; beside a picture it is hidden and adds nothing to the rendered
 * frame.
 */
function open(more: Partial<Layer>, { grouped = false } = {}): void {
  const dimensions = { width: 400, height: 200 };
  openProject(
    [
      clip('a', 0, 1, { src: picture, dimensions, ...more } as Partial<Layer>),
      clip('b', 0, 1, more.video ? { src: soundOf(film)!, video: more.video } : { visible: false }),
    ],
    CANVAS,
    installed,
  );
  session.selectedId = 'a';
  if (!grouped) return;
  createGroup(session.state, ['a', 'b'], { id: 'g' });
  // The group gets its own shift, scale and turn on top of those of the clip, so the crop has to
  // hold its place through both.
  Object.assign(layer('g').placement, { x: 30, y: -12, scale: 0.7, rotation: 24 });
}

async function pixels(mask?: Mask): Promise<Uint8ClampedArray> {
  const { state } = session;
  // The mask goes onto a copy of clip a, for this rendering only. The session stays as it was, and
  // the crop that follows starts from an unmasked clip.
  const layers = state.layers.map((other) => (mask && other.id === 'a' ? { ...other, mask } : other));
  // Frame 0 is drawn on a fixed grey, which the camera test uses to tell bare background from
  // picture.
  const [png] = await renderFrames({ ...state, layers }, [0], { mediaUrl, background: '#808080' });
  const context = new OffscreenCanvas(CANVAS.width, CANVAS.height).getContext('2d')!;
  context.drawImage(await createImageBitmap(png!), 0, 0);
  return context.getImageData(0, 0, CANVAS.width, CANVAS.height).data;
}

async function openDialog(): Promise<void> {
  // The source has to be read before the dialog opens, so the click alone is not enough and the
  // wait is generous.
  find('cropOpen').click();
  await vi.waitFor(() => expect(dialog().open).toBe(true), 20_000);
}

/** Drags the corners of the selection, as a person would. */
async function selectRegion({ x, y, width, height }: Rect, whole: Size): Promise<void> {
  const canvas = find('cropCanvas').getBoundingClientRect();
  // Regions are given in pixels of the picture, pointer events in pixels of the screen; this
  // converts the first into the second.
  const scale = canvas.width / whole.width;
  const drag = async (handle: string, dx: number, dy: number) => {
    const target = document.querySelector(`[data-handle="${handle}"]`)!;
    const send = (to: EventTarget, type: string, clientX: number, clientY: number, buttons: number) =>
      to.dispatchEvent(
        new PointerEvent(type, { bubbles: true, cancelable: true, pointerId: 1, buttons, clientX, clientY }),
      );
    // The press is reported at 100, 100 wherever the handle really is, as the drag is meant to
    // depend on the distance moved.
    send(target, 'pointerdown', 100, 100, 1);
    send(window, 'pointermove', 100 + dx * scale, 100 + dy * scale, 1);
    // A frame passes before the release, so that work put off to the next animation frame can
    // still see the move.
    await new Promise(requestAnimationFrame);
    send(window, 'pointerup', 100 + dx * scale, 100 + dy * scale, 0);
  };
  await drag('nw', x, y);
  // The selection is taken to cover the whole picture at first, so the second corner moves
  // inwards. For x 160 and width 200 of 400 it goes 40 pixels left; for y 40 and height 100 of 200
  // it goes 60 up.
  await drag('se', x + width - whole.width, y + height - whole.height);
}

/**
 * Turn, mirroring and uneven scale are combined so that applying them in the wrong order, or about
 * the wrong middle, would move the picture visibly.
 */
const turned = { x: 40, y: -15, scale: 0.8, rotation: 35, flipX: true, scaleX: 1.4 };
const corners: Layer['corners'] = { tl: [0.1, 0.05], tr: [0, 0], br: [-0.1, 0.1], bl: [0, 0] };
/**
 * Both points lie outside the parts cut below: those span 0.6 to 0.85 of the width, the points sit
 * at 0 and 1. Keeping just the points inside the part would lose the line altogether.
 */
const longLine: PicturePoint[] = [
  [0, 0.1],
  [1, 0.7],
];
const brushMask: Layer['brushMask'] = {
  base: 'full',
  strokes: [
    {
      mode: 'erase',
      size: 0.2,
      points: [
        [0.1, 0.1],
        [0.6, 0.6],
      ],
    },
  ],
};

// Each row holds a name, the clip's fields, the region in picture pixels and whether the clip is
// grouped. The fields come from a function because film gets its value in beforeAll, after this
// table has been built.
test.each<[string, () => Partial<Layer>, Rect, boolean]>([
  ['a picture', () => ({}), { x: 0, y: 0, width: 200, height: 200 }, false],
  [
    'a turned picture in a turned group',
    () => ({ placement: turned }),
    { x: 160, y: 40, width: 200, height: 100 },
    true,
  ],
  [
    'one with moved corners and a painted mask',
    () => ({ placement: turned, corners, brushMask }),
    { x: 100, y: 60, width: 160, height: 120 },
    false,
  ],
  [
    'one that an effect has turned about its middle',
    () => ({
      placement: turned,
      effects: [
        {
          ...{ id: 'turn', start: 0, end: 1, enabled: true },
          effect: { ...defaultEffect(), preset: 'rotate', rotateFrom: 50, rotateTo: 90 },
        },
      ],
    }),
    { x: 160, y: 40, width: 200, height: 100 },
    true,
  ],
  [
    'a part of a long painted line',
    () => ({ brushMask: { base: 'full', strokes: [{ mode: 'erase', size: 0.2, points: longLine }] } }),
    { x: 240, y: 80, width: 100, height: 60 },
    false,
  ],
  [
    'a part at the edge of a line that is thicker than the part is high',
    () => ({ brushMask: { base: 'full', strokes: [{ mode: 'erase', size: 0.6, points: longLine }] } }),
    { x: 240, y: 130, width: 100, height: 60 },
    false,
  ],
  [
    'a small part',
    () => ({ placement: { x: 10, y: 20, scale: 0.4 } }),
    { x: 300, y: 140, width: 24, height: 20 },
    false,
  ],
  [
    'a film, from an odd corner',
    () => ({ src: film, video: { duration: 1, fps: 10 } as Layer['video'], placement: turned }),
    { x: 101, y: 41, width: 201, height: 121 },
    true,
  ],
])(
  '%s',
  async (_name, more, region, grouped) => {
    open(more(), { grouped });
    // Read before the crop changes it; the last step compares the undone clip with it.
    const whole = layer('a').dimensions;
    // The last odd row and column of a film go.
    const even = layer('a').video ? 2 : 1;
    // From the film's region of 201 by 121, 200 by 120 remain. The corner stays at 101, 41, odd as
    // it is.
    const kept = {
      ...region,
      width: region.width - (region.width % even),
      height: region.height - (region.height % even),
    };
    // The reference is the uncropped clip seen through a rectangular mask over the same region, in
    // shares of the picture. It must be rendered before the crop replaces the source.
    const before = await pixels({
      shape: 'rectangle',
      x: kept.x / whole.width,
      y: kept.y / whole.height,
      width: kept.width / whole.width,
      height: kept.height / whole.height,
    });
    await openDialog();
    await selectRegion(region, whole);
    find('cropApply').click();
    // Waiting for the error text together with the dialog makes a failed crop report its message,
    // not merely a dialog that stayed open.
    await vi.waitFor(
      () => expect([dialog().open, find('cropError').textContent]).toEqual([false, '']),
      60_000,
    );
    expect(layer('a').dimensions).toEqual({ width: kept.width, height: kept.height });
    const after = await pixels();
    // The first adds up all differences, the second counts the channel values that are more than
    // 90 apart.
    let [sum, most] = [0, 0];
    for (let at = 0; at < before.length; at++) {
      const difference = Math.abs(before[at]! - after[at]!);
      sum += difference;
      if (difference > 90) most++;
    }
    // The average difference must stay below 0.5 of 255, and fewer than 0.5 % of the values may be
    // far off. That allows for resampling and encoding along edges, but not for a picture that has
    // moved.
    expect([sum / before.length, most / before.length]).toEqual([expect.closeTo(0, 0), expect.closeTo(0, 2)]);
    // The picture's asset is added last, after that of its sound if there is one.
    expect(session.state.assets!.at(-1)).toMatchObject({ src: layer('a').src, name: 'a (자름)' });
    if (layer('a').video) {
      const data = mediaBlob(layer('a').src)!;
      // No output is named: the run is wanted just for its log, which describes the streams of the
      // file.
      const { log } = await runWithFiles({ files: [{ name: 'a.mp4', data }], args: ['-i', 'a.mp4'] });
      expect(parseProbe(log)).toMatchObject({ audio: { codec: 'aac' }, fps: 10 });
      // Silence is still cut out of both.
      expect(soundPartners(layer('b')).pictures).toEqual([layer('a')]);
    }
    // One step back must restore the whole picture, so the crop has to be a single entry in the
    // history.
    stepHistory(-1);
    await vi.waitFor(() => expect(layer('a').dimensions).toEqual(whole), 20_000);
  },
  120_000,
);

test('a camera goes on showing in the smaller frame what it showed there', async () => {
  const effect = { ...defaultEffect(), preset: 'frameZoom', viewToZoom: 2, viewToX: 0.4, viewToY: 0.3 };
  // With viewInstant the end view applies from the start of the range, so it is already in force
  // in frame 0, the one that pixels renders.
  const range = { id: 'camera', start: 0, end: 1, enabled: true, effect: { ...effect, viewInstant: true } };
  open({ placement: turned, effects: [range] } as Partial<Layer>);
  const before = await pixels();
  await openDialog();
  await selectRegion({ x: 0, y: 0, width: 240, height: 160 }, layer('a').dimensions);
  find('cropApply').click();
  await vi.waitFor(() => expect(dialog().open).toBe(false), 20_000);
  const after = await pixels();
  let [shown, moved] = [0, 0];
  for (let at = 0; at < after.length; at += 4) {
    // The smaller picture covers less of the frame. Pixels that are exactly the background grey
    // are skipped, and the rest must match what was there before.
    if (after[at] === 0x80 && after[at + 1] === 0x80 && after[at + 2] === 0x80) continue;
    shown++;
    if (Math.abs(after[at]! - before[at]!) > 40 || Math.abs(after[at + 2]! - before[at + 2]!) > 90) moved++;
  }
  // Guards the share below: if the crop left nothing to see, there would be no pixels to find
  // fault with. The frame has 230,400 in all.
  expect(shown).toBeGreaterThan(10_000);
  expect(moved / shown).toBeLessThan(0.02);
});

test('a crop that fails, is given up, is closed or has lost its clip leaves neither a worker nor a file', async () => {
  const folders = async () => {
    const root = await navigator.storage.getDirectory();
    // The folder is created when it is absent, so that listing it works before any conversion has
    // run.
    const parent = await root.getDirectoryHandle(CONVERT_FOLDER, { create: true });
    const names: string[] = [];
    for await (const name of parent.keys()) names.push(name);
    return names;
  };
  const video = { duration: 1, fps: 10 } as Layer['video'];
  const before = await folders();
  // The spy still lets the real terminate run; it just records that a worker was ended.
  const ended = vi.spyOn(Worker.prototype, 'terminate');
  for (const end of ['fails', 'given up', 'closed', 'clip gone']) {
    open({ src: film, video } as Partial<Layer>);
    await openDialog();
    await selectRegion({ x: 20, y: 20, width: 100, height: 100 }, layer('a').dimensions);
    // The real method is kept before the spy takes its place. Calling it through the prototype
    // inside the mock would lead back into the mock.
    const post = Worker.prototype.postMessage as (message: object, transfer: Transferable[]) => void;
    const posted = vi.spyOn(Worker.prototype, 'postMessage');
    if (end === 'fails') {
      posted.mockImplementation(function (this: Worker, message: { args?: string[] }, transfer) {
        // Messages that carry arguments get an input that doesn't exist, so the engine itself
        // fails. Others pass unchanged, or the worker could not be set up.
        const broken = message.args ? { ...message, args: ['-i', 'absent.mp4', 'out.mp4'] } : message;
        post.call(this, broken, transfer as Transferable[]);
      });
    }
    find('cropApply').click();
    expect(find<HTMLButtonElement>('cropApply').disabled).toBe(true);
    // The clip goes while the crop is under way, so the loss has to be noticed when the result is
    // to be put in place.
    if (end === 'clip gone') session.state.layers = session.state.layers.filter(({ id }) => id !== 'a');
    if (end === 'closed' || end === 'given up') {
      // Waits until a run has been posted to the worker. Closing or cancelling earlier would not
      // test stopping work that has begun.
      await vi.waitFor(
        () => expect(posted.mock.calls.some(([{ type }]) => type === 'run')).toBe(true),
        30_000,
      );
      if (end === 'closed') dialog().close();
      else find('cropCancel').click();
    }
    // The button comes back in all four cases, which marks the point where the crop has ended,
    // however it went.
    await vi.waitFor(() => expect(find<HTMLButtonElement>('cropApply').disabled).toBe(false), 60_000);
    const problems: Record<string, string> = {
      fails: '영상을 자르지 못했습니다.',
      'clip gone': '클립이 삭제되었습니다.',
    };
    // Giving up stops the work but keeps the dialog open without an error; only closing it leaves
    // it closed.
    expect([dialog().open, find('cropError').textContent]).toEqual([end !== 'closed', problems[end] ?? '']);
    posted.mockRestore();
    expect(ended).toHaveBeenCalled();
    // Clears the recorded calls, so that the next round can't pass on a worker that this one
    // ended.
    ended.mockClear();
    await vi.waitFor(async () => expect(await folders()).toEqual(before), 10_000);
    find('cropCancel').click();
  }
}, 120_000);

test('who selects another clip while the film to crop is read is not interrupted', async () => {
  open({ src: film, video: { duration: 1, fps: 10 } } as Partial<Layer>);
  find('cropOpen').click();
  // Runs straight after the click, before the reading of the film can finish, so the dialog would
  // be opening for a clip that is no longer selected.
  session.selectedId = 'b';
  // By the second time the first one has long been read.
  for (let time = 0; time < 2; time++) await sourcePicture(layer('a'));
  expect(dialog().open).toBe(false);
});

test('the keys move the region and its sides', async () => {
  open({});
  const { width, height } = layer('a').dimensions;
  await openDialog();
  const press = (handle: string, key: string) => {
    const target = document.querySelector(handle)!;
    target.dispatchEvent(new KeyboardEvent('keydown', { key, shiftKey: true, bubbles: true }));
  };
  // The style holds percentages of the canvas, and parseFloat drops the unit.
  const shown = () => {
    const { left, top, width: wide, height: high } = find('cropRect').style;
    return [left, top, wide, high].map(Number.parseFloat);
  };
  // Ten screen pixels as a share of the canvas width, the distance expected of an arrow key with
  // Shift.
  const step = 10 / find('cropCanvas').getBoundingClientRect().width;
  press('[data-handle="e"]', 'ArrowLeft');
  press('[data-handle="s"]', 'ArrowUp');
  const [, , wide, high] = shown();
  expect(wide).toBeCloseTo(100 * (1 - step), 2);
  // The same ten pixels are a larger share of the height: in a picture of 400 by 200, twice as
  // large. On a canvas 400 pixels wide the width drops to 97.5 % and the height to 95 %.
  expect(high).toBeCloseTo(100 * (1 - (step * width) / height), 2);
  press('#cropRect', 'ArrowRight');
  press('#cropRect', 'ArrowRight');
  // Two presses move the region by one step, because narrowing it left room for just one. The
  // second is stopped at the edge and must not shrink the region.
  expect(shown()).toEqual([expect.closeTo(100 * step, 2), 0, wide, high]);
  dialog().close();
});

test('a sprite sheet only makes sense whole', () => {
  open({
    sprite: { columns: 2, rows: 1, count: 2, fps: 12, actions: [] },
    dimensions: { width: 200, height: 200 },
  });
  find('cropOpen').click();
  // The refusal arrives as a message after the click, so the test waits for the latest one.
  return vi.waitFor(() => expect(messages.at(-1)).toContain('스프라이트 시트는 자를 수 없습니다.'), 20_000);
});
