/*
 * Checks which playback records normalizeVideo completes, cleans or refuses, and which source
 * second videoSample and videoPreviewTime derive from a clip's own frame. Those two normalize
 * their argument themselves, so the cases can pass partial records and leave the rest to the
 * defaults, looping included.
 */
import { describe, expect, it } from 'vitest';
import { MAX_SECONDS } from '../base/limits.ts';
import { normalizeVideo, videoPreviewTime, videoSample } from './playback.ts';

const defaults = {
  duration: 10,
  fps: 30,
  start: 0,
  end: 10,
  speed: 1,
  loop: true,
  muted: true,
  volume: 1,
  hasAudio: true,
};

describe('the playback record', () => {
  it('has its defaults and a fixed order of keys', () => {
    const record = normalizeVideo({
      pitch: -12,
      freeze: 2,
      oneShot: true,
      reverse: true,
      alpha: true,
      fps: null,
      duration: 10,
    });
    // Entries are compared because toEqual on two objects ignores the order of keys. A null fps
    // falls back to 30, and oneShot is left out since a frozen clip does not keep it.
    expect(Object.entries(record)).toEqual(
      Object.entries({ ...defaults, alpha: true, reverse: true, freeze: 2, pitch: -12 }),
    );
  });

  // Bends are rounded to hundredths, so 0.004 vanishes while 0.005 stays as 0.01. Duck ranges are
  // rounded to thousandths, so 3 to 3.0004 has no length left and goes.
  it.each([
    ['fades of no length', { fadeIn: 0, fadeOut: 2 }, { fadeOut: 2 }],
    ['pan and pitch that round to nothing', { pan: 0.004, pitch: 0.004 }, {}],
    ['empty curves', { volumeKeys: [], pitchKeys: [] }, {}],
    [
      'straight shapes of a curve, and sorts it',
      {
        volumeKeys: [
          { time: 2, volume: 2, curve: 'linear', bend: 0.004 },
          { time: 1, volume: 0, bend: 0.005 },
        ],
      },
      {
        volumeKeys: [
          { time: 1, volume: 0, bend: 0.01 },
          { time: 2, volume: 2 },
        ],
      },
    ],
    [
      'ducked passages that round to nothing',
      {
        duck: {
          ranges: [
            [5.0004, 6],
            [1, 2, -6],
            [3, 3.0004],
          ],
        },
      },
      {
        duck: {
          amount: -12,
          attack: 0.3,
          release: 0.6,
          ranges: [
            [1, 2, -6],
            [5, 6],
          ],
        },
      },
    ],
  ])('drops %s', (_, fields, written) => {
    expect(normalizeVideo({ duration: 10, ...fields })).toEqual({ ...defaults, ...written });
  });

  it('takes an end that was rounded to beyond the file as its end', () => {
    // 6.966667 lies about 0.0000003 beyond 209 / 30, within the tolerated millionth. Without that
    // tolerance the end would exceed the duration and the record would be refused.
    expect(normalizeVideo({ duration: 209 / 30, end: 6.966667 }).end).toBe(209 / 30);
  });

  // The limits are exclusive where it matters: a freeze at 10 equals the default end and fails.
  // 'toString' must fail although every plain object inherits a property of that name.
  it.each([
    ['영상 길이 정보 오류', { duration: MAX_SECONDS + 1 }],
    ['역재생·프리즈 설정 오류', { freeze: 10 }],
    ['페이드 길이 오류', { fadeIn: 3600.5 }],
    ['볼륨 곡선 오류', { volumeKeys: Array.from({ length: 65 }, (_, time) => ({ time, volume: 1 })) }],
    ['볼륨 곡선 오류', { volumeKeys: [{ time: 0, volume: 2.1 }] }],
    ['음높이 곡선 오류', { pitchKeys: [{ time: 0, pitch: 1, curve: 'toString' }] }],
    ['덕킹 설정 오류', { duck: { ranges: [[1, 1]] } }],
    ['좌우 위치(팬) 오류', { pan: Number.NaN }],
    ['음높이는 -12~12 반음입니다', { pitch: 12.5 }],
    ['클립 재생 설정 오류', { oneShot: 1 }],
    ['영상 재생 설정 오류', { start: 3, end: 3 }],
    ['영상 재생 설정 오류', { end: 10.5 }],
  ])('refuses with "%s"', (message, fields) => {
    expect(() => normalizeVideo({ duration: 10, ...fields })).toThrow(message);
  });
});

describe('the source time of a clip frame', () => {
  // At 30 fps this plays source frames 30 to 60 at double speed, so one pass takes 15 frames.
  // Frame 16 loops to local frame 1, which is source frame 32; without a loop it stays at local
  // frame 14, source frame 58.
  const clip = { duration: 10, start: 1, end: 2, speed: 2 };
  it.each([
    ['loops', {}, 16, 32 / 30, false],
    ['stops at its last frame', { loop: false }, 16, 58 / 30, true],
    ['has not ended in its last frame', { loop: false }, 14, 58 / 30, false],
    ['runs backwards', { reverse: true }, 0, 59 / 30, false],
    ['runs backwards to its start', { reverse: true }, 14, 31 / 30, false],
    ['holds a frame', { freeze: 1.5, loop: false }, 99, 1.5, false],
    ['starts before the clip does', {}, -5, 1, false],
    ['is shorter than a frame', { start: 0, end: 0.01 }, 3, 0, false],
  ])('%s', (_, fields, frame, time, ended) => {
    const sample = videoSample(frame, 30, { ...clip, ...fields });
    expect(sample.time).toBeCloseTo(time, 9);
    expect(sample.ended).toBe(ended);
  });

  it('is that of the frame in which a reversed clip of less than a frame lies', () => {
    // The end, at frame 1447.75, would round down to 1447 and push the start back to 1446, a
    // picture outside the cut. A reversed clip therefore gets an end of at least 1448.
    const cut = { ...clip, duration: 60, start: 1447 / 30, end: 1447.75 / 30, loop: false, reverse: true };
    expect(videoSample(0, 30, cut)).toMatchObject({ time: 1447 / 30, clipFrames: 1 });
  });

  it('aims an element at the middle of the frame that the renderer picks', () => {
    const slow = { duration: 1, fps: 25 };
    // Each project frame advances 25 / 30 of a picture. The middle of frame 4 lies at 4.5 * 25 /
    // 30 = 3.75, hence picture 3.
    expect(videoPreviewTime(4, 30, slow)).toBeCloseTo(3 / 25 + 0.00001, 9);
    expect(videoPreviewTime(29, 30, slow)).toBeCloseTo(24 / 25 + 0.00001, 9);
  });
});

it('the part of a longer file is remembered until the clip plays something else', () => {
  const former = { start: 5, end: 8, instead: { start: 3, end: 6 } };
  const video = normalizeVideo({ duration: 6, start: 3, end: 6, former });
  expect(video.former).toEqual(former);
  // An end of 5 is a second away from the one in `instead`, far over the 0.05 allowed, so the
  // former part is dropped.
  expect(normalizeVideo({ ...video, end: 5 }).former).toBeUndefined();
});
