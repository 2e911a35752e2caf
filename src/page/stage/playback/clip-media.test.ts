/*
 * Runs the clip media handle against fake media elements and a fake clock, and checks how films
 * and sounds load, seek, start together, stay level with the playhead and pass from one clip to
 * the next. A test opens a project with one fake element per clip and then calls the handle as a
 * redraw would: begin the frame, sync the clips, flush the starts. Time moves only when a test
 * lets it, in the clock and in the elements alike. Most expectations compare the list of seeks an
 * element was given, its play calls, or its distance from the playhead. The session, the panels
 * and the map of views are shared by the tests, so each test has to open its own project first.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { testClip, WAV } from '#core/document/testing.ts';
import type { Layer, VideoSettings } from '#core/records/project.ts';
import { advance, picturesLoading } from '../../session/clock.ts';
import type { PreviewMixer } from '../../session/mixer-handle.ts';
import { panels } from '../../session/panels.ts';
import { session } from '../../session/session.ts';
import type { StageView } from '../../session/stage-view.ts';
import { layer, messages, openProject } from '../../session/testing.ts';
import { isArriving } from './arriving-films.ts';
import { installClipMedia } from './clip-media.ts';

/** A media element whose file is there at once, and that seeks when the test says so. */
class FakeMedia extends EventTarget {
  preload = 'none';
  muted = false;
  volume = 1;
  playbackRate = 1;
  preservesPitch = true;
  paused = true;
  seeking = false;
  readyState = 0;
  videoWidth = 16;
  isConnected = true;
  error = null;
  ended = false;
  duration = 100;
  /** How many seconds of its file it has. */
  loaded = 100;
  /**
   * One buffered range from 0 to `loaded`. With 100 it reaches the duration, so the file counts as
   * complete; with 30 the rest is still to come.
   */
  buffered = { length: 1, start: () => 0, end: () => this.loaded };
  /** Milliseconds that it still needs to set off. */
  delay = 0;
  /** A second element of its file has no time to load. */
  isCrowded = false;
  /** Its file takes a while to come. */
  isSlow = false;
  /** How fast its own clock runs. */
  clock = 1;
  seeks: number[] = [];
  private source = '';
  private time = 0;
  onplaying: ((event: Event) => void) | null = null;
  style = { cssText: '' };
  /**
   * The body runs at the call, so `paused` is false at once, but the promise settles later. Code
   * that awaits it learns of the start only after `started()`.
   */
  play = vi.fn(async () => {
    this.paused = false;
  });
  get src() {
    return this.source;
  }
  /**
   * A quick file is fully ready as soon as it is set. A slow one stays at 0 until the test raises
   * `readyState` itself.
   */
  set src(value: string) {
    this.source = value;
    this.readyState = this.isSlow ? 0 : 4;
  }
  get currentTime() {
    return this.time;
  }
  /**
   * Every assignment counts as a seek, noted to two decimals, and leaves the element seeking until
   * `endSeek` or the next `run`. That is why tests move an element with `reach` when the move
   * isn't to be counted.
   */
  set currentTime(value: number) {
    this.time = value;
    this.seeking = true;
    this.seeks.push(Number(value.toFixed(2)));
  }
  /** Plays to a time, without a seek. */
  reach(time: number) {
    this.time = time;
  }
  /** Lets so many milliseconds pass. Any seek is over then. */
  run(milliseconds: number) {
    // A step that finds a seek only ends it; the element doesn't also play on in those
    // milliseconds.
    if (this.seeking) return this.endSeek();
    if (this.paused) return;
    // The delay is used up first and only the rest of the step plays. With a delay of 50 a step of
    // 4 leaves 46 and no progress; with 2 left the same step plays 2 milliseconds.
    const running = Math.max(0, milliseconds - this.delay);
    this.delay -= milliseconds - running;
    this.time += (running / 1000) * this.playbackRate * this.clock;
  }
  endSeek() {
    this.seeking = false;
    this.dispatchEvent(new Event('seeked'));
  }
  pause() {
    this.paused = true;
  }
  load() {}
  replaceWith() {}
  remove() {}
  /**
   * A copy takes over the file but not the delay, slowness or clock of the original. That of a
   * crowded element stays at `readyState` 0 unless a test changes it, so it can't take over from
   * the original.
   */
  cloneNode() {
    const copy = new FakeMedia();
    copy.src = this.source;
    if (this.isCrowded) copy.readyState = 0;
    return copy;
  }
  /**
   * The name asked for is ignored: the answer is whether there is a source, and removing any
   * attribute takes the source away.
   */
  hasAttribute() {
    return this.source !== '';
  }
  removeAttribute() {
    this.source = '';
    this.readyState = 0;
  }
}

const FPS = 30;
const draw = vi.fn();
const views = new Map<string, StageView>();
/**
 * Looks the element up anew at each call, since views can exchange their elements. A test that
 * follows one element across a cut has to keep it in a variable.
 */
const media = (id = 'clip') => views.get(id)!.image as unknown as FakeMedia;

/**
 * The project lasts 900 frames, 30 seconds, unless `more` says otherwise. Views are made from the
 * layers of the opened state, so groups get a fake element as well.
 */
function open(clips: Layer[], more: object = {}): void {
  openProject(clips, { durationInFrames: 900, ...more });
  installClipMedia();
  panels.stage = { draw, schedulePreview() {} } as never;
  views.clear();
  session.views = views;
  for (const { id } of session.state.layers) views.set(id, freshView(id, new FakeMedia()));
}

/**
 * The first argument becomes the file of the view. `open` passes the clip's id, so clips have
 * different files until a test gives them the same `mediaSrc`.
 */
function freshView(mediaSrc: string, image: FakeMedia): StageView {
  const fresh = { moved: 0, settle: 0, startedAt: 0, playAt: 0, waitingAt: 0, lastSeek: 0, ahead: 0 };
  const view = { ...fresh, image, mediaSrc, proxy: null, startSeeked: false, wasPlaying: false };
  return view as unknown as StageView;
}

/** What each redraw does for the clips; `frame` is the playhead. */
function redraw(frame: number): void {
  const handle = panels.media!;
  session.frame = frame;
  handle.beginFrame();
  for (const clip of session.state.layers) {
    const { start, end } = clip.timing!;
    // The start belongs to the clip and the end doesn't: one from 0 to 2 seconds is live in frames
    // 0 to 59. The frame handed to `sync` counts from the clip's start and is negative before it,
    // such as -15 at frame 45 for a clip that starts at 2 seconds.
    const live = frame >= start * FPS && frame < end! * FPS;
    handle.sync(clip, views.get(clip.id)!, frame - start * FPS, live);
  }
  // Has to follow the sync of all clips, since one that still seeks keeps the others from
  // starting.
  handle.flushStarts();
}

function play(frame: number): void {
  panels.media!.playbackChanged();
  session.playing = true;
  // The clock counts from here, so time that passed before playback isn't taken for played time.
  session.last = performance.now();
  redraw(frame);
}

function pass(milliseconds: number): void {
  vi.advanceTimersByTime(milliseconds);
}

/** Lets the elements answer that they play. */
const started = () => new Promise((resolve) => setImmediate(resolve));

/** Plays on with the real clock, on a page that gets an animation frame every `interval` milliseconds. */
async function playFor(seconds: number, interval = 16): Promise<void> {
  // Whole intervals pass, so the time may be a little longer than asked: 0.2 seconds at 16
  // milliseconds are 13 rounds, or 208 milliseconds.
  for (let passed = 0; passed < seconds * 1000; passed += interval) {
    for (let step = 0; step < interval; step += 4) {
      pass(4);
      // Elements move in steps of 4 milliseconds however rarely the page draws, as real ones play
      // on between frames. The element prepared for a repeat runs too, since it may already be
      // under way before it is shown.
      for (const { image, nextPass } of views.values()) {
        for (const element of [image, nextPass?.media]) (element as unknown as FakeMedia | undefined)?.run(4);
      }
    }
    await started();
    const isHeld = panels.media!.waiting || picturesLoading();
    // Time spent waiting must not count as played, or the playhead would jump once the wait is
    // over. The redraw still happens, as it is what notices that the clips are ready.
    if (isHeld) session.last = performance.now();
    if (isHeld || advance(performance.now())) redraw(session.frame);
  }
}

/** By how many frames a clip's element is off the playhead. */
function framesOff(id: string): number {
  const { timing, video } = layer(id);
  // Between two redraws the playhead is thought to run on, so the time since the last step is
  // added to the frame.
  const playhead = session.frame / FPS + (performance.now() - session.last) / 1000;
  const played = (playhead - timing!.start) * video!.speed;
  // For a loop of seconds 3 to 4 at normal speed, 2.5 seconds after the clip's start, the
  // remainder is 0.5 and 3.5 is due. An element still at 3.99 when 3.01 is due counts as 29.4
  // frames off, so a late change of pass shows up clearly.
  const due = video!.start + (video!.loop ? played % (video!.end - video!.start) : played);
  // The distance in the file is divided by the speed to get time on the timeline: 0.1 seconds at
  // double speed are 0.05 seconds, or 1.5 frames.
  return (Math.abs(media(id).currentTime - due) / video!.speed) * FPS;
}

/**
 * Each clip lies on a track named after it, so clips aren't parts of one row unless a test puts
 * them there.
 */
const film = (start: number, end: number, video: Partial<VideoSettings> = {}, id = 'clip') =>
  testClip(id, { trackId: id, timing: { start, end }, video: { muted: false, ...video } });
const sound = (video: Partial<VideoSettings> = {}, id = 'clip') => ({ ...film(0, 20, video, id), src: WAV });

beforeEach(() => {
  // `setImmediate` and promises stay real, which `started` depends on.
  vi.useFakeTimers({ toFake: ['performance', 'setTimeout', 'clearTimeout'] });
  // Moves the clock away from zero, so that the zero times in a fresh view lie ten seconds back
  // instead of meaning now.
  pass(10_000);
  draw.mockClear();
});
afterEach(() => {
  vi.useRealTimers();
});

test('a stopped film follows the playhead with one seek, once that rests', () => {
  open([film(0, 20)]);
  for (let frame = 0; frame <= 60; frame += 10) {
    redraw(frame);
    pass(50);
  }
  expect(media().seeks).toEqual([]);
  // The last redraw was 50 milliseconds ago, so this makes 269, and the next one reaches the 270
  // after which the playhead counts as resting.
  pass(219);
  expect(draw).not.toHaveBeenCalled();
  pass(1);
  expect(draw).toHaveBeenCalledTimes(1);
  redraw(60);
  redraw(60);
  // Frame 60 begins at 2.00 seconds; the seek goes slightly inside it. The second redraw adds none
  // while the first seek is still running.
  expect(media().seeks).toEqual([2.01]);
});

test('a step of one frame shows that frame; a film that can stand only near it is moved once', () => {
  open([film(0, 20)]);
  for (const frame of [60, 60, 61, 61]) {
    redraw(frame);
    media().endSeek();
    pass(300);
  }
  // The film ends up at 2.02 although it was sent to 2.04. Sending it there again on each redraw
  // would never end, so the list must not grow.
  media().reach(2.02);
  redraw(61);
  expect(media().seeks).toEqual([2.01, 2.04]);
});

test('the stage waits for a film that has yet to load, each time anew, but not for ever', () => {
  open([film(0, 2), film(10, 12, {}, 'far')]);
  const isAwaited = () => isArriving(views.get('far')!);
  media('far').isSlow = true;
  for (const visit of ['first', 'second']) {
    session.frame = 300;
    expect(isAwaited(), `${visit} visit, before its element is asked to load`).toBe(true);
    redraw(300);
    expect(isAwaited()).toBe(true);
    pass(2900);
    expect(isAwaited()).toBe(true);
    // Makes 3100 milliseconds since the wait began, past `PATIENCE`. Going back to frame 0 ends
    // that wait, so the second visit gets its full time again.
    pass(200);
    expect(isAwaited()).toBe(false);
    redraw(0);
  }
  // One that gets no turn to load is given up once, too.
  expect(isAwaited()).toBe(true);
  pass(3100);
  // Asked twice because a film without a source keeps its expired wait; were that forgotten, the
  // second question would begin a new one and hold the stage again.
  expect([isAwaited(), isAwaited()]).toEqual([false, false]);
  // A group's element is a picture, and never loads anything.
  const image = { hasAttribute: () => false } as unknown as HTMLImageElement;
  // The picture has no `videoWidth`, so the lack of a source doesn't matter.
  expect(isArriving({ ...views.get('far')!, image })).toBe(false);
});

test('the stage waits for a film that had gone back to the first frame of its clip', () => {
  open([film(0, 2), film(2, 12, {}, 'next')]);
  const isAwaited = () => isArriving(views.get('next')!);
  const visit = (frame: number) => {
    redraw(frame);
    media('next').endSeek();
    pass(300);
    redraw(frame);
  };
  visit(150);
  media('next').endSeek();
  expect(isAwaited()).toBe(false);
  // Frame 45 is half a second before the clip begins, so its element returns to the first frame.
  // The jump back to 150 then finds a loaded film with the wrong picture.
  visit(45);
  session.frame = 150;
  redraw(150);
  expect(isAwaited()).toBe(true);
  media('next').endSeek();
  expect(isAwaited()).toBe(false);
});

test('only films near the playhead hold their file, and the next ones wait on their first frame', () => {
  open([film(0, 2), film(4, 6, { start: 3 }, 'next'), film(9, 12, {}, 'later')]);
  // At 1 second the clip that starts at 4 is near enough to load, and the one that starts at 9
  // isn't. By frame 330, at 11 seconds, the first clip is long over and gives up its file.
  redraw(30);
  expect([...views.keys()].map((id) => [media(id).src, media(id).preload])).toEqual([
    ['clip', 'auto'],
    ['next', 'auto'],
    ['', 'none'],
  ]);
  media('next').endSeek();
  redraw(45);
  expect(media('next').seeks).toEqual([3]);
  redraw(330);
  expect(media('clip').src).toBe('');
  expect(media('later').src).toBe('later');
});

test('of very many films in one picture only some load at once, and of sounds left behind only some keep their file', () => {
  const names = Array.from({ length: 40 }, (_, index) => `clip-${index}`);
  const loaded = () => names.map((name) => media(name)).filter((element) => element.hasAttribute());
  open(names.map((name) => film(0, 20, {}, name)));
  for (const name of names) media(name).isSlow = true;
  const counts: number[] = [];
  // Each redraw lets 16 more begin, and only because the ones before were marked as loaded. If a
  // redraw began none, this loop would not end.
  while (loaded().length < names.length) {
    redraw(0);
    counts.push(loaded().length);
    for (const element of loaded()) element.readyState = 4;
  }
  expect(counts).toEqual([16, 32, 40]);

  open(names.map((name) => ({ ...sound({}, name), timing: { start: 0, end: 1 } })));
  redraw(0);
  expect(loaded()).toHaveLength(40);
  redraw(600);
  expect(loaded().length).toBeLessThanOrEqual(32);
  for (const element of loaded()) element.removeAttribute();
});

test('a sound that was left behind lets go of a file that it still streams', () => {
  open([sound({}, 'whole'), sound({}, 'streamed')]);
  // Buffered to 30 of 100 seconds, so the file is still coming when its clip, which ends at 20, is
  // left behind at frame 700.
  media('streamed').loaded = 30;
  redraw(0);
  redraw(700);
  expect([media('whole').src, media('streamed').src]).toEqual(['whole', '']);
});

test('a clip that still seeks holds the clock, and all start together', async () => {
  open([film(0, 20), film(0, 20, {}, 'other')]);
  redraw(0);
  // Puts this element into a seek to the very place that frame 150 needs. The other one gets its
  // seek from the handle.
  media().currentTime = 5;
  play(150);
  expect(panels.media!.waiting).toBe(true);
  media('other').endSeek();
  redraw(150);
  const plays = () => [media(), media('other')].map(({ play }) => play.mock.calls.length);
  expect(plays()).toEqual([0, 0]);
  media().endSeek();
  redraw(150);
  expect(plays()).toEqual([1, 1]);
  // Until they really play.
  expect(panels.media!.waiting).toBe(true);
  await started();
  redraw(150);
  expect(panels.media!.waiting).toBe(false);
  expect(media('other').seeks).toEqual([5]);
  session.playing = false;
  redraw(150);
  expect(media().paused).toBe(true);
});

test('playing sound is moved only when it is clearly off, and past the time that a seek takes', async () => {
  open([sound({ speed: 2 })]);
  redraw(0);
  play(0);
  await started();
  views.get('clip')!.startedAt = performance.now();
  views.get('clip')!.seekCost = 200;
  media().reach(2.2);
  pass(1000);
  session.last = performance.now();
  redraw(30);
  expect(media().seeks).toEqual([]);
  media().reach(1.2);
  session.last = performance.now();
  redraw(30);
  // At frame 30 and double speed 2.0 is due. The seek is expected to cost 200 milliseconds, in
  // which the file moves on by 0.4, so it aims at 2.4. Before, 0.2 ahead was let pass.
  expect(media().seeks).toEqual([2.4]);
  media().endSeek();
  media().reach(1);
  pass(700);
  redraw(30);
  // The sound is far off again, but too little time has passed since the last seek for another
  // one.
  expect(media().seeks).toHaveLength(1);
});

/**
 * The file outlasts the clips that use it, so neither its end nor a repeat disturbs these tests.
 */
const long = { duration: 100, end: 100, loop: false };
const music = (end = 70) => ({ ...film(0, end, long, 'music'), src: WAV });

test.each([
  { name: 'a film', video: {}, late: 90, level: 3, pitch: 'within 1%' },
  { name: 'a film that is far off', video: {}, late: 300, level: 2, pitch: 'within 1%', seeks: 1 },
  { name: 'a film on a slow page', video: {}, late: 90, level: 3, pitch: 'within 1%', interval: 200 },
  { name: 'a silent film', video: { muted: true }, late: 150, level: 1 },
  { name: 'a silent film on a slow page', video: { muted: true }, late: 150, level: 2, interval: 200 },
  { name: 'a fast film', video: { speed: 1.5 }, late: 150, level: 2, pitch: 'kept' },
  { name: 'a film barely slowed', video: { speed: 0.95 }, late: 150, level: 4, pitch: 'kept' },
])('$name that sets off late gets level with the music, which is never touched', async (played) => {
  // `late` is the film's delay in milliseconds, and `level` the seconds after which both clips
  // must stay within one frame of the playhead.
  const { video, late, level, pitch, seeks = 0, interval = 16 } = played;
  open([film(0, 65, { ...long, ...video }), music()], { durationInFrames: 2100 });
  media().delay = late;
  // A sound card's clock is not the page's.
  Object.assign(media('music'), { delay: 50, clock: 0.998 });
  redraw(0);
  play(0);
  const heard = new Set<string>();
  for (let fifth = 0; fifth < 300; fifth++) {
    await playFor(0.2, interval);
    // The music loses 2 milliseconds a second, some 120 in a minute, which is over three frames.
    // As its rate stays 1 and it isn't sought, it can only stay level if the playhead follows it.
    if (fifth >= level * 5) expect(Math.max(framesOff('clip'), framesOff('music'))).toBeLessThan(1);
    expect(media('music').playbackRate).toBe(1);
    const { muted, preservesPitch, playbackRate } = media();
    // Keeping the pitch clicks where the rate leaves or passes 1.
    const isKept =
      Math.sign(playbackRate - 1) === Math.sign(layer('clip').video!.speed - 1) && playbackRate !== 1;
    // Nobody hears the rate of a silent film, so it may change freely and nothing is collected.
    if (muted) continue;
    // At normal speed any correction crosses 1, so the pitch must not be kept and the rate has to
    // stay within one percent. A film at 1.5 may keep its pitch as long as its rate stays above 1.
    if (preservesPitch) heard.add(isKept ? 'kept' : 'clicks');
    else heard.add(Math.abs(playbackRate - 1) < 0.0101 ? 'within 1%' : 'wrong');
  }
  expect([...heard]).toEqual(pitch ? [pitch] : []);
  expect([media().seeks.length, media('music').seeks.length]).toEqual([seeks, 0]);
});

test('the next clip is under way when the playhead reaches it, unless it will not be shown', async () => {
  const next = (id: string) => film(2, 4, { ...long, start: 30 }, id);
  open([film(0, 2, long), next('next'), next('hidden'), music()]);
  session.state.tracks!.find(({ id }) => id === 'hidden')!.visible = false;
  media('next').delay = 8;
  redraw(0);
  play(0);
  await playFor(1.9);
  expect(media('next').play).not.toHaveBeenCalled();
  while (session.frame < 59) await playFor(0.004, 4);
  // A frame lasts 33 milliseconds, so after 28 the playhead is still on 59, yet the next film has
  // to be playing already to make up for its delay of 8.
  await playFor(0.028, 4);
  expect([session.frame, media('next').paused, media('hidden').paused]).toEqual([59, false, true]);
  await playFor(0.1);
  expect(framesOff('next')).toBeLessThan(0.3);
  expect([media().paused, media('next').seeks, media('next').playbackRate]).toEqual([true, [30], 1]);
});

test('where a film is long in coming at a cut, the music waits too, and both go on from there', async () => {
  open([film(1, 9, long), music()]);
  redraw(0);
  media().readyState = 0;
  play(0);
  await playFor(4);
  // The clock stops at frame 30, where the film begins. The music is paused and set to second 1,
  // so that both can go on from the same place.
  expect([session.frame, media('music').paused, media('music').seeks]).toEqual([30, true, [1]]);
  media().readyState = 4;
  await playFor(1);
  expect(session.frame).toBeGreaterThan(55);
  expect(Math.max(framesOff('clip'), framesOff('music'))).toBeLessThan(1);
  expect(media('music').seeks).toEqual([1]);
});

test('no sound begins while the clock waits for a picture', async () => {
  open([testClip('clip', { timing: { start: 0, end: 9 } }), music()]);
  // `complete` is what a picture still loading reports as false; here that, not a film, holds the
  // clock.
  const picture = Object.assign(media(), { complete: false });
  play(0);
  await playFor(1);
  expect(media('music').play).not.toHaveBeenCalled();
  picture.complete = true;
  await playFor(1);
  expect(session.frame).toBeGreaterThan(25);
  expect([framesOff('music') < 1, media('music').seeks]).toEqual([true, []]);
});

test.each<[string, (clips: Layer[]) => Layer[]]>([
  ['a film', (clips) => clips],
  ['a sound', (clips) => clips.map((clip) => ({ ...clip, src: WAV }))],
  ['parts in reverse order', (clips) => clips.reverse()],
])('the parts of a cut clip play on in one element: %s', async (_, order) => {
  // The third part lasts a single frame. Each part also begins in the file where the one before it
  // ended, which makes them one uninterrupted film.
  const cuts = [0, 1, 2, 2 + 1 / FPS, 4];
  const part = (id: string, index: number) => {
    const [start, end] = [cuts[index]!, cuts[index + 1]!];
    return film(start, end, { ...long, start: 30 + start, end: 30 + end }, id);
  };
  open(order(['first', 'next', 'short', 'last'].map(part)));
  for (const view of views.values()) view.mediaSrc = 'film';
  const element = media('first');
  redraw(0);
  play(0);
  await playFor(0.95);
  element.seeks = [];
  await playFor(0.5);
  expect(media('next')).toBe(element);
  // The views have exchanged elements: the first one now holds one that was never started.
  expect(media('first').play).not.toHaveBeenCalled();
  // On a slow page a part may be over before any frame of it was drawn.
  await playFor(1, 100);
  expect(media('last')).toBe(element);
  expect([element.seeks, element.paused, framesOff('last') < 1]).toEqual([[], false, true]);
});

test.each(['tracks', 'groups'])(
  'a film that lies on two %s goes on in its own elements where both are cut',
  async (rows) => {
    const during = (start: number, end: number) => ({ timing: { start, end } });
    const group = (row: string, id: string, start: number, end: number) =>
      testClip(id, { group: true, trackId: row, ...during(start, end) });
    const parts = (row: string) => {
      const halves = [film(0, 1, long, `${row}1`), film(1, 3, { ...long, start: 1 }, `${row}2`)];
      if (rows === 'tracks') return halves.map((clip) => ({ ...clip, trackId: row }));
      const groups = [group(row, `${row}-a`, 0, 1), group(row, `${row}-b`, 1, 3)];
      return [...groups, ...halves.map((clip, index) => ({ ...clip, groupId: groups[index]!.id }))];
    };
    // The first half of a third one has no other half.
    open([film(0, 1, long, 'half'), ...parts('back'), ...parts('front').reverse()]);
    // All clips now share one file, so only their row tells which half continues which. The front
    // pair is also in reverse order, and the lone half must stop instead of handing its element to
    // either row.
    for (const view of views.values()) view.mediaSrc = 'film';
    const elements = [media('back1'), media('front1')];
    redraw(0);
    play(0);
    await playFor(1.5);
    expect([media('back2') === elements[0], media('front2') === elements[1], media('half').paused]).toEqual([
      true,
      true,
      true,
    ]);
  },
);

test.each<Partial<VideoSettings>>([{ reverse: true }, { freeze: 1 }])(
  'a cut film whose next part is %j shows that part at once',
  async (how) => {
    open([film(0, 1, long), film(1, 3, { ...long, start: 1, end: 3, ...how }, 'next')]);
    for (const view of views.values()) view.mediaSrc = 'film';
    const next = media('next');
    redraw(0);
    play(0);
    await playFor(1.2);
    // Played backwards or frozen, the next part doesn't continue the running film and must keep
    // its own element.
    expect(media('next')).toBe(next);
  },
);

test('a film that is cut at the playhead while it plays goes on without a stop', async () => {
  open([film(0, 9, long)]);
  const element = media();
  redraw(0);
  play(0);
  await playFor(2);
  element.seeks = [];
  const { state, frame } = session;
  const cut = frame / FPS;
  const [whole] = state.layers;
  // Both halves meet at the same time in the project and in the film: for a cut at frame 60, the
  // first ends and the second starts at 2 seconds in both.
  state.layers = [
    { ...whole!, timing: { start: 0, end: cut }, video: { ...whole!.video!, end: cut } },
    { ...whole!, id: 'next', timing: { start: cut, end: 9 }, video: { ...whole!.video!, start: cut } },
  ];
  // As the stage does after an edit.
  for (const { id } of state.layers)
    views.set(id, freshView('clip', id === 'clip' ? element : new FakeMedia()));
  redraw(frame);
  expect(panels.media!.waiting).toBe(false);
  await playFor(0.5);
  expect(media('next')).toBe(element);
  expect([element.seeks, element.paused, framesOff('next') < 1]).toEqual([[], false, true]);
});

test('the later part of a cut film waits on the frame that its group shows first', () => {
  const member = { ...film(0, 8, { ...long, start: 20 }), groupId: 'group' };
  open([member, testClip('group', { group: true, timing: { start: 0, end: 8 } })]);
  layer('group').timing = { start: 2, end: 8 };
  panels.media!.sync(layer('clip'), views.get('clip')!, 0, false);
  // The group begins 2 seconds into its member, whose film starts at 20, so the first picture to
  // be seen is at 22 and not at 20.
  expect(media()).toMatchObject({ src: 'clip', seeks: [22] });
});

test('a clip that was about to begin stays still when playback stops', async () => {
  open([film(1, 4, long)]);
  redraw(0);
  play(0);
  await playFor(0.9);
  session.playing = false;
  redraw(session.frame);
  // Long enough for a start that was still scheduled to go off, had it not been cancelled.
  pass(1000);
  expect(media().play).not.toHaveBeenCalled();
});

test.each([
  ['the output repeats', film(0, 20, long), { output: { start: 0, end: 0.5 } }],
  ['a clip repeats on a busy machine', film(0, 20, { ...long, end: 0.5, loop: true }), {}],
])('where %s, each pass starts with one seek', async (_, clip, more) => {
  open([clip, music(20)], more);
  // Keeps a second element from being ready, so the one element has to seek back. In 1.9 seconds,
  // passes of half a second begin anew at 0.5, 1 and 1.5: three seeks.
  media().isCrowded = true;
  redraw(0);
  play(0);
  await playFor(1.9);
  expect(media().seeks).toHaveLength(3);
  expect(Math.max(framesOff('clip'), framesOff('music'))).toBeLessThan(1);
});

test.each([
  ['film', film(0, 20, { ...long, start: 3, end: 4, loop: true })],
  ['fast film', film(0, 20, { ...long, start: 3, end: 5, speed: 2, loop: true })],
  ['sound', { ...film(0, 20, { ...long, start: 3, end: 4, loop: true }), src: WAV }],
])('two elements take turns in a %s that repeats, and none seeks while it plays', async (_, clip) => {
  open([clip, music(20)]);
  redraw(0);
  play(0);
  await playFor(0.5);
  const elements = new Set<FakeMedia>();
  for (let tenth = 0; tenth < 35; tenth++) {
    elements.add(media());
    await playFor(0.1);
    expect(framesOff('clip')).toBeLessThan(1);
    expect([media().paused, media().seeking]).toEqual([false, false]);
  }
  // Several passes have gone by, so two means that the same pair alternates and no new element is
  // made for each pass.
  expect(elements.size).toBe(2);
});

test('the element of the next pass loads only while it is about to be needed', async () => {
  open([film(0, 20, { ...long, end: 8, loop: true })]);
  const next = () => views.get('clip')!.nextPass?.media as unknown as FakeMedia | undefined;
  redraw(0);
  play(0);
  await playFor(2.5);
  expect(next()).toBeUndefined();
  await playFor(1);
  expect(next()).toMatchObject({ src: 'clip', paused: true, seeks: [0] });
  // Stopped when the next pass is already under way.
  while (next()!.paused) await playFor(0.004, 4);
  session.playing = false;
  redraw(session.frame);
  expect([next()!.src, next()!.paused, media().paused]).toEqual(['', true, true]);
  play(session.frame);
  await playFor(0.5);
  expect(framesOff('clip')).toBeLessThan(1);
  expect([next()!.src, media().src]).toEqual(['', 'clip']);
});

test('a film whose seek was quicker than thought waits until it is due', async () => {
  open([film(0, 20, { ...long, end: 2, loop: true }), music(20)]);
  views.get('clip')!.seekCost = 110;
  media().isCrowded = true;
  redraw(0);
  play(0);
  await playFor(2.3);
  // The seek allows for 110 milliseconds but is over within one step of 4. The film then stands
  // about 0.1 seconds ahead and has to pause until the playhead gets there.
  expect(media().seeks).toEqual([expect.closeTo(0.11, 1)]);
  expect(framesOff('clip')).toBeLessThan(0.5);
  expect(media().paused).toBe(false);
});

test('a sound of one frame that repeats does not hurry the playhead', async () => {
  open([sound({ end: 1 / FPS, loop: true })]);
  redraw(0);
  play(0);
  await playFor(2);
  // Two seconds are 60 frames. A playhead that followed each repeat of such a short sound could
  // run past that.
  expect(session.frame).toBeLessThanOrEqual(60);
});

test('the playhead leaves a sound that stands still behind, and one that has ended does not begin again', async () => {
  open([music(20)]);
  redraw(0);
  play(0);
  await playFor(1);
  media('music').clock = 0;
  await playFor(0.3);
  // The music no longer moves, so the playhead has to go on by the page's clock instead of being
  // held at about frame 30.
  expect(session.frame).toBeGreaterThan(36);
  Object.assign(media('music'), { ended: true, paused: true });
  await playFor(0.1);
  expect(media('music').play).toHaveBeenCalledTimes(1);
});

test('a film played backwards is stepped in silence, and the stage draws each picture before the next one is sought', async () => {
  open([film(0, 10, { reverse: true, end: 10 })]);
  redraw(0);
  play(0);
  media().endSeek();
  redraw(30);
  // The next seek is put off to a microtask, so that the picture that has arrived can still be
  // drawn in this step.
  expect(media().seeking).toBe(false);
  await Promise.resolve();
  expect(media().seeks).toEqual([9.98, 8.98]);
  expect(media()).toMatchObject({ paused: true, muted: true });
});

test.each([false, true])(
  'a jump behind the end of a film’s source shows its last picture (playing: %s)',
  (isPlaying) => {
    open([film(0, 10, { end: 2, loop: false, muted: true })]);
    redraw(0);
    if (isPlaying) play(150);
    else redraw(150);
    pass(300);
    redraw(160);
    media().endSeek();
    redraw(170);
    // Frame 150 is at 5 seconds, but the film ends at 2, so its last picture, just before 2, is
    // sought once and kept on later redraws.
    expect(media()).toMatchObject({ preload: 'auto', paused: true, seeks: [1.98] });
  },
);

test('a clip sounds through the mixer from its first play on, else by its own volume', () => {
  const attached = new Set<string>();
  const calls: unknown[][] = [];
  const note =
    (name: string) =>
    (...args: unknown[]) =>
      void calls.push([name, ...args]);
  const mixer = {
    has: (id: string) => attached.has(id),
    attach: (id: string) => Boolean(attached.add(id)),
    delay: () => 0.07,
    setGain: note('gain'),
    setPan: note('pan'),
    setPitch: note('pitch'),
    setFx: note('fx'),
    setFxClock: note('clock'),
  } as unknown as PreviewMixer;
  open([sound({ volume: 2, pan: 0.5, fadeIn: 1, pitchKeys: [{ time: 0, pitch: 3 }] })]);
  panels.sound = { mixer } as never;
  redraw(45);
  // An element's volume can't exceed 1, so the clip's 2 is cut off here. The mixer isn't used yet
  // because nothing has played.
  expect(media().volume).toBe(1);
  expect(calls).toEqual([]);
  media().reach(0.5);
  // Frame 15 is halfway through the fade of one second, so the volume of 2 gives the gain of 1
  // expected below.
  play(15);
  expect(calls).toEqual([
    // It begins at its level, as in the film.
    ['gain', 'clip', 1, { smooth: false }],
    ['pan', 'clip', 0.5],
    ['pitch', 'clip', 3, { smooth: true }],
    ['fx', 'clip', null],
  ]);
  // It runs ahead by what the pitch processor is late.
  expect(media().seeks).toEqual([0.57]);
  layer('clip').visible = false;
  redraw(15);
  expect(media()).toMatchObject({ muted: true, volume: 1 });

  // A film's own sound has effects too, but keeps its pitch.
  const eq = {
    id: 'eq',
    clipId: 'clip',
    start: 0,
    end: 20,
    effect: { preset: 'eq', eqLow: 6 },
    enabled: true,
  };
  const effectTracks = [{ id: 'lane', name: 'lane', effects: [eq] }];
  open([film(0, 20, { pitchKeys: [{ time: 0, pitch: 3 }] })], {
    tracks: [{ id: 'clip', name: 'clip', kind: 'media', effectTracks }],
  });
  panels.sound = { mixer } as never;
  calls.length = 0;
  play(0);
  // The first two calls are gain and pan, as before.
  expect(calls.slice(2)).toEqual([
    ['pitch', 'clip', null, { smooth: true }],
    // On a little longer than the clip, which may go on in another part, but not for good.
    ['fx', 'clip', [expect.objectContaining({ type: 'eq', eqLow: 6, start: -1, end: 21 })]],
    ['clock', 'clip', 0],
  ]);
});

test.each<[string, Partial<VideoSettings>, number]>([
  ['its clip', {}, 20],
  ['its file', { duration: 10, loop: false }, 10],
])('an echo, and what is late in the pitch processor, ends with %s, as in the film', (_, video, end) => {
  open([sound(video)]);
  const setGain = vi.fn();
  const [has, delay, ignore] = [() => true, () => 0.07, () => {}];
  panels.sound = { mixer: { has, delay, setGain, setPan: ignore, setPitch: ignore, setFx: ignore } } as never;
  // The last frame of the sound still has full gain; one frame later it must go to 0. In the
  // second case that is frame 300, though the clip itself lasts until 600.
  play(end * FPS - 1);
  expect(setGain.mock.lastCall?.slice(0, 2)).toEqual(['clip', 1]);
  redraw(end * FPS);
  expect(setGain.mock.lastCall).toEqual(['clip', 0, { smooth: true }]);
});

test('a sound that ends before its clip fades out at its own end, as in the export', () => {
  open([sound({ duration: 10, loop: false, oneShot: true, fadeOut: 4 })]);
  redraw(9 * FPS);
  // One second of the four is left before the file ends at 10, hence a quarter. Counted from the
  // clip's end at 20, there would be no fade yet.
  expect(media().volume).toBeCloseTo(0.25);
});

test('clips wait for a mixer that was just made, which then holds nothing up', async () => {
  open([film(0, 20)]);
  const [has, delay, ignore] = [() => true, () => 0, () => {}];
  const mixer = {
    waking: true,
    has,
    delay,
    setGain: ignore,
    setPan: ignore,
    setPitch: ignore,
    setFx: ignore,
  };
  panels.sound = { mixer } as never;
  redraw(0);
  play(0);
  expect(panels.media!.waiting).toBe(true);
  expect(media().play).not.toHaveBeenCalled();
  // The wait then moves from the mixer to the elements: they are asked to play at once, but the
  // clock is held until their promises settle.
  mixer.waking = false;
  redraw(0);
  expect(media().play).toHaveBeenCalledTimes(1);
  await started();
  redraw(0);
  expect(panels.media!.waiting).toBe(false);
});

test('a browser that wants a click first stops playback and says so', async () => {
  open([film(0, 20)]);
  redraw(0);
  media().play.mockRejectedValue(new DOMException('No gesture', 'NotAllowedError'));
  play(0);
  // The refusal arrives through the rejected promise, after `play` has returned, so the stop can't
  // be checked right away.
  await vi.waitFor(() => expect(session.playing).toBe(false), 20_000);
  expect(messages.at(-1)).toBe('영상 재생을 시작하려면 재생 버튼을 눌러 주세요.');
});
