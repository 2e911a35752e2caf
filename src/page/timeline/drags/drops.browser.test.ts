/*
 * Runs the drag code against a timeline laid out in a real browser and compares places on the page
 * with times in the session. A project is opened, a drag is prepared and shown, a point is
 * previewed, and the same point is then dropped, so that the preview can be held against the clip
 * that results. Pixels and seconds are converted through the measured left and width of the
 * timeline and its length in seconds. The panels, the session and the drag flags are module state
 * that outlives a case, so cases that touch the timeline open a project of their own first.
 */
import { beforeAll, expect, test } from 'vitest';
import { clipKind, clipTrackId } from '#core/clips/clips.ts';
import { MP4, PNG, randomSource, WAV } from '#core/document/testing.ts';
import { extractScene, importSceneAsset } from '#core/edits/scenes/scene-library.ts';
import { setLocale } from '#core/language/i18n.ts';
import type { Asset, Layer, VideoSettings } from '#core/records/project.ts';
import { control, popups, qs } from '../../kit/elements.ts';
import { detach, dock } from '../../kit/windows/panel-windows.ts';
import { placeAsset } from '../../library/place-asset.ts';
import { finishEdit } from '../../session/commands/commands.ts';
import { type LibraryHandle, type Panels, panels } from '../../session/panels.ts';
import { renderTimeline } from '../../session/refresh.ts';
import { session } from '../../session/session.ts';
import { clip, openProject } from '../../session/testing.ts';
import { measureTimeline, timeAtPoint, timelineSeconds } from '../space.ts';
import { putTimelineIntoPage } from '../testing.ts';
import {
  ASSET_TYPE,
  dropOnTimeline,
  finishAssetDrag,
  markDrag,
  prepareAssetDrag,
  showAssetDrag,
} from './asset-drag.ts';
import { dropOverlay, setDragFlag, showDropPreview } from './drop-signs.ts';
import { previewAssetDrop } from './drops.ts';
import { edgeSpeed } from './edge-scroll.ts';

let installed: Panels;

beforeAll(() => {
  setLocale('ko');
  putTimelineIntoPage();
  // A shallow copy: a library that is later assigned to `panels` doesn't get into it.
  installed = { ...panels };
});

const bar = (id: string) => qs(`[data-range-id="display"][data-layer-id="${id}"]`)!;
/**
 * Null both for a part that isn't in the page and for one that is hidden, so callers can't tell
 * these apart.
 */
const shown = (name: string) => {
  const part = qs(`.timeline-${name}`);
  return part && !part.hidden ? part.getBoundingClientRect() : null;
};

/**
 * Holds only for a clip from 1 to 3 seconds: the preview is always given these times, and its
 * edges are compared with the clip's own bar.
 */
function expectOverClip(id: string): void {
  showDropPreview(bar(id), 1, 3, { name: 'new' });
  dropOverlay.snap(1);
  dropOverlay.flush();
  const own = bar(id).getBoundingClientRect();
  const landing = shown('drop-preview')!;
  expect([landing.left, landing.right]).toEqual([expect.closeTo(own.left, 0), expect.closeTo(own.right, 0)]);
  expect(landing.top).toBeGreaterThanOrEqual(own.top - 2);
  const { left, width } = measureTimeline()!;
  // The time lies one pixel to the right of the line's left edge. Second 1 is expected at left +
  // width / seconds, to within half a pixel.
  expect(shown('snap')!.left + 1).toBeCloseTo(left + width / timelineSeconds(), 0);
}

test('a landing is shown on its row, in whichever window the timeline is', () => {
  openProject([clip('a', 1, 3), clip('b', 0, 2)], {}, installed);
  renderTimeline();
  expectOverClip('a');
  const panel = qs('.timeline-card')!;
  // The same check runs in the popup and again after docking, so the overlay has to follow the
  // timeline into another document and back.
  detach('timeline', panel, { title: () => 'Timeline', width: 900, height: 400 });
  expectOverClip('a');
  expect(popups.get('timeline')!.win.document.querySelector('.timeline-snap')).not.toBeNull();
  dock('timeline');
  expectOverClip('a');
  // Switching off the snap line must leave the landing alone. The flag is shared by the whole
  // module, so it is switched on again below.
  setDragFlag('snap', false);
  dropOverlay.flush();
  expect([shown('snap'), shown('drop-preview') !== null]).toEqual([null, true]);
  setDragFlag('snap', true);
  dropOverlay.clear();
  expect([shown('snap'), shown('drop-preview')]).toEqual([null, null]);
});

test('a row that lies under the docked section shows nothing there', () => {
  openProject(
    Array.from({ length: 20 }, (_, index) => clip(`c${index}`, 0, 2)),
    {},
    installed,
  );
  renderTimeline();
  const hidden = Array.from(document.querySelectorAll<HTMLElement>('.layer-head > .timeline-track')).at(-1)!;
  showDropPreview(hidden, 0, 1);
  dropOverlay.flush();
  expect(shown('drop-preview')).toBeNull();
  // More than the timeline can scroll, so the browser stops at the very end. Only a flush follows,
  // without a new preview: the overlay must measure its row again by itself.
  control('effectTimeline').scrollTop = 1e6;
  dropOverlay.flush();
  expect(shown('drop-preview')).not.toBeNull();
  dropOverlay.clear();
});

const heard = { duration: 1.3, start: 0, end: 1.3, speed: 1, loop: false, muted: false };
const video: VideoSettings = { ...heard, oneShot: true, fps: 30, volume: 1, hasAudio: true };
const assets = [
  { id: 'photo', name: 'photo', src: PNG },
  { id: 'sound', name: 'sound', src: WAV, video },
] as Asset[];

/**
 * On the track of `a` there is a gap from 2.3 to 2.6. These 0.3 seconds are too short for the
 * sound of 1.3 seconds and for a photo of 3, which makes blocked landings likely.
 */
const usual = () => {
  const [first, next, above] = [clip('a', 0, 2.3), clip('b', 2.6, 3.7, { trackId: 'a' }), clip('c', 1, 3)];
  return [first, next, above, clip('s', 0.4, 1.7, { src: WAV, video })];
};

function openWithAssets(clips = usual()): void {
  openProject(clips as Layer[], { assets }, installed);
  // Only `placeAsset` does real work here. It lets a drop go through the actual placement without
  // a library panel in the page.
  const library: Partial<LibraryHandle> = { placeAsset, takeStage() {}, scheduleRefresh() {} };
  panels.library = library as LibraryHandle;
  renderTimeline();
}

test('an asset lands where its drag has shown it, wherever that is', () => {
  const random = randomSource(3);
  const seen = { blocked: 0, joined: 0, placed: 0 };
  for (let round = 0; round < 150; round++) {
    // Every round starts from the same clips, otherwise earlier drops would fill up the tracks.
    openWithAssets();
    const asset = random.pick(assets);
    prepareAssetDrag(asset.id);
    showAssetDrag();
    const view = control('effectTimeline').getBoundingClientRect();
    const near = bar(random.pick(['a', 'b', 'c', 's'])).getBoundingClientRect();
    // Half of the points lie around the end of a clip, from 6 pixels before it to 14 behind it,
    // where clicking onto edges matters. The others are spread over the left four fifths of the
    // view.
    const [x, y] = random.chance(0.5)
      ? [near.right + random.next() * 20 - 6, near.top + near.height / 2]
      : [view.left + random.next() * view.width * 0.8, view.top + random.next() * view.height];
    // Looked up only after the drag is shown, because rows that appear for it can be what lies
    // under the pointer.
    const target = document.elementFromPoint(x, y);
    const point = { target, clientX: x, altKey: random.chance(0.2) };
    previewAssetDrop(point);
    const landing = shown('drop-preview');
    const isBlocked = landing !== null && qs('.timeline-drop-preview')!.matches('.blocked');
    // Without a landing, as on the ruler, the line tells the start. It is read before the drag is
    // finished, while the signs are still on the page.
    const left = landing?.left ?? (shown('snap')?.left ?? 0) + 1;
    const start = timeAtPoint(measureTimeline()!, left);
    finishAssetDrag();
    // What lies over the timeline takes no drop.
    if (!control('effectTimeline').contains(target)) continue;

    const { layers } = session.state;
    // The ids from before the drop, so that the one clip with an unknown id is what the drop has
    // made.
    const known = new Set(layers.map(({ id }) => id));
    dropOnTimeline(asset.id, point);
    const placed = session.state.layers.find(({ id }) => !known.has(id));
    const where = `round ${round}: ${asset.id} at ${start}`;
    expect(placed === undefined, where).toBe(isBlocked);
    seen[placed ? 'placed' : 'blocked']++;
    if (!placed) continue;
    // A tenth of a frame at 30 frames a second, about 0.0033 seconds, leaves room for reading the
    // start back from pixels.
    expect(Math.abs(placed.timing!.start - start), where).toBeLessThan(0.1 / 30);
    const trackId = target?.closest<HTMLElement>('.timeline-group')?.dataset.trackId;
    // Beside the tracks `trackId` is undefined, which no placed clip has as its track, so there
    // both sides are false.
    expect(clipTrackId(placed) === trackId, where).toBe(trackId !== undefined);
    if (layers.some(({ timing }) => timing!.end === placed.timing!.start)) seen.joined++;
  }
  // Each outcome must have come up at least six times, or the rounds would say little about it.
  expect(Math.min(...Object.values(seen)), JSON.stringify(seen)).toBeGreaterThan(5);
});

// The photo is 3 seconds long. Dropped at 2.06 it would end at 5.06, only 0.03 from the end of
// `c`, yet its start goes to 2, which is 0.06 away. Dropped at 1.94 it is 0.01 from the end of `c`
// at 1.95, but on this track `a` still lies there, so it goes to 2 again.
test.each([
  ['another one ends nearer to its end', 5.03, 2.06],
  ['it is held over that, and another one ends nearer', 1.95, 1.94],
])('a photo joins the clip that it is dropped behind, though %s', (_, end, time) => {
  openWithAssets([clip('a', 0, 2), clip('c', 0, end)]);
  const { left, width } = measureTimeline()!;
  const clientX = left + (width * time) / timelineSeconds();
  dropOnTimeline('photo', { target: bar('a').closest('.timeline-track'), clientX, altKey: false });
  expect(session.state.layers.find(({ name }) => name === 'photo')!.timing).toEqual({ start: 2, end: 5 });
});

test('a scene of the library shows how long it will be, also over a clip: it brings its own tracks', () => {
  const scenes = [{ id: 's', name: 'Intro', start: 0, end: 5 }];
  openProject([clip('a', 0, 5, { sceneId: 's' }), clip('b', 5, 20)], { scenes }, installed);
  const asset = importSceneAsset(session.state, extractScene(session.state, 's'), 'Intro');
  finishEdit();
  panels.library = {
    placeAsset,
    takeStage() {},
    scheduleRefresh() {},
  } as Partial<LibraryHandle> as LibraryHandle;
  const { left, width } = measureTimeline()!;
  const perSecond = width / timelineSeconds();
  const target = bar('b');
  // At 8 the scene takes 8 to 13 and is free to land although `b` lies there. At 2 it would take 2
  // to 7 and run into the first scene, which lasts until 5.
  for (const [time, isBlocked] of [
    [8, false],
    [2, true],
  ] as const) {
    const point = { target, clientX: left + time * perSecond, altKey: true };
    prepareAssetDrag(asset.id);
    showAssetDrag();
    previewAssetDrop(point);
    expect(shown('drop-preview')!.width / perSecond).toBeCloseTo(5, 1);
    expect(qs('.timeline-drop-preview')!.matches('.blocked')).toBe(isBlocked);
    finishAssetDrag();
    dropOnTimeline(asset.id, point);
    // True after both passes: the second drop is blocked, so the last scene is still the one that
    // the first drop made.
    expect(session.state.scenes.at(-1)).toMatchObject({ start: 8, end: 13 });
  }
});

test('a film whose length is no whole number of frames ends just where the next clip begins', () => {
  // At 30 frames a second this is 39.6 frames. The pointer at 2.68 is between frames 80 and 81, so
  // a start on a whole frame would miss the clip at 4 by a part of a frame.
  const length = 1.32;
  openWithAssets([clip('a', 0, 1), clip('b', 4, 5, { trackId: 'a' })]);
  Object.assign(session.state.assets!.find(({ id }) => id === 'sound')!, {
    ...{ id: 'film', name: 'film', src: MP4 },
    video: { ...video, duration: length, end: length },
  });
  const { left, width } = measureTimeline()!;
  const clientX = left + (width * (4 - length)) / timelineSeconds();
  dropOnTimeline('film', { target: bar('a').closest('.timeline-track'), clientX, altKey: false });
  expect(session.state.layers.find(({ name }) => name === 'film')!.timing!.end).toBeCloseTo(4, 6);
});

test.each([0, 100])('no row moves away from under what is aimed at, scrolled by %i', async (scrolled) => {
  openWithAssets();
  const more = Array.from({ length: 20 }, (_, index) => clip(`more${index}`, 0, 2));
  session.state.layers.push(...(more as Layer[]));
  renderTimeline();
  control('effectTimeline').scrollTop = scrolled;
  // The browser may scroll once more with the next frame.
  const settled = () => new Promise((next) => requestAnimationFrame(() => setTimeout(next)));
  await settled();
  // Tops within the window, not scroll positions: a row that is added above may change the scroll
  // position as long as the others stay where they are seen.
  const rows = () =>
    Array.from(document.querySelectorAll('.layer-head'), (row) => row.getBoundingClientRect().top);
  const before = rows();
  for (const asset of assets) {
    prepareAssetDrag(asset.id);
    showAssetDrag();
    await settled();
    expect(rows(), asset.id).toEqual(before);
    // Hitting the row at a point inside it proves that it is in the view and that nothing covers
    // it there.
    const room = qs(`.${clipKind(asset)} > .new-track-row`)!.getBoundingClientRect();
    expect(
      document.elementFromPoint(room.right - 100, room.top + 18)?.closest('.new-track-row'),
    ).not.toBeNull();
    finishAssetDrag();
    await settled();
    expect(rows(), asset.id).toEqual(before);
  }
});

test('the row of what is dropped is in the view, also where the ruler comes back down', () => {
  openWithAssets();
  const many = Array.from({ length: 20 }, (_, index) => clip(`c${index}`, 0, 2));
  // A copy of the panels as they are now, which keeps the library that `openWithAssets` has just
  // set.
  openProject(many, { assets }, { ...panels });
  renderTimeline();
  control('effectTimeline').scrollTop = 100;
  prepareAssetDrag('photo');
  showAssetDrag();
  const dataTransfer = new DataTransfer();
  // Puts the asset's id into the transfer, where the drop handler looks for it.
  markDrag(dataTransfer, ASSET_TYPE, 'photo');
  const topmost = qs('.layer-head > .timeline-track')!;
  const clientX = bar('c19').getBoundingClientRect().right + 50;
  // It has to bubble, since the handler listens on the timeline's root and not on the row.
  topmost.dispatchEvent(new DragEvent('drop', { bubbles: true, cancelable: true, clientX, dataTransfer }));
  renderTimeline();
  // As the browser tells the drag's end.
  finishAssetDrag();
  const { top } = bar(session.selectedId!).getBoundingClientRect();
  expect(top).toBeGreaterThanOrEqual(qs('.ruler-row')!.getBoundingClientRect().bottom);
});

test('the nearer the edge, the faster it scrolls', () => {
  // The zone is 48 pixels wide here. At 124 the pointer is 24 pixels into it, half of the way,
  // which gives half of 22. At 148 the zone has just ended, and beyond the edges the speed stays
  // at 22.
  const speeds = [-50, 100, 124, 148, 500, 876, 950].map((at) => edgeSpeed(at, 100, 900));
  expect(speeds).toEqual([-22, -22, -11, 0, 0, 11, 22]);
  // Also a low view has a middle where nothing moves.
  expect(edgeSpeed(50, 0, 100)).toBe(0);
});
