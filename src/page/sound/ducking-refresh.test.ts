/*
 * Runs the search for ducking on a voice clip and a music clip, with the reading of waveforms
 * replaced by answers that the tests control. Each test moves the voice, asks for a refresh and
 * reads the ranges written to the music. A search is skipped when its inputs equal those of the
 * last one, and that memory lies in the module rather than in the project, so the timing of the
 * voice matters. Holding an answer back lets a test edit the project in the middle of a search.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { testClip, WAV } from '#core/document/testing.ts';
import { holdGesture } from '../kit/gesture-idle.ts';
import { commit } from '../session/history/history.ts';
import { panels } from '../session/panels.ts';
import { settledProject } from '../session/ready.ts';
import { session } from '../session/session.ts';
import { layer, openProject, track } from '../session/testing.ts';
import { refreshDucks } from './ducking-refresh.ts';

/** Each source of ten seconds speaks from its second to its sixth second. */
const waveform = vi.hoisted(() => ({ read: vi.fn(), isKnown: vi.fn() }));
vi.mock('./waveform.ts', () => ({ waveformPeaks: waveform.read, hasWaveform: waveform.isKnown }));

/**
 * A hundred values a second: indexes 200 to 599 are seconds 2 to 6.
 */
const peaks = {
  values: Float32Array.from({ length: 1000 }, (_, at) => (at >= 200 && at < 600 ? 0.5 : 0)),
  duration: 10,
};

beforeEach(() => {
  // The reset also drops single answers that an earlier test queued but never used.
  waveform.read.mockReset().mockResolvedValue(peaks);
  waveform.isKnown.mockReset().mockReturnValue(true);
  const clip = (id: string) =>
    testClip(id, {
      ...{ src: WAV, trackId: id, name: id, timing: { start: 0, end: 10 } },
      video: { duration: 10, muted: false, loop: false },
    });
  const bar = { id: 'bar', clipId: 'music', start: 0, end: 10, effect: { preset: 'duck' }, enabled: true };
  openProject([clip('voice'), clip('music')], {
    tracks: [
      { id: 'voice', name: 'voice', kind: 'audio', role: 'voice' },
      {
        id: 'music',
        name: 'music',
        kind: 'audio',
        effectTracks: [{ id: 'l', name: 'l', effects: [bar as never] }],
      },
    ],
  });
});

/**
 * Undefined where the clip has no ducking. Rounding to whole seconds leaves room for edges that
 * lie slightly beside the speech.
 */
const ranges = (clip = layer('music')) =>
  clip.video!.duck?.ranges.map(([start, end]) => [start, end].map(Math.round));

test('clips follow the speech, and lose their ducking with its last bar', async () => {
  await refreshDucks();
  expect(ranges()).toEqual([[2, 6]]);
  layer('voice').timing = { start: 1, end: 10 };
  await refreshDucks();
  expect(ranges()).toEqual([[3, 7]]);
  const reads = waveform.read.mock.calls.length;
  // As undo does it.
  delete layer('music').video!.duck;
  // Nothing that the search reads has changed, so the last result is put back without another
  // read, as the count below shows.
  await refreshDucks();
  expect(ranges()).toEqual([[3, 7]]);
  expect(waveform.read).toHaveBeenCalledTimes(reads);
  track('music').effectTracks![0]!.effects = [];
  await refreshDucks();
  // The key itself has to be gone; one that holds undefined would fail here.
  expect(layer('music').video).not.toHaveProperty('duck');
});

test('whoever waits gets the newest ducking, also from a search that was overtaken', async () => {
  layer('voice').timing = { start: 2, end: 10 };
  let answer = (_: typeof peaks) => {};
  waveform.read.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const first = refreshDucks();
  // The search takes its snapshot only after a first await. Without waiting for the read, the next
  // edit would already be part of this search.
  await expect.poll(() => waveform.read.mock.calls.length).toBe(1);
  layer('voice').timing = { start: 3, end: 10 };
  let answerNewest = answer;
  waveform.read.mockReturnValueOnce(new Promise((resolve) => (answerNewest = resolve)));
  const newest = refreshDucks();
  await expect.poll(() => waveform.read.mock.calls.length).toBe(2);
  answer(peaks);
  let isSettled = false;
  void first.then(() => (isSettled = true));
  // Gives the overtaken search time to settle or write, if it wrongly did either.
  await new Promise((next) => setTimeout(next, 5));
  expect([isSettled, ranges()]).toEqual([false, undefined]);
  answerNewest(peaks);
  await Promise.all([first, newest]);
  expect(ranges()).toEqual([[5, 9]]);
});

test('what is exported has the ducking of a drag that began during the search', async () => {
  panels.sound = { refreshDucks } as never;
  // Speech would last from 8 to 12, but the music ends at 10.
  layer('voice').timing = { start: 6, end: 16 };
  let release = () => {};
  waveform.read.mockImplementationOnce(async () => {
    // The gesture begins inside the read, so the search is already under way when the drag starts.
    release = holdGesture();
    return peaks;
  });
  const exported = settledProject();
  await expect.poll(() => ranges()).toEqual([[8, 10]]);
  layer('voice').timing = { start: 5, end: 15 };
  // The voice moves before the gesture ends, so the export has to wait for a second search: 5 + 2
  // gives 7.
  release();
  const { layers } = await exported;
  expect(ranges(layers.find(({ id }) => id === 'music'))).toEqual([[7, 10]]);
});

test('a bar that is removed while its speech is looked for leaves no ducking behind', async () => {
  layer('voice').timing = { start: 2.5, end: 10 };
  let answer = (_: typeof peaks) => {};
  waveform.read.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  void refreshDucks();
  await expect.poll(() => waveform.read.mock.calls.length).toBe(1);
  track('music').effectTracks![0]!.effects = [];
  // With the bar gone and no ducking written yet, only the running search tells that there is
  // something to overtake.
  const settled = refreshDucks();
  answer(peaks);
  await settled;
  expect(layer('music').video).not.toHaveProperty('duck');
});

test.each([
  ['throws', () => waveform.read.mockRejectedValueOnce(new Error('no'))],
  [
    'can’t read a voice',
    () => {
      waveform.read.mockResolvedValueOnce(null);
      // The search then finishes without an error but counts as incomplete, which clears its
      // memory just as a failure does.
      waveform.isKnown.mockReturnValueOnce(false);
    },
  ],
])('a search that %s is made again when somebody asks', async (_, fail) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  layer('voice').timing = { start: 4, end: 10 };
  fail();
  await refreshDucks();
  // The voice hasn't moved since, so this reads again only because the first search was forgotten.
  await refreshDucks();
  expect(ranges()).toEqual([[6, 10]]);
});

test('found ducking is no edit', async () => {
  layer('voice').timing = { start: 1, end: 9 };
  // Makes the moved voice a step of its own, so that the later commit could only pick up the
  // ducking.
  commit();
  const steps = session.historyIndex;
  await refreshDucks();
  expect(ranges()).toEqual([[3, 7]]);
  commit();
  expect(session.historyIndex).toBe(steps);
});
