/*
 * Exports clips of a film whose pictures carry their own frame number, so that a wrong or stale
 * picture shows up as a wrong number. Many tests open a project's sources and readers, ask for
 * timeline frames in a telling order and read the number from the picture put in place, while the
 * report names the way it was read. Some replace a browser function to force a fallback; others
 * drive the store of past frames alone with hand-made scenes.
 */
import { afterAll, afterEach, beforeAll, describe, expect, test, vi } from 'vitest';
import { PNG, savable } from '#core/document/testing.ts';
import { sceneFrame } from '#core/frame/scene.ts';
import type { FrameScene } from '#core/frame/types.ts';
import { forgetMedia, registerLocalMedia, registerMedia, registerRemote } from '#core/media/media-store.ts';
import type { FrameStreamRequest, LocalAdapter } from '#core/media/types.ts';
import type { Layer, Project } from '#core/records/project.ts';
import type { FrameElement } from '../gpu/frame-source.ts';
import { browserVideo } from '../media/browser-import.ts';
import { coverFile } from '../media/kept-files.ts';
import { FILM_HEIGHT, FILM_WIDTH, numberedFilm, numberIn } from '../media/testing/numbered-film.ts';
import { type ClipSources, loadSources, noSources } from './clip-sources.ts';
import { type FrameCounts, noFrameCounts } from './export-report.ts';
import { disposeSources, seekVideos } from './frame-sources.ts';
import { openFrameStage } from './frame-stage.ts';
import { originalFrames } from './original-frames.ts';
import { createTemporalSources } from './temporal-sources.ts';

const size = { width: FILM_WIDTH, height: FILM_HEIGHT };
let film: File;
let src: string;
let close: (() => Promise<void>) | null = null;

beforeAll(async () => {
  film = await numberedFilm({ frames: 150, fps: '30' });
  src = registerMedia(film);
});
afterAll(() => forgetMedia([]));
afterEach(async () => {
  // The sources go while the test's spies are still in place. The reset to null keeps a later test
  // that opens nothing from disposing them again.
  await close?.();
  close = null;
  vi.restoreAllMocks();
});

/**
 * By default 120 frames at 30 fps, the first 4 of the film's 5 seconds, so timeline frame n shows
 * film frame n. `clip.video` is merged field by field and keeps the other defaults, while a field
 * of `more` replaces the whole one, `layers` included.
 */
function project(clip: Partial<Layer>, more: Partial<Project> = {}): Project {
  const video = { duration: 5, fps: 30, ...clip.video };
  const layer = { id: 'film', src, dimensions: size, ...clip, video };
  return savable({ ...size, fps: 30, durationInFrames: 120, layers: [layer], ...more } as unknown as Project);
}

/**
 * Loading comes first because the readers are set up on what it put into `sources`. `close` holds
 * one clean-up, so a test may open one project. `show` brings the pictures into place without
 * drawing; they are looked up in `sources` afterwards.
 */
async function open(
  of: Project,
): Promise<{ sources: ClipSources; report: FrameCounts; show(frame: number): Promise<FrameScene> }> {
  const [sources, report] = [noSources(), noFrameCounts()];
  await loadSources(of, sources);
  const stop = await originalFrames(sources, { report });
  close = () => disposeSources(sources, stop);
  return {
    sources,
    report,
    async show(frame) {
      const scene = sceneFrame(of, frame);
      await seekVideos(scene, sources);
      return scene;
    },
  };
}

const numberOf = (element: FrameElement | undefined) => numberIn(element!);
const shownNumber = ({ pictures }: ClipSources) => numberOf(pictures.get('film')?.element);

test('a decoder that breaks gives way to the seeking of the element', async () => {
  const { sources, report, show } = await open(project({}));
  await show(10);
  expect([await shownNumber(sources), report.clips[0]!.path]).toEqual([10, 'webcodecs']);
  // Frame 10 is in place, so the break hits a decoder that has worked. Frames 60 and 61 both come
  // from seeking, yet one failure is counted: the decoder is not tried again for 61.
  vi.spyOn(VideoDecoder.prototype, 'decode').mockImplementation(() => {
    throw new Error('decoder broke');
  });
  for (const frame of [60, 61]) {
    await show(frame);
    expect(await shownNumber(sources)).toBe(frame);
  }
  expect(report).toMatchObject({
    clips: [{ id: 'film', path: 'video-seek', reason: 'decoder broke', decoder: null }],
    decoderOpens: 1,
    decoderFailures: 1,
    sequenceFrames: 1,
    fallbackFrames: 2,
  });
});

test('an element that stays at an old picture gives way to the engine', async () => {
  const encode = ['-c:v', 'libvpx', '-deadline', 'realtime', '-b:v', '2M'];
  const webm = registerMedia(await numberedFilm({ frames: 100, fps: '30', name: 'film.webm', encode }));
  const { sources, show } = await open(project({ src: webm }));
  await show(10);
  // The picture is the player itself, so this film is read by seeking its element, which the rest
  // of the test relies on.
  expect([numberOf(sources.pictures.get('film')?.element), sources.videos.get('film')?.player]).toEqual([
    10,
    sources.pictures.get('film')?.element,
  ]);
  const { get, set } = Object.getOwnPropertyDescriptor(HTMLMediaElement.prototype, 'currentTime')!;
  // Each seek now goes to where the element already is, so the picture stays. Once `seekVideo`
  // calls that inexact, `soughtFrame` marks the clip and turns to `clip.exact`; 61 and 99 then go
  // there without another seek.
  vi.spyOn(HTMLMediaElement.prototype, 'currentTime', 'set').mockImplementation(function (
    this: HTMLMediaElement,
  ) {
    set!.call(this, get!.call(this));
  });
  let now = 0;
  // Each reading of the clock is 600 ms later than the last, so a limit measured by it passes
  // within a few readings.
  vi.spyOn(performance, 'now').mockImplementation(() => (now += 600));
  for (const frame of [60, 61, 99]) {
    await show(frame);
    expect(await shownNumber(sources)).toBe(frame);
  }
});

// The timeline runs at 30 fps in both cases. Its frame 95 starts at 3.167 s, which is 94.9 frames
// into a film at 29.97 fps, and still has to show 95; cutting the fraction off would give 94.
test.each([
  ['30000/1001', 29.97],
  ['30', 30],
])('a transparent film at %s is read from its original, in batches', async (rate, fps) => {
  const encode = ['-c:v', 'prores_ks', '-profile:v', '4444', '-pix_fmt', 'yuva444p10le'];
  // With a sound beside them FFmpeg fills a gap before the first picture.
  const inputs = ['-f', 'lavfi', '-i', 'sine=d=3'];
  const original = await numberedFilm({ frames: 100, fps: rate, name: 'clear.mov', encode, inputs });
  const originalSrc = registerMedia(new Blob([original], { type: 'video/quicktime' }));
  const video = { duration: 100 / fps, fps, alpha: true } as Layer['video'];
  const { sources, report, show } = await open(project({ originalSrc, ...(video && { video }) }));
  for (const frame of [0, 29, 30, 31, 95, 3]) {
    await show(frame);
    expect(await shownNumber(sources)).toBe(frame);
  }
  expect(report.clips[0]).toMatchObject({ path: 'local-frame', reason: 'alpha' });
});

test('a film that names its colours in part is shown in those that its copy names', async () => {
  // The filter names the film's matrix and leaves its primaries and transfer open.
  const encode = ['-vf', 'setparams=colorspace=bt709', '-c:v', 'libx264', '-preset', 'ultrafast'];
  const original = await numberedFilm({ frames: 30, fps: '30', encode });
  const { src: copy } = await browserVideo(original, 'mp4');
  const { sources, show } = await open(project({ src: copy, originalSrc: registerMedia(original) }));
  await show(10);
  expect(sources.pictures.get('film')?.element).toMatchObject({ colorSpace: { matrix: 'bt709' } });
});

test('of a film whose file is lost the copy is exported, not what stands in its place', async () => {
  const originalSrc = registerMedia(new Blob(['lost'], { type: 'video/mp4' }));
  // The cover has 20 frames and ends at 19, so number 60 can come from the copy alone.
  coverFile(originalSrc, await numberedFilm({ frames: 20, fps: '30' }));
  const { sources, show } = await open(project({ originalSrc }));
  await show(60);
  expect(await shownNumber(sources)).toBe(60);
});

/** A desktop that streams frames which carry their number, and counts what it is asked for. */
function desktop(frames: number) {
  const { width, height } = size;
  // Bit i of the number fills the strip of 16 pixels at i, white for 1 and black for 0, with alpha
  // left at 255. Frame 5 is binary 101: strips 0 and 2 are white, the others black.
  const frame = (number: number) => {
    const data = new Uint8Array(width * height * 4).fill(255);
    for (let at = 0; at < width * height; at++) {
      const value = (number >> Math.floor((at % width) / 16)) & 1 ? 255 : 0;
      data.fill(value, at * 4, at * 4 + 3);
    }
    return data;
  };
  const streams: number[] = [];
  const singles: number[] = [];
  // Looked at on each stream request, so a test can end streaming halfway while single frames go
  // on working.
  const service = { isGone: false };
  const adapter = {
    path: 'media/film.mov',
    async frame({ time }: { time: number }) {
      singles.push(Math.floor(time * 30));
      return frame(Math.floor(time * 30)).buffer;
    },
    async frames({ start }: FrameStreamRequest) {
      if (service.isGone) throw new Error('service gone');
      // Picks the first frame that begins after `start`: 1.5 frames in gives round(2) = 2. A start
      // of 0 would round 0.5 up to 1 and skip the first picture, hence the line below.
      let next = Math.max(0, Math.round(start * 30 + 0.5));
      if (start === 0) next = 0;
      streams.push(next);
      // Each pull sends one frame in two pieces. The first has 1001 bytes, 250 pixels and one byte
      // more, so the reader has to join a pixel across them.
      const body = new ReadableStream({
        pull(controller) {
          if (next === frames) return controller.close();
          // Pieces that end anywhere.
          const data = frame(next++);
          controller.enqueue(data.slice(0, 1001));
          controller.enqueue(data.slice(1001));
        },
      });
      return { body };
    },
  };
  return { adapter: adapter as unknown as LocalAdapter, streams, singles, service };
}

test('the desktop streams frames forward; a jump or a failure opens anew', async () => {
  const address = registerRemote('http://localhost/film.mov', { type: 'video/mp4', size: 1 });
  const { adapter, streams, singles, service } = desktop(150);
  registerLocalMedia(address, adapter);
  vi.spyOn(window, 'fetch').mockRejectedValue(new Error('no ranges'));
  const { sources, report, show } = await open(project({ src: address }));
  for (const frame of [0, 1, 2, 9, 4, 64, 2]) {
    await show(frame);
    expect(await shownNumber(sources), `frame ${frame}`).toBe(frame);
  }
  // The stream from 0 serves 0, 1, 2 and 9; 4 lies behind 9 yet needs no new stream, and 64 is
  // reached by reading on. Going back to 2 opens the second stream, at 2.
  expect([streams, singles]).toEqual([[0, 2], []]);
  expect(report.clips[0]).toMatchObject({ path: 'local-stream' });

  service.isGone = true;
  // Frame 1 lies before the start of the open stream, so a new one is asked for and refused, and
  // the call for single frames takes over.
  await show(1);
  expect([await shownNumber(sources), singles, report.clips[0]!.path]).toEqual([1, [1], 'local-frame']);
});

test.each(['reads on', 'breaks on its way back'])(
  'an echo gets the very pictures that were, as long as it is shown; the decoder %s',
  async (fate) => {
    if (fate !== 'reads on') {
      vi.spyOn(VideoDecoder.prototype, 'reset').mockImplementation(() => {
        throw new Error('decoder broke');
      });
    }
    const effect = { preset: 'trail', trailCount: 2, trailGap: 0.2 };
    const lane = { id: 'lane', name: 'b', effects: [{ id: 'echo', start: 0, end: 2, effect }] };
    const tracks = [{ id: 'track-1', name: 'a', effectTracks: [lane] }] as unknown as Project['tracks'];
    const { sources, show } = await open(project({ trackId: 'track-1' }, { ...(tracks && { tracks }) }));
    const scene = await show(40);
    const echoes = scene.layers.filter(({ afterimage }) => afterimage);
    // A gap of 0.2 s is 6 frames at 30 fps, so the copies show 40 - 12 = 28 and 40 - 6 = 34, the
    // oldest first.
    expect(await Promise.all(echoes.map(({ id }) => numberOf(sources.pictures.get(id)?.element)))).toEqual([
      28, 34,
    ]);
    expect(await shownNumber(sources)).toBe(40);
    // Frame 100 is at 3.33 s, past the effect's end at 2 s, so `seekVideos` removes the pictures
    // of the echoes.
    await show(100);
    expect([...sources.pictures.keys()]).toEqual(['film']);
  },
);

test('a clip that left the picture lets its decoder and element go', async () => {
  const timing = { start: 0, end: 1 };
  const { sources, show } = await open(project({ timing }));
  const closed = vi.spyOn(VideoDecoder.prototype, 'close');
  await show(10);
  expect(sources.pictures.size).toBe(1);
  // Frame 50 is at 1.67 s and the clip ends at 1 s, so `seekVideos` lets it go. The clip stays
  // listed in `sources.videos`, which is why frame 20 can open it again.
  await show(50);
  expect([sources.pictures.size, closed.mock.calls.length]).toEqual([0, 1]);
  await show(20);
  expect(await shownNumber(sources)).toBe(20);
});

test('what left a trailing group before the output range still follows it', async () => {
  const group = { id: 'group', src: PNG, dimensions: size, group: true, timing: { start: 0, end: 3 } };
  const effect = { preset: 'trail', trailCount: 1, trailGap: 0.1 };
  const effects = [{ id: 'trail', clipId: 'group', start: 0, end: 3, effect, enabled: true }];
  const member = { id: 'film', src, dimensions: size, groupId: 'group', video: { duration: 5, fps: 30 } };
  // The film ends at 1 s, where the output begins, but its group goes on to 3 s and trails by 0.1
  // s, or 3 frames. At frame 31, counted from the start of the timeline, the copy shows 28.
  const of = project({}, {
    layers: [group, { ...member, timing: { start: 0, end: 1 } }] as unknown as Layer[],
    tracks: [
      { id: 'group', name: 'group', kind: 'media', effectTracks: [{ id: 'lane', name: 'lane', effects }] },
    ],
    output: { start: 1, end: 2 },
  } as unknown as Partial<Project>);
  const { sources, show } = await open(of);
  await show(31);
  expect(await numberOf(sources.pictures.get('film#trail-trail-1')?.element)).toBe(28);
});

test('the echo of a film that was cut goes on where the output range begins at the cut', async () => {
  const effect = { preset: 'trail', trailCount: 1, trailGap: 0.1 };
  // The second part starts 1 s into the film, so both together play it without a break. `motion`
  // gives the seconds before and after each part: 0 and 1 for the first, 1 and 0 for the second.
  const part = (id: string, start: number) => ({
    film: {
      ...{ id, src, dimensions: size, trackId: 'films', timing: { start, end: start + 1 } },
      video: { duration: 5, fps: 30, start },
    },
    echo: {
      id: `echo-${id}`,
      clipId: id,
      start,
      end: start + 1,
      effect,
      motion: { before: start, after: 1 - start },
    },
  });
  const parts = [part('first', 0), part('second', 1)];
  const effectTracks = [{ id: 'lane', name: 'lane', effects: parts.map(({ echo }) => echo) }];
  const of = project({}, {
    layers: parts.map((each) => each.film),
    tracks: [{ id: 'films', name: 'films', kind: 'media', effectTracks }],
    output: { start: 1, end: 2 },
  } as unknown as Partial<Project>);
  const { sources, show } = await open(of);
  await show(31);
  // Frame 31 - 3 = 28 belongs to the first part, so the picture is kept under the id of `first`,
  // although the effect is that of `second`.
  expect(await numberOf(sources.pictures.get('first#trail-echo-second-1')?.element)).toBe(28);
});

test('a stage that was canceled while its readers opened leaves no graphics context behind', async () => {
  const canvas = new OffscreenCanvas(FILM_WIDTH, FILM_HEIGHT);
  const cancel = new AbortController();
  // This phase is announced after loading and before the readers open, so the abort lands between
  // the two, with the compositor already made.
  const onPhase = (phase: string) => phase === 'source-decoders' && cancel.abort();
  const opened = openFrameStage(project({}), { canvas, signal: cancel.signal, onPhase });
  await expect(opened).rejects.toThrow(cancel.signal.reason);
  // A canvas returns its existing context when asked for the same type, so this is the one the
  // stage used. Opening disposes of the compositor when it fails.
  expect(canvas.getContext('webgl2')!.isContextLost()).toBe(true);
});

/**
 * Past copies alone, one for each video time in seconds. `originId` ties them to the entry `film`
 * in the sources, and the id ends in the time, so a copy can be looked up by it.
 */
const pastScene = (...times: number[]): FrameScene => ({
  ...size,
  layers: times.map((videoTime) => ({
    ...{ id: `film#trail-${videoTime}`, originId: 'film', afterimage: true, videoTime },
    ...{ ...size, opacity: 1, warps: [], matrix: [1, 0, 0, 1, 0, 0] },
    ...{ content: { x: 0, y: 0, ...size }, region: { x: 0, y: 0, ...size } },
  })),
});

test('past frames of a playing element come from a player of their own, and the oldest make room', async () => {
  const video = document.createElement('video');
  video.src = src;
  await new Promise((resolve) => {
    video.onloadeddata = resolve;
  });
  // Room for two frames. The times lie a little inside a frame: 1.01 s is 30.3 frames and shows
  // 30, 2.01 s shows 60.
  const cache = createTemporalSources({ maxFrames: 2 });
  const sources = new Map([['film', { element: video as FrameElement, video: true }]]);
  await cache.prepare(pastScene(1.01, 2.01), sources);
  expect(await numberOf(sources.get('film#trail-1.01')?.element)).toBe(30);
  expect([await numberOf(sources.get('film#trail-2.01')?.element), video.currentTime]).toEqual([60, 0]);

  await cache.prepare(pastScene(3.01), sources);
  const fresh = new Map([['film', { element: video as FrameElement, video: true }]]);
  // `attach` fills a new map from what the cache still holds. The frame of 1.01 was the oldest and
  // went when 3.01 came.
  cache.attach(pastScene(1.01, 2.01, 3.01), fresh);
  expect([...fresh.keys()]).toEqual(['film', 'film#trail-2.01', 'film#trail-3.01']);

  // Not awaited, so that the cache is disposed while the frame is still being read; the promise
  // has to fail and not hang.
  const late = cache.prepare(pastScene(4.01), sources);
  cache.dispose();
  await expect(late).rejects.toThrow(/Superseded|decode failed/);
});

test('past frames of a film that is loaded no more come from where it lies, unless it is about to show', async () => {
  const cache = createTemporalSources();
  // The element has no source of its own, so a past frame has to be read from `address`.
  const film = { element: document.createElement('video') as FrameElement, video: true, address: src };
  const sources = new Map([['film', film]]);
  const [shown] = pastScene(1.01).layers;
  const { layers } = pastScene(1.01);
  await cache.prepare(
    { ...size, layers: [...layers, { ...shown!, id: 'film', afterimage: undefined }] },
    sources,
  );
  expect([...sources.keys()]).toEqual(['film']);
  await cache.prepare({ ...size, layers }, sources);
  expect(await numberOf(sources.get('film#trail-1.01')?.element)).toBe(30);
  cache.dispose();
});

describe('the export of a trail asks for each frame of its film once', () => {
  // Planar frames take 1.5 bytes a pixel here. `original` records each time it is asked for, and
  // `asked` lists them in order.
  function filmOf(width: number, height: number) {
    const frame = () => ({
      ...{ width, height, planes: new Uint8Array(width * height * 1.5) },
      ...{ colorSpace: { matrix: null, fullRange: null }, close: () => {} },
    });
    const original = vi.fn(async (_time: number) => frame());
    const sources = new Map([['film', { element: frame() as FrameElement, video: true, original }]]);
    return { sources, asked: () => original.mock.calls.flat() };
  }

  test('in full HD', async () => {
    const { sources, asked } = filmOf(1920, 1080);
    const cache = createTemporalSources();
    for (const shown of [20, 21, 22]) {
      // Eight copies, 2 apart: 4 to 18 for 20, 5 to 19 for 21, 6 to 20 for 22. The first two
      // rounds ask for 16 different times; the third finds seven of its eight kept and asks for 20
      // alone.
      const past = Array.from({ length: 8 }, (_, copy) => shown - 2 * (8 - copy));
      await cache.prepare(pastScene(...past), sources);
    }
    expect(asked().slice(16)).toEqual([20]);
    cache.dispose();
  });

  test('also where its copies lie far behind it', async () => {
    const { sources, asked } = filmOf(2, 2);
    const cache = createTemporalSources();
    for (let shown = 12; shown < 20; shown++) {
      const [film] = pastScene(shown).layers;
      // Rounds 12 to 17 ask for three times each, 18 in all, beginning with 0, 6 and 12. Round 18
      // needs 6 and 12 again, both read in the first round, so the film's own frame has to be kept
      // for its later copies, and 18 alone is new.
      const { layers } = pastScene(shown - 12, shown - 6);
      const own = { ...film!, id: 'film', originId: undefined, afterimage: undefined };
      await cache.prepare({ ...size, layers: [...layers, own] }, sources);
    }
    expect(asked().slice(18)).toEqual([18, 19]);
    cache.dispose();
  });
});
