/*
 * Tests the timeline search on small projects built in memory: which targets exist, at which
 * moments they are sampled, what changes their signatures, where a film's stills turn up on the
 * timeline, and how hits are described and joined. Most cases build a project, pick a target by
 * its id and hand both to the function under test. The expected numbers rest on 30 frames a
 * second, except where a project sets its own rate.
 */
import { expect, test } from 'vitest';
import { completeTracks } from '../document/group-model.ts';
import { testClip, testProject, WAV } from '../document/testing.ts';
import type { Layer, Project } from '../records/project.ts';
import { mergeTimelineMatches, timelineResult } from './matches.ts';
import { clipSourceTimes, sourceOccurrences } from './occurrences.ts';
import { timelineSampleTimes } from './samples.ts';
import { sampleSigner, timelineTargetSignature } from './signatures.ts';
import { isolatedTimelineProject, type TimelineTarget, timelineTargets } from './targets.ts';

const timing = (start: number, end: number | null) => ({ timing: { start, end } });
/**
 * `groupOrigin` equals the start, so samples and signatures of the group count from there unless
 * `fields` says otherwise.
 */
const group = (id: string, start: number, end: number, fields: Partial<Layer> = {}) =>
  testClip(id, { group: true, groupOrigin: start, ...timing(start, end), ...fields } as Partial<Layer>);
const targetOf = (project: Project, id: string): TimelineTarget =>
  timelineTargets(project).find((target) => target.id === id)!;

/** A scene with a picture inside a group inside another group, and a sound beside them. */
const nested = (fields: Partial<Layer> = {}) =>
  testProject(
    [
      group('outer', 1, 5, { sceneId: 'scene', sceneOverflow: true, name: 'Outer' }),
      group('inner', 2, 6, { groupId: 'outer', name: 'Inner' }),
      testClip('picture', { groupId: 'inner', ...timing(2, 4), ...fields } as Partial<Layer>),
      testClip('tone', { src: WAV, sceneId: 'scene', ...timing(1, 5), video: { duration: 4 } } as never),
    ],
    { scenes: [{ id: 'scene', name: 'Scene', start: 1, end: 5 }] },
  );

test('targets last while they can be seen', () => {
  const project = nested();
  // The inner group would last until 6, but the outer one closes at 5. A group counts among its
  // own layers, hence 2 for `inner`.
  expect(
    timelineTargets(project).map(({ kind, id, start, end, layers }) => [kind, id, start, end, layers.length]),
  ).toEqual([
    ['scene', 'scene', 1, 5, 4],
    ['group', 'outer', 1, 5, 3],
    ['group', 'inner', 2, 5, 2],
    ['clip', 'picture', 2, 4, 1],
    ['clip', 'tone', 1, 5, 1],
  ]);
  // `h` begins at 3, when `g` has already ended at 2, so nothing of its window is left and it is
  // no target.
  const late = testProject([group('g', 1, 2), group('h', 3, 4, { groupId: 'g' })]);
  expect(timelineTargets(late).map(({ id }) => id)).toEqual(['g']);
  expect(timelineTargets(testProject([testClip('t', { text: { content: 'a' } } as never)]))).toEqual([]);

  completeTracks(project);
  const { layers, tracks } = isolatedTimelineProject(project, targetOf(project, 'inner'));
  expect(layers.map(({ id, groupId }) => [id, groupId])).toEqual([
    ['inner', undefined],
    ['picture', 'inner'],
  ]);
  // `outer` is not among the isolated layers, so the track of `inner` loses its parent, while that
  // of `picture` keeps one that is still there.
  expect(tracks!.map(({ id, groupId }) => [id, groupId])).toEqual([
    ['inner', undefined],
    ['picture', 'inner'],
  ]);
});

test('short targets have four samples, dense boundaries at most four a second', () => {
  const short = testProject([group('g', 0, 2), testClip('p', { groupId: 'g', ...timing(0, 2) })]);
  // One sample in two seconds yields only the frames 0 and 59. Four are wanted, so the 60 frames
  // are split in four and their middles taken: 7, 22, 37 and 52, with 7 / 30 = 0.233333.
  const times = timelineSampleTimes(short, targetOf(short, 'g'), 0.5);
  expect(times).toEqual([0.233333, 0.733333, 1.233333, 1.733333]);

  // Clips begin in frames 101 to 110, which makes 100 to 110 boundaries. A quarter second is 15
  // frames here: of 90 to 104 the boundary nearest the middle is 100, of 105 to 119 it is 110. The
  // other samples are the grid of one a second and the last frame, 299.
  const frames = Array.from({ length: 10 }, (_, index) => (101 + index) / 60);
  const dense = testProject(
    [
      group('g', 0, 5),
      ...frames.map((at, index) => testClip(`p${index}`, { groupId: 'g', ...timing(at, 5) })),
    ],
    { fps: 60, durationInFrames: 300 },
  );
  const sampled = timelineSampleTimes(dense, targetOf(dense, 'g')).map((time) => Math.round(time * 60));
  expect(sampled).toEqual([0, 60, 100, 110, 120, 180, 240, 299]);
});

const signatures = (project: Project, id: string, time = 1.5) => {
  const target = targetOf(project, id);
  // The text of the whole target, then that of one sample, `time` seconds after its origin. For
  // `outer` that is second 2.5, where the picture shows.
  return [timelineTargetSignature(target, new Map()), sampleSigner(project, target, new Map())(time)];
};

test('signatures follow what is seen and nothing else', () => {
  const before = signatures(nested(), 'outer');
  const unseen: Partial<Layer>[] = [
    { name: 'Another name', nameCustom: true },
    { poster: 'data:image/png;base64,BBBB' },
  ];
  for (const fields of unseen) expect(signatures(nested(fields), 'outer')).toEqual(before);
  for (const fields of [{ placement: { x: 5, y: 0, scale: 1 } }, { blend: 'screen' as const }]) {
    const after = signatures(nested(fields), 'outer');
    expect(after[0]).not.toBe(before[0]);
    expect(after[1]).not.toBe(before[1]);
  }
  const clipAt = (start: number) =>
    testProject([group('g', start, start + 2), testClip('p', { groupId: 'g', ...timing(start, start + 2) })]);
  // Times count from the origin, so moving group and clip together changes neither text.
  expect(signatures(clipAt(3), 'g')).toEqual(signatures(clipAt(0), 'g'));
  const hidden = nested({ visible: false });
  // Only the sample leaves a hidden layer out; the target's own signature still contains it.
  expect(signatures(hidden, 'outer')[1]).not.toContain('"picture"');
});

test('a sample names the effects that have begun', () => {
  const effects = [
    { id: 'early', ...timing(0, 1).timing, effect: { preset: 'none' }, enabled: true },
    { id: 'late', ...timing(3, 4).timing, effect: { preset: 'none' }, enabled: true },
  ];
  const project = testProject([
    group('g', 0, 5),
    testClip('p', { groupId: 'g', ...timing(0, 5), effects } as never),
  ]);
  const sign = sampleSigner(project, targetOf(project, 'g'), new Map());
  const named = (time: number) => ['early', 'late'].filter((id) => sign(time).includes(id));
  // The early effect ended at 1 but stays, since it can hold its last state. The third call goes
  // back in time: a text kept from an earlier call must not bring `late` with it.
  expect([named(2), named(3.5), named(2)]).toEqual([['early'], ['early', 'late'], ['early']]);
});

const film = (video: object, start = 0, end: number | null = 10) =>
  testProject([testClip('film', { ...timing(start, end), video: { duration: 4, loop: false, ...video } })]);
const seenAt = (project: Project, time: number | null) =>
  sourceOccurrences(project, project.layers[0]!, time).map(({ from, to }) => [from, to]);

test('stills are found where the clip shows them', () => {
  expect(seenAt(testProject([testClip('p', timing(2, 5))]), null)).toEqual([[2, 5]]);
  const plain = film({});
  expect(clipSourceTimes(plain, plain.layers[0]!)).toEqual([0.5, 1.5, 2.5, 3.5]);
  expect(seenAt(plain, 1.5)).toEqual([[1.5, 1.533333]]);
  // The last frame stays.
  expect(seenAt(plain, 3.967)).toEqual([[3.966667, 10]]);
  // At double speed a pass of 4 seconds takes 2, so source time 1.5 comes 0.75 after the start at
  // 1, then every 2 seconds until the clip ends at 6.
  expect(seenAt(film({ speed: 2, loop: true }, 1, 6), 1.5)).toEqual([
    [1.75, 1.783333],
    [3.75, 3.783333],
    [5.75, 5.783333],
  ]);
  // Half a frame before its end it still shows its own last frame, not the next pass.
  expect(seenAt(film({ loop: true }, 0, 4), 3.99)).toEqual([[3.966667, 4]]);
  // Backwards, source second 1 is reached after 4 - 1 = 3 seconds, and the range is the frame that
  // ends there.
  expect(seenAt(film({ reverse: true }), 1)).toEqual([[2.966667, 3]]);
  const frozen = film({ freeze: 1.2 });
  expect(clipSourceTimes(frozen, frozen.layers[0]!)).toEqual([1.2]);
  expect(seenAt(frozen, 1.2)).toEqual([[0, 10]]);
  // None of the usual stills lies in so short a part.
  const part = film({ start: 1, end: 1.2 }, 0, 0.2);
  expect(clipSourceTimes(part, part.layers[0]!)).toEqual([1.1]);
  const hidden = { ...plain, layers: [{ ...plain.layers[0]!, visible: false }] };
  expect(clipSourceTimes(hidden, hidden.layers[0]!)).toEqual([]);
});

test('a hit tells where it lies, and near ones join', () => {
  const project = nested();
  const hit = timelineResult(project, targetOf(project, 'picture'), 2.51, 0.123456, 'asset');
  expect(hit).toMatchObject({
    membershipPath: [{ kind: 'scene', id: 'scene' }, { id: 'outer' }, { id: 'inner' }],
    ...{ sceneId: 'scene', frame: 75, time: 2.5, localTime: 0.5, score: 0.1235 },
    range: { start: 2.5, end: 2.533333 },
  });
  // Second 9 lies past the clip's end at 4, so the hit is held at the last frame, 119. A score
  // that is no number becomes null.
  expect(timelineResult(project, targetOf(project, 'picture'), 9, Number.NaN, 'seek')).toMatchObject({
    ...{ frame: 119, score: null },
  });

  const at = (time: number, score: number) => ({
    ...hit,
    time,
    score,
    range: { start: time, end: time + 1 / 30 },
  });
  // Hits 2 seconds apart become one that begins with the earlier, whatever their order. Those 2.1
  // apart stay separate, the better score first.
  expect(mergeTimelineMatches([at(12, 0.5), at(10, 0.5)], 10, 0.5)).toMatchObject([
    { time: 10, range: { start: 10, end: 12 + 1 / 30 } },
  ]);
  expect(mergeTimelineMatches([at(10, 0.5), at(12.1, 0.6)], 10, 0.5).map(({ time }) => time)).toEqual([
    12.1, 10,
  ]);
});
