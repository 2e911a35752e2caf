/*
 * Checks how the members of a group follow when the group moves, is trimmed or gets another speed.
 * Most tests build a small project, change the timing of its group and call retimeGroups with a
 * clone taken beforehand, or call setGroupSpeed, which does both steps itself. The clone has to be
 * taken before the edit, since each new time is worked out from the old state. Expected times are
 * mostly whole frames at 30 fps, so a value such as 8 / 30 shows where rounding took place.
 */
import { describe, expect, test } from 'vitest';
import { applyPatch } from '../../agent/patch.ts';
import { clone } from '../../base/clone.ts';
import { GROUP_SOURCE } from '../../document/group-model.ts';
import { savable, testClip, testProject } from '../../document/testing.ts';
import { sceneFrame } from '../../frame/scene.ts';
import { changedFrame } from '../../frame/testing-film.ts';
import type { Layer, Project } from '../../records/project.ts';
import { splitVideoClip } from '../clip-cuts.ts';
import { dealEffects, partsInPlace } from '../deal-effects.ts';
import { reframeProject } from '../resize-canvas.ts';
import { createGroup } from './group-edit.ts';
import { retimeGroups, setGroupSpeed } from './group-timing.ts';

/**
 * Gives the layer object in the project itself, so tests also edit through it. An id that isn't
 * there gives undefined in spite of the type.
 */
const layer = (project: Project, id: string) => project.layers.find((clip) => clip.id === id)!;
/**
 * The clipId decides which clip such a range follows: retimeGroups collects lane ranges by it, not
 * by the track they lie on.
 */
const range = (id: string, clipId: string, start: number, end: number) => ({
  id,
  clipId,
  start,
  end,
  effect: { preset: 'blur' },
  enabled: true,
});

/** A group from 2 to 6 s with a video, a sound at speed 1 and a group of its own. */
function grouped(fields: Partial<Layer> = { groupSpeed: 1 }): Project {
  // What a test passes as fields replaces the default as a whole, so grouped({}) makes a group
  // without any groupSpeed. Such a group is stretched by its length instead of being trimmed.
  const group = { group: true, src: GROUP_SOURCE } as const;
  return testProject(
    [
      testClip('g', { ...group, trackId: 'g', groupOrigin: 2, timing: { start: 2, end: 6 }, ...fields }),
      testClip('inner', {
        ...group,
        trackId: 'inner',
        groupId: 'g',
        groupSpeed: 2,
        timing: { start: 3, end: 5 },
      }),
      testClip('video', {
        trackId: 'video',
        groupId: 'g',
        timing: { start: 2.5, end: 5 },
        video: {
          loop: false,
          fadeIn: 1,
          volumeKeys: [
            { time: 0, volume: 1 },
            { time: 2, volume: 0.5, curve: 'smooth' },
          ],
        },
      }),
    ],
    {
      tracks: [
        // Both ranges bear the same id, which lanes allow.
        { id: 'g', name: 'G', effectTracks: [{ id: 'fx', effects: [range('r', 'g', 2, 3)] }] },
        { id: 'inner', name: 'I', groupId: 'g' },
        {
          id: 'video',
          name: 'V',
          groupId: 'g',
          effectTracks: [{ id: 'fx', effects: [range('r', 'video', 3, 4)] }],
        },
      ] as unknown as Project['tracks'],
    },
  );
}
/**
 * Goes track by track, so the range of the group comes before that of the video. Tracks without
 * lanes add nothing.
 */
const ranges = (project: Project) =>
  project.tracks!.flatMap((track) => (track.effectTracks ?? []).flatMap((lane) => lane.effects));

/**
 * Plays the part of an edit: it keeps a clone, changes the group directly and then lets the
 * members follow. The result tells whether retimeGroups rewrote anything; a mere trim gives false,
 * although it marks the group.
 */
function retimed(project: Project, timing: Layer['timing'], fields: Partial<Layer> = {}) {
  const before = clone(project);
  Object.assign(layer(project, 'g'), { timing, ...fields });
  const changed = retimeGroups(project, before).size > 0;
  // Every value comes from the state before, so a second run finds nothing new.
  const once = JSON.stringify(project);
  retimeGroups(project, before);
  expect(JSON.stringify(project)).toBe(once);
  return changed;
}

test('a moved group takes its members, their effects and its own along', () => {
  const project = grouped();
  expect(retimed(project, { start: 4, end: 8 })).toBe(true);
  savable(project);
  expect(layer(project, 'g').groupOrigin).toBe(4);
  expect(layer(project, 'video')).toMatchObject({
    timing: { start: 4.5, end: 7 },
    video: { speed: 1, fadeIn: 1 },
  });
  // The group moves by 2 s, so 2 becomes 4 and 3 becomes 5. As both ranges have the id r, only
  // their clip and lane tell which old record belongs to which.
  expect(ranges(project).map(({ start }) => start)).toEqual([4, 5]);
});

test('members may go before the timeline and come back', () => {
  const project = grouped();
  // The group now begins after its video, which starts at 2.5. Moving the group from 2.8 to 0
  // takes the video to -0.3, and that must be kept rather than cut to 0 for the way back to end at
  // 2.7.
  layer(project, 'g').timing = { start: 2.8, end: 6 };
  retimed(project, { start: 0, end: 3.2 });
  expect(layer(savable(project), 'video').timing).toEqual({
    start: expect.closeTo(-0.3),
    end: 2.2,
    preRoll: true,
  });
  retimed(project, { start: 3, end: 6.2 });
  expect(layer(savable(project), 'video').timing).toEqual({ start: 2.7, end: 5.2 });
});

test('after a change of the frame rate all that a moved group holds stays in step, also a part that no frame is left of', () => {
  // The cuts lie on frames of 30 fps while the project runs at 25. There 21 / 30 s is frame 17.5
  // and 22 / 30 s is frame 18.33, so rounding both would leave the second part empty. A group that
  // only moves therefore shifts its members by the plain difference.
  const cuts = [0, 21, 22, 60].map((frame) => frame / 30);
  const spans = [...cuts.slice(1).map((end, index) => ({ start: cuts[index]!, end })), { start: 0, end: 2 }];
  const group = testClip('g', { group: true, groupSpeed: 1, timing: { start: 0, end: 2 } });
  const members = spans.map((timing, index) => testClip(`part${index}`, { groupId: 'g', timing }));
  const project = testProject([group, ...members], { fps: 25 });
  expect(retimed(project, { start: 1, end: 3 })).toBe(true);
  const moved = spans.map(({ start, end }) => [expect.closeTo(start + 1, 6), expect.closeTo(end + 1, 6)]);
  expect(members.map(({ id }) => Object.values(layer(savable(project), id).timing!))).toEqual(moved);
});

test('a rounding error is no move: what the same edit did to a member stays', () => {
  const project = grouped();
  const before = clone(project);
  // If this tiny change counted, the video would be set again from the old record and end at 5
  // instead of 3.
  layer(project, 'g').timing = { start: 2, end: 6 + 1e-12 };
  layer(project, 'video').timing = { start: 2.5, end: 3 };
  expect(retimeGroups(project, before).size).toBe(0);
  expect(layer(project, 'video').timing).toEqual({ start: 2.5, end: 3 });
});

test('a trimmed group leaves its members alone', () => {
  const project = grouped();
  const before = clone(project);
  // The length goes from 4 to 3 s at an unchanged rate, which means a trim. The origin stays at 2,
  // where the content began before the cut.
  expect(retimed(project, { start: 3, end: 6 })).toBe(false);
  expect(layer(project, 'g')).toMatchObject({ groupTrimmed: true, groupOrigin: 2 });
  expect(layer(project, 'video')).toEqual(layer(before, 'video'));
});

test('a faster group squeezes all that lies in it', () => {
  const project = grouped();
  // The factor is 1 / 2, so 4 s become 2. The video's start at 2.5 would come to 2.25 s, which is
  // frame 67.5 and rounds to 68, or 2 + 8 / 30. Rates inside multiply: the inner group goes from 2
  // to 4.
  expect(setGroupSpeed(project, 'g', 2).timing).toEqual({ start: 2, end: 4 });
  savable(project);
  expect(layer(project, 'inner')).toMatchObject({ timing: { start: 2.5, end: 3.5 }, groupSpeed: 4 });
  expect(layer(project, 'video')).toMatchObject({
    timing: { start: 2 + 8 / 30, end: 3.5 },
    video: { speed: 2, fadeIn: 0.5, volumeKeys: [{ time: 0 }, { time: 1, curve: 'smooth' }] },
  });
});

test('the parts of a clip go on together in a faster group', () => {
  const frames = (start: number, end: number) => ({ start: start / 30, end: end / 30 });
  const range = (id: string, start: number, end: number, effect: object) => ({
    ...{ id, clipId: 'a', effect },
    ...frames(start, end),
  });
  // The odd frames force rounding at double speed. In the left part, blurs covers only frames 29
  // to 30, which both land on frame 15, so that piece is dropped and the effect begins with the
  // right part.
  const effects = [
    range('turned', 3, 9, { preset: 'rotate', rotateTo: 77 }),
    range('grows', 7, 73, { preset: 'zoom', zoomTo: 3 }),
    // Before the cut nothing is left of it.
    range('blurs', 29, 73, { preset: 'blur' }),
  ];
  const clip = (id: string) =>
    testClip(id, { trackId: id, timing: frames(0, 90), text: { content: id } } as never);
  const effectTracks = effects.map((effect) => ({ id: effect.id, name: effect.id, effects: [effect] }));
  const whole = testProject([clip('a'), clip('b')], {
    tracks: [{ id: 'a', effectTracks }, { id: 'b' }] as never,
  });
  const cut = clone(whole);
  const [left, right] = splitVideoClip(cut.layers[0]!, 1, 30, 'rest');
  dealEffects(cut, cut.layers[0]!, partsInPlace(cut, left, right));
  cut.layers.splice(0, 1, left, right);
  // The uncut and the cut project go through the same steps, so cutting before the change of speed
  // must make no visible difference.
  const [before, after] = [whole, cut].map((project) => {
    createGroup(
      project,
      project.layers.map(({ id }) => id),
      { id: 'g' },
    );
    setGroupSpeed(project, 'g', 2);
    return savable(project);
  });
  expect(changedFrame(before!, after!)).toBeUndefined();
});

describe('a rate that something inside cannot follow', () => {
  test.each([
    ['video', 'the speed of a video'],
    ['inner', 'the rate of a group'],
  ])('is refused for %s: %s', (id) => {
    const project = grouped();
    // At four times the speed this video would need a rate of 16, beyond the limit of 8. The inner
    // group goes from 2 to exactly 8, which is still allowed, so the video alone causes the
    // refusal.
    if (id === 'video') Object.assign(layer(project, 'video').video!, { speed: 4 });
    else layer(project, 'inner').groupSpeed = 5;
    const before = JSON.stringify(project);
    expect(() => setGroupSpeed(project, 'g', 4)).toThrow('Group duration would exceed video speed limits');
    // The error comes from within the transaction, after its copy was already changed, and none of
    // that may reach the project.
    expect(JSON.stringify(project)).toBe(before);
  });

  test('is refused when a member would vanish', () => {
    const project = grouped();
    // At speed 4 the single frame would run from frame 67.5 to 67.75, and both round to 68. A
    // speed of 9 is refused earlier, before members are looked at.
    layer(project, 'video').timing = { start: 3, end: 3 + 1 / 30 };
    expect(() => setGroupSpeed(project, 'g', 4)).toThrow('shorter than one frame');
    expect(() => setGroupSpeed(project, 'g', 9)).toThrow('Group speed must be 0.25–8×');
  });
});

test('a group gets slower though the last part of its film only plays a moment', () => {
  const film = (id: string, [first, last]: [number, number], seconds: number) =>
    testClip(id, {
      ...{ trackId: 'in', groupId: 'g', timing: { start: first / 30, end: last / 30 } },
      video: { start: first / 30, end: first / 30 + seconds, loop: false },
    });
  const project = testProject(
    [
      testClip('g', { group: true, groupSpeed: 1, groupOrigin: 0, timing: { start: 0, end: 0.2 } }),
      film('a', [0, 5], 5 / 30),
      film('b', [5, 6], 0.001),
    ],
    { tracks: [{ id: 'g' }, { id: 'in', groupId: 'g' }] as never },
  );
  // The part b counts as a full frame though it plays 0.001 s, so the group grows from 6 to 8
  // frames. The cut comes to frame 6.67 and rounds to 7; starting the film that much later, by
  // about 0.008 s, would pass its end, so start and end must stay.
  setGroupSpeed(project, 'g', 0.75);
  expect(layer(savable(project), 'b').video).toMatchObject({ speed: 0.75 });
});

test('a group whose end comes from the middle of a frame to the next one is not trimmed by that', () => {
  for (let frame = 151; frame < 200; frame++) {
    // The end moves by half a frame only, which must count as the same length. Many end frames are
    // tried because the rounding error of the subtraction differs between them.
    const project = grouped({ groupSpeed: 2, timing: { start: 2, end: (frame - 0.5) / 30 } });
    retimed(project, { start: 2, end: frame / 30 });
    expect(layer(project, 'g').groupTrimmed, `${frame}`).toBeUndefined();
  }
});

test('a group that begins within a still gets another speed, and goes on showing it', () => {
  const video = { start: 10, end: 12, freeze: 10, loop: false };
  const project = testProject([
    testClip('g', { group: true, groupSpeed: 1, groupOrigin: 0, timing: { start: 1, end: 3 } }),
    testClip('still', { groupId: 'g', timing: { start: 0.5, end: 2.5 }, video }),
  ]);
  // The still begins 0.5 s before the group, in the hidden part. Its start comes to frame 8.57 and
  // is rounded up to 9. Being frozen, it has no cut to keep in step, so its start and end stay.
  setGroupSpeed(project, 'g', 0.7);
  expect(layer(savable(project), 'still').video).toMatchObject(video);
});

test.each<[string, (film: Project) => Project]>([
  ['a person', (film) => reframeProject(film, { ...film, fps: 60 }).project],
  [
    'an agent',
    (film) => applyPatch(film, { op: 'set', project: true, value: { fps: 60 } }).project as Project,
  ],
])('a group of another speed still meets the next clip once %s has changed the frame rate', (_, change) => {
  for (const [speed, track] of [0.7, 0.9, 1.3, 1.7].flatMap((rate) =>
    ['row', 'own'].map((id) => [rate, id] as const),
  )) {
    const project = testProject(
      [
        testClip('g', { group: true, groupSpeed: 1, trackId: 'row', timing: { start: 0, end: 4 } }),
        testClip('film', { groupId: 'g', timing: { start: 0, end: 4 }, video: { end: 4, loop: false } }),
        testClip('next', { trackId: track, timing: { start: 4, end: 6 } }),
      ],
      { tracks: [{ id: 'row' }] as never },
    );
    setGroupSpeed(project, 'g', speed, new Set());
    // Takes the end of the film, which is on a whole frame, since the group may end between two.
    // At speed 0.7 the content lasts 5.714 s, but the film ends at frame 171, which is 5.7 s.
    const { end: start } = layer(project, 'film').timing!;
    layer(project, 'next').timing = { start: start!, end: start! + 2 };
    const film = savable(change(savable(project)));
    const end = layer(film, 'next').timing!.end!;
    // Exactly one layer in each frame means neither a gap nor an overlap where the clips meet.
    for (let frame = 0; frame < Math.round(end * 60); frame++)
      expect(sceneFrame(film, frame).layers, `speed ${speed}, frame ${frame}`).toHaveLength(1);
  }
});

test('a film of many parts gets slower as a whole one does, also after a change of the frame rate', () => {
  const parts = Array.from({ length: 40 }, (_, index) => {
    const [start, end] = [index / 3, (index + 1) / 3];
    const fields = { trackId: 'in', groupId: 'g', timing: { start, end } };
    return testClip(`part${index}`, { ...fields, video: { duration: 60, start, end, loop: false } });
  });
  const group = testClip('g', {
    group: true,
    groupSpeed: 1,
    groupOrigin: 0,
    timing: { start: 0, end: 40 / 3 },
  });
  const tracks = [{ id: 'g' }, { id: 'in', groupId: 'g' }] as never;
  const project = testProject([...parts, group], { fps: 25, durationInFrames: 400, tracks });
  setGroupSpeed(project, 'g', 0.5);
  const { timing, video } = layer(savable(project), 'part39');
  // Part 39 begins at 39 / 3 = 13 s and so at 26 s at half speed, while its film still begins at
  // 13 s. Rounding at the many cuts before it must not add up.
  expect([timing!.start, video!.start]).toEqual([expect.closeTo(26), expect.closeTo(13)]);
});

test('a group from before groups had rates stretches with its length', () => {
  const project = grouped({});
  // The length doubles from 4 to 8 s, so the factor is 2: the video's 2.5 becomes 3, its 5 becomes
  // 8, and its speed halves.
  retimed(project, { start: 2, end: 10 });
  expect(layer(savable(project), 'video')).toMatchObject({
    timing: { start: 3, end: 8 },
    video: { speed: 0.5 },
  });
  const moved = grouped({});
  // Both lengths are 4 s apart from a rounding error, which must count as a move and leave the
  // speed at exactly 1.
  retimed(moved, { start: 2.1, end: 6.1 });
  expect(layer(moved, 'video').video!.speed).toBe(1);
});

test('of two nested groups that changed, only the outer one counts', () => {
  const project = grouped();
  const before = clone(project);
  layer(project, 'inner').timing = { start: 4, end: 6 };
  layer(project, 'g').timing = { start: 3, end: 7 };
  retimeGroups(project, before);
  expect(layer(project, 'inner').timing).toEqual({ start: 4, end: 6 });
  // Even with another time set here, the inner group returns to its old 3 to 5 plus the outer
  // group's 1 s. Outer groups are handled first, and a group rewritten as a member is then
  // skipped.
  layer(project, 'inner').timing = { start: 5, end: 7 };
  retimeGroups(project, before);
  expect(layer(project, 'inner').timing).toEqual({ start: 4, end: 6 });
});
