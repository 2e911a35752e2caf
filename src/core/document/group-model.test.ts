/*
 * Fixes how groups hold clips and tracks, and what creating and splitting them does to a project.
 * Small projects are built by hand, changed in place by the edits, and often passed through
 * `savable` before they are read. The first half asks about depth, activity, time windows and
 * broken rules; the second makes groups, gives them tracks and cuts them.
 */
import { describe, expect, test } from 'vitest';
import { withProjectIndex } from '../clips/project-index.ts';
import { createGroup, splitGroup } from '../edits/groups/group-edit.ts';
import type { Layer, Project } from '../records/project.ts';
import {
  contentEnd,
  createGroupTrack,
  GROUP_SOURCE,
  groupActive,
  groupDepth,
  groupDescendants,
  groupProblems,
  groupWindow,
  syncGroupTracks,
} from './group-model.ts';
import { savable, testClip, testProject } from './testing.ts';

/**
 * An `end` of null leaves the clip open: in a project of 10 s, such a clip makes its group end at
 * 10.
 */
const at = (start: number, end: number | null) => ({ timing: { start, end } });
/**
 * A group is itself a clip, here on a track with the same id as its own. `more` comes last and can
 * put it into another group.
 */
const group = (id: string, more: Partial<Layer> = {}) =>
  testClip(id, { group: true, src: GROUP_SOURCE, trackId: id, groupSpeed: 1, ...more });
/**
 * Gives the live clip, so tests can change the project through it. An unknown id gives undefined
 * in spite of the type.
 */
const layer = (project: Project, id: string) => project.layers.find((clip) => clip.id === id)!;
const trackIds = (project: Project) => project.tracks!.map((track) => track.id);

/** A clip in a group in a group. */
const nested = () =>
  testProject([
    group('outer', at(0, 8)),
    group('inner', { groupId: 'outer', ...at(1, 6) }),
    testClip('clip', { groupId: 'inner', ...at(2, 5) }),
  ]);

describe('what lies in a group', () => {
  test('is found at every depth', () => {
    const project = nested();
    // The depth counts the groups above a clip: `inner` and `outer` make two.
    expect(groupDepth(project, layer(project, 'clip'))).toBe(2);
    expect(groupDescendants(project, 'outer').map(({ id }) => id)).toEqual(['inner', 'clip']);
  });

  test('costs no look at the whole film for each of its groups', () => {
    let reads = 0;
    // Swaps `id` for a getter that counts its reads and answers with the name. That is why the
    // groups below are named after their ids, while the clips get ids such as `in g5`, apart from
    // those of the groups.
    const counted = (clip: Layer): Layer => {
      const get = () => {
        reads++;
        return clip.name;
      };
      return Object.defineProperty(clip, 'id', { get });
    };
    const names = Array.from({ length: 100 }, (_, at) => `g${at}`);
    const groups = names.map((name) => counted(group(name, { name })));
    const clips = names.map((groupId) => counted(testClip(groupId, { name: `in ${groupId}`, groupId })));
    const layers = [...groups, ...clips];
    // Each call wraps the same array in a new project object, so whatever is reused between calls
    // can't depend on that object.
    const held = withProjectIndex(() => names.map((name) => groupDescendants({ layers }, name)));
    expect(held).toEqual(clips.map((clip) => [clip]));
    // Reading 200 ids for each of 100 groups would take 20,000 reads. The limit leaves about ten
    // for each clip.
    expect(reads).toBeLessThan(2000);
  });

  test('shows and sounds only while the groups above let it', () => {
    const project = nested();
    const clip = layer(project, 'clip');
    // The window of `inner`, 1 to 6 s, decides: its start belongs to it, its end doesn't. The
    // clip's own time isn't asked, as the answer at 1 s is true although the clip starts at 2.
    expect([0.5, 1, 5.9, 6].map((time) => groupActive(project, clip, time))).toEqual([
      false,
      true,
      true,
      false,
    ]);
    // Hiding a group takes away the picture of what it holds but not the sound.
    layer(project, 'outer').visible = false;
    expect([groupActive(project, clip, 3), groupActive(project, clip, 3, { audio: true })]).toEqual([
      false,
      true,
    ]);
    // The outer group has to be visible again, or the picture would stay off for that reason.
    // Muting then does the reverse: it stops the sound and leaves the picture.
    layer(project, 'outer').visible = true;
    layer(project, 'inner').audioMuted = true;
    expect([groupActive(project, clip), groupActive(project, clip, 3, { audio: true })]).toEqual([
      true,
      false,
    ]);
    // The hidden track is the one on which the outer group lies, not the clip's own. It hides the
    // content although the group itself is visible.
    project.tracks = [{ id: 'outer', name: 'x', visible: false }];
    expect(groupActive(project, clip)).toBe(false);
  });
});

test('what a trimmed group hides doesn’t count as content', () => {
  const inner = testClip('inner', { groupId: 'g', ...at(0, 30) });
  const project = testProject([group('g', at(0, 4)), inner, testClip('title', at(1, 5))]);
  // The member runs to 30 s, but its group shows nothing after 4. So the title, which ends at 5,
  // is the last content.
  expect(contentEnd(project)).toBe(5);
  expect(groupWindow(project, layer(project, 'inner'))).toEqual({ start: 0, end: 4 });
});

test('tracks from before ownership take over the group that all their clips share', () => {
  const clips = [
    group('g'),
    testClip('a', { groupId: 'g', trackId: 't' }),
    testClip('b', { groupId: 'x', trackId: 'u' }),
  ];
  const tracks = [
    { id: 't', name: 't' },
    { id: 'u', name: 'u' },
    { id: 'v', name: 'v', groupId: 'g' },
  ];
  // Ownership goes both ways. Track `t` takes `g` from its clip, and clip `c` takes `g` from its
  // track `v`. Track `u` gets no owner, because its clip names a group `x` that isn't there.
  const project = syncGroupTracks({ layers: [...clips, testClip('c', { trackId: 'v' })], tracks });
  expect(project.tracks.map(({ groupId }) => groupId)).toEqual(['g', undefined, 'g']);
  expect(project.layers.at(-1)!.groupId).toBe('g');
});

describe('the rules of groups', () => {
  const problems = (layers: Partial<Layer>[], tracks?: object[]) =>
    groupProblems({ layers, tracks } as unknown as Project);

  // The lists are compared whole and in order, so what they leave out counts too. A clip that
  // hangs below a cycle is reported along with it, while the free clip `b` isn't.
  test.each([
    [
      [{ id: 'g', group: true, groupSpeed: 9, text: {} }],
      ['Invalid group playback: g', 'Group containers cannot contain source video or text'],
    ],
    [[{ id: 'a', timing: { start: -1, end: 1, preRoll: true } }], ['Only group members may have preroll: a']],
    [[{ id: 'a', group: 1 }], ['Invalid group flag: a']],
    [
      [
        { id: 'g', group: true, groupId: 'h' },
        { id: 'h', group: true, groupId: 'g' },
        { id: 'a', groupId: 'g' },
        { id: 'b' },
      ],
      ['Cyclic group: g', 'Cyclic group: h', 'Cyclic group: a'],
    ],
    [
      [
        { id: 'g', group: true },
        { id: 'a', groupId: 'g', trackId: 't' },
        { id: 'b', trackId: 't' },
      ],
      ['Grouped and ungrouped clips cannot share a track: a'],
    ],
  ])('%j breaks them', (layers, expected) => {
    expect(problems(layers as Partial<Layer>[])).toEqual(expected);
  });

  test('also bind tracks', () => {
    // Clip `a` names no group although its track belongs to `g`, and `u` names a clip that is no
    // group. The null entry checks that a damaged list of tracks doesn't make the check throw.
    const layers = [
      { id: 'g', group: true as const },
      { id: 'a', trackId: 't' },
    ];
    expect(problems(layers, [null!, { id: 't', groupId: 'g' }, { id: 'u', groupId: 'a' }])).toEqual([
      'Clip/track group mismatch: a',
      'Unknown track group: u',
    ]);
  });

  test('are tested in time for endless chains', () => {
    // Walking up from each group on its own would take about 200 million steps. The last group
    // names `g20000`, which doesn't exist, and the empty result shows that this isn't reported
    // here.
    const chain = Array.from({ length: 20_000 }, (_, index) => ({
      id: `g${index}`,
      group: true as const,
      groupId: `g${index + 1}`,
    }));
    expect(problems(chain)).toEqual([]);
  });
});

describe('making a group', () => {
  const range = (id: string, clipId: string) => ({
    id,
    clipId,
    start: 0,
    end: 1,
    effect: { preset: 'blur' },
    enabled: true,
  });
  // Track `t` holds three clips, with effects for `a` and `c` in one lane. Taking `a` and `b`
  // therefore has to divide both the track and the lane.
  const shared = () =>
    testProject(
      [
        testClip('a', { trackId: 't', ...at(0, 2) }),
        testClip('b', { trackId: 't', ...at(2, 4) }),
        testClip('c', { trackId: 't', ...at(4, null) }),
        testClip('d', { trackId: 'u', ...at(1, 3) }),
      ],
      {
        tracks: [
          {
            id: 't',
            name: 'T',
            effectTracks: [
              {
                id: 'lane',
                name: 'L',
                effects: [range('ra', 'a'), { ...range('rc', 'c'), start: 5, end: 6 }],
              },
            ],
          },
          { id: 'u', name: 'U' },
          { id: 'top', name: 'Top' },
        ] as Project['tracks'],
      },
    );

  test('takes some clips of a track onto a track of their own, with their effects', () => {
    const project = shared();
    const made = createGroup(project, ['a', 'b'], { id: 'g' });
    expect(made).toMatchObject({
      timing: { start: 0, end: 4 },
      groupOrigin: 0,
      name: 'Group',
      nameCustom: true,
    });
    // Clip `c` keeps `t`, so the chosen clips move to a new track right after it, and the group's
    // track follows.
    expect(trackIds(project)).toEqual(['t', 'g-inner-1', 'g', 'u', 'top']);
    expect(project.tracks![1]).toMatchObject({
      groupId: 'g',
      effectTracks: [{ id: 'g-inner-1-fx-0', effects: [{ id: 'ra' }] }],
    });
    // Only the range of the clip that stayed is left in the old lane.
    expect(project.tracks![0]!.effectTracks![0]!.effects.map(({ id }) => id)).toEqual(['rc']);
    expect(layer(savable(project), 'c')).toMatchObject({ trackId: 't' });
  });

  test('keeps whole tracks and lands in front of them', () => {
    const project = shared();
    createGroup(project, ['a', 'b', 'c', 'd'], { id: 'g' });
    // With each clip of `t` and `u` chosen, no track has to be divided. The group comes after the
    // last of them and before `top`.
    expect(trackIds(savable(project))).toEqual(['t', 'u', 'g', 'top']);
    expect(layer(project, 'g').timing).toEqual({ start: 0, end: 10 });
  });

  test('without clips gives an empty one behind everything', () => {
    const project = shared();
    createGroup(project, [], { id: 'g', start: 3.02, duration: 20 });
    expect(trackIds(savable(project))[0]).toBe('g');
    // 3.02 s is 90.6 frames at 30 fps, which is rounded to 91.
    expect(layer(project, 'g').timing!.start).toBe(91 / 30);
    // The 20 s are 600 frames from frame 91 on, more than the 300 that the project had, so it
    // grows.
    expect(project.durationInFrames).toBe(691);
  });

  test('gives the group the clips’ place in their scene', () => {
    const project = shared();
    project.scenes = [{ id: 's', name: 'S', start: 0, end: 3.5 }];
    Object.assign(layer(project, 'a'), { sceneId: 's' });
    Object.assign(layer(project, 'b'), { sceneId: 's', sceneOverflow: true });
    // Clip `d` lies in no scene, so the group would have no single place to take.
    expect(() => createGroup(project, ['a', 'd'])).toThrow('Select clips with the same scene membership');
    createGroup(project, ['a', 'b'], { id: 'g' });
    // One member that runs over the end of the scene is enough to mark the group. The members keep
    // their own marks, so `a` doesn't get one.
    expect(layer(savable(project), 'g')).toMatchObject({ sceneId: 's', sceneOverflow: true });
    expect([layer(project, 'a').sceneOverflow, layer(project, 'b').sceneOverflow]).toEqual([false, true]);
  });

  test.each([
    [['a'], {}, 'Select at least two clips'],
    [['a', 'b'], { id: 'top' }, 'Invalid group ID'],
    [[], { duration: -1 }, 'Invalid group time range'],
  ])('of %j with %j is refused and changes nothing', (ids, options, message) => {
    const project = shared();
    // The edit works on the project in place, so the state before is kept as text to show a change
    // that came before the error.
    const before = JSON.stringify(project);
    expect(() => createGroup(project, ids, options)).toThrow(message);
    expect(JSON.stringify(project)).toBe(before);
  });

  test('needs clips of one level', () => {
    const project = shared();
    createGroup(project, ['a', 'b'], { id: 'g' });
    expect(() => createGroup(project, ['a', 'd'])).toThrow('Select clips from the same group level');
    // Both clips are in `g` by now, so the new group is made inside it and takes their place
    // there.
    createGroup(project, ['a', 'b'], { id: 'h' });
    expect(layer(savable(project), 'h')).toMatchObject({ groupId: 'g' });
  });
});

test('a new track belongs to the group that it is made for', () => {
  const project = nested();
  expect(createGroupTrack(project, 'inner', { id: 'new' })).toMatchObject({
    groupId: 'inner',
    kind: 'media',
  });
  expect(() => createGroupTrack(project, 'clip', { id: 'other' })).toThrow('Unknown group');
  // The id was taken by the first call, so this refusal depends on the order of the calls. A null
  // group isn't what is refused.
  expect(() => createGroupTrack(project, null, { id: 'new' })).toThrow('Invalid track ID');
  savable(project);
});

describe('cutting a group', () => {
  const cuttable = () => {
    const project = testProject([
      testClip('lamp', { lamp: { kind: 'glow' } as never, ...at(0, 4) }),
      testClip('lit', { ...at(0, 4) }),
      testClip('later', { ...at(3.5, 6), transitionIn: { from: 'g', type: 'dissolve' } }),
    ]);
    // The transition of `later` already names `g`, the id that the group gets here. The lanes are
    // added afterwards, when the group's own track exists.
    createGroup(project, ['lamp', 'lit'], { id: 'g' });
    const light = { preset: 'light', lightSource: 'lamp' } as const;
    const range = { start: 0, end: 4, effect: light, enabled: true };
    const lane = (id: string, clipId: string) => ({
      id: `${id}-lane`,
      name: 'L',
      effects: [{ ...range, id, clipId }],
    });
    for (const track of project.tracks!) {
      if (track.id === 'lit') track.effectTracks = [lane('shine', 'lit') as never];
      if (track.id === 'g') track.effectTracks = [lane('own', 'g') as never];
    }
    return savable(project);
  };

  test('gives each half every member whole and its own part of the group’s effects', () => {
    const project = cuttable();
    // 2.01 s is 60.3 frames and is rounded to frame 60, so the halves meet at exactly 2 s.
    const second = splitGroup(project, 'g', 2.01, { partId: 'second' });
    const saved = savable(project);
    expect(layer(saved, 'g')).toMatchObject({ timing: { start: 0, end: 2 }, groupTrimmed: true });
    expect(layer(saved, second)).toMatchObject({
      timing: { start: 2, end: 4 },
      trackId: 'g',
      groupOrigin: 0,
    });
    // The cut moves only the windows of the two halves. The members of the second half still start
    // at 0, before its window, and fit its unchanged `groupOrigin`.
    const members = groupDescendants(saved, second);
    expect(members.map(({ timing }) => timing)).toEqual([
      { start: 0, end: 4 },
      { start: 0, end: 4 },
    ]);
    const own = saved.tracks!.find(({ id }) => id === 'g')!.effectTracks![0]!.effects;
    expect(own.map(({ clipId, start, end }) => [clipId, start, end])).toEqual([
      ['g', 0, 2],
      [second, 2, 4],
    ]);
  });

  test('gives everything a name of its own, also in the halves of a group that was cut in it before', () => {
    const project = cuttable();
    createGroup(project, ['g', 'later'], { id: 'outer' });
    // The first cut leaves copies inside `outer`, and cutting that one copies them again. Ids
    // derived from the originals alone could then meet.
    splitGroup(project, 'g', 2);
    // Seven clips: both halves of `g`, two members in each, and `later`.
    const held = groupDescendants(project, 'outer').length;
    const second = splitGroup(project, 'outer', 3);
    const { layers, tracks = [] } = savable(project);
    expect(groupDescendants({ layers }, second)).toHaveLength(held);
    const lanes = tracks.flatMap(({ effectTracks = [] }) => effectTracks);
    for (const records of [layers, tracks, lanes]) {
      expect(new Set(records.map(({ id }) => id)).size).toBe(records.length);
    }
  });

  test('lets copies and later clips name the right half', () => {
    const project = cuttable();
    const second = splitGroup(project, 'g', 2);
    // Relies on the members coming in the order of the originals, since their ids are new.
    const [lamp, lit] = groupDescendants(project, second);
    const track = project.tracks!.find(({ id }) => id === lit!.trackId)!;
    // Both references of the copied range lead to copies: the clip it runs on and the lamp that
    // lights it. Otherwise the second half would depend on members of the first.
    expect(track.effectTracks![0]!.effects[0]).toMatchObject({
      clipId: lit!.id,
      effect: { lightSource: lamp!.id },
    });
    // The transition needs the half that is still running at 3.5 s, where `later` starts.
    expect(layer(project, 'later').transitionIn!.from).toBe(second);
  });

  test('needs a frame on both sides', () => {
    // 3.99 s is rounded to frame 120, the end of the group, which leaves no frame for a second
    // half.
    expect(() => splitGroup(cuttable(), 'g', 3.99)).toThrow('Place the playhead inside the group');
    // A clip that is no group is refused with the same message, although 2 s lies inside it.
    expect(() => splitGroup(cuttable(), 'lit', 2)).toThrow('Place the playhead inside the group');
  });
});
