/*
 * Checks two sides of transitions: the opacity and offset that transitionAt gives for a clip at a
 * time, and the edits that create, clear or cut across them. The link is stored on the later clip,
 * which names the earlier one by id, so the sampling tests ask about both ends of it. Cuts must
 * not show: after splitting, a part has to give the same values as the whole clip did. The edits
 * change the project in place, so the later statements of a test read the object they were given.
 */
import { expect, it } from 'vitest';
import { withProjectIndex } from '../clips/project-index.ts';
import { savable, testClip, testProject, WAV } from '../document/testing.ts';
import { splitVideoClip } from '../edits/clip-cuts.ts';
import { dealEffects, partsInPlace } from '../edits/deal-effects.ts';
import { createGroup, splitGroup } from '../edits/groups/group-edit.ts';
import { partName } from '../edits/part-names.ts';
import { clearTransition, setTransition } from '../edits/transition-edit.ts';
import type { TransitionType } from '../records/effects.ts';
import type { Layer, Project } from '../records/project.ts';
import { sampleLayer } from './sampling.ts';
import { normalizeTransition, transitionAt } from './transition.ts';

/**
 * Spread into the later clip, with the id of the clip it takes over from.
 */
const from = (id: string, type: TransitionType) => ({ transitionIn: { from: id, type } });
const lasting = (start: number, end: number | null) => ({ timing: { start, end } });
/** Two clips that overlap from 2 s to 4 s. */
const pair = (type: TransitionType) =>
  testProject([testClip('a', lasting(0, 4)), testClip('b', { ...lasting(2, 6), ...from('a', type) })]);
const at = (project: Project, id: string, time: number) =>
  transitionAt(project, project.layers.find((clip) => clip.id === id)!, time);

// An extra key is refused here, whereas normalizeTimeRange silently drops one.
it.each([null, [], { from: 'a' }, { from: 'a', type: 'wipe' }, { from: 'a', type: 'dissolve', x: 1 }])(
  'refuses the record %j',
  (value) => expect(() => normalizeTransition(value)).toThrow('Invalid transition'),
);

it('hands the picture over while both clips show', () => {
  const dissolve = pair('dissolve');
  // The span includes its start and excludes its end. At 3 s, x is 0.5 and the easing gives 0.25 *
  // (3 - 1) = 0.5.
  expect([1.9, 2, 3, 4].map((time) => at(dissolve, 'b', time)?.opacity)).toEqual([
    undefined,
    0,
    0.5,
    undefined,
  ]);
  // A dissolve changes just the later clip; the earlier one stays as it is behind it.
  expect(at(dissolve, 'a', 3)).toBeNull();
  // Halfway, the incoming clip still lacks 0.5 of its way: (0.5 - 1) * -1 * 1280 = 640 to the
  // right of its place.
  expect(at(pair('slide-left'), 'b', 3)).toEqual({ opacity: 1, dx: 640, dy: 0 });
  const push = pair('push-up');
  for (const time of [2, 2.7, 3.9]) {
    // Both clips are moved by the same progress q, to (1 - q) * 720 and -q * 720, so they stay one
    // canvas height apart and leave no gap between them.
    expect(at(push, 'b', time)!.dy - at(push, 'a', time)!.dy).toBeCloseTo(720, 9);
    expect(withProjectIndex(() => at(push, 'a', time))).toEqual(at(push, 'a', time));
  }
});

it('has begun on the first frame of a clip that starts between two frames', () => {
  // 2.3 s is frame 55.2, and 0.666667 s is what rippling edits make of frame 20.
  for (const { fps, start, frame } of [
    { fps: 24, start: 2.3, frame: 55 },
    { fps: 30, start: 0.666667, frame: 20 },
  ]) {
    const clips = [
      testClip('a', lasting(0, 4)),
      testClip('b', { ...lasting(start, 6), ...from('a', 'dissolve') }),
    ];
    const project = testProject(clips, { fps });
    expect(sampleLayer(frame, 300, fps, project.layers[1]!).localFrame).toBe(0);
    // Frame 55 lies at 55 / 24 = 2.2917 s, before the clip's start at 2.3 s. The raw progress is
    // negative there, and the clamp makes the opacity exactly 0. If the span were tested against
    // the frame's own time, the result would be null and the clip would flash up at full opacity
    // for a frame.
    expect(at(project, 'b', frame / fps)?.opacity).toBe(0);
  }
});

it('needs a later start and an overlap', () => {
  const overlap = (a: Partial<Layer>, b: Partial<Layer>) =>
    at(testProject([testClip('a', a), testClip('b', { ...b, ...from('a', 'dissolve') })]), 'b', 3);
  expect(overlap(lasting(0, null), lasting(2, 4))).toEqual({ opacity: 0.5, dx: 0, dy: 0 });
  // With equal starts neither clip is the earlier one, so nothing runs. In the next case they just
  // meet at 2 s.
  expect(overlap(lasting(2, 4), lasting(2, 4))).toBeNull();
  expect(overlap(lasting(0, 2), lasting(2, 4))).toBeNull();
});

it('adds up what a clip takes part in', () => {
  const { layers } = pair('dissolve');
  const project = testProject([
    ...layers,
    testClip('c', { ...lasting(2, 6), ...from('a', 'push-left') }),
    testClip('d', { ...lasting(2, 6), ...from('a', 'push-down') }),
  ]);
  // The dissolve into b adds nothing to a, and the two pushes add one axis each: half of 1280 to
  // the left and half of 720 down.
  expect(at(project, 'a', 3)).toEqual({ opacity: 1, dx: -640, dy: 360 });
});

it('goes on pushing a clip out whose group is cut meanwhile, and that is cut again then', () => {
  const { layers } = pair('push-left');
  const project = testProject([...layers, testClip('c', lasting(0, 4))]);
  createGroup(project, ['a', 'c'], { id: 'group' });
  const whole = at(project, 'a', 3.5);
  splitGroup(project, 'group', 3, { partId: 'rest' });
  const rest = project.layers.find(({ id }) => id === partName('rest', 'a'))!;
  // The transition of b still names 'a', not this part. It is found by walking back from the part
  // to the one it continues, and progress is still measured over the whole overlap from 2 s to 4
  // s: x is 0.75 at 3.5 s.
  expect(at(project, rest.id, 3.5)).toEqual(whole);
  // This second cut bypasses the group edit, so the halves have to be put into the layers by hand.
  // From 'last' the walk back now takes two steps to reach 'a'.
  const [left, right] = splitVideoClip(rest, 3.2, project.fps, 'last');
  dealEffects(project, rest, partsInPlace(project, left, right));
  project.layers.splice(project.layers.indexOf(rest), 1, left, right);
  expect(at(project, 'last', 3.5)).toEqual(whole);
});

it('hands the picture over also to a clip that was cut, and cut again with the group of its parts', () => {
  const whole = pair('dissolve');
  // The motion record tells how much of the way lies outside a part: the one from 3 s to 6 s has 1
  // s before it and none after. Parts are joined when one ends where the other starts and the
  // difference in before equals the length between.
  const part = (start: number, end: number) => ({
    ...{ ...lasting(start, end), ...from('a', 'dissolve') },
    motion: { before: start - 2, after: 6 - end },
  });
  const project = testProject([whole.layers[0]!, testClip('b', part(2, 3)), testClip('c', part(3, 6))]);
  createGroup(project, ['b', 'c'], { id: 'group' });
  splitGroup(project, 'group', 3.5);
  expect(at(project, 'b', 2.5)).toEqual(at(whole, 'b', 2.5));
  // Measured from the start of c, the progress at 3.2 s would be 0.2; joined with b, it is 1.2 of
  // 2 s, or 0.6.
  expect(at(project, 'c', 3.2)).toEqual(at(whole, 'b', 3.2));
});

/**
 * The effect is given as a bare preset name, which is why sequence needs its cast.
 */
const float = (id: string, clipId: string, start: number) => ({
  id,
  clipId,
  start,
  end: start + 0.1,
  effect: 'float',
});
type Lanes = { id: string; visible?: boolean; effects: object[] }[];
/** Both clips on one track, one after the other, with effect lanes. */
const sequence = (...effectTracks: Lanes) =>
  testProject(
    [testClip('a', { trackId: 't', ...lasting(0, 4) }), testClip('b', { trackId: 't', ...lasting(4, 6) })],
    {
      tracks: [
        { id: 't', name: 't', effectTracks },
        { id: 'u', name: 'u' },
      ],
    } as unknown as Project,
  );

it('puts the later clip in front and takes its effects along', () => {
  const project = sequence({ id: 'l', effects: [float('r', 'b', 4), float('s', 'a', 1)] });
  // The clips just meet at 4 s, so a duration of 1 pulls b back to 3 s. There it would overlap a
  // on one track, hence the new track directly after t. The range r moves by the same second, from
  // 4 to 3.
  setTransition(project, { from: 'a', to: 'b', type: 'dissolve', duration: 1 });
  const saved = savable(project);
  expect(saved.tracks!.map(({ id }) => id)).toEqual(['t', 't-front', 'u']);
  expect(saved.layers[1]).toMatchObject({
    trackId: 't-front',
    timing: { start: 3, end: 5 },
    effects: [{ id: 'r', start: 3 }],
    transitionIn: { from: 'a', type: 'dissolve' },
  });
  expect(saved.tracks![0]!.effectTracks![0]!.effects.map(({ id }) => id)).toEqual(['s']);

  clearTransition(project, 'b');
  expect(savable(project).layers[1]).not.toHaveProperty('transitionIn');
  expect(() => clearTransition(project, 'b')).toThrow('No transition on clip b');
});

// These lanes can't be merged into the clip's own list: 2 * 9 ranges exceed the 16 it may hold,
// equal ids would clash, and an own list has no visible switch, so hidden ranges would start to
// show.
it.each<[string, Lanes]>([
  [
    'more ranges than one list holds',
    ['l', 'm'].map((id) => ({
      id,
      effects: Array.from({ length: 9 }, (_, i) => float(`${id}${i}`, 'b', 4 + i / 5)),
    })),
  ],
  ['ranges with one id', ['l', 'm'].map((id) => ({ id, effects: [float('r', 'b', 4)] }))],
  ['hidden ranges', [{ id: 'l', visible: false, effects: [float('r', 'b', 4)] }]],
])('keeps %s on lanes of the new track', (_, lanes) => {
  const project = sequence(...lanes);
  setTransition(project, { from: 'a', to: 'b', type: 'push-left', duration: 1, trackId: 'front' });
  const front = savable(project).tracks!.find(({ id }) => id === 'front')!;
  // Comparing lane by lane shows that the lanes stay separate and keep their visibility.
  expect(front.effectTracks!.map(({ visible, effects }) => [visible, effects.length])).toEqual(
    lanes.map(({ visible, effects }) => [visible, effects.length]),
  );
});

it('keeps a clip hidden that moves to a new track', () => {
  const project = sequence({ id: 'l', effects: [] });
  project.tracks![0]!.visible = false;
  setTransition(project, { from: 'a', to: 'b', type: 'dissolve', duration: 1 });
  // The new track takes over the hidden state of the old one, or the clip would suddenly appear; u
  // stays untouched.
  expect(savable(project).tracks!.map(({ visible }) => visible)).toEqual([false, false, undefined]);
});

it('moves to a new track in front when its own has no time left', () => {
  const clips = (b: number) => [
    testClip('a', { trackId: 't', ...lasting(0, 4) }),
    testClip('x', { trackId: 'u', ...lasting(0, 3.5) }),
    testClip('b', { trackId: 'u', ...lasting(b, b + 2) }),
  ];
  const tracks = ['t', 'u', 'v'].map((id) => ({ id, name: id }));
  const project = testProject(clips(4), { tracks });
  // To overlap by 1 s, b would have to start at 3 s, where x still fills track u until 3.5 s.
  setTransition(project, { from: 'a', to: 'b', type: 'dissolve', duration: 1 });
  expect(savable(project).tracks!.map(({ id }) => id)).toEqual(['t', 'u', 'u-front', 'v']);

  // From 3.6 s, b already overlaps a by 0.4 s. Without a duration it isn't moved, so no track is
  // added.
  const free = testProject(clips(3.6), { tracks });
  setTransition(free, { from: 'a', to: 'b', type: 'dissolve' });
  expect(savable(free).tracks).toHaveLength(3);
});

// In the last row, late shares the track of a, whose id serves as its track id. Pulling it into
// the overlap calls for a new track, and the name asked for is taken by the sound clip.
it.each<[Partial<Parameters<typeof setTransition>[1]>, string]>([
  [{ to: 'a' }, 'A transition needs two different clips'],
  [{ type: 'wipe' }, 'Transition types: dissolve, slide-left, slide-right, slide-up, slide-down, push-left'],
  [{ to: 'sound' }, 'Transitions work between picture clips (not groups, audio or focus clips): sound'],
  [{ from: 'open', to: 'b' }, 'The earlier clip needs an end time'],
  [{ duration: 0 }, 'duration is seconds > 0'],
  [{ to: 'late' }, 'late must start inside a and end after a\'s start; pass "duration"'],
  [{ duration: 1, to: 'late', trackId: 'u' }, 'Track id already used: u'],
])('refuses %j and changes nothing', (change, message) => {
  const project = testProject([
    testClip('a', lasting(0, 4)),
    testClip('b', lasting(2, 6)),
    testClip('late', { trackId: 'a', ...lasting(5, 6) }),
    testClip('open', lasting(0, null)),
    testClip('sound', { src: WAV, trackId: 'u', ...lasting(2, 6), video: {} }),
  ]);
  const before = structuredClone(project);
  expect(() => setTransition(project, { from: 'a', to: 'b', type: 'dissolve', ...change })).toThrow(message);
  // This change is valid by itself and fails in the callback, so the project must come out
  // unchanged even when the refusal comes that late.
  expect(() =>
    setTransition(project, { from: 'a', to: 'b', type: 'dissolve' }, () => {
      throw new Error('scene rules');
    }),
  ).toThrow('scene rules');
  expect(project).toEqual(before);
});
