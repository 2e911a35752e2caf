/*
 * Checks where the playhead may stand, how playback turns time into frames, and how the output
 * range and the timeline's length keep up with edits. Nothing here starts the clock's loop: the
 * tests call setPlaying, which sets session.last, and then hand advance times counted from it. The
 * transport is a stub that reads its answers from one shared object, so a test can switch lock and
 * loop midway.
 */
import { beforeEach, expect, test } from 'vitest';
import { advance, outputLengthText, playheadBounds, seekTo, setPlaying, shownFrame } from './clock.ts';
import { apply } from './history/apply.ts';
import { commit, resetHistory } from './history/history.ts';
import { outputRange, setOutput } from './output-range.ts';
import { panels, type TransportHandle } from './panels.ts';
import { session } from './session.ts';
import { clip, openProject } from './testing.ts';

const transport = { loops: true, locked: true };

/** 12 s at 30 fps with the output from 2 to 6 s. */
beforeEach(() => {
  openProject([clip('a', 0, 6)], { output: { start: 2, end: 6 } });
  session.state.durationInFrames = 360;
  Object.assign(transport, { loops: true, locked: true });
  panels.transport = {
    showPlaying() {},
    showHeld() {},
    updateTime() {},
    loops: () => transport.loops,
    locked: () => transport.locked,
  } satisfies TransportHandle;
});

test('the lock keeps the playhead in the output range and on the frame after it', () => {
  seekTo(0);
  expect(session.frame).toBe(60);
  seekTo(500);
  // Frame 180 is the excluded end of the output: the playhead may stand there, but the canvas
  // keeps to 179.
  expect([session.frame, shownFrame()]).toEqual([180, 179]);
  transport.locked = false;
  expect(playheadBounds()).toEqual({ min: 0, max: 359 });
  seekTo(3.6);
  expect([session.frame, shownFrame()]).toEqual([4, 60]);
});

test('a project opens at the first frame of its output', () => {
  const open = () => {
    resetHistory();
    // Put at 0 first, so that the 60 expected below can come only from apply.
    session.frame = 0;
    apply(session.state);
    return session.frame;
  };
  expect(open()).toBe(60);
  transport.locked = false;
  expect(open()).toBe(0);
});

test.each([
  { at: 179, loops: true, after: 60 },
  { at: 10, loops: true, after: 60 },
  { at: 100, loops: true, after: 100 },
])('playback from frame $at starts at $after', ({ at, after }) => {
  session.frame = at;
  setPlaying(true);
  // From 179, the last frame of the output, nothing is left to play, so playback begins anew as it
  // does from outside.
  expect(session.frame).toBe(after);
});

test('time becomes whole frames, its rest is kept, and the range is repeated or ends', () => {
  session.frame = 100;
  setPlaying(true);
  const start = session.last;
  expect(advance(start + 33)).toBe(false);
  for (let step = 1; step <= 30; step++) advance(start + step * 50);
  // Each step of 50 ms is one and a half frames. With the rests kept, 1500 ms make 45 frames;
  // dropped each time, they would make only 30.
  expect(session.frame).toBe(145);
  advance(start + 1500 + 40 * (1000 / 30) + 1);
  // 145 + 40 = 185 lies 125 frames past the start of a range of 120, so the playhead lands 5
  // frames into it.
  expect(session.frame).toBe(65);
  transport.loops = false;
  advance(start + 60_000);
  expect([session.frame, session.playing]).toEqual([179, false]);
});

test('an output of one frame shows that frame', () => {
  session.state.output = { start: 2, end: 2 };
  session.frame = 60;
  setPlaying(true);
  advance(session.last + 500);
  // The range counts as one frame, so the 15 frames that passed leave a remainder of 0 and
  // playback goes on.
  expect([session.frame, session.playing]).toEqual([60, true]);
});

test('setting an end of the output at the playhead moves the other one out of the way', () => {
  const set = (patch: { start?: number; end?: number }, release = true) => {
    session.state.output = { start: 2, end: 6 };
    session.state.durationInFrames = 360;
    return setOutput(patch, { release }) ? session.state.output : 'same';
  };
  expect(set({ start: 8 })).toEqual({ start: 8, end: 12 });
  // Kept four seconds long, the range would begin at -3, so its start is held at 0.
  expect(set({ end: 1 })).toEqual({ start: 0, end: 1 });
  expect(set({ start: 11.5 })).toEqual({ start: 11.5, end: 12.5 });
  expect(session.state.durationInFrames).toBe(375);
  expect(set({ end: 0 })).toEqual({ start: 0, end: 1 / 30 });
  // Without release the other end stays, and the start stops one frame before it: 6 s are frame
  // 180, so 179.
  expect(set({ start: 9 }, false)).toEqual({ start: 179 / 30, end: 6 });
  expect(set({ start: 2 })).toBe('same');
});

test('the timeline reaches past the content and shrinks with it', () => {
  session.state.output = { start: 0, end: 10 };
  session.state.layers = [];
  commit();
  expect(session.state.durationInFrames / 30).toBe(15);
  session.state.output = { start: 0, end: 40 };
  commit();
  expect(session.state.durationInFrames / 30).toBe(50);
  session.state.durationInFrames = 300;
  // The output still says 40 s here; the range read from it ends with the timeline, 300 frames or
  // 10 s.
  expect(outputRange()).toEqual({ start: 0, end: 10 });
});

test('the length of the output is said as the exporter counts it', () => {
  session.state.durationInFrames = 1e6;
  const length = (frames: number) => {
    session.state.output = { start: 0, end: frames / 30 };
    return outputLengthText();
  };
  expect(length(3600)).toBe('출력 영상 길이 2분 0초 (3600프레임)');
  expect(length(45)).toBe('출력 영상 길이 1.5초 (45프레임)');
  expect(length(30 * 3601)).toBe('출력 영상 길이 1시간 0분 1초 (108030프레임)');
});
