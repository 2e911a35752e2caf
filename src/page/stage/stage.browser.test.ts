/*
 * Drives the stage in a real browser page and checks what comes of it: elements, inline styles,
 * and the pixels it shows. The page is set up once before the tests, which share one session, so
 * each test opens its own project before it looks at anything. Most then change the session or its
 * layers directly and call finishEdit or draw to bring the page up to date. Tests that touch the
 * panels, the zoom, the playhead or the playing state put these back at their end where later ones
 * would feel it.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { MP4, PNG } from '#core/document/testing.ts';
import { createGroup } from '#core/edits/groups/group-edit.ts';
import { normalizeShape } from '#core/graphics/shape/shapes.ts';
import { registerMedia } from '#core/media/media-store.ts';
import { audibleClips } from '#core/mix/clip-sound.ts';
import type { Layer } from '#core/records/project.ts';
import { canvasImageSize } from '../draw/canvas-images.ts';
import { painted } from '../draw/testing/pixels.ts';
import { isElement } from '../kit/elements.ts';
import { seekTo, setPlaying, startClock } from '../session/clock.ts';
import { finishEdit } from '../session/commands/commands.ts';
import { addMediaTrack } from '../session/commands/tracks.ts';
import { type Panels, panels } from '../session/panels.ts';
import { draw, rebuild, refreshNames } from '../session/refresh.ts';
import { select } from '../session/selection.ts';
import { session } from '../session/session.ts';
import { clip, layer, openProject, track } from '../session/testing.ts';
import { canvasOrigin, toCanvasPoint, view } from './geometry.ts';
import { installClipMedia } from './playback/clip-media.ts';
import { putStageIntoPage, shownPixels } from './testing.ts';
import { fitView, setZoom } from './view.ts';

let installed: Panels;

beforeAll(() => {
  putStageIntoPage();
  // A copy, since a test below puts a counting stage into the panels themselves; the projects are
  // opened with the panels as they were here.
  installed = { ...panels };
});

const open = (...layers: Layer[]) => openProject(layers, {}, installed);
/**
 * Every film has the same source unless told otherwise, so that two clips can be seen to share
 * one. Its video record holds a duration only; a test that needs more adds it.
 */
const film = (id: string, src = MP4) => clip(id, 0, 5, { src, video: { duration: 60 } as Layer['video'] });
/**
 * Two by default: what is asked for during the first display frame has run by the end of the
 * second.
 */
const frames = async (count = 2) => {
  for (let frame = 0; frame < count; frame++) await new Promise(requestAnimationFrame);
};
const boxOf = (id: string) => session.views.get(id)!.box;

test('media elements stay through edits, and are new for a new source', () => {
  open(film('a'), film('b'), clip('c', 0, 5));
  // Keeps the elements themselves, to be compared by identity after the edits.
  const before = new Map(Array.from(session.views, ([id, { image }]) => [id, image]));
  addMediaTrack();
  expect(session.views.get('a')!.image).toBe(before.get('a'));
  expect(session.views.get('a')!.mediaSrc).toMatch(/^blob:/);
  // Both clips name the same film, so they must share one blob address instead of making a copy
  // each.
  expect(session.views.get('b')!.mediaSrc).toBe(session.views.get('a')!.mediaSrc);
  // Opening loads no film.
  expect(before.get('a')!.getAttribute('src')).toBeNull();
  expect(before.get('c')!.getAttribute('src')).toBe(PNG);

  // One edit does both: the first clip gets other bytes under another address, the third goes. The
  // second is left alone and has to keep its element.
  layer('a').src = MP4.replace('AAAA', 'BBBB');
  session.state.layers = session.state.layers.filter(({ id }) => id !== 'c');
  finishEdit();
  expect(session.views.get('a')!.image).not.toBe(before.get('a'));
  expect(session.views.get('b')!.image).toBe(before.get('b'));
  // The element of a removed clip must let go of its source, even though the test still holds the
  // element.
  expect(before.get('c')!.getAttribute('src')).toBeNull();
  expect(document.querySelectorAll('#canvas > .placement')).toHaveLength(2);
});

test('the handles of a clip are called after it, also once it has another name', () => {
  open(clip('a', 0, 5));
  draw();
  layer('a').name = 'sea';
  refreshNames();
  draw();
  const names = Array.from(boxOf('a').querySelectorAll('button'), ({ ariaLabel }) => ariaLabel);
  // Eight handles for resizing, one for each point of the compass, and one for turning.
  expect(names).toHaveLength(9);
  // Comparing the filtered list with the whole one asks it of every handle and prints the odd ones
  // on failure. The space after the name shows that a description follows.
  expect(names.filter((name) => name!.startsWith('sea '))).toEqual(names);
});

test('boxes lie where the clips are, only while they are shown', () => {
  open(
    clip('a', 0, 2, { dimensions: { width: 200, height: 100 }, placement: { x: 64, y: 0, scale: 1 } }),
    clip('b', 3, 4),
  );
  draw();
  // 80 % of the canvas's width, its centre 64 px right of the middle.
  expect(boxOf('a').style).toMatchObject({
    display: 'block',
    left: '192px',
    width: '1024px',
    height: '512px',
  });
  expect(boxOf('b').style.display).toBe('none');
  // Past the end of the first clip and within the second, so the two boxes have to change places.
  session.frame = 100;
  draw();
  expect([boxOf('a').style.display, boxOf('b').style.display]).toEqual(['none', 'block']);
});

test('of all films only those about the playhead stand on the page, below the handles of their clips', () => {
  // Ten seconds each with ten seconds between them: 0 to 10, 20 to 30 and 40 to 50. The playhead
  // at 25 s is inside the second one alone.
  const films = [0, 20, 40].map((start, index) => ({
    ...film('abc'[index]!),
    timing: { start, end: start + 10 },
  }));
  openProject(films, { durationInFrames: 1800, output: { start: 0, end: 60 } }, installed);
  installClipMedia();
  const onPage = () => ['a', 'b', 'c'].filter((id) => boxOf(id).querySelector('video'));
  draw();
  expect(onPage()).toEqual(['a']);
  session.frame = 25 * session.state.fps;
  draw();
  expect(onPage()).toEqual(['b']);
  // As the first child, the video comes before the handles in the document, which lets them be
  // painted above it and take the pointer.
  expect(boxOf('b').firstElementChild!.localName).toBe('video');
});

// Each case gives changes to the clip, to its group and to the tracks. None says whether the film
// is heard: that comes from the function for the mix, so the case fails as soon as stage and mix
// disagree.
test.each<[string, Partial<Layer>, Partial<Layer>, object?]>([
  ['nothing is off', {}, {}],
  ['it is hidden', { visible: false }, {}],
  ['its track is hidden', {}, {}, { a: { visible: false } }],
  ['another track is alone', {}, {}, { b: { solo: true } }],
  ['its group is hidden', {}, { visible: false }],
  ['its group is muted', {}, { audioMuted: true }],
  ['its hidden group is muted', {}, { visible: false, audioMuted: true }],
  ['it plays backwards', { video: { reverse: true } as Layer['video'] }, {}],
  ['it is held', { video: { freeze: 1 } as Layer['video'] }, {}],
])(
  'a film with a sound of its own is heard on the stage as in its export: %s',
  (_, own, around, rows = {}) => {
    open(film('a'), film('b'));
    // The group holds the first film only, so hiding or muting it leaves the second one as it was.
    createGroup(session.state, ['a'], { id: 'g', mayHoldOne: true });
    // The video record is merged and assigned last. A case such as the reversed one brings a
    // record with a single field, which would otherwise replace the duration too.
    const video = { ...layer('a').video!, muted: false, ...own.video };
    Object.assign(layer('a'), own, { video });
    Object.assign(layer('g'), around);
    for (const [id, change] of Object.entries(rows)) Object.assign(track(id), change);
    finishEdit();
    installClipMedia();
    draw();
    const { image } = session.views.get('a')!;
    // An element without a source is silent whatever its muted flag says, so both have to be
    // asked.
    const isHeard = image.hasAttribute('src') && !(image as HTMLVideoElement).muted;
    expect(isHeard).toBe(audibleClips(session.state).length > 0);
  },
);

test('a member of a group moves with the group', () => {
  open(clip('a', 0, 5, { placement: { x: 100, y: 0, scale: 0.1 } }), clip('b', 0, 5));
  createGroup(session.state, ['a', 'b'], { id: 'g' });
  session.expandedGroups.add('g');
  finishEdit();
  // Measured on the page and turned back into canvas points, so the numbers hold at whatever size
  // the stage is shown.
  const centre = () => {
    const { left, top, width, height } = boxOf('a').getBoundingClientRect();
    const { x, y } = toCanvasPoint({ clientX: left + width / 2, clientY: top + height / 2 });
    return [Math.round(x), Math.round(y)];
  };
  // The canvas is 1280 by 720, its middle at 640, 360; the clip stands 100 to the right of that.
  expect(centre()).toEqual([740, 360]);
  layer('g').placement = { x: 20, y: 30, scale: 0.5 };
  draw();
  // The group halves the clip's distance from the middle and adds its own: 640 + 20 + 100 × 0.5 =
  // 710, and 360 + 30 = 390.
  expect(centre()).toEqual([710, 390]);
  // The group's box lies over its members; while the group is expanded it must let the pointer
  // through to them.
  expect(boxOf('g').style.pointerEvents).toBe('none');
});

test.each([{ flipX: true }, { flipY: true }, { flipX: true, rotation: 150 }, { rotation: 180 }])(
  'the label of a group can be read at %o',
  (placement) => {
    open(clip('a', 0, 5), clip('b', 0, 5));
    createGroup(session.state, ['a', 'b'], { id: 'g' });
    Object.assign(layer('g').placement, placement);
    select('g');
    finishEdit();
    const label = boxOf('g').querySelector<HTMLElement>('.group-frame > span')!;
    // The label is inside the box, so what the eye sees is the product of both transforms. At 180°
    // the box alone has -1 for a and d, and the label has to turn them back.
    const { a, d } = new DOMMatrix(boxOf('g').style.transform).multiply(
      new DOMMatrix(getComputedStyle(label).transform),
    );
    // Positive signs on both axes mean that the text is neither mirrored nor upside down.
    expect([Math.sign(a), Math.sign(d)]).toEqual([1, 1]);
  },
);

test('the label of a group is left out where the edge of the stage would cut it', () => {
  open(clip('a', 0, 5), clip('b', 0, 5));
  createGroup(session.state, ['a', 'b'], { id: 'g' });
  select('g');
  finishEdit();
  const isShown = () => boxOf('g').querySelector('.group-frame > span')!.checkVisibility();
  expect(isShown()).toBe(true);
  // At the fitted zoom a group larger than the canvas reaches over the edge of the stage. Half the
  // zoom shows it at 0.6 of the canvas, and there is room for the label again.
  layer('g').placement.scale = 1.2;
  draw();
  expect(isShown()).toBe(false);
  setZoom(0.5);
  expect(isShown()).toBe(true);
  fitView();
});

test('many seeks in one display frame draw once', async () => {
  open(clip('a', 0, 10));
  // Lets the draws caused by opening pass first, or they would be counted with those of the seeks.
  await frames();
  let draws = 0;
  const stage = panels.stage!;
  // Only the drawing is replaced, and a GPU is claimed so that draws go to this stage and not to
  // the styles.
  panels.stage = { ...stage, hasGpu: true, draw: () => draws++ };
  for (let frame = 0; frame < 10; frame++) seekTo(frame);
  await frames();
  // One draw for ten seeks, and the playhead at the last of them: the frames between are dropped,
  // not queued.
  expect([draws, session.frame]).toEqual([1, 9]);
  panels.stage = stage;
});

test('playback waits at its frame until every picture of that is there', async () => {
  open(clip('a', 0, 10), clip('later', 9, 10));
  const { image } = session.views.get('a')!;
  for (const { image: loading } of session.views.values()) {
    // An own property hides the getter of the prototype, so a picture that has long been loaded
    // claims to be loading until the property is deleted.
    Object.defineProperty(loading, 'complete', { value: false, configurable: true });
  }
  const spinner = document.getElementById('playbackLoading')!;
  startClock();
  setPlaying(true);
  await expect.poll(() => spinner.hidden).toBe(false);
  await frames(5);
  expect(session.frame).toBe(0);
  // The second clip's picture goes on claiming to load. That playback starts all the same shows
  // that only pictures of the current frame hold it up.
  Reflect.deleteProperty(image, 'complete');
  await expect.poll(() => session.frame).toBeGreaterThan(0);
  expect(spinner.hidden).toBe(true);
  setPlaying(false);
});

test('of hundreds of photos the last ones load when the playhead comes to them', async () => {
  const photo = await (await fetch(PNG)).blob();
  const photos = [0, 2, 4].map((start) => {
    // Each photo is a blob of its own that claims 128 MiB, so a few small pictures weigh as much
    // as hundreds of real ones without filling memory.
    const file = Object.defineProperty(photo.slice(0, photo.size, photo.type), 'size', { value: 2 ** 27 });
    return clip(`photo-${start}`, start, start + 2, { src: registerMedia(file) });
  });
  open(...photos);
  const loaded = () => photos.map(({ id }) => session.views.get(id)!.image.hasAttribute('src'));
  // The first two, 256 MiB by their claim, are loaded on opening; the third waits for the
  // playhead.
  expect(loaded()).toEqual([true, true, false]);
  seekTo(150);
  // The earlier photos keep their sources when the third one loads.
  await expect.poll(loaded).toEqual([true, true, true]);
  seekTo(0);
});

test('the stage goes on showing what it has until a photo is decoded beside it', async () => {
  const picture = (colour: string, width: number, height: number) => {
    const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!;
    context.fillStyle = colour;
    context.fillRect(0, 0, width, height);
    return { src: context.canvas.toDataURL(), dimensions: { width, height } };
  };
  open(clip('a', 0, 2, picture('red', 64, 36)), clip('b', 2, 4, picture('blue', 1440, 810)));
  const middle = () => {
    const { data, width, height } = shownPixels();
    // Four bytes a pixel: half the rows lead to the middle row, and width × 2 bytes are half of
    // that row. Three bytes are red, green and blue.
    return [...data.slice((height / 2) * width * 4 + width * 2).subarray(0, 3)];
  };
  draw();
  await expect.poll(middle).toEqual([255, 0, 0]);
  // Waits until the second photo has arrived, so that what is left to wait for after the seek is
  // its decoding and not its loading.
  await expect.poll(() => session.views.get('b')!.image).toHaveProperty('naturalWidth', 1440);
  // Watched only from here on, so the uploads of the first photo are not among the calls.
  const uploaded = vi.spyOn(WebGL2RenderingContext.prototype, 'texImage2D');
  seekTo(75);
  // Asked in the same task as the seek: the old picture must still be there, not an empty canvas.
  expect(middle()).toEqual([255, 0, 0]);
  await expect.poll(middle).toEqual([0, 0, 255]);
  // The source is the last argument of the call. An element handed over there could make the
  // browser decode it during the draw, which is the delay this test rules out.
  const elements = uploaded.mock.calls.filter((values) => isElement(values.at(-1)));
  uploaded.mockRestore();
  expect(elements).toEqual([]);
});

test('at a late cut the picture before stays until a film is sought, unless another one plays or it runs backwards', () => {
  const playing = Object.assign(document.createElement('canvas'), { width: 1280, height: 720 });
  open(film('under'), film('over'));
  const [under, over] = [session.views.get('under')!, session.views.get('over')!];
  // A canvas takes the place of the lower film's element, so the test decides what that film shows
  // at each moment. The upper film keeps a real video without a picture.
  Object.assign(under, { image: playing });
  const show = (colour: string) => {
    const context = playing.getContext('2d')!;
    context.fillStyle = colour;
    context.fillRect(0, 0, 1280, 720);
  };
  const middle = () => [
    ...shownPixels()
      .data.slice((360 * 1280 + 640) * 4)
      .subarray(0, 4),
  ];
  session.playing = true;
  for (const view of [under, over]) Object.assign(view, { lastSeek: Infinity, wasPlaying: true });
  show('red');
  expect(middle()).toEqual([255, 0, 0, 255]);
  // The lower film still plays, so its new picture has to come through instead of the red one
  // being held.
  show('blue');
  expect(middle()).toEqual([0, 0, 255, 255]);
  // With the lower film gone, nothing has a picture to give, and the last one drawn has to stay.
  session.state.layers.shift();
  expect(middle()).toEqual([0, 0, 255, 255]);
  // Once the upper film no longer counts as having played, nothing is held and the pixel becomes
  // transparent.
  over.wasPlaying = false;
  expect(middle()).toEqual([0, 0, 0, 0]);
  session.playing = false;
});

test('zooming keeps the canvas point under the pointer, between a quarter and eight times', () => {
  open(clip('a', 0, 10));
  fitView();
  const { s } = canvasOrigin();
  const before = toCanvasPoint({ clientX: 100, clientY: 50 });
  const { left, top } = document.getElementById('stage')!.getBoundingClientRect();
  // The point to hold is given from the corner of the stage, while the pointer is measured from
  // the window's, hence the subtraction.
  setZoom(3, 100 - left, 50 - top);
  const after = toCanvasPoint({ clientX: 100, clientY: 50 });
  expect([after.x, after.y]).toEqual([expect.closeTo(before.x), expect.closeTo(before.y)]);
  // The zoom counts from the fitted size: 3 is three times the scale at which the canvas fills the
  // stage.
  expect(canvasOrigin().s).toBeCloseTo(3 * s);
  setZoom(20);
  expect(view.zoom).toBe(8);
  fitView();
});

test('snap lines come and go with the guides', () => {
  open(clip('a', 0, 10));
  session.guides = [{ axis: 'x', value: 640 }];
  draw();
  // The rebuild between two draws must neither lose the line nor leave a second one beside it.
  rebuild();
  draw();
  expect(document.querySelectorAll('.guide.vertical')).toHaveLength(1);
  session.guides = [];
  draw();
  expect(document.querySelectorAll('.guide')).toHaveLength(0);
});

test('a picture that cannot be read keeps no other one from being shown', async () => {
  const large = painted(4000, 4000, '#ff0000').toDataURL();
  const filled = (id: string, src: string) => {
    const shape = normalizeShape({ type: 'rectangle', paint: { fills: [{ type: 'image', src }] } });
    return clip(id, 0, 5, { shape, dimensions: { width: shape.width, height: shape.height } });
  };
  // The unreadable picture comes first, so giving up at it would leave the large one unloaded.
  open(filled('a', 'data:image/png;base64,AAAA'), filled('b', large));
  await session.graphicsReady;
  expect(canvasImageSize(large)).toEqual({ width: 4000, height: 4000 });
});
