/*
 * Runs the scene edits on small in-memory projects and compares the times, effects and memberships
 * that they leave. `staged` builds the usual starting point, the tests edit it in place, and
 * `layer` and `spans` read the result back out of the same project. Refused edits go through
 * `refused`, which also checks that the project is untouched, so one project can serve several
 * attempts in a row. Within a test the order of steps matters, because each successful edit is the
 * start of the next.
 */
import { describe, expect, test } from 'vitest';
import { PNG, savable, testClip, testProject } from '../../document/testing.ts';
import type { Layer, Project, Scene, VideoSettings } from '../../records/project.ts';
import { createGroup, splitGroup } from '../groups/group-edit.ts';
import { moveGroupMembers } from '../groups/group-levels.ts';
import { removeClips } from '../remove-clips.ts';
import { type SceneMoveError, sceneMoveCollisions } from './scene-collisions.ts';
import {
  addScene,
  editScene,
  newSceneRange,
  removeScene,
  sceneLimits,
  sceneTimelineProject,
  setSceneMembership,
} from './scene-edit.ts';
import { moveSceneWithOverflow } from './scene-move.ts';

const at = (start: number, end: number | null) => ({ timing: { start, end } });
const layer = (project: Project, id: string) => project.layers.find((clip) => clip.id === id)!;
const spans = (project: Project, ...ids: string[]) =>
  ids.map((id) => {
    const { start, end } = layer(project, id).timing!;
    return [start, end];
  });
/**
 * Without an argument the clip gets no `sceneOverflow` key at all, rather than one that holds
 * undefined.
 */
const inScene = (sceneOverflow?: boolean): Partial<Layer> => ({
  sceneId: 's',
  ...(sceneOverflow !== undefined && { sceneOverflow }),
});
/**
 * `clipId` ties the range to its clip. A lane can hold ranges of several clips, so this id decides
 * which ones move, are cut or are shown with a scene.
 */
const range = (id: string, clipId: string, start: number, end: number) => ({
  id,
  clipId,
  start,
  end,
  effect: { preset: 'blur' },
  enabled: true,
});

/** A scene from 2 to 5 s with two clips, on a track that a clip from 8 s on shares. */
function staged(a: Partial<Layer> = {}, more: Partial<Project> = {}): Project {
  // Fields in `a` come last and so replace the defaults of that clip. Those in `more` replace a
  // whole project field: a test that passes `scenes` has to list `s` again.
  return testProject(
    [
      testClip('a', { trackId: 't', ...inScene(), ...at(2, 4), ...a }),
      testClip('b', { ...inScene(), ...at(3, 5) }),
      testClip('peer', { trackId: 't', ...at(8, 10) }),
    ],
    {
      scenes: [{ id: 's', name: 'S', start: 2, end: 5 }],
      tracks: [
        {
          id: 't',
          name: 'T',
          effectTracks: [{ id: 'fx', effects: [range('ra', 'a', 2, 3), range('rp', 'peer', 8, 9)] }],
        },
      ] as never,
      ...more,
    },
  );
}
/**
 * The text taken before the edit is compared with the one after it, so an edit that throws halfway
 * and leaves some of its changes behind fails here, even with the right message.
 */
function refused(project: Project, edit: () => unknown, message: string): void {
  const before = JSON.stringify(project);
  expect(edit).toThrow(message);
  expect(JSON.stringify(project)).toBe(before);
}

describe('moving a scene', () => {
  // The shift is 8 s. Clip `a` lands at 10, exactly where `peer` ends on the same track, and
  // merely touching is no collision. The scene now ends at 13 s, which at 30 frames a second makes
  // 390 frames.
  test('takes its clips and their effects along and lengthens the project', () => {
    const project = staged();
    layer(project, 'a').effects = [range('own', 'a', 2, 4) as never];
    expect(editScene(project, 's', { start: 10 }, { move: true })).toMatchObject({ start: 10, end: 13 });
    savable(project);
    expect(spans(project, 'a', 'b', 'peer')).toEqual([
      [10, 12],
      [11, 13],
      [8, 10],
    ]);
    expect(layer(project, 'a').effects).toMatchObject([{ start: 10, end: 12 }]);
    // Both ranges share a lane, but only the one of `a` moves from 2 to 10; that of `peer` stays
    // at 8.
    expect(project.tracks![0]!.effectTracks![0]!.effects.map(({ start }) => start)).toEqual([10, 8]);
    expect(project.durationInFrames).toBe(390);
  });

  // A shift of 5 s puts `a` at 7 to 9, over `peer` from 8 on. The shared second, 8 to 9, lies
  // within the scene's new place of 7 to 10, so the collision isn't one of overflow.
  test('is blocked by clips on the same tracks', () => {
    const project = staged();
    refused(
      project,
      () => editScene(project, 's', { start: 7 }, { move: true }),
      '같은 트랙에 씬을 옮길 공간이 부족합니다.',
    );
    // `toThrow` compares only the message. The refused edit changed nothing, so running it again
    // gives the same error, whose other fields can then be read.
    try {
      editScene(project, 's', { start: 7 }, { move: true });
    } catch (error) {
      const { code, collisions, overflowOnly, start } = error as SceneMoveError;
      expect({ code, overflowOnly, start }).toEqual({
        code: 'SCENE_MOVE_BLOCKED',
        overflowOnly: false,
        start: 7,
      });
      expect(collisions).toMatchObject([{ clipId: 'a', peerId: 'peer', overflow: false }]);
    }
    // With a shift of 4 s `a` ends at 8, just where `peer` begins.
    expect(sceneMoveCollisions(project, 's', 4)).toEqual([]);
    expect(sceneMoveCollisions(project, 's', 5e-7)).toEqual([]);
  });

  test('stops at its neighbours and at 0 when asked to', () => {
    const early = { id: 'r', name: 'R', start: 0, end: 1 };
    const project = staged({}, { scenes: [early, { id: 's', name: 'S', start: 2, end: 5 }] });
    refused(
      project,
      () => editScene(project, 's', { start: 0.5 }, { move: true }),
      'Scene movement exceeds timeline bounds',
    );
    // The room before the scene begins at 1, where `r` ends, so the wanted shift of -1.5 is
    // limited to -1.
    expect(editScene(project, 's', { start: 0.5 }, { move: true, clamp: true }).start).toBe(1);
    // Here a clip sets the limit, not a neighbour: `a` starts at 0.7 and belongs to no group, so
    // the scene can go back by only 0.7 s, from 2 to 1.3. The subtraction isn't exact in floating
    // point, hence `toBeCloseTo`.
    const reaching = staged({ ...at(0.7, 4), sceneOverflow: true });
    expect(editScene(reaching, 's', { start: 0 }, { move: true, clamp: true }).start).toBeCloseTo(1.3);
    savable(reaching);
  });

  test('takes members of groups before the timeline, where they may be', () => {
    const project = staged({ ...at(1, 4), sceneOverflow: true });
    createGroup(project, ['a', 'b'], { id: 'g' });
    // The group has no parent, so it may not start below 0 itself. From 2 it lands exactly at 0,
    // while its member `a` goes from 1 to -1, which is allowed inside a group.
    layer(project, 'g').timing = { start: 2, end: 5 };
    editScene(project, 's', { start: 0 }, { move: true });
    expect(layer(savable(project), 'a').timing).toEqual({ start: -1, end: 2, preRoll: true });
    expect(layer(project, 'g').groupOrigin).toBe(-1);
  });
});

describe('changing a scene', () => {
  test('must leave its clips inside', () => {
    const project = staged();
    refused(project, () => editScene(project, 's', { start: 2.5 }), 'Clip lies outside its scene: a');
    // Clamping widens the wanted span until it holds the clips that may not reach out: `a` pulls
    // the start back to 2, and `b` pushes the end out to 5.
    expect(editScene(project, 's', { start: 2.5, end: 2.6 }, { clamp: true })).toMatchObject({
      start: 2,
      end: 5,
    });
    expect(editScene(project, 's', { end: 12, color: '#ff0000' })).toMatchObject({
      end: 12,
      color: '#ff0000',
    });
    expect(savable(project).durationInFrames).toBe(360);
    // A field that is given as undefined is deleted from the scene, not stored.
    expect(editScene(project, 's', { color: undefined })).not.toHaveProperty('color');
  });

  // From 4 to 6 the new scene would share a second with `s`, which ends at 5. Starting at 5 it
  // only meets it.
  test('adds and removes it without moving clips', () => {
    const project = staged();
    refused(
      project,
      () => addScene(project, { id: 'r', name: 'R', start: 4, end: 6 }),
      'Scenes cannot overlap',
    );
    addScene(project, { id: 'r', name: 'R', start: 5, end: 6 });
    createGroup(project, ['a', 'b'], { id: 'g' });
    removeScene(project, 's');
    expect(savable(project).scenes.map(({ id }) => id)).toEqual(['r']);
    expect(project.layers.some((clip) => 'sceneId' in clip || 'sceneOverflow' in clip)).toBe(false);
    expect(() => removeScene(project, 's')).toThrow('Unknown scene: s');
  });

  test('takes clips in and out', () => {
    const project = staged();
    // `a` alone would fit, but the ids are handled in one transaction, so `peer` at 8 to 10 makes
    // the whole call fail.
    refused(
      project,
      () => setSceneMembership(project, ['a', 'peer'], 's'),
      'Clip lies outside its scene: peer',
    );
    setSceneMembership(project, ['peer'], 's', true);
    createGroup(project, ['a', 'b', 'peer'], { id: 'g' });
    // Once grouped, `a` belongs to the scene through `g` and can't be given a membership of its
    // own. Taking `g` out must then also clear the overflow flags of members that have no
    // `sceneId` themselves.
    refused(project, () => setSceneMembership(project, ['a'], 's'), 'Scene membership is inherited: a');
    setSceneMembership(project, ['g'], null);
    expect(layer(savable(project), 'a')).not.toHaveProperty('sceneOverflow');
    expect(() => setSceneMembership(project, ['x'], null)).toThrow('Unknown clip: x');
  });
});

describe('a clip dragged in its scene', () => {
  // Clip `a` is 2 s long and its scene runs from 2 to 5, so a move can start at 3 at the latest.
  // The range from 0 to 6 is longer than the scene, and the clip keeps its present timing. A trim
  // limits only the dragged edge: in the fifth row the start of 2.5 stays as given.
  test.each<[Parameters<typeof sceneLimits>[2], [number, number | null], [number, number | null]]>([
    ['move', [1, 3], [2, 4]],
    ['move', [4, 6], [3, 5]],
    ['move', [0, 6], [2, 4]],
    ['start', [1, 4], [2, 4]],
    ['end', [2.5, 5.5], [2.5, 5]],
    ['end', [2, 9], [2, 5]],
  ])('%s to %j ends at %j', (edge, [start, end], expected) => {
    const project = staged();
    const limited = sceneLimits(project, layer(project, 'a'), edge, { start, end });
    expect([limited.start, limited.end]).toEqual(expected);
  });

  test('goes as far as all that a group holds can go', () => {
    const project = staged();
    createGroup(project, ['a', 'b'], { id: 'g' });
    const drag = () => sceneLimits(project, layer(project, 'g'), 'move', { start: 4, end: 7 });
    // Together `a` and `b` fill the scene from 2 to 5, which leaves a shift of 0. The drag becomes
    // free only when neither the group nor a member is bound, so the flag is set on all three.
    expect(drag()).toEqual({ start: 2, end: 5 });
    setSceneMembership(project, ['g'], 's', true);
    for (const id of ['a', 'b']) layer(project, id).sceneOverflow = true;
    expect(drag()).toEqual({ start: 4, end: 7 });
    expect(sceneLimits(project, layer(project, 'peer'))).toEqual({ start: 8, end: 10 });
  });
});

test('what a cut group hides keeps neither it nor the edges of its scene from moving', () => {
  const project = testProject(
    [testClip('film', { video: { end: 8 }, ...at(0, 8) }), testClip('title', at(0, 3))],
    { scenes: [{ id: 's', name: 'S', start: 0, end: 8 }] },
  );
  createGroup(project, ['film', 'title'], { id: 'g' });
  setSceneMembership(project, ['g'], 's');
  const rest = splitGroup(project, 'g', 4);
  removeClips(project, ['g']);
  const half = layer(project, rest);
  // The half shows 4 to 8, and the title at 0 to 3 is hidden in it. If the title counted, it would
  // already sit at the scene's start and block the move by -3 s. For the same reason the scene's
  // start can then go up to 4.
  expect(sceneLimits(project, half, 'move', { start: 1, end: 5 })).toEqual({ start: 1, end: 5 });
  expect(editScene(project, 's', { start: 5 }, { clamp: true }).start).toBe(4);
  // The title comes back where it was, beyond the scene.
  const title = project.layers.find(({ src, video }) => !video && src === PNG)!;
  moveGroupMembers(project, [title.id], null);
  expect(layer(savable(project), title.id)).toMatchObject({ timing: { start: 0 }, sceneOverflow: true });
});

test('the timeline of a scene shows its clips, their groups and nothing else', () => {
  const project = staged();
  // The slice is an empty list, so this group holds nothing and must not appear in the view.
  createGroup(project, ['b', 'peer'].slice(0, 0), { id: 'empty' });
  // `b` leaves the scene before it is grouped and returns alone afterwards, so `g` itself isn't a
  // member. The view still shows `g` as the group around `b`, but leaves out `peer`, which is in
  // it too.
  setSceneMembership(project, ['b'], null);
  createGroup(project, ['b', 'peer'], { id: 'g' });
  setSceneMembership(project, ['b'], 's');
  const view = sceneTimelineProject(project, 's');
  expect(view.layers.map(({ id }) => id).toSorted()).toEqual(['a', 'b', 'g']);
  expect(
    view.tracks!.flatMap(({ effectTracks = [] }) => effectTracks.flatMap(({ effects }) => effects)),
  ).toMatchObject([{ id: 'ra' }]);
  expect(sceneTimelineProject(project, 'none')).toBe(project);
});

// A new scene gets up to 5 s, but stops at the next scene or the project's end: from 0.5 it
// reaches only to 2, where `s` starts. At 5 the playhead is already past `s`, and at 10 no frame
// is left.
test.each([
  [0.5, [0.5, 2]],
  [5, [5, 10]],
  [3, 'The playhead is already inside a scene'],
  [10, 'No space for a scene here'],
])('a new scene at %f s is %j', (time, expected) => {
  const project = staged();
  if (typeof expected === 'string') expect(() => newSceneRange(project, time)).toThrow(expected);
  else expect(Object.values(newSceneRange(project, time))).toEqual(expected);
});

// In frames, `s` runs from 60 to 72 between neighbours that end at 41.6 and start at 96.4. An edge
// set to the whole frame 42 or 96 closes the gap of 0.4. A move keeps the length of 12, so 84
// becomes 84.4; a resize leaves the other edge alone.
test.each<[string, Partial<Scene>, object, [number, number]]>([
  ['moved behind one', { start: 42 / 24 }, { move: true }, [41.6 / 24, 53.6 / 24]],
  ['moved before one', { start: 84 / 24 }, { move: true }, [84.4 / 24, 96.4 / 24]],
  ['that gets another start', { start: 42 / 24 }, {}, [41.6 / 24, 72 / 24]],
  ['that gets another end', { end: 96 / 24 }, {}, [60 / 24, 96.4 / 24]],
])('after a change of the frame rate a scene %s just meets that', (_, value, options, expected) => {
  const scenes = [
    { id: 'first', name: 'First', start: 0, end: 41.6 / 24 },
    { id: 's', name: 'S', start: 60 / 24, end: 72 / 24 },
    { id: 'last', name: 'Last', start: 96.4 / 24, end: 5 },
  ];
  const project = testProject([testClip('a')], { fps: 24, scenes });
  const { start, end } = editScene(project, 's', value, options);
  expect([start, end].map((time) => (time * 24).toFixed(3))).toEqual(
    expected.map((time) => (time * 24).toFixed(3)),
  );
});

test('a new scene begins where the last one ends, also between two frames', () => {
  const scenes = [{ id: 's', name: 'S', start: 0, end: 49 / 30 }];
  const project = testProject([testClip('a')], { fps: 24, scenes });
  // The scene ends at 39.2 frames of this rate. Frame 39 begins slightly before that, yet counts
  // as free, and the new scene starts at the exact end instead of on the frame.
  expect(newSceneRange(project, 39 / 24)).toMatchObject({ start: 49 / 30 });
  // Agents write times themselves.
  addScene(project, { id: 't', name: 'T', start: 39 / 24, end: 3 });
  expect(project.scenes[1]).toMatchObject({ start: 49 / 30, end: 3 });
});

describe('clips that reach out of a moving scene', () => {
  /** The clip reaches 2 s past the scene and would land on the one that begins at 8 s. */
  const reaching = ({
    video,
    ...fields
  }: Omit<Partial<Layer>, 'video'> & { video?: Partial<VideoSettings> } = {}) => {
    const project = staged({ ...at(4, 7), sceneOverflow: true, ...fields });
    if (video) Object.assign(layer(project, 'a'), testClip('a', { video }));
    return project;
  };

  // At 4 the scene covers 4 to 7 and `a` 6 to 9, so it hits `peer` only beyond the scene. At 6 the
  // scene covers 6 to 9 and `a` starts at 8: even cut to the scene it would lie on `peer`, so
  // trimming can't help.
  test('are told apart from those that need its room', () => {
    const project = reaching();
    refused(
      project,
      () => editScene(project, 's', { start: 4 }, { move: true }),
      '씬 밖으로 돌출된 클립이 다른 클립과 겹칩니다.',
    );
    refused(
      project,
      () => moveSceneWithOverflow(project, 's', 6, 'trim'),
      '같은 트랙에 씬을 옮길 공간이 부족합니다.',
    );
    refused(
      project,
      () => moveSceneWithOverflow(project, 's', 4, 'no' as never),
      'Unknown scene collision action',
    );
  });

  // Moved along, `a` would lie at 6 to 9; it is drawn back by 2 s to end with the scene at 7. That
  // needs a clip no longer than the scene, and the second one takes 4 s where the scene has 3.
  test('are pulled in', () => {
    const project = reaching();
    moveSceneWithOverflow(project, 's', 4, 'inside');
    expect(spans(savable(project), 'a', 'b')).toEqual([
      [4, 7],
      [5, 7],
    ]);
    const long = reaching(at(3, 7));
    refused(
      long,
      () => moveSceneWithOverflow(long, 's', 4, 'inside'),
      '클립이 씬보다 길어 안쪽으로 옮길 수 없습니다.',
    );
  });

  // After the shift of 2 s `a` lies at 6 to 9 and is cut at the scene's end, 7. One second
  // remains, so the source ends at 11. The range `in` is cut the same way, while `out` would begin
  // at 8 and is dropped.
  test('are cut with their source and their effects', () => {
    const project = reaching({ ...at(4, 7), video: { loop: false, start: 10, end: 13 } });
    project.tracks![0]!.effectTracks![0]!.effects = [
      range('in', 'a', 4, 6),
      range('out', 'a', 6, 7),
    ] as never;
    moveSceneWithOverflow(project, 's', 4, 'trim');
    const saved = savable(project);
    expect(layer(saved, 'a')).toMatchObject({ timing: { start: 6, end: 7 }, video: { start: 10, end: 11 } });
    expect(saved.tracks![0]!.effectTracks![0]!.effects).toMatchObject([{ id: 'in', start: 6, end: 7 }]);
  });

  test('are cut as a whole when they are groups', () => {
    const project = staged({ ...at(4, 6), sceneOverflow: true });
    createGroup(project, ['a', 'b'], { id: 'g' });
    // The group now shares a track with `wall`. Moved by 2 s it would cover 5 to 8 and hit `wall`
    // at 7.5, beyond the scene's end at 7. The cut applies to the group alone: its member `a`
    // keeps its full 6 to 8.
    Object.assign(layer(project, 'g'), { trackId: 'shared', sceneOverflow: true });
    project.tracks!.push({ id: 'shared', name: 'x' });
    project.layers.push(testClip('wall', { trackId: 'shared', ...at(7.5, 9) }));
    const clean = savable(project);
    moveSceneWithOverflow(clean, 's', 4, 'trim');
    expect(layer(savable(clean), 'g')).toMatchObject({ timing: { start: 5, end: 7 }, groupTrimmed: true });
    expect(spans(clean, 'a')).toEqual([[6, 8]]);
  });
});
