/*
 * Checks ducking in its two steps: made-up peaks are turned into passages of speech on the
 * timeline, and given passages are cut to the ducking bars of a clip and become its record. The
 * second step takes its speech as an argument, so those tests need no peaks.
 */
import { expect, test } from 'vitest';
import { MP4, savable, testClip, testProject, WAV } from '../document/testing.ts';
import type { Layer, Project, VideoSettings } from '../records/project.ts';
import { deriveDucks, duckedClips, type Peaks, speechRanges } from './ducking.ts';

const sound = (id: string, start: number, end: number, video: Partial<VideoSettings> = {}): Layer =>
  testClip(id, {
    src: WAV,
    trackId: id,
    timing: { start, end },
    video: { duration: 10, muted: false, loop: false, ...video },
  });

/** Peaks of a source of 10 s that is loud between these times. */
function words(...spans: [number, number][]): Peaks {
  // A bucket is 10 ms. The loud value is about -6 dB and the quiet one -60 dB, on either side of
  // the default threshold of -40 dB, a gain of 0.01.
  const values = Array.from({ length: 1000 }, (_, bucket) =>
    spans.some(([start, end]) => bucket >= start * 100 && bucket < end * 100) ? 0.5 : 0.001,
  );
  return { values, duration: 10 };
}

const bar = (id: string, clipId: string, start: number, end: number | null, duckAmount = -12) => ({
  id,
  clipId,
  start,
  end,
  effect: { preset: 'duck', duckAmount },
  enabled: true,
});

/**
 * An id that starts with `voice` makes a voice track, and the bars go on the track of `music`.
 * `more` comes last and can override both.
 */
function project(
  layers: Layer[],
  bars: object[] = [],
  more: Record<string, object> = {},
  durationInFrames = 300,
): Project {
  const tracks = layers.map(({ id }) => ({
    id,
    name: id,
    kind: 'audio',
    ...(id.startsWith('voice') && { role: 'voice' }),
    ...(id === 'music' && { effectTracks: [{ id: 'lane', name: 'lane', effects: bars }] }),
    ...more[id],
  }));
  return testProject(layers, { tracks, durationInFrames } as Partial<Project>);
}

test('words close together are one passage, and blips are none', () => {
  const voice = project([sound('voice', 1, 11)]);
  const found = (...spans: [number, number][]) => speechRanges(voice, () => words(...spans));
  // The clip starts at 1 s, which shifts all by one. The pause of 0.3 s is below the hold of 0.5
  // and is bridged; the one of 0.6 s splits.
  expect(found([1, 2], [2.3, 3], [3.6, 4])).toEqual([
    [2, 4],
    [4.6, 5],
  ]);
  expect(found([1, 1.05])).toEqual([]);
  // Passages are joined before short ones are dropped, so a blip 0.35 s ahead of a word survives
  // as its beginning.
  expect(found([1, 1.05], [1.4, 2])).toEqual([[2, 3]]);
});

test('a clip that outlasts its speech by years is soon looked through', () => {
  const long = project([sound('voice', 0, 1e9)], [], {}, 3e10);
  // The search stops one step behind the 10 s of source; going through the whole clip would take
  // 5e10 steps.
  expect(speechRanges(long, () => words([1, 2]))).toEqual([[1, 2]]);
});

test('speech counts as it is heard', () => {
  const spoken = (video: Partial<VideoSettings>, tracks = {}, end = 10) =>
    speechRanges(project([sound('voice', 0, end, video)], [], { voice: tracks }), () => words([2, 3]));
  // Source second 2 is heard at (2 - 1) / 2 = 0.5.
  expect(spoken({ start: 1, speed: 2 })).toEqual([[0.5, 1]]);
  const repeated = spoken({ end: 4, loop: true });
  expect(repeated.map((span) => span.map(Math.round))).toEqual([
    [2, 3],
    [6, 7],
  ]);
  expect(spoken({ end: 4 })).toEqual([[2, 3]]);
  // 0.5 * 0.01 = 0.005 lies below the threshold's gain of 0.01, though the clip still counts as
  // audible.
  expect(spoken({ volume: 0.01 })).toEqual([]);
  expect(spoken({}, { visible: false })).toEqual([]);
  expect(spoken({}, {}, 2.5)).toEqual([[2, 2.5]]);
  // The end of a film that was trimmed off with its sound says nothing.
  const inFilm = { ...sound('voice', 0, 10), groupId: 'film' };
  // The sound itself runs to 10 s. Its group's window cuts the first passage at 2.5 and leaves
  // nothing of the second.
  const film = testClip('film', { group: true, trackId: 'film', timing: { start: 0, end: 2.5 } });
  const trimmed = project([inFilm, film], [], { voice: { groupId: 'film' }, film: { kind: 'media' } });
  expect(speechRanges(trimmed, () => words([2, 3], [5, 6]))).toEqual([[2, 2.5]]);
  const backwards = { ...sound('voice', 0, 10, { reverse: true }), src: MP4 };
  expect(speechRanges(project([backwards], [], { voice: { kind: 'media' } }), () => words([2, 3]))).toEqual(
    [],
  );
});

test('clips go down where speech meets their bars', () => {
  const bars = [bar('first', 'music', 3, 6), bar('second', 'music', 7, null, -6)];
  const document = project([sound('voice', 0, 10), sound('music', 2, 9), sound('plain', 0, 10)], bars);
  // Times in the record count from the clip's start at 2 s: the first bar meets the speech at 3 to
  // 3.5, which becomes 1 to 1.5.
  const ducks = deriveDucks(document, [
    [1, 3.5],
    [5, 8],
  ]);
  expect(duckedClips(document).map((clip) => clip.id)).toEqual(['music']);
  expect([...ducks.entries()]).toEqual([
    ['voice', null],
    [
      'music',
      {
        ...{ amount: -12, attack: 0.3, release: 0.6 },
        ranges: [
          [1, 1.5, -12, 0.3, 0.6],
          [3, 4, -12, 0.3, 0.6],
          [5, 6, -6, 0.3, 0.6],
        ],
      },
    ],
    ['plain', null],
  ]);
});

test('a record never holds more passages than a document takes', () => {
  const document = project([sound('music', 0, 10_000)], [bar('bar', 'music', 0, null)], {}, 300_000);
  // That is 100 too many. The first 100 passages are longer, so the 100 pauses behind them last
  // 0.6 s instead of 1 and are closed first: passages 0 to 100 become one, from 0 to 201.
  const speech = Array.from({ length: 4100 }, (_, index): [number, number] => [
    index * 2,
    index * 2 + (index < 100 ? 1.4 : 1),
  ]);
  const duck = deriveDucks(document, speech).get('music')!;
  expect(duck.ranges).toHaveLength(4000);
  expect(duck.ranges[0]).toEqual([0, 201, -12, 0.3, 0.6]);
  document.layers[0]!.video!.duck = duck;
  expect(savable(document).layers[0]!.video!.duck).toEqual(duck);
});
