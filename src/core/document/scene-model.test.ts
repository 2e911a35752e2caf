/*
 * Checks the rules that tie scenes to the timeline and clips to scenes, by comparing the exact
 * messages that `sceneProblems` returns. The small builders below make records that are sound by
 * default, and each case spoils one or two fields through `more`. The last test turns to the
 * lookups, which walk from a clip up through its groups to the one that carries the `sceneId`.
 */
import { describe, expect, test } from 'vitest';
import { GROUP_SOURCE } from './group-model.ts';
import { type SceneDocument, sceneMembers, sceneOverflow, sceneOwner, sceneProblems } from './scene-model.ts';

const scene = (id: string, start: number, end: number, more: object = {}) => ({
  id,
  name: id,
  start,
  end,
  ...more,
});
/**
 * One second from 1 to 2, inside the 0 to 3 scene used below. As `more` is spread last, a case can
 * move the timing or wipe it with `undefined`.
 */
const clip = (id: string, more: object = {}) => ({ id, timing: { start: 1, end: 2 }, ...more });
const group = (id: string, more: object = {}) => clip(id, { group: true, src: GROUP_SOURCE, ...more });
/**
 * 300 frames at 30 fps make 10 seconds. The cast lets malformed scenes and clips past the type
 * checker.
 */
const document = (scenes: unknown, layers: unknown[] = [], more: object = {}) =>
  ({ scenes, layers, fps: 30, durationInFrames: 300, ...more }) as unknown as SceneDocument;

describe('the range of a scene', () => {
  // A scene of one frame (1/30 s) passes and 1/31 s is too short; an end at 10.01 is refused
  // though it is less than a frame over. Scenes may touch at 5, but 4.9 against 5 overlaps,
  // whatever their order in the list.
  test.each<[unknown, string[]]>([
    [undefined, []],
    [{}, ['Scenes must be an array']],
    [[scene('a', 0, 1 / 30), scene('b', 1, 10)], []],
    [[scene('a', 0, 1 / 31)], ['Invalid scene']],
    [[scene('a', 0, 10.01)], ['Invalid scene']],
    [[scene('a', 0, 5), scene('b', 5, 8)], []],
    [[scene('b', 4.9, 8), scene('a', 0, 5)], ['Scenes cannot overlap']],
    [
      [scene('a', 0, 1), scene('a', 1, 2), scene('c', 2, 3, { color: 'red' })],
      ['Invalid scene color', 'Invalid scene'],
    ],
    [
      [null, scene(' ', 0, 1, { bounds: { x: 0, y: 0, width: 0, height: 1 } })],
      ['Invalid scene', 'Invalid scene rectangle', 'Invalid scene'],
    ],
  ])('%j gives %j', (scenes, expected) => {
    // Sorted on both sides, so the order of messages is free while repeated ones still count.
    expect(sceneProblems(document(scenes)).toSorted()).toEqual(expected.toSorted());
  });

  test('fits a short form of the document, which may not say its length', () => {
    const short = { fps: undefined, durationInFrames: undefined };
    expect(sceneProblems(document([scene('a', 0, 5)], [], short))).toEqual([]);
    // With `duration` given, 5 seconds no longer fit into 4.
    expect(sceneProblems(document([scene('a', 0, 5)], [], { ...short, duration: 4 }))).toEqual([
      'Invalid scene',
    ]);
  });
});

describe('the clips of a scene', () => {
  const scenes = [scene('s', 0, 3)];

  // A grouped clip may not name a scene, even its group's own, yet may set its own overflow: `a`
  // runs to 9 unhindered, `b` doesn't.
  test.each<[unknown[], string[]]>([
    [[clip('a', { sceneId: 's' }), null], []],
    [[clip('a', { sceneId: 'r' })], ['Unknown scene: r']],
    [[clip('a', { sceneOverflow: false })], ['Scene overflow needs a scene: a']],
    [[clip('a', { sceneId: 's', sceneOverflow: 1 })], ['Invalid scene overflow: a']],
    [[clip('a', { sceneId: 's', timing: { start: 2, end: 4 } })], ['Clip lies outside its scene: a']],
    [[clip('a', { sceneId: 's', timing: undefined })], ['Clip lies outside its scene: a']],
    [[clip('a', { sceneId: 's', sceneOverflow: true, timing: { start: 2, end: 4 } })], []],
    [
      [group('g', { sceneId: 's' }), clip('a', { groupId: 'g', sceneId: 's' })],
      ['Scene membership is inherited: a'],
    ],
    [
      [
        group('g', { sceneId: 's' }),
        clip('a', { groupId: 'g', sceneOverflow: true, timing: { start: 0, end: 9 } }),
        clip('b', { groupId: 'g', timing: { start: 0, end: 9 } }),
      ],
      ['Clip lies outside its scene: b'],
    ],
  ])('%j give %j', (layers, expected) => {
    expect(sceneProblems(document(scenes, layers))).toEqual(expected);
  });

  test('are found through their groups, rings included', () => {
    const layers = [
      group('g', { groupId: 'h' }),
      group('h', { groupId: 'g' }),
      group('i', { sceneId: 's', sceneOverflow: true }),
      group('j', { groupId: 'i', sceneOverflow: false }),
      clip('a', { groupId: 'j' }),
    ];
    const project = document(scenes, layers) as Parameters<typeof sceneMembers>[0];
    const [ring, , owner, inner, last] = project.layers;
    // `g` and `h` contain each other, so the walk upwards has to end without an owner.
    expect(sceneOwner(project, ring)).toBeNull();
    // `toBe` asks for the very record in the project, not an equal copy.
    expect(sceneOwner(project, last)).toBe(owner);
    // A group between a clip and its owner passes nothing on.
    expect([sceneOverflow(project, inner), sceneOverflow(project, last)]).toEqual([false, true]);
    expect(sceneMembers(project, 's').map(({ id }) => id)).toEqual(['i', 'j', 'a']);
    expect(sceneMembers(project, 'r')).toEqual([]);
  });
});
