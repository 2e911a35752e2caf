/*
 * Runs the waiting, seeking and error reporting of video elements against real films in a browser.
 * One film of 30 pictures, a second long, is made once and shared through `source`, while
 * `recorded` collects every diagnostic as its event and phase. That mock is not cleared between
 * tests, so the test that compares its exact calls relies on the ones before it having recorded
 * nothing.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { configureDiagnostics } from '../kit/diagnostics/runtime-diagnostics.ts';
import { numberedFilm, numberIn } from './testing/numbered-film.ts';
import { isDamaged, releaseVideo, seekVideo, videoFrameError, waitVideo } from './video-lifecycle.ts';

let source: string;
const recorded = vi.fn();
beforeAll(async () => {
  source = URL.createObjectURL(await numberedFilm({ frames: 30, fps: '30' }));
  configureDiagnostics({
    write: ({ event, details }) => recorded(event, (details as { phase: string }).phase),
  });
});
afterAll(() => configureDiagnostics());

/**
 * The source is set inside `action`, so that the listeners are there before loading starts. The
 * default `src` is read at each call, after `beforeAll` has filled it.
 */
function loaded(video = document.createElement('video'), src = source) {
  const action = () => {
    video.src = src;
  };
  return waitVideo(video, 'loadeddata', { action }).then(() => video);
}

test('waits for loading and seeking, and not for what is already there', async () => {
  const video = await loaded();
  // Nothing is started here, so no event is to come: both waits must settle from `readyState` and
  // `seeking` alone. The short time-out turns a missed case into a quick failure.
  await waitVideo(video, 'loadeddata', { timeout: 50 });
  await waitVideo(video, 'seeked', { timeout: 50 });
  const seek = () => {
    video.currentTime = 0.5;
  };
  await waitVideo(video, 'seeked', { action: seek });
  expect([video.currentTime, video.seeking]).toEqual([0.5, false]);
  releaseVideo(video);
  expect([video.hasAttribute('src'), video.readyState]).toEqual([false, 0]);
  releaseVideo(null);
});

// At 30 a second, picture 2 is due at 0.066667 s but is stored as 0.067 s in whole milliseconds. A
// seek to the exact time would still show picture 1, which is why `seekVideo` aims a little later
// when it knows the rate.
test.each([30, 60, 30000 / 1001])(
  'films that count in thousandths of a second show the wanted picture: %d a second',
  async (fps) => {
    const encode = ['-c:v', 'libvpx', '-deadline', 'realtime', '-b:v', '2M'];
    const film = await numberedFilm({ frames: 12, fps: String(fps), name: 'film.webm', encode });
    const video = await loaded(undefined, URL.createObjectURL(film));
    const frames = [0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 5, 4];
    const shown: number[] = [];
    for (const frame of frames) {
      await seekVideo(video, frame / fps + 0.00001, { fps });
      shown.push(numberIn(video));
    }
    expect(shown).toEqual(frames);
    releaseVideo(video);
  },
);

// Each list scripts what successive looks at the element find, in seconds, with null for no
// picture. The first entry goes to the look before the seek. In the second case 0.474 is 0.026 s
// before the wanted 0.5, more than the 0.6 / 30 = 0.02 s allowed at a known rate, so it counts as
// the old picture; the 0.9 used without a rate would give 0.03 and accept it.
test.each([
  ['however late it comes', [null, 0, null, null, 3, 0.5]],
  ['also where the one before began late', [0.474, 0.474, 0.5]],
])('a seek waits for its picture, %s', async (_, late) => {
  const video = await loaded();
  let now = 0;
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now);
  class LateFrame {
    readonly timestamp: number;
    constructor() {
      // Each look costs a busy browser more than half a second.
      now += 600;
      const seconds = late.shift();
      if (seconds == null) throw new DOMException('no picture yet', 'InvalidStateError');
      this.timestamp = seconds * 1e6;
    }
    close() {}
  }
  vi.stubGlobal('VideoFrame', LateFrame);
  await seekVideo(video, 0.5, { fps: 30 });
  vi.unstubAllGlobals();
  clock.mockRestore();
  // An entry left over would mean that the seek settled before its right picture came.
  expect(late).toEqual([]);
  releaseVideo(video);
});

test('a time-out and an element error are told and recorded; an abort is neither', async () => {
  const idle = document.createElement('video');
  await expect(waitVideo(idle, 'loadeddata', { timeout: 10 })).rejects.toMatchObject({
    code: 'MEDIA_FRAME_TIMEOUT',
    media: { readyState: 0 },
  });
  const action = () => {
    idle.src = URL.createObjectURL(new Blob(['no film'], { type: 'video/mp4' }));
  };
  await expect(waitVideo(idle, 'loadeddata', { action })).rejects.toMatchObject({
    code: 'MEDIA_FRAME_FAILED',
  });
  // The whole list is compared, so a wait that records twice, or under the wrong event, fails here
  // too.
  expect(recorded.mock.calls).toEqual([
    ['media.frame-wait', 'loadeddata'],
    ['media.frame-error', 'loadeddata'],
  ]);

  const untouched = vi.fn();
  const given = AbortSignal.abort();
  // A signal that is already aborted ends the wait before `action` runs, and the rejection is the
  // signal's own reason, not a new error.
  await expect(waitVideo(idle, 'seeked', { signal: given, action: untouched })).rejects.toBe(given.reason);
  const failing = () => {
    throw new Error('own fault');
  };
  await expect(waitVideo(idle, 'seeked', { action: failing })).rejects.toThrow('own fault');
  expect([untouched, recorded].map((mock) => mock.mock.calls.length)).toEqual([0, 2]);
});

test('only what the browser says of the bytes is damage, never a late, moved or unwanted file', async () => {
  const address = URL.createObjectURL(new Blob(['no film'], { type: 'video/mp4' }));
  const damaged = loaded(undefined, address);
  await expect(damaged.catch(isDamaged)).resolves.toBe(true);
  // Revoked only after the first wait has failed on the bytes. The same address then stands for a
  // file that has gone, which also raises an element error but must not count as damage.
  URL.revokeObjectURL(address);
  const others = [
    loaded(undefined, address),
    waitVideo(document.createElement('video'), 'loadeddata', { timeout: 10 }),
    waitVideo(document.createElement('video'), 'loadeddata', { signal: AbortSignal.abort() }),
  ];
  expect(await Promise.all(others.map((wait) => wait.catch(isDamaged)))).toEqual([false, false, false]);
});

test('the error of a clip names the clip and keeps a cancellation as it is', () => {
  const clip = { id: 'layer-1', src: 'blob:1', originalSrc: 'media/a.mov' };
  const late = Object.assign(new Error('late'), { code: 'MEDIA_FRAME_TIMEOUT', media: { seeking: true } });
  expect(videoFrameError(late, clip, 'seeked', { time: 2 })).toMatchObject({
    message: 'late',
    code: 'MEDIA_FRAME_TIMEOUT',
    diagnostic: {
      path: 'layers.layer-1',
      source: 'media/a.mov',
      phase: 'seeked',
      media: { seeking: true },
      time: 2,
    },
  });
  // An error without a code of its own is reported as a failed frame.
  expect(videoFrameError(new Error('odd'), clip, 'frame')).toMatchObject({ code: 'MEDIA_FRAME_FAILED' });
  const abort = new DOMException('Aborted', 'AbortError');
  expect(videoFrameError(abort, clip, 'frame')).toBe(abort);
});
