/*
 * Drives the timeline in a real page with edits, clicks, keys, wheel turns and drags, and checks
 * the boxes, texts and scroll places that result. The page is put together once; `open` then gives
 * a test its own project and draws it. The tests share that page, `session` and `space`, so many
 * of them end by putting back the zoom, the scroll place, a style or a flag for the next one. Work
 * that waits for a frame or for input to stop is awaited through `frames`, `settled` or a poll,
 * while a check straight after a call demands that the result is there at once.
 */
import { beforeAll, expect, test } from 'vitest';
import { normalizeVideo } from '#core/clips/playback.ts';
import { testProject, WAV } from '#core/document/testing.ts';
import { createGroup } from '#core/edits/groups/group-edit.ts';
import { BLANK_PNG } from '#core/edits/reframe.ts';
import { importSceneAsset } from '#core/edits/scenes/scene-library.ts';
import { wavHeader } from '#core/formats/wav.ts';
import { normalizeShape } from '#core/graphics/shape/shapes.ts';
import { setLocale } from '#core/language/i18n.ts';
import { registerRemote } from '#core/media/media-store.ts';
import type { Layer } from '#core/records/project.ts';
import { acceptTexts } from '../editors/text/new-texts.ts';
import { control, popups, qs, qsa } from '../kit/elements.ts';
import { detach, dock } from '../kit/windows/panel-windows.ts';
import { placeAsset } from '../library/place-asset.ts';
import { seekTo } from '../session/clock.ts';
import { duplicateSelection } from '../session/commands/clipboard.ts';
import { finishEdit } from '../session/commands/commands.ts';
import { ungroup } from '../session/commands/group-commands.ts';
import { deleteMediaTrack } from '../session/commands/tracks.ts';
import { type Panels, panels } from '../session/panels.ts';
import { renderTimeline } from '../session/refresh.ts';
import { select, selectRange } from '../session/selection.ts';
import { session } from '../session/session.ts';
import { clip, layer, openProject, track } from '../session/testing.ts';
import { waveformPeaks } from '../sound/waveform.ts';
import { runningGestures } from './drags/running-gestures.ts';
import { scheduleTimelineGeometry } from './panes.ts';
import { followGesture } from './render.ts';
import { setTrackOpen } from './rows/open-lanes.ts';
import {
  growTimelineSpace,
  measureTimeline,
  settleTimelineSpace,
  space,
  timeAtPoint,
  timelineSeconds,
} from './space.ts';
import { putTimelineIntoPage } from './testing.ts';
import { fitTimeline, zoomTimelineBy } from './zoom.ts';

let installed: Panels;

beforeAll(() => {
  // The locale comes before the page, and the expected texts, such as "4초 – 6초", depend on it.
  setLocale('ko');
  putTimelineIntoPage();
  // A copy, so that replacing an entry of `panels` later doesn't change what `open` passes on.
  installed = { ...panels };
});

function open(...layers: Layer[]): void {
  openProject(layers, {}, installed);
  renderTimeline();
}
const root = () => control('effectTimeline');
/**
 * Null for a clip whose bar isn't made, in spite of the `!`. The last test counts on that when it
 * filters by this result.
 */
const bar = (id: string) => qs(`[data-range-id="display"][data-layer-id="${id}"]`)!;
/**
 * A window of its own has its own animation frames, so a test that detaches the timeline passes
 * that window in.
 */
const frames = async (count = 2, win: Window = window) => {
  for (let frame = 0; frame < count; frame++) await new Promise((run) => win.requestAnimationFrame(run));
};
/** A busy machine draws few frames, and a zoom glides from one to the next. */
const reached = (zoom: number) => expect.poll(() => space.zoom).toBeCloseTo(zoom);
/** Resolves when the rows have followed a zoom. */
const settled = () => expect.poll(() => runningGestures.zoom).toBe(false);
async function zoomTo(zoom: number): Promise<void> {
  // `zoomTimelineBy` takes a factor. From zoom 1 the factor and the zoom that is waited for are
  // the same number.
  fitTimeline();
  zoomTimelineBy(zoom);
  await reached(zoom);
  await settled();
}
const wheel = (clientX: number, deltaY: number) =>
  root().dispatchEvent(
    new WheelEvent('wheel', { clientX, deltaY, ctrlKey: true, bubbles: true, cancelable: true }),
  );
/**
 * One `pointerId` ties the events into a single gesture, and `buttons: 1` says that the button is
 * held. A `pointerup` has to override that with 0.
 */
const pointer = (type: string, init: PointerEventInit) =>
  new PointerEvent(type, { bubbles: true, cancelable: true, buttons: 1, pointerId: 1, ...init });

test('an edit leaves every other bar as it is, and the edited one the same element', () => {
  open(clip('a', 0, 2), clip('b', 3, 5), clip('c', 3, 4));
  const [a, b] = [bar('a'), bar('b')];
  // The callback can stay empty: `takeRecords()` empties the queue below before the test first
  // gives way to a microtask. An `await` in between would hand the records to this callback and
  // leave the check with nothing to find.
  const observer = new MutationObserver(() => {});
  observer.observe(a, { subtree: true, childList: true, characterData: true, attributes: true });
  layer('b').timing = { start: 4, end: 6 };
  finishEdit();
  expect(bar('b')).toBe(b);
  expect(b.textContent).toBe('b · 4초 – 6초');
  expect(observer.takeRecords()).toEqual([]);
});

test.each([
  ['a rectangle', { type: 'rectangle' }],
  [
    'a line with an arrowhead',
    {
      type: 'path',
      closed: false,
      paths: [
        [
          [0, 45],
          [160, 45],
        ],
      ],
      endArrow: 'triangle',
    },
  ],
])('the bar of %s shows it as it is, whatever picture is saved with it', async (_, form) => {
  // The middle, (80, 45), lies in the rectangle's fill and also on the line, which runs at y = 45
  // with a stroke of 20. One pixel therefore serves both forms.
  const dimensions = { width: 160, height: 90 };
  const shape = (color: string) =>
    normalizeShape({ ...form, ...dimensions, fill: color, stroke: color, strokeWidth: 20 });
  // The saved picture is blank, so the red that is expected can only come from drawing the shape
  // itself.
  open(clip('box', 0, 4, { src: BLANK_PNG, dimensions, shape: shape('#ff0000') }));
  const middle = async () => {
    const tile = bar('box').querySelector<HTMLImageElement>('img:not([data-waiting])');
    if (!tile) return null;
    await tile.decode();
    const canvas = new OffscreenCanvas(1, 1).getContext('2d')!;
    // The tile is shifted by half its size, which puts its middle on the canvas's single pixel.
    canvas.drawImage(tile, -tile.naturalWidth / 2, -tile.naturalHeight / 2);
    return [...canvas.getImageData(0, 0, 1, 1).data];
  };
  await expect.poll(middle).toEqual([255, 0, 0, 255]);
  layer('box').shape = shape('#0000ff');
  finishEdit();
  await expect.poll(middle).toEqual([0, 0, 255, 255]);
});

test('a zoom keeps the time under the pointer, also once the pane has its new length', async () => {
  open(clip('a', 0, 90));
  fitTimeline();
  const seconds = timelineSeconds();
  const timeUnder = (x: number) => timeAtPoint(measureTimeline()!, x);
  const before = timeUnder(700);
  // One turn of -50 asks for a factor of e^0.3, about 1.35, as the test with a window of its own
  // expects. Five would multiply to about 4.48, so the upper bound below shows that the target was
  // held back.
  for (let turn = 0; turn < 5; turn++) wheel(700, -50);
  // The first step comes at once, the rows only when the input has stopped.
  expect(space.zoom).toBeGreaterThan(1.1);
  // The span is worked out with the rows, so until they follow the zoom the pane still stands for
  // the old number of seconds.
  expect(timelineSeconds()).toBe(seconds);
  await settled();
  // However fast the wheel turns, the target is never more than three times what is seen.
  expect(space.zoom).toBeGreaterThan(3);
  expect(space.zoom).toBeLessThan(3.5);
  expect(control('timelineZoomLevel').textContent).toBe(`${Math.round(space.zoom * 100)}%`);
  // For content that ends at 90 s the basis is 99 s. At zoom 1 the pane spans 90 + 99 / 2 = 139.5
  // s, at zoom 3 it spans 90 + 33 / 2 = 106.5 s. The time under the pointer has to survive this
  // change as well.
  expect(timelineSeconds()).toBeLessThan(seconds);
  expect(timeUnder(700)).toBeCloseTo(before, 1);

  control('timelineZoomLevel').click();
  expect([space.zoom, root().scrollLeft]).toEqual([1, 0]);
  const { left, width, viewRight } = measureTimeline()!;
  expect(left + (width * 90) / timelineSeconds()).toBeLessThan(viewRight);
});

test('a streamed sound shows its waveform as soon as something has measured it', async () => {
  const samples = new Int16Array(48_000).fill(16_384);
  const file = new Blob([wavHeader(24_000), samples], { type: 'audio/wav' });
  const src = registerRemote(URL.createObjectURL(file), { type: file.type, size: file.size });
  const video = { duration: 0.5, muted: false, hasAudio: true };
  open({ ...clip('sound', 0, 1), src, video } as Layer);
  const canvas = qs<HTMLCanvasElement>('.clip-waveform')!;
  // An untouched canvas is transparent black, all zeros, so one other byte in its first nine
  // columns means that something was drawn.
  const isDrawn = () => canvas.getContext('2d')!.getImageData(0, 0, 9, canvas.height).data.some(Boolean);
  await frames();
  // The canvas has to be blank beforehand, or the drawing could not be put down to the measuring
  // that follows.
  expect(isDrawn()).toBe(false);
  await waveformPeaks(src, undefined, 0.5);
  await expect.poll(isDrawn).toBe(true);
});

test('a clip that lasts for years has no more marks above it than one of seconds', () => {
  open(clip('a', 0, 3));
  fitTimeline();
  // 1e8 seconds are a little over three years. A mark for each second would already be a hundred
  // million elements.
  layer('a').timing = { start: 0, end: 1e8 };
  finishEdit();
  expect(qsa('.ruler-ticks .tick').length).toBeLessThan(300);
  fitTimeline();
});

test('whoever sees the whole film goes on seeing it when clips are added, and a zoom stays', async () => {
  const add = (start: number, end: number) => {
    const middle = (start + end) / 2;
    const clips = [clip('before', start, middle), clip('new', middle, end)];
    session.state.layers.push(...clips);
    select('new');
    finishEdit();
    // The clips are pushed in by hand here, so the test itself has to tell the timeline which ones
    // are new.
    installed.timeline!.turnToNew(clips);
    return bar('new').getBoundingClientRect().right;
  };
  open(clip('a', 0, 4));
  fitTimeline();
  expect(add(4, 60)).toBeLessThan(measureTimeline()!.viewRight);
  layer('a').timing = { start: 0, end: 90 };
  // `add` uses the ids `before` and `new` again. Without new names for the first pair there would
  // be two clips of each id, and `bar('new')` could find the wrong one.
  layer('new').id = 'old';
  layer('before').id = 'older';
  const { basis } = space;
  add(90, 95);
  // An end at 60 s is fitted with 66 s. The film has since been stretched to 90 s, so its end was
  // out of view before the new clips came, and their arrival must not change the basis.
  expect(space.basis).toBe(basis);
  open(clip('a', 0, 4));
  await zoomTo(2);
  add(4, 60);
  expect(space.zoom).toBeCloseTo(2);
  fitTimeline();
});

test('the copies of a clip are in sight, though they stand behind it', async () => {
  open(clip('a', 0, 40));
  // A clip of 40 s has a basis of 44 s, so zoom 2 shows 22 s. Its copy, which starts behind it,
  // comes into view only if the timeline scrolls there.
  await zoomTo(2);
  select('a');
  duplicateSelection();
  expect(session.selectedId).not.toBe('a');
  const { viewLeft, viewRight } = measureTimeline()!;
  const { left } = bar(session.selectedId!).getBoundingClientRect();
  expect(left).toBeGreaterThan(viewLeft);
  expect(left).toBeLessThan(viewRight);
  fitTimeline();
});

test('the copy of a group is seen whole by whoever saw the whole film', () => {
  open(clip('a', 0, 20), clip('b', 0, 20));
  createGroup(session.state, ['a', 'b'], { id: 'group' });
  finishEdit();
  fitTimeline();
  select('group');
  duplicateSelection();
  // The film was fitted for an end at 20 s, which is 22 s in view. A copy behind the group ends
  // well past that, so the fit has to grow with it.
  expect(bar(session.selectedId!).getBoundingClientRect().right).toBeLessThan(measureTimeline()!.viewRight);
  fitTimeline();
});

test('all subtitles are in sight for whoever saw the whole film', () => {
  open(clip('a', 0, 4));
  fitTimeline();
  // Four seconds of film are shown in a view of 5 s, the least there is, and the last subtitle
  // ends at 60 s.
  acceptTexts([clip('first', 0, 2), clip('last', 50, 60)], []);
  expect(bar('last').getBoundingClientRect().right).toBeLessThan(measureTimeline()!.viewRight);
  fitTimeline();
});

test('a saved scene that is longer than what is seen is seen as a whole once it is placed', () => {
  open(clip('a', 0, 4));
  fitTimeline();
  const { id } = importSceneAsset(session.state, testProject([clip('long', 0, 60)]), 'Film.vbrv');
  const [placed] = placeAsset(id, { at: 4 });
  // Placed at 4 s, the scene of 60 s ends at 64 s, far outside the 5 s that were in view.
  expect(bar(placed!.id).getBoundingClientRect().right).toBeLessThan(measureTimeline()!.viewRight);
  fitTimeline();
});

test('whoever has zoomed in as far as the view once allowed doesn’t get further out by zooming in', async () => {
  open(clip('a', 0, 5));
  await zoomTo(3);
  // Frames are wider now, and the widest ones would be seen at a lower zoom.
  session.state.fps = 1;
  zoomTimelineBy(1.5);
  await settled();
  // Held to the new limit alone, the zoom would fall below 3 although the user asked for more. It
  // has to stay where it is.
  expect(space.zoom).toBeCloseTo(3);
  session.state.fps = 30;
  fitTimeline();
});

test('a timeline shows the same time once it is narrower, and the same rows too in a window of its own', async () => {
  // Clips of 300 s give a basis of 330 s, so zoom 3 leaves 110 s in view and room to scroll
  // sideways; the thirty rows give room to scroll down.
  open(...Array.from({ length: 30 }, (_, index) => clip(`c${index}`, 0, 300)));
  await zoomTo(3);
  await settled();
  const firstSeen = () => timeAtPoint(measureTimeline()!, measureTimeline()!.viewLeft);
  root().scrollLeft = 600;
  await frames();
  const before = firstSeen();
  expect(before).toBeGreaterThan(20);
  // The gap beside the names has its own width, whatever a second has.
  const moved = () => Math.abs(firstSeen() - before);
  const panel = qs('.timeline-card')!;
  // The empty string takes the inline width away again, so the time seen first is checked after
  // the panel shrinks and after it grows back.
  for (const width of ['500px', '']) {
    panel.style.width = width;
    await expect.poll(moved).toBeLessThan(3);
  }
  root().scrollTop = 200;
  await frames();
  // An element that moves to another document loses its scroll place, so both directions have to
  // be set again after the move.
  detach('timeline', panel, { title: () => 'Timeline', width: 900, height: 400 });
  await expect.poll(moved).toBeLessThan(3);
  expect(Math.abs(root().scrollTop - 200)).toBeLessThan(3);
  dock('timeline');
  await expect.poll(moved).toBeLessThan(3);
  fitTimeline();
});

test('nothing zooms while a clip is dragged', () => {
  // A drag that isn't a scrub counts as a gesture, and an empty object is enough for that. The
  // zoom is 1 here because the test before ended with `fitTimeline()`.
  session.timelineDrag = {};
  zoomTimelineBy(2);
  session.timelineDrag = null;
  expect(space.zoom).toBe(1);
});

test('a gesture near the end borrows time, which goes back when it is over', () => {
  open(clip('a', 0, 60));
  fitTimeline();
  const seconds = timelineSeconds();
  // The pane's end is near enough, but without a gesture no time is lent.
  expect(growTimelineSpace()).toBe(false);
  session.timelineDrag = {};
  expect(growTimelineSpace()).toBe(true);
  const { width } = measureTimeline()!;
  // For an end at 60 s the basis is 66 s and the pane spans 60 + 33 = 93 s. Two more views bring
  // it to about 225 s, more than twice as much.
  expect(timelineSeconds()).toBeGreaterThan(seconds * 2);
  // About 159 s now lie beyond the view, well over three quarters of the 66 s in it, so a second
  // call has nothing to add.
  expect(growTimelineSpace(), 'there is more than enough now').toBe(false);
  renderTimeline();
  // Drawing again during the gesture must not take the borrowed time back: until it ends, the
  // larger extent is kept.
  expect(measureTimeline()!.width).toBe(width);
  session.timelineDrag = null;
  settleTimelineSpace();
  expect(timelineSeconds()).toBe(seconds);
});

test('the ruler keeps its marks while one scrolls within what it has made', async () => {
  open(clip('a', 0, 300));
  await zoomTo(3);
  const ticks = () => qsa('.tick').map((tick) => tick.textContent);
  const before = ticks();
  expect(before).toContain('0초');
  root().scrollLeft += 300;
  await frames();
  expect(ticks()).toEqual(before);
  // The marks reach one view past what is seen. The first 300 pixels stay within that, while 3000
  // more leave it, and the new set no longer holds time 0.
  root().scrollLeft += 3000;
  await frames();
  expect(ticks()).not.toContain('0초');
  fitTimeline();
});

test('rows that are far away get their bars when one scrolls to them', async () => {
  open(...Array.from({ length: 120 }, (_, index) => clip(`far${index}`, 0, 2)));
  const bars = () => qsa('.layer-range').length;
  expect(bars()).toBeGreaterThan(10);
  expect(bars()).toBeLessThan(60);
  // The first clip lies at the very back, so its row is the last.
  expect(qs('[data-layer-id="far0"]')).toBeNull();
  // The browser cuts this to the furthest place there is, so the number need not match the height
  // of the rows.
  root().scrollTop = 1e6;
  await expect.poll(() => qs('[data-layer-id="far0"]')).not.toBeNull();
  root().scrollTop = 0;
});

test('the row of the clip that Enter selects is the tall one', () => {
  open(clip('a', 0, 1), clip('b', 0, 1));
  for (const id of ['a', 'b', 'a']) {
    // `click()` sends no pointer events first, just as Enter on a button doesn't, so the selection
    // can't come from a `pointerdown`.
    bar(id).click();
    expect(qs('.timeline-group.selected')!.dataset.trackId).toBe(id);
  }
});

test('a clip that has just been selected is in sight, however far away its row was', () => {
  open(...Array.from({ length: 120 }, (_, index) => clip(`row${index}`, 0, 2)));
  root().scrollTop = 0;
  // Nothing is awaited after this: by the time `select` returns, the far row must have its bar and
  // be scrolled into view.
  select('row0');
  const view = root().getBoundingClientRect();
  const { top, bottom } = bar('row0').getBoundingClientRect();
  expect(top).toBeGreaterThan(view.top);
  expect(bottom).toBeLessThan(view.bottom);
  root().scrollTop = 0;
});

test('a bar with the focus keeps it on its way to another lane', () => {
  open(clip('a', 0, 5));
  const effects = [{ id: 'float', clipId: 'a', start: 1, end: 2, effect: layer('a').effect, enabled: true }];
  track('a').effectTracks = [
    { id: 'one', name: 'one', effects },
    { id: 'two', name: 'two', effects: [] },
  ];
  setTrackOpen('a', true);
  qs('[data-range-id="float"]')!.focus();
  const [one, two] = track('a').effectTracks!;
  // `splice(0)` empties the first lane and hands over its effects, so the effect is never in both
  // lanes. The bar with the focus then has to turn up in the other lane with the focus still on
  // it.
  two!.effects = one!.effects.splice(0);
  renderTimeline();
  const { activeElement } = document;
  expect(activeElement?.getAttribute('data-range-id')).toBe('float');
  expect(activeElement?.getAttribute('data-effect-track-id')).toBe('two');
  setTrackOpen('a', false);
});

test('with Shift the Delete key closes the gap, also while the bar has the focus', () => {
  open(clip('a', 0, 2, { trackId: 't' }), clip('b', 2, 5, { trackId: 't' }));
  bar('a').focus();
  const press = { key: 'Delete', shiftKey: true, bubbles: true, cancelable: true };
  bar('a').dispatchEvent(new KeyboardEvent('keydown', press));
  // The deleted clip was 2 s long, so the one behind it moves from 2–5 to 0–3. It also has to
  // happen once only, although the key event bubbles.
  expect(session.state.layers.map(({ id, timing }) => [id, timing])).toEqual([['b', { start: 0, end: 3 }]]);
});

test('in a narrow timeline no label of the ruler lies on the next mark', async () => {
  open(clip('a', 0, 90));
  const panel = qs('.timeline-card')!;
  const { width } = panel.style;
  panel.style.width = '400px';
  const covered = () => {
    const marks = qsa('.timeline-ruler .tick:not(.minor)').map((tick) => tick.getBoundingClientRect());
    return marks.filter(({ left }, index) => index && marks[index - 1]!.right > left).length;
  };
  // Right after the change of width the old marks are still there, squeezed together. Finding
  // overlaps now proves that the poll below waits for a real change.
  expect(covered()).toBeGreaterThan(5);
  await expect.poll(covered).toBe(0);
  panel.style.width = width;
});

test('a group opens by its switch, and its rows are made once', async () => {
  open(clip('a', 0, 4.2), clip('b', 1, 3));
  createGroup(session.state, ['a', 'b'], { id: 'group', name: '그룹' });
  finishEdit();
  const members = () => qs('.timeline-body [data-group-id="group"]')!;
  // A group that was never open has a hidden holder with no rows in it.
  expect([members().hidden, members().querySelector('.group-child')]).toEqual([true, null]);
  const toggle = qs('[data-group-toggle="group"]')!;
  toggle.click();
  const row = members().querySelector('.group-child');
  expect([members().hidden, row !== null, toggle.ariaExpanded]).toEqual([false, true, 'true']);
  // The mark before the end has no room for its label.
  const marks = () =>
    Array.from(qs('[data-group-clock="group"]')!.children, (mark) => mark.textContent).filter(Boolean);
  // The end stands at 4.2 × 30 = 126 frames, which is no whole second, so its label is a frame
  // number.
  expect(marks()).toEqual(['0초', '2초', '126f']);
  // A drag has brought the bars to their new places before it ends.
  layer('group').timing!.end = 2.2;
  // The bars already stand at the new end when the edit is finished. The clock still has to notice
  // the new timing and be made again, with 2.2 × 30 = 66 frames at its end.
  followGesture();
  finishEdit();
  scheduleTimelineGeometry();
  await expect.poll(marks).toEqual(['0초', '66f']);
  expect(bar('a')).not.toBeNull();
  toggle.click();
  toggle.click();
  // Closing hides the rows and opening shows them again. The same element proves that they weren't
  // built a second time.
  expect(members().querySelector('.group-child')).toBe(row);
  // It closes when a clip outside of it is selected.
  finishEdit();
  select('group');
  expect(session.expandedGroups.size).toBe(1);
  toggle.click();
});

test('a group that is opened at the bottom shows what it holds', () => {
  const rest = Array.from({ length: 30 }, (_, index) => clip(`c${index}`, 0, 2));
  // The group's clips come first, so they lie at the back and their rows at the bottom, under
  // thirty others.
  open(clip('a', 0, 4), clip('b', 1, 3), ...rest);
  createGroup(session.state, ['a', 'b'], { id: 'group', name: '그룹' });
  finishEdit();
  select('group');
  qs('[data-group-toggle="group"]')!.click();
  const view = root().getBoundingClientRect();
  expect(bar('group').getBoundingClientRect().top).toBeGreaterThan(view.top);
  expect(qs('.timeline-body [data-group-id="group"]')!.getBoundingClientRect().bottom).toBeLessThan(
    view.bottom,
  );
  qs('[data-group-toggle="group"]')!.click();
  root().scrollTop = 0;
});

test('a short clip is held by its middle, and trimmed only at its ends', async () => {
  open(clip('a', 0, 1), clip('b', 1, 80));
  select('a');
  await zoomTo(1);
  const { left, top, width, height } = bar('a').getBoundingClientRect();
  // With an end at 80 s the view holds 88 s, so a clip of 1 s gets 1/88 of its width. Two handles
  // could easily cover a bar this narrow.
  expect(width).toBeLessThan(16);
  const edgeAt = (share: number) => {
    const hit = document.elementFromPoint(left + width * share, top + height / 2)!;
    // The point must hit this bar. Otherwise an `undefined` edge in the middle might only mean
    // that something else lies on top.
    expect(bar('a').contains(hit)).toBe(true);
    return hit.closest<HTMLElement>('.time-handle')?.dataset.edge;
  };
  expect([0.1, 0.4, 0.6, 0.9].map(edgeAt)).toEqual(['start', undefined, undefined, 'end']);
});

test('a switch on a bar rides on what is seen of the bar', async () => {
  open(clip('a', 0, 40), clip('b', 0, 1));
  const effects = [{ id: 'float', clipId: 'a', start: 1, end: 2, effect: layer('a').effect, enabled: true }];
  track('a').effectTracks = [{ id: 'one', name: 'one', effects }];
  renderTimeline();
  await zoomTo(3);
  const chip = qs('[data-lanes-toggle="a"]')!;
  const { viewRight } = measureTimeline()!;
  // At zoom 3 about 14.7 s of the 40 are in view, so the bar runs past the right edge and the
  // switch keeps its distance from that edge instead of the bar's end.
  expect(chip.getBoundingClientRect().right).toBeCloseTo(viewRight - 13, 0);
  root().scrollLeft = 1e6;
  await frames();
  const end = bar('a').getBoundingClientRect().right;
  // Scrolled to the end, the bar may stop before the view does. The switch then keeps to whichever
  // of the two comes first.
  expect(chip.getBoundingClientRect().right).toBeCloseTo(Math.min(end, measureTimeline()!.viewRight) - 13, 0);
  fitTimeline();
});

test("the docked section's head resizes it, folds it at the bottom, and keeps its height", () => {
  open(clip('a', 0, 2));
  qs('[data-do="add-audio-track"]')!.click();
  renderTimeline();
  const docked = () => qs('.timeline-body .dock')!;
  expect(docked().offsetHeight).toBe(110);
  const grip = qs('.section-grip')!;
  // The pointer goes down at y = 300, so 280 means 20 pixels up: 110 + 20 = 130. The moves and the
  // release are sent to the window, since a real pointer soon leaves the grip.
  const drag = (...ys: number[]) => {
    grip.dispatchEvent(pointer('pointerdown', { clientY: 300, button: 0 }));
    for (const clientY of ys) window.dispatchEvent(pointer('pointermove', { clientY }));
    window.dispatchEvent(pointer('pointerup', { clientY: ys.at(-1), buttons: 0 }));
  };
  drag(280);
  expect([docked().offsetHeight, localStorage.getItem('vimbrel.audio-h')]).toEqual([130, '130']);
  drag(-500);
  expect(docked().offsetHeight).toBe(200);
  root().style.height = '200px';
  // Two pixels count as a click. If it saved the height that the low window allows, the chosen 200
  // would be lost.
  drag(302);
  root().style.height = '';
  expect(localStorage.getItem('vimbrel.audio-h'), 'after a click in a low window').toBe('200');
  // From 200 pixels, 160 down would leave 40, and the section folds instead.
  drag(460);
  expect([docked().classList.contains('collapsed'), localStorage.getItem('vimbrel.audio-collapsed')]).toEqual(
    [true, '1'],
  );
  drag(250, 190);
  const shown = () => [docked().classList.contains('collapsed'), docked().offsetHeight];
  expect(shown()).toEqual([false, 110]);

  const press = (key: string) =>
    qs('.section-grip')!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  press('ArrowUp');
  expect(shown()).toEqual([false, 126]);
  press('Enter');
  expect(shown()[0]).toBe(true);
  press('ArrowUp');
  press('ArrowDown');
  expect(shown()).toEqual([false, 110]);
});

test('a sound is not selected while its section is folded; pictures are still on the stage', () => {
  const show = () =>
    open(clip('picture', 0, 2), clip('sound', 0, 2, { src: WAV, video: normalizeVideo({ duration: 2 }) }));
  const fold = () => qs('.section-head')!.dispatchEvent(new MouseEvent('dblclick', { bubbles: true }));
  const swap = () => qs('[data-do="swap-sections"]')!.click();
  const selectedAfter = (...steps: (() => void)[]) => {
    for (const step of steps) step();
    return session.selectedId;
  };
  show();
  // `fold` is a switch: it closes the section here, the next line opens it and closes it again,
  // and it stays folded until the last call of the test. The steps in between rely on that.
  expect(selectedAfter(() => select('picture'), fold)).toBe('picture');
  expect(selectedAfter(fold, () => select('sound'), fold)).toBeNull();
  expect(selectedAfter(show), 'the last clip of a project that opens').toBeNull();
  expect(
    selectedAfter(swap, () => select('sound'), swap),
    'after a swap of the sections',
  ).toBeNull();
  session.state.layers.reverse();
  createGroup(session.state, ['sound', 'picture'], { id: 'group' });
  expect(
    selectedAfter(() => select('group'), ungroup),
    'of a film with its sound',
  ).toBe('picture');
  const deleteByKeys = () => {
    bar('picture').focus({ focusVisible: true } as FocusOptions);
    bar('picture').dispatchEvent(new KeyboardEvent('keydown', { key: 'Delete', bubbles: true }));
  };
  expect(selectedAfter(deleteByKeys), 'after the last picture is deleted by keys').toBeNull();
  expect(
    selectedAfter(() => deleteMediaTrack('picture')),
    'after the last picture track is deleted',
  ).toBeNull();
  fold();
});

test('a sound that is added while its section is folded is in sight', () => {
  const sound = { src: WAV, video: normalizeVideo({ duration: 60 }) };
  open(clip('a', 0, 4), ...Array.from({ length: 8 }, (_, at) => clip(`song${at}`, 0, 4, sound)));
  const docked = () => qs('.timeline-body .dock')!;
  const fold = () =>
    qs('.section-grip')!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  fold();
  select('a');
  duplicateSelection();
  // A copy of a picture is no reason to unfold the sounds; the copy of a sound below has to be
  // seen.
  expect(docked().classList.contains('collapsed')).toBe(true);
  select('song0');
  duplicateSelection();
  const [view, row] = [docked(), bar(session.selectedId!)].map((part) => part.getBoundingClientRect());
  expect(row!.top).toBeGreaterThan(view!.top);
  expect(row!.bottom).toBeLessThanOrEqual(view!.bottom);
});

test('the docked section stays where it was scrolled to last, and its names with it', async () => {
  open(clip('a', 0, 2));
  for (let count = 0; count < 8; count++) qs('[data-do="add-audio-track"]')!.click();
  renderTimeline();
  const halves = qsa('.timeline-section.dock');
  const body = qs('.timeline-body > .dock')!;
  body.scrollTop = 60;
  await frames(1);
  // The names have followed, and tell of it in the next frame.
  body.scrollTop = 10;
  await frames(3);
  // The names answer the first scroll with an event of their own for 60. Taken for a new scroll,
  // it would pull the body away from 10.
  expect(halves.map(({ scrollTop }) => scrollTop)).toEqual([10, 10]);
  // Two fingers that go sideways take it down a little, too.
  body.dispatchEvent(new WheelEvent('wheel', { bubbles: true, cancelable: true, deltaX: 20, deltaY: 5 }));
  // A scripted wheel event scrolls nothing by itself, so these numbers come from the timeline's
  // own handler: 20 sideways for the whole, and 10 + 5 down for the section.
  expect([root().scrollLeft, body.scrollTop]).toEqual([20, 15]);
});

test.each([
  [170, 0],
  [170, 12],
  [245, 0],
  [436, 0],
])('in a timeline of %i pixels what is selected is seen above a scroll bar of %i', (height, scrollBar) => {
  const main = qs('main')!;
  main.style.height = `${height}px`;
  // The tests' browser has none, and a border takes the same place.
  root().style.borderBottom = `${scrollBar}px solid`;
  open(...['a', 'b', 'c', 'd'].map((id) => clip(id, 0, 2)));
  qs('[data-do="add-audio-track"]')!.click();
  for (const id of ['d', 'a', 'c', 'b', 'd']) {
    select(id);
    renderTimeline();
    const row = bar(id).closest('.timeline-track')!;
    const { top, bottom } = row.getBoundingClientRect();
    // A row's box says nothing about what covers it. Asking which element lies at two points near
    // its edges also finds the docked section on top of it.
    const seen = [top + 2, bottom - 3].map((y) => row.contains(document.elementFromPoint(300, y)));
    expect(seen, id).toEqual([true, true]);
  }
  root().style.borderBottom = '';
  main.style.height = '436px';
});

test('an effect that is selected comes out from under the docked section', () => {
  open(...[...'abcdefghi'].map((id) => clip(id, 0, 2)));
  qs('[data-do="add-audio-track"]')!.click();
  const effect = { id: 'float', clipId: 'a', start: 0, end: 1, effect: layer('a').effect, enabled: true };
  track('a').effectTracks = [{ id: 'lane', name: 'lane', effects: [effect] }];
  setTrackOpen('a', true);
  select('a');
  renderTimeline();
  root().scrollTop = 0;
  const range = () => qs('[data-range-id="float"]')!.getBoundingClientRect();
  const dockTop = () => qs('.timeline-body > .dock')!.getBoundingClientRect().top;
  // Unscrolled, the effect's bar starts below the dock's upper edge and so lies behind it. Without
  // this the check after the selection could pass by chance.
  expect(range().top).toBeGreaterThan(dockTop());
  selectRange(track('a').id, 'lane', effect);
  renderTimeline();
  expect(range().bottom).toBeLessThanOrEqual(dockTop());
});

test('an effect is named at the beginning of what is seen of its bar, unless the bar is too short', async () => {
  open(clip('picture', 0, 60), clip('music', 0, 60, { src: WAV, video: { duration: 60 } as never }));
  const addTo = (id: string, start: number, end: number) => ({
    ...{ id: `${id}${start}`, clipId: id, start, end, effect: layer(id).effect, enabled: true },
  });
  for (const id of ['picture', 'music']) {
    // At zoom 1.5 the view holds 66 / 1.5 = 44 s. The first effect is wider than that, while the
    // second, of 1 s, is too narrow for its name.
    track(id).effectTracks = [{ id: `of-${id}`, name: id, effects: [addTo(id, 0, 50), addTo(id, 50, 51)] }];
    setTrackOpen(id, true);
  }
  await zoomTo(1.5);
  const shownName = (id: string) => {
    const label = qs(`[data-range-id="${id}"] > .bar-text`)!;
    return label.checkVisibility() ? label.getBoundingClientRect().left : null;
  };
  // Read once for both scroll places: it comes from the root's own box and the width of the names,
  // which scrolling sideways doesn't change.
  const { viewLeft } = measureTimeline()!;
  for (const scrolled of [0, 200]) {
    root().scrollLeft = scrolled;
    await frames();
    for (const id of ['picture', 'music']) {
      expect(shownName(`${id}0`)! - viewLeft, `${id} at ${scrolled}`).toBeLessThan(40);
      expect(shownName(`${id}0`)! - viewLeft, `${id} at ${scrolled}`).toBeGreaterThanOrEqual(0);
      expect(shownName(`${id}50`)).toBeNull();
    }
  }
  for (const id of ['picture', 'music']) setTrackOpen(id, false);
  root().scrollLeft = 0;
  fitTimeline();
});

test('while it plays, the view turns its page with the playhead, but not right after a scroll', async () => {
  open(clip('a', 0, 60));
  await zoomTo(3);
  const now = performance.now();
  const clock = performance.now.bind(performance);
  session.playing = true;
  seekPlaying(900);
  await frames();
  // Frame 900 is at 30 s and only 22 s are in view, yet the page must not turn so soon after the
  // timeline was last moved.
  expect(root().scrollLeft).toBeLessThan(100);
  // The clock jumps ten seconds ahead instead of the test waiting. It has to be put back below,
  // because the rest of the page reads it too.
  performance.now = () => now + 10_000;
  seekPlaying(901);
  await frames();
  const { left, width, viewLeft } = measureTimeline()!;
  expect(left + (width * 901) / 30 / timelineSeconds() - viewLeft).toBeCloseTo(30, 0);
  performance.now = clock;
  session.playing = false;
  seekTo(0);
  fitTimeline();
});

function seekPlaying(frame: number): void {
  // Sets the frame directly and then places the playhead, as a step of playback rather than a jump
  // by the user.
  session.frame = frame;
  panels.timeline!.placePlayhead();
}

test('it works the same in a window of its own', async () => {
  open(clip('a', 0, 20));
  const panel = qs('.timeline-card')!;
  expect(detach('timeline', panel, { title: () => 'Timeline', width: 900, height: 400 })).toBe(true);
  const { win } = popups.get('timeline')!;
  session.state.layers.push(clip('new', 2, 4, { trackId: 'a2' }));
  finishEdit();
  expect(bar('new').ownerDocument).toBe(win.document);
  await frames(3, win);
  const before = timeAtPoint(measureTimeline()!, 500);
  wheel(500, -50);
  await reached(Math.exp(0.3));
  expect(timeAtPoint(measureTimeline()!, 500)).toBeCloseTo(before, 0);
  dock('timeline');
  fitTimeline();
  expect(bar('new').ownerDocument).toBe(document);
});

test('a zoomed timeline has bars around the view alone, beside the one that is selected', async () => {
  open(...Array.from({ length: 20 }, (_, index) => clip(`c${index}`, index * 10, index * 10 + 9)));
  select('c1');
  const last = measureTimeline()!.viewRight;
  zoomTimelineBy(3, last);
  await settled();
  // Two steps of 3 around the right edge make zoom 9. Of about 219 s some 24 stay in view, at the
  // end of the film, where the last clip is.
  zoomTimelineBy(3, last);
  await settled();
  const shown = () => [0, 1, 10, 19].filter((index) => bar(`c${index}`));
  // Clip 1 is far from the view and has its bar because it is selected; 0 and 10 have none.
  await expect.poll(shown).toEqual([1, 19]);
  root().scrollLeft = 0;
  await expect.poll(shown).toEqual([0, 1]);
  fitTimeline();
  expect(shown()).toEqual([0, 1, 10, 19]);
});
