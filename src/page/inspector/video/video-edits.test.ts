/*
 * Checks how an edit to a clip's playback settings reaches its place on the timeline, its effects
 * and volume curve, and what the video tab shows. The tests build a small project in the shared
 * session, mostly through `open`, then change it with `changeVideo` or `fitDisplay` and read the
 * result back from the session. Since that session is shared, a test has to open its own project
 * before it looks up a layer.
 */
import { expect, test } from 'vitest';
import { MP4 } from '#core/document/testing.ts';
import { changeVideo } from '#core/edits/change-video.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import type { EffectSegment } from '#core/records/effects.ts';
import type { VideoSettings } from '#core/records/project.ts';
import { session } from '../../session/session.ts';
import { clip, layer, openProject, track } from '../../session/testing.ts';
import { fitDisplay, trimFrame, typedEnd } from './video-edits.ts';
import { videoStates, videoUsage } from './video-values.ts';

const film: VideoSettings = {
  duration: 10,
  fps: 30,
  start: 0,
  end: 10,
  speed: 1,
  loop: false,
  muted: false,
  volume: 1,
  hasAudio: true,
};

/**
 * `end` is where the first clip stops on the timeline, while `video.end` is where its source is
 * trimmed, so the two can disagree on purpose. The second clip starts right there on the same
 * track and lasts 2 seconds, which makes any shift visible.
 */
function open(video: Partial<VideoSettings> = {}, end = 10): void {
  openProject([
    clip('a', 0, end, { src: MP4, video: { ...film, ...video } }),
    clip('b', end, end + 2, { src: MP4, trackId: 'a', video: { ...film } }),
  ]);
}

const times = () => ['a', 'b'].map((id) => [layer(id).timing!.start, layer(id).timing!.end]);

test('a clip that plays once follows its speed, and later clips follow it', () => {
  open();
  // Ten seconds of source at double speed take 5, so the second clip moves from 10 to 5 and keeps
  // its 2 seconds.
  changeVideo(session.state, 'a', { speed: 2 });
  expect(times()).toEqual([
    [0, 5],
    [5, 7],
  ]);
  // A refused speed must leave the clip as it was, here at 2.
  expect(() => changeVideo(session.state, 'a', { speed: 9 })).toThrow('영상 재생 설정 오류');
  expect(layer('a').video!.speed).toBe(2);
});

test('effects and sound curves stay with what they were made for', () => {
  open({ volumeKeys: [{ time: 6, volume: 0.5 }] });
  const lane = { id: 'lane', name: 'lane', effects: [] as EffectSegment[] };
  track('a').effectTracks = [lane];
  for (const [id, preset, start, end] of [
    ['early', 'blur', 1, 2],
    ['late', 'blur', 6, 8],
    ['out', 'exit', 9, 10],
  ] as const) {
    lane.effects.push({ id, clipId: 'a', start, end, effect: presetEffect(preset), enabled: true });
  }
  // A source time t now plays at (t - 4) / 2. The late blur goes from 6–8 to 1–2, the volume key
  // from 6 to 1, and the early blur falls into the part cut off. The exit effect is tied to the
  // clip's end instead: the clip lasts 3 seconds, so it keeps its one second at 2–3.
  changeVideo(session.state, 'a', { start: 4, speed: 2 });
  expect(lane.effects.map(({ id, start, end }) => [id, start, end])).toEqual([
    ['late', 1, 2],
    ['out', 2, 3],
  ]);
  expect(layer('a').video!.volumeKeys).toEqual([{ time: 1, volume: 0.5 }]);
});

test('a looping clip keeps its length until looping ends', () => {
  open({ loop: true, end: 4 }, 12);
  // One pass shrinks from 4 to 2 seconds, but a loop fills whatever length is shown. Only when
  // looping ends does the clip shrink to that single pass and pull the next one along.
  changeVideo(session.state, 'a', { speed: 2 });
  expect(times()[0]).toEqual([0, 12]);
  changeVideo(session.state, 'a', { loop: false });
  expect(times()).toEqual([
    [0, 2],
    [2, 4],
  ]);
});

test('fitting the display moves no other clip and lengthens the timeline', () => {
  open({ end: 4 }, 2);
  // The first clip grows to 4 seconds and overlaps the second, which stays at 2.
  fitDisplay(session.state, layer('a'));
  expect(times()).toEqual([
    [0, 4],
    [2, 4],
  ]);
  // Sixty frames are 2 seconds at 30 fps, too short for the fitted clip, so the project has to
  // grow to 120.
  session.state.durationInFrames = 60;
  fitDisplay(session.state, layer('a'));
  expect(session.state.durationInFrames).toBe(120);
  const edges = () =>
    (['start', 'end'] as const).map((edge) => trimFrame(session.state, layer('a'), edge, 120));
  expect(edges()).toEqual([0, 119]);
  // Backwards, the source's start is seen on the clip's last frame, so the edges swap.
  layer('a').video!.reverse = true;
  expect(edges()).toEqual([119, 0]);
});

test('after a change of the frame rate a clip that lasts as long as it plays keeps its last frame', () => {
  // These times lie on frames of 24 fps but not of 25 or 60. The clip lasts exactly as long as its
  // source plays, so fitting must return them unrounded. At 60 fps the start falls on 122.5, whose
  // nearest frame is taken as 123.
  const [start, end] = [49 / 24, 106 / 24];
  openProject([clip('a', start, end, { src: MP4, video: { ...film, end: end - start } })], { fps: 60 });
  session.state.fps = 25;
  fitDisplay(session.state, layer('a'));
  expect(layer('a').timing).toEqual({ start, end });
  session.state.fps = 60;
  expect(trimFrame(session.state, layer('a'), 'start', 1)).toBe(123);
});

// The rows go through the outcomes of `videoUsage`: loops with and without a rest, a held last
// picture, one exact pass, and a pass cut short.
test.each([
  [{ loop: true, end: 2 }, 5, '반복 켜짐 · 2회 전체 + 1.00초 (3회차 일부)'],
  [{ loop: true, end: 2 }, 4, '반복 켜짐 · 2회 전체'],
  [{ end: 2 }, 5, '반복 꺼짐 · 마지막 화면 3.00초 유지'],
  [{ end: 2 }, 2, '클립 · 한 번 재생 후 종료'],
  [{ loop: true, end: 8 }, 3, '반복 켜짐 · 표시 구간에서 1회 재생 · 표시 구간 끝에서 3.00초까지만 사용'],
])('%o shown for %i s', (video, end, text) => {
  openProject([clip('a', 0, end, { src: MP4, video: { ...film, ...video } })]);
  expect(videoUsage(layer('a'), session.state).text).toBe(text);
});

test('the tab shows limits that keep the trimmed part at least one frame long', () => {
  // No entry of the speed list matches 1.25, hence `custom`; the 2 trimmed seconds play in 2 /
  // 1.25 = 1.6.
  open({ start: 1, end: 3, speed: 1.25, pan: -0.35, volume: 2 });
  expect(videoStates(layer('a'), session.state)).toMatchObject({
    videoStart: { value: 1, max: 3 - 1 / 30 },
    videoEnd: { value: 3, min: 1 + 1 / 30, max: 10 },
    videoSpeedPreset: { value: 'custom' },
    videoPanText: { text: '왼쪽 35' },
    videoVolumeText: { text: '+6.0 dB' },
    videoTrimInfo: { text: '선택 2.00초 → 1.25× 재생 시 1.60초' },
  });
});

test('a film without sound has no levels to set, unless another one that is picked with it sounds', () => {
  open({ hasAudio: false });
  // With nothing else picked the silent film decides alone; the second clip has sound and unlocks
  // the levels for both.
  for (const [picked, disabled] of [
    [[], true],
    [['a', 'b'], false],
  ] as const) {
    expect(videoStates(layer('a'), session.state, picked)).toMatchObject({
      videoAudio: { disabled },
      videoVolume: { disabled },
      videoFadeOut: { disabled },
    });
  }
});

test('of a clip that is shorter than its film, the tab shows the part that is seen, from which its edges are drawn', () => {
  open({}, 2);
  const shown = () => videoStates(layer('a'), session.state);
  expect(shown()).toMatchObject({
    videoTrimStart: { value: 0, max: 2 - 1 / 30 },
    videoTrimEnd: { value: 2, max: 10 },
  });
  // The seen end stays at source second 2 instead of sliding on to 3.
  changeVideo(session.state, 'a', { start: 1 });
  expect(shown()).toMatchObject({ videoTrimStart: { value: 1 }, videoTrimEnd: { value: 2 } });
});

test("a film's end can be typed as its field shows it", () => {
  const duration = 359 / 30;
  open({ duration, end: 4 });
  const { video } = layer('a');
  // The field shows 11.9667 for 11.96666…, which is within the tolerance of 0.0001 and so becomes
  // the exact duration. 11.9 is too far off and stays as typed.
  changeVideo(session.state, 'a', { end: typedEnd(video!, Number(duration.toFixed(4))) });
  expect(layer('a').video!.end).toBe(duration);
  expect(typedEnd(video!, 11.9)).toBe(11.9);
});
